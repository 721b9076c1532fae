import { setTimeout as wait } from 'node:timers/promises';

const isBusy = (error: unknown) => ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/**
 * Windows neither replaces nor removes a file that anybody reads, be it a virus scanner. They are soon done: it is tried for
 * two seconds.
 */
export async function waitForReaders(change: () => Promise<void>): Promise<void> {
	for (let pause = 8; ; pause *= 2) {
		try {
			return await change();
		} catch (error) {
			if (process.platform !== 'win32' || !isBusy(error) || pause > 1024) throw error;
			await wait(pause);
		}
	}
}
