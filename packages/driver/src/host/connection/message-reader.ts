import { VeltoParseError } from '../../errors';

const headerLength = 16;

/** Cuts what a socket delivers into whole messages, however it is split. */
export class MessageReader {
	private chunks: Buffer[] = [];
	private size = 0;
	/** The length of the message under way, once its first bytes are here. */
	private expected = 0;

	constructor(private readonly maxLength: () => number) {}

	push(chunk: Buffer, onMessage: (message: Buffer) => void): void {
		this.chunks.push(chunk);
		this.size += chunk.length;
		while (this.size >= headerLength) {
			if (this.expected === 0) this.expected = this.readLength();
			if (this.size < this.expected) return;
			const all = this.join();
			const message = all.subarray(0, this.expected);
			const rest = all.subarray(this.expected);
			this.chunks = rest.length ? [rest] : [];
			this.size = rest.length;
			this.expected = 0;
			onMessage(message);
		}
	}

	private readLength(): number {
		const length = this.join().readInt32LE(0);
		if (length < headerLength || length > this.maxLength()) {
			throw new VeltoParseError(`The server sent a message that claims a length of ${length} bytes`);
		}
		return length;
	}

	private join(): Buffer {
		if (this.chunks.length > 1) this.chunks = [Buffer.concat(this.chunks, this.size)];
		return this.chunks[0] as Buffer;
	}
}
