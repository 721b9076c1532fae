import { join, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { glyphDrawings } from './packages/kit/vite/glyphs.ts';

// Programs that are tested at the same time are built into folders of their own.
const output = resolve(process.env.GANNET_DIST ?? 'dist');

export default defineConfig({
	root: 'src/app',
	plugins: [react(), glyphDrawings()],
	build: { outDir: join(output, 'app'), emptyOutDir: true, chunkSizeWarningLimit: 10_000 },
	environments: {
		ssr: {
			// One file is found sooner than hundreds: the first window waits for these libraries.
			resolve: { noExternal: ['zod', /^lodash/, 'js-yaml', 'yargs-parser', 'debug', 'ms', 'ws', 'agent-base'] },
			build: {
				outDir: join(output, 'node'),
				emptyOutDir: true,
				chunkSizeWarningLimit: 10_000,
				rolldownOptions: { input: { main: 'src/main/index.ts', host: 'src/host/index.ts', demo: 'src/main/demo.ts' } },
			},
		},
	},
	builder: {},
});
