import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import type { FilePlace, Folder } from '../protocol';

const isFolder = (path: string) =>
	stat(path).then(
		stats => stats.isDirectory(),
		() => undefined,
	);

/** What the user means by a text typed in a folder: a name, a relative path, a whole one, or one that begins with "~". */
export async function findPlace(folder: string, text: string): Promise<FilePlace> {
	const path = resolve(folder || homedir(), text.replace(/^~(?=$|[\\/])/, homedir()));
	const found = await isFolder(path);
	return { path, folder: dirname(path), kind: found === undefined ? 'missing' : found ? 'folder' : 'file' };
}

/** The files and folders of a folder, the folders first. */
export async function readFolder(path: string): Promise<Folder> {
	const entries = await readdir(path, { withFileTypes: true });
	const items = await Promise.all(
		entries.map(async entry => ({
			name: entry.name,
			path: join(path, entry.name),
			isFolder: entry.isSymbolicLink() ? !!(await isFolder(join(path, entry.name))) : entry.isDirectory(),
		})),
	);
	items.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
	return { path, parent: dirname(path), items };
}
