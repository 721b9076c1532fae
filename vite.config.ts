import { join, resolve } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type Plugin } from 'vite';
import { glyphDrawings } from './packages/kit/vite/glyphs.ts';

// Programs that are tested at the same time are built into folders of their own.
const output = resolve(process.env.GANNET_DIST ?? 'dist');

/** The notices of the libraries that each build contains, for "License" in the Help menu */
const license = { fileName: 'licenses.json' };

const nodeGlobals = {
	Buffer: ['node:buffer', 'Buffer'],
	performance: ['node:perf_hooks', 'performance'],
	process: 'node:process',
	setImmediate: ['node:timers', 'setImmediate'],
	setInterval: ['node:timers', 'setInterval'],
	setTimeout: ['node:timers', 'setTimeout'],
	URL: ['node:url', 'URL'],
} satisfies Record<string, string | [string, string]>;

/**
 * Names in the document all that the first screen needs. The browser fetches it then while it still reads the document, not
 * when one part after the other asks for the next.
 */
function preloadFirstScreen(): Plugin {
	const links = (rel: string, files: Set<string>) =>
		[...files].map(file => ({ tag: 'link', attrs: { rel, crossorigin: true, href: `/${file}` } }));
	return {
		name: 'preload-first-screen',
		transformIndexHtml: {
			order: 'post',
			handler(html, { bundle = {} }) {
				const [scripts, styles] = [new Set<string>(), new Set<string>()];
				const add = (file: string) => {
					const chunk = bundle[file];
					if (chunk?.type !== 'chunk' || scripts.has(file)) return;
					scripts.add(file);
					for (const style of chunk.viteMetadata?.importedCss ?? []) styles.add(style);
					chunk.imports.forEach(add);
				};
				for (const [file, chunk] of Object.entries(bundle))
					if (chunk.type === 'chunk' && chunk.facadeModuleId?.endsWith('/src/app/application.tsx')) add(file);
				for (const file of scripts) if (html.includes(file)) scripts.delete(file);
				return [...links('stylesheet', styles), ...links('modulepreload', scripts)];
			},
		},
	};
}

export default defineConfig({
	root: 'src/app',
	envPrefix: 'GANNET_EDITION', // the code knows this variable of the build, and no other
	plugins: [react(), glyphDrawings(), preloadFirstScreen()],
	build: { outDir: join(output, 'app'), emptyOutDir: true, chunkSizeWarningLimit: 10_000, license },
	environments: {
		client: {
			build: {
				modulePreload: { polyfill: false },
				rolldownOptions: {
					input: { index: resolve('src/app/index.html'), application: resolve('src/app/application.tsx') },
					checks: { moduleLevelDirective: false }, // a library has one for React's compiler, which isn't in use
					// Two files instead of one for each set of modules that some features share: a window is there a third sooner.
					output: {
						codeSplitting: {
							groups: [
								{ name: 'window', test: /desktop-runtime.src.page|preload-helper/, priority: 1 },
								// The entry waits for this file, which therefore can't hold it.
								{ name: 'start', tags: ['$initial'], test: id => !/src.app.index/.test(id) },
							],
						},
					},
				},
			},
		},
		ssr: {
			resolve: {
				external: ['koffi'], // it may be missing
				// One file is found sooner than hundreds: the first window waits for these libraries.
				noExternal: ['zod', /^lodash/, 'js-yaml', 'yargs-parser', 'debug', 'ms', 'ws', 'agent-base', /^@babel/],
			},
			build: {
				outDir: join(output, 'node'),
				emptyOutDir: true,
				chunkSizeWarningLimit: 10_000,
				license,
				rolldownOptions: {
					input: {
						main: 'src/main/index.ts',
						host: 'src/host/index.ts',
						'shell-process': 'src/host/shell-process.ts',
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
