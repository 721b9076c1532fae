// Which npm packages the page's code imports, by their full names ("lodash/isEqual").
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const isPageSource = file =>
	/\.tsx?$/.test(file) && !/(^|\/)src\/(host|main)\/|node_modules|__screenshots__|\.(bench|config)\./.test(file);

/** Vite prepares them before the first test: a library found later would reload the page in the middle of one. */
export function pageLibraries() {
	const files = ['packages', 'src/app', 'gallery']
		.flatMap(folder => readdirSync(folder, { recursive: true }).map(file => join(folder, file).split(sep).join('/')))
		.filter(file => file.includes('src/') || file.startsWith('gallery'))
		.filter(isPageSource);
	const found = new Set(['react/jsx-dev-runtime', 'react/jsx-runtime', 'react-dom/client', 'vitest-browser-react']);
	for (const file of files) {
		for (const [, name] of readFileSync(file, 'utf8').matchAll(
			/^(?:import (?!type)|} ).*?from '([^.'][^:']*)';|import\('([^.'][^:']*)'\)/gm,
		)) {
			if (name && !name.startsWith('@gannet/') && name !== 'vitest') found.add(name);
		}
	}
	return [...found];
}
