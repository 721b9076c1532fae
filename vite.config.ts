import { join, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { glyphDrawings } from './packages/kit/vite/glyphs.ts';

// Programs that are tested at the same time are built into folders of their own.
const output = resolve(process.env.GANNET_DIST ?? 'dist');

/** The notices of the libraries that each build contains, for "License" in the Help menu */
const license = { fileName: 'licenses.json' };

const nodeGlobals = {
	Buffer: ['node:buffer', 'Buffer'],
	performance: ['node:perf_hooks', 'performance'],
	process: 'node:process',
	URL: ['node:url', 'URL'],
} satisfies Record<string, string | [string, string]>;

export default defineConfig({
	root: 'src/app',
	plugins: [react(), glyphDrawings()],
	build: { outDir: join(output, 'app'), emptyOutDir: true, chunkSizeWarningLimit: 10_000, license },
	environments: {
		ssr: {
			// One file is found sooner than hundreds: the first window waits for these libraries.
			resolve: { noExternal: ['zod', /^lodash/, 'js-yaml', 'yargs-parser', 'debug', 'ms', 'ws', 'agent-base', /^@babel/] },
			build: {
				outDir: join(output, 'node'),
				emptyOutDir: true,
				chunkSizeWarningLimit: 10_000,
				license,
				rolldownOptions: {
					input: {
						main: 'src/main/index.ts',
						host: 'src/host/index.ts',
						'shell-worker': 'src/host/shell-worker.ts',
						demo: 'src/main/demo.ts',
					},
					// Scripts of the shell share their globals with the program, and may well call a variable "process".
					transform: { inject: nodeGlobals },
				},
			},
		},
	},
	builder: {},
});
