/*
 * Splits the tests into three projects by what they need: `node` runs in Node alone, `page` in a
 * headless Chromium, and `program` drives the whole application from `test`. They share the
 * patience for polling, while `program` gets four times the others' time limit, 120 s instead of
 * 30 s.
 */
import { resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { glyphDrawings } from './packages/kit/vite/glyphs.ts';
import { findChromium } from './scripts/chromium.mjs';
import { pageLibraries } from './scripts/page-libraries.mjs';

// Runs at the same time each have their own prepared libraries.
const cacheDir = `node_modules/.vite/${process.env.GANNET_TEST_CACHE ?? 'tests'}`;

// Long enough for a machine that does other things as well: what hangs still ends.
const testTimeout = 30_000;
/** What the user will see may come late, too. */
const expect = { poll: { timeout: 20_000 } };

/**
 * A test belongs to a project by its path, so a new one has to match an `include`. `node` leaves
 * out `src/page` folders because those tests need a browser. `page` and `program` run one file at
 * a time, and `node` shares its environment between files, so state left behind by one may reach
 * the next.
 */
export default defineConfig({
	cacheDir,
	test: {
		projects: [
			{
				test: {
					name: 'node',
					setupFiles: 'scripts/patience.ts',
					testTimeout,
					hookTimeout: testTimeout,
					expect,
					isolate: false,
					include: ['packages/**/*.test.ts', 'src/{main,host}/**/*.test.ts'],
					exclude: ['**/src/page/**', '**/node_modules/**'],
				},
			},
			{
				cacheDir,
				plugins: [react(), glyphDrawings()],
				optimizeDeps: { include: pageLibraries() },
				resolve: { alias: { path: resolve('packages/shell-runtime/src/page/path-stand-in.ts') } },
				test: {
					name: 'page',
					setupFiles: ['scripts/patience.ts', 'scripts/park-pointer.ts', 'scripts/show-failures.ts'],
					testTimeout,
					hookTimeout: testTimeout,
					expect,
					include: ['packages/*/src/page/**/*.test.{ts,tsx}', 'src/app/**/*.test.{ts,tsx}', 'gallery/*.test.tsx'],
					fileParallelism: false,
					browser: {
						enabled: true,
						headless: true,
						screenshotFailures: false,
						provider: playwright({ launchOptions: { executablePath: findChromium() } }),
						instances: [{ browser: 'chromium' }],
					},
				},
			},
			{
				test: {
					name: 'program',
					setupFiles: 'scripts/patience.ts',
					include: ['test/**/*.test.ts'],
					fileParallelism: false,
					testTimeout: 120_000,
					hookTimeout: 120_000,
					expect,
				},
			},
		],
	},
});
