import { BSONError } from './bson-error';

const encoder = new TextEncoder();

// One buffer serves all calls; a call inside another gets its own.
const ordinarySize = 1 << 16;
let spare: Uint8Array | undefined = new Uint8Array(ordinarySize);

/** Writes little-endian values one after the other into bytes that grow as needed. */
export class ByteWriter {
	bytes: Uint8Array = spare ?? new Uint8Array(ordinarySize);
	view: DataView = new DataView(this.bytes.buffer);
	end = 0;

	static use<Result>(write: (writer: ByteWriter) => Result): Result {
		const writer = new ByteWriter();
		const own = spare;
		spare = undefined;
		try {
			return write(writer);
		} finally {
			spare = own;
		}
	}

	reserve(count: number) {
		const needed = this.end + count;
		if (needed <= this.bytes.length) return;
		const bytes = new Uint8Array(Math.max(needed, 2 * this.bytes.length));
		bytes.set(this.bytes.subarray(0, this.end));
		this.bytes = bytes;
		this.view = new DataView(bytes.buffer);
	}

	byte(value: number) {
		this.reserve(1);
		this.bytes[this.end++] = value;
	}

	int32(value: number) {
		this.reserve(4);
		this.view.setInt32(this.end, value, true);
		this.end += 4;
	}

	setInt32(offset: number, value: number) {
		this.view.setInt32(offset, value, true);
	}

	int64(value: bigint) {
		this.reserve(8);
		this.view.setBigInt64(this.end, value, true);
		this.end += 8;
	}

	float64(value: number) {
		this.reserve(8);
		this.view.setFloat64(this.end, value, true);
		this.end += 8;
	}

	raw(bytes: Uint8Array) {
		this.reserve(bytes.length);
		this.bytes.set(bytes, this.end);
		this.end += bytes.length;
	}

	hex(digits: string) {
		this.reserve(digits.length / 2);
		for (let i = 0; i < digits.length; i += 2) this.bytes[this.end++] = Number.parseInt(digits.slice(i, i + 2), 16);
	}

	/** What begins an element: its type and its name. */
	head(type: number, name: string) {
		this.byte(type);
		this.name(name);
	}

	/** Text that ends with a zero byte and so can hold none. */
	name(text: string) {
		if (text.includes('\0')) throw new BSONError(`${JSON.stringify(text)} holds a NUL character`);
		this.#utf8(text);
		this.byte(0);
	}

	/** Text after its length. */
	text(text: string) {
		const start = this.end;
		this.int32(0);
		this.#utf8(text);
		this.byte(0);
		this.setInt32(start, this.end - start - 4);
	}

	#utf8(text: string) {
		this.reserve(3 * text.length);
		this.end += encoder.encodeInto(text, this.bytes.subarray(this.end)).written;
	}
}
