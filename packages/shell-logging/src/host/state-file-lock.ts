import { mkdir, rm, stat, utimes } from 'node:fs/promises';

const halfDay = 43_200_000;

/**
 * Makes this process the only one that uses a file, and gives what ends that. A lock that nobody has refreshed for so many
 * milliseconds was left behind.
 */
export async function lockStateFile(path: string, staleDuration = halfDay): Promise<() => Promise<void>> {
	const lock = `${path}.lock`;
	for (;;) {
		try {
			await mkdir(lock);
			break;
		} catch (error) {
			if ((error as { code?: string }).code !== 'EEXIST') throw error;
		}
		const { mtimeMs } = await stat(lock);
		if (Date.now() - mtimeMs <= staleDuration) throw new Error(`File ${path} already locked`);
		await rm(lock, { recursive: true, force: true });
	}
	const refresh = setInterval(() => {
		const now = new Date();
		utimes(lock, now, now).catch(() => {});
	}, staleDuration / 2);
	refresh.unref();
	return async () => {
		clearInterval(refresh);
		await rm(lock, { recursive: true, force: true }).catch(() => {});
	};
}
