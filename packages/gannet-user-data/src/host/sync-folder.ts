import { open } from 'node:fs/promises';

/**
 * Fulfils when the names in a folder are on the disk, where some systems write them seconds after the files. Windows opens no
 * folder for that, and network drives may refuse it; the files are there all the same.
 */
export async function syncFolder(path: string): Promise<void> {
	const folder = await open(path).catch(() => undefined);
	await folder?.sync().catch(() => {});
	await folder?.close().catch(() => {});
}
