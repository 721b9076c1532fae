import { readdir, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import type { FilePlace, Folder } from '../protocol';

const isFolder = (path: string) =>
	stat(path).then(
		stats => stats.isDirectory(),
		() => undefined,
	);

const isWindows = () => process.platform === 'win32';

/** Windows would write "a:b" into a hidden part of the file "a", and "nul.json" nowhere. */
const isImpossible = (path: string) =>
	/[<>:"|?*\p{Cc}]|(^|[\\/])(con|prn|aux|nul|com\d|lpt\d)(\.[^\\/]*)?$/iu.test(path.replace(/^[a-z]:(?=[\\/])/i, ''));

/** What the user means by a text typed in a folder: a name, a relative path, a whole one, or one that begins with "~". */
export async function findPlace(folder: string, text: string): Promise<FilePlace> {
	// A drive alone would mean the folder in which the program is there.
	const whole = isWindows() ? text.replace(/^[a-z]:$/i, '$&\\') : text;
	const path = resolve(folder || homedir(), whole.replace(/^~(?=$|[\\/])/, homedir()));
	if (isWindows() && isImpossible(whole)) return { path, folder: dirname(path), kind: 'impossible' };
	const found = await isFolder(path);
	return { path, folder: dirname(path), kind: found === undefined ? 'missing' : found ? 'folder' : 'file' };
}

const letters = Array.from({ length: 26 }, (_, index) => String.fromCharCode(65 + index));

/** Windows has several roots. Their list has the empty path. */
async function readDrives(): Promise<Folder> {
	const drives = letters.map(letter => `${letter}:\\`);
	const areThere = await Promise.all(drives.map(isFolder));
	const items = drives
		.filter((_, index) => areThere[index])
		.map(drive => ({ name: drive, path: drive, isFolder: true }));
	return { path: '', parent: '', items };
}

/** The files and folders of a folder, the folders first. */
export async function readFolder(path: string): Promise<Folder> {
	if (!path && isWindows()) return readDrives();
	const entries = await readdir(path, { withFileTypes: true });
	const items = await Promise.all(
		entries.map(async entry => ({
			name: entry.name,
			path: join(path, entry.name),
			isFolder: entry.isSymbolicLink() ? !!(await isFolder(join(path, entry.name))) : entry.isDirectory(),
		})),
	);
	items.sort((a, b) => Number(b.isFolder) - Number(a.isFolder) || a.name.localeCompare(b.name));
	const parent = dirname(path);
	return { path, parent: isWindows() && parent === path ? '' : parent, items };
}
