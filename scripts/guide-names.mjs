// Which files and names the guides mention that the code no longer has.
import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';

const guides = ['README.md', 'DESIGN.md', 'CONTRIBUTING.md'];
/** A word, a path or a file between backticks; commands and other code are left out. */
const mentions = /`(\w[\w-]*|[\w.-]+\/[\w./-]*|[\w.-]+\.tsx?)`/g;

export function findLostNames() {
	const files = ['packages', 'src', 'scripts', 'test']
		.flatMap(folder => readdirSync(folder, { recursive: true }).map(file => join(folder, file)))
		.filter(file => !file.includes('node_modules'));
	const paths = files.map(file => `/${file.split(sep).join('/')}/`);
	const sources = ['package.json', ...files.filter(file => /\.(tsx?|mjs)$/.test(file))];
	const words = new Set(sources.flatMap(file => readFileSync(file, 'utf8').match(/\w[\w-]*/g) ?? []));
	const isThere = name => words.has(name) || paths.some(path => path.includes(`/${name.replace(/\/$/, '')}/`));
	const names = guides.flatMap(guide => [...readFileSync(guide, 'utf8').matchAll(mentions)].map(([, name]) => name));
	return [...new Set(names)].filter(name => !isThere(name));
}
