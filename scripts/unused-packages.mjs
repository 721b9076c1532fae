// Which npm packages the program names among its dependencies without importing them.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const imports = /(?:\b(?:from|import)\s*|\b(?:import|require|resolve)\()['"]((?:@[\w.-]+\/)?[\w.-]+)/g;

/**
 * Begins with all dependencies and strikes out each name found in an import. Names that aren't
 * dependencies, such as "node:fs", strike out nothing.
 */
export function findUnusedPackages() {
	const unused = new Set(Object.keys(JSON.parse(readFileSync('package.json', 'utf8')).dependencies));
	for (const folder of ['packages', 'src', 'scripts']) {
		for (const file of readdirSync(folder, { recursive: true })) {
			if (!/\.m?tsx?$|\.mjs$/.test(file) || file.includes('node_modules')) continue;
			for (const [, name] of readFileSync(join(folder, file), 'utf8').matchAll(imports)) unused.delete(name);
		}
	}
	return [...unused];
}
