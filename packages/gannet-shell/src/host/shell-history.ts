import { type FileBackend, FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { getAppName } from '@gannet/gannet-utils';
import { maxHistoryLength, type ShellHistory } from '../shell-history';

const record = 'shell-history';

export function createShellHistory(backend: FileBackend = createFileBackend()): ShellHistory {
	const file = new FileUserData(z.array(z.string()), { subdir: getAppName() ?? '', backend });
	const load = async () => (await file.readOne(record)) ?? [];
	/** Each change begins with what the one before has written. */
	let last: Promise<unknown> = Promise.resolve();
	return {
		load,
		async add(input) {
			const change = async () => {
				await file.write(record, [input, ...(await load())].slice(0, maxHistoryLength));
			};
			last = last.then(change, change);
			await last;
		},
	};
}
