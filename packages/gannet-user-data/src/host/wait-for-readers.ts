import { setTimeout as wait } from 'node:timers/promises';

const isBusy = (error: unknown) => ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Windows replaces no file that anybody reads, be it a virus scanner. They are soon done: it is tried for two seconds. */
export async function waitForReaders(replace: () => Promise<void>): Promise<void> {
	for (let pause = 10; ; pause *= 2) {
		try {
			return await replace();
		} catch (error) {
			if (process.platform !== 'win32' || !isBusy(error) || pause > 1000) throw error;
			await wait(pause);
		}
	}
}
