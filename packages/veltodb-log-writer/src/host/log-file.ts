import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { finished, pipeline } from 'node:stream/promises';
import { constants, createGzip } from 'node:zlib';
import type { LogTarget } from '@gannet/veltodb-log-writer';

/**
 * Opens a new file for lines. When it can't be written any more, because the disk is full for example, that is told
 * once and further lines are dropped: the log must never be what ends the program.
 */
export async function openLogFile(path: string, gzip: boolean, onFailure: (error: Error) => void): Promise<LogTarget> {
	const file = createWriteStream(path, { mode: 0o600 });
	await once(file, 'open');
	// Flushed after each line, so that the file of a running program can be read.
	const compressor = gzip && createGzip({ level: 9, flush: constants.Z_SYNC_FLUSH });
	const stream = compressor || file;
	let isOpen = true;
	const close = () => {
		isOpen = false;
	};
	const closed = (compressor ? pipeline(compressor, file) : finished(file)).catch(error => {
		close();
		onFailure(error);
	});
	return {
		write(line, done) {
			if (isOpen) stream.write(line, () => done?.());
			else done?.();
		},
		end(done) {
			if (isOpen) stream.end();
			close();
			closed.then(done);
		},
	};
}
