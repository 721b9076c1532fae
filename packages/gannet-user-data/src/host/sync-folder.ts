import { open } from 'node:fs/promises';

/**
 * Fulfils when the names of a folder's files are on the disk, where some systems write them seconds after the files. Windows
 * and some network drives refuse to say when; the files are there all the same.
 */
export async function syncFolder(path: string): Promise<void> {
	const folder = await open(path).catch(() => undefined);
	await folder?.sync().catch(() => {});
	await folder?.close().catch(() => {});
}
