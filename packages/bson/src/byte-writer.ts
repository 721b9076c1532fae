import { BSONError } from './bson-error';

const encoder = new TextEncoder();

const ordinarySize = 1 << 16;
/** One writer serves all calls; a call inside another gets its own. */
let spare: ByteWriter | undefined;

const blockSize = 1 << 16;
let block = new Uint8Array(blockSize);
let blockEnd = 0;

/** The value of each hexadecimal digit by its character code. */
const digitValues = new Uint8Array(103);
for (let value = 0; value < 16; value++) digitValues[value.toString(16).charCodeAt(0)] = value;

/** `reserve` always leaves so much over: enough for a value of a fixed size and the type of the next element. */
const margin = 32;

/** Writes little-endian values one after the other into bytes that grow as needed. */
export class ByteWriter {
	bytes = new Uint8Array(ordinarySize);
	view = new DataView(this.bytes.buffer);
	end = 0;

	static use<Result>(write: (writer: ByteWriter) => Result): Result {
		const writer = spare ?? new ByteWriter();
		spare = undefined;
		writer.end = 0;
		try {
			return write(writer);
		} finally {
			if (writer.bytes.length === ordinarySize) spare = writer;
		}
	}

	/** What has been written, for the caller to keep. Small results share a block: in a page, getting memory is dear. */
	take(): Uint8Array {
		const written = this.bytes.subarray(0, this.end);
		// A writer that had to grow isn't used again.
		if (this.bytes.length > ordinarySize) return written;
		if (this.end > blockSize / 16) return written.slice();
		if (blockEnd + this.end > blockSize) {
			block = new Uint8Array(blockSize);
			blockEnd = 0;
		}
		const result = block.subarray(blockEnd, blockEnd + this.end);
		blockEnd += this.end;
		result.set(written);
		return result;
	}

	reserve(count: number) {
		const needed = this.end + count + margin;
		if (needed <= this.bytes.length) return;
		const bytes = new Uint8Array(Math.max(needed, 2 * this.bytes.length));
		bytes.set(this.bytes.subarray(0, this.end));
		this.bytes = bytes;
		this.view = new DataView(bytes.buffer);
	}

	/** What begins an element: its type and its name. */
	head(type: number, name: string) {
		this.bytes[this.end++] = type;
		this.name(name);
	}

	byte(value: number) {
		this.bytes[this.end++] = value;
	}

	int32(value: number) {
		this.view.setInt32(this.end, value, true);
		this.end += 4;
	}

	setInt32(offset: number, value: number) {
		this.view.setInt32(offset, value, true);
	}

	int64(value: bigint) {
		this.view.setBigInt64(this.end, value, true);
		this.end += 8;
	}

	float64(value: number) {
		this.view.setFloat64(this.end, value, true);
		this.end += 8;
	}

	raw(bytes: Uint8Array) {
		this.reserve(bytes.length);
		this.bytes.set(bytes, this.end);
		this.end += bytes.length;
	}

	hex(digits: string) {
		const { bytes } = this;
		let at = this.end;
		for (let i = 0; i < digits.length; i += 2)
			bytes[at++] = (digitValues[digits.charCodeAt(i)] << 4) | digitValues[digits.charCodeAt(i + 1)];
		this.end = at;
	}

	/** Text that ends with a zero byte and so can hold none. */
	name(text: string) {
		if (!this.plainName(text)) {
			if (text.includes('\0')) throw new BSONError(`${JSON.stringify(text)} holds a NUL character`);
			this.utf8(text);
		}
		this.bytes[this.end++] = 0;
	}

	/** The short way for nearly all names, which are half of what there is to write. False: nothing is written. */
	private plainName(text: string): boolean {
		this.reserve(text.length);
		const { bytes } = this;
		let at = this.end;
		for (let i = 0; i < text.length; i++) {
			const code = text.charCodeAt(i);
			if (code === 0 || code >= 0x80) return false;
			bytes[at++] = code;
		}
		this.end = at;
		return true;
	}

	/** Text after its length. */
	text(text: string) {
		const start = this.end;
		this.end += 4;
		this.utf8(text);
		this.bytes[this.end++] = 0;
		this.view.setInt32(start, this.end - start - 4, true);
	}

	utf8(text: string) {
		this.reserve(3 * text.length);
		const { bytes } = this;
		let at = this.end;
		if (text.length > 200) {
			this.end += encoder.encodeInto(text, bytes.subarray(at)).written;
			return;
		}
		// For short text the call of the encoder takes longer than the encoding.
		for (let i = 0; i < text.length; i++) {
			let code = text.charCodeAt(i);
			if (code < 0x80) {
				bytes[at++] = code;
				continue;
			}
			if (code < 0x800) bytes[at++] = 0xc0 | (code >> 6);
			else {
				if (code >= 0xd800 && code < 0xe000) code = text.codePointAt(i) as number;
				if (code >= 0x10000) {
					bytes[at++] = 0xf0 | (code >> 18);
					bytes[at++] = 0x80 | ((code >> 12) & 0x3f);
					i++;
				} else {
					if (code >= 0xd800 && code < 0xe000) code = 0xfffd;
					bytes[at++] = 0xe0 | (code >> 12);
				}
				bytes[at++] = 0x80 | ((code >> 6) & 0x3f);
			}
			bytes[at++] = 0x80 | (code & 0x3f);
		}
		this.end = at;
	}
}
