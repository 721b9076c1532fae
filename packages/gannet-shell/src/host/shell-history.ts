import { type FileBackend, FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { createQueue, getAppName } from '@gannet/gannet-utils';
import { maxHistoryLength, type ShellHistory } from '../shell-history';

const id = 'shell-history';

/** The file is written anew with each input, and people paste whole data sets. */
const maxBytes = 1_000_000;

/** What is kept of the inputs, newest first. */
function cut(inputs: readonly string[]): string[] {
	let room = maxBytes;
	const fits = (input: string) => {
		const size = Buffer.byteLength(input);
		if (size > room) return false;
		room -= size;
		return true;
	};
	return inputs.filter(fits).slice(0, maxHistoryLength);
}

export function createShellHistory(backend: FileBackend = createFileBackend()): ShellHistory {
	const file = new FileUserData(z.array(z.string()), { subdir: getAppName() ?? '', backend });
	/** Each change begins with what the one before has written. */
	const enqueue = createQueue();
	return {
		load: () => enqueue(async () => (await file.readOne(id)) ?? []),
		add: input =>
			enqueue(async () => {
				const { record: inputs = [] } = await file.readOrSetAside(id);
				await file.write(id, cut([input, ...inputs]));
			}),
	};
}
