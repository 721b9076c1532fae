/*
 * Serves the gallery and opens it in a browser, except in CI.
 */
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { glyphDrawings } from '../packages/kit/vite/glyphs.ts';

export default defineConfig({
	root: 'gallery',
	plugins: [react(), glyphDrawings()],
	server: { open: !process.env.CI },
});
