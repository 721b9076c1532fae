import { isAscii, isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { raceWithAbort } from '@gannet/gannet-utils';

/** A file that isn't what it is read as. Nothing more can be read of it. */
export class FileFormatError extends Error {}

/** Reads a file of UTF-8, piece by piece. */
export class FileText implements AsyncIterable<string> {
	bytesRead = 0;
	/** Whether what has been read ends with a line end. */
	endsLine = false;

	constructor(
		private readonly path: string,
		private readonly signal?: AbortSignal,
	) {}

	/** A piece ends with a whole character, and is small enough for nobody to wait while somebody works on it. */
	async *[Symbol.asyncIterator](): AsyncGenerator<string> {
		let rest: Buffer = Buffer.alloc(0);
		for await (const chunk of this.#read()) {
			// In UTF-16 every other byte of plain letters is 0.
			if (!this.bytesRead && chunk.subarray(0, 2).includes(0)) refuse();
			this.bytesRead += chunk.length;
			this.endsLine = '\r\n'.includes(chunk.toString('latin1', chunk.length - 1));
			const bytes = rest.length ? Buffer.concat([rest, chunk]) : chunk;
			const end = bytes.length - countUnfinished(bytes);
			rest = bytes.subarray(end);
			yield decode(bytes.subarray(0, end));
		}
		if (rest.length) decode(rest);
	}

	/** A drive that doesn't answer holds up nobody who cancels. */
	async *#read(): AsyncGenerator<Buffer> {
		const stream = createReadStream(this.path);
		const chunks = stream.iterator() as AsyncIterator<Buffer>;
		try {
			for (;;) {
				const next = chunks.next();
				const { done, value } = await (this.signal ? raceWithAbort(next, this.signal) : next);
				if (done) return;
				yield value;
			}
		} finally {
			stream.destroy();
		}
	}
}

function decode(bytes: Buffer): string {
	if (isAscii(bytes)) return bytes.toString('latin1');
	if (isUtf8(bytes)) return bytes.toString('utf8');
	return refuse();
}

function refuse(): never {
	throw new FileFormatError("The file isn't UTF-8. In a spreadsheet, save it as 'CSV UTF-8'.");
}

/** How many bytes at the end belong to a character that isn't whole yet. */
function countUnfinished(bytes: Buffer): number {
	for (let count = 1; count <= 3; count++) {
		const byte = bytes[bytes.length - count] ?? 0;
		if (byte < 0x80) return 0;
		if (byte >= 0xc0) return count < (byte < 0xe0 ? 2 : byte < 0xf0 ? 3 : 4) ? count : 0;
	}
	return 0;
}
