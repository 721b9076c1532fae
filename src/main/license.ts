import { mkdtemp, readdir, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type DesktopWindow, distribution, openOrTell, openPath } from '@gannet/desktop-runtime/main';

interface LibraryNotice {
	name: string;
	version: string;
	text?: string;
}

/** Opens a text with the program's own licence and those of the libraries that it contains. */
export async function openLicense(window: DesktopWindow) {
	const { default: own } = await import('../../LICENSE?raw');
	const notices = new Map<string, string>();
	for (const part of ['app', 'node']) {
		const libraries: LibraryNotice[] = JSON.parse(await readFile(join(distribution, part, 'licenses.json'), 'utf8'));
		for (const { name, version, text = '' } of libraries) notices.set(`${name} ${version}`, text);
	}
	const others = join(distribution, 'app', 'licenses');
	for (const file of await readdir(others))
		notices.set(file.replace('.txt', ''), await readFile(join(others, file), 'utf8'));

	const sections = [...notices].sort().map(([name, text]) => `${name}\n${'='.repeat(name.length)}\n\n${text.trim()}\n`);
	const file = join(await mkdtemp(join(tmpdir(), 'gannet-')), 'License.txt');
	await writeFile(file, [own, ...sections].join('\n\n'));
	await openOrTell(window, openPath, file);
}
