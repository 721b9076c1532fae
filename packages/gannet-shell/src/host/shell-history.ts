import { type FileBackend, FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { getAppName } from '@gannet/gannet-utils';
import { maxHistoryLength, type ShellHistory } from '../shell-history';

const record = 'shell-history';

export function createShellHistory(backend: FileBackend = createFileBackend()): ShellHistory {
	const file = new FileUserData(z.array(z.string()), { subdir: getAppName() ?? '', backend });
	const read = async () => (await file.readOne(record)) ?? [];
	/** Each change begins with what the one before has written. */
	let last: Promise<unknown> = Promise.resolve();
	return {
		async load() {
			await last;
			return read();
		},
		async add(input) {
			const change = async () => {
				await file.write(record, [input, ...(await read())].slice(0, maxHistoryLength));
			};
			const changed = last.then(change);
			last = changed.catch(() => {});
			await changed;
		},
	};
}
