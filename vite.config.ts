import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { glyphDrawings } from './packages/kit/vite/glyphs.ts';

export default defineConfig({
	root: 'src/app',
	plugins: [react(), glyphDrawings()],
	build: { outDir: '../../dist/app', emptyOutDir: true },
	environments: {
		ssr: {
			build: {
				outDir: '../../dist/node',
				emptyOutDir: true,
				rolldownOptions: { input: { main: 'src/main/index.ts', host: 'src/host/index.ts', demo: 'src/main/demo.ts' } },
			},
		},
	},
	builder: {},
});
