import { BSONError } from './bson-error';
import { BSONValue } from './bson-value';
import { fromBase64, fromHex, toBase64, toHex } from './text-encoding';

const uuidForm = /^[\da-f]{8}-?[\da-f]{4}-?[\da-f]{4}-?[\da-f]{4}-?[\da-f]{12}$/i;

/** Bytes with a subtype that says what they are. Sixteen bytes of subtype 4 always are a `UUID`. */
export class Binary extends BSONValue {
	readonly _bsontype = 'Binary';
	readonly bytes: Uint8Array;
	readonly subtype: number;

	constructor(bytes: Uint8Array | ArrayLike<number> = new Uint8Array(), subtype: number = Binary.SUBTYPE_DEFAULT) {
		super();
		this.bytes = bytes instanceof Uint8Array ? bytes : Uint8Array.from(bytes);
		this.subtype = subtype;
		// biome-ignore lint/correctness/noConstructorReturn: values are compared by class too, so a UUID is of one class wherever it comes from
		if (subtype === Binary.SUBTYPE_UUID && bytes.length === 16 && new.target === Binary) return new UUID(this.bytes);
	}

	/** Only known to scripts: bytes are never kept in larger pieces. */
	static readonly BUFFER_SIZE = 256;
	static readonly SUBTYPE_DEFAULT = 0;
	static readonly SUBTYPE_FUNCTION = 1;
	static readonly SUBTYPE_BYTE_ARRAY = 2;
	static readonly SUBTYPE_UUID_OLD = 3;
	static readonly SUBTYPE_UUID = 4;
	static readonly SUBTYPE_MD5 = 5;
	static readonly SUBTYPE_ENCRYPTED = 6;
	static readonly SUBTYPE_COLUMN = 7;
	static readonly SUBTYPE_SENSITIVE = 8;
	static readonly SUBTYPE_VECTOR = 9;
	static readonly SUBTYPE_USER_DEFINED = 128;

	/** The first byte of a vector: what its elements are. The second counts the unused bits of the last byte. */
	static readonly VECTOR_TYPE = Object.freeze({ Int8: 0x03, Float32: 0x27, PackedBit: 0x10 });

	static createFromBase64(base64: string, subtype?: number): Binary {
		return new Binary(fromBase64(base64), subtype);
	}

	static createFromHexString(hex: string, subtype?: number): Binary {
		return new Binary(fromHex(hex), subtype);
	}

	static fromInt8Array(values: Int8Array): Binary {
		return vector(Binary.VECTOR_TYPE.Int8, 0, new Uint8Array(values.buffer, values.byteOffset, values.length));
	}

	static fromFloat32Array(values: Float32Array): Binary {
		const bytes = new Uint8Array(4 * values.length);
		const view = new DataView(bytes.buffer);
		for (const [i, value] of values.entries()) view.setFloat32(4 * i, value, true);
		return vector(Binary.VECTOR_TYPE.Float32, 0, bytes);
	}

	/** Bits in bytes, the highest first; `padding` of the last byte's low bits are unused. */
	static fromPackedBits(bytes: Uint8Array, padding = 0): Binary {
		return vector(Binary.VECTOR_TYPE.PackedBit, padding, bytes);
	}

	static fromBits(bits: ArrayLike<number>): Binary {
		const bytes = new Uint8Array(Math.ceil(bits.length / 8));
		for (let i = 0; i < bits.length; i++) if (bits[i]) bytes[i >> 3] |= 128 >> (i & 7);
		return Binary.fromPackedBits(bytes, 8 * bytes.length - bits.length);
	}

	toInt8Array(): Int8Array {
		return new Int8Array(elements(this, Binary.VECTOR_TYPE.Int8));
	}

	toFloat32Array(): Float32Array {
		const bytes = elements(this, Binary.VECTOR_TYPE.Float32);
		const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
		return Float32Array.from({ length: bytes.length / 4 }, (_, i) => view.getFloat32(4 * i, true));
	}

	toPackedBits(): Uint8Array {
		return elements(this, Binary.VECTOR_TYPE.PackedBit).slice();
	}

	toBase64(): string {
		return toBase64(this.bytes);
	}

	/** Base64, after the subtype unless that is the ordinary one: two values never share a text. */
	override toString(): string {
		return this.subtype === Binary.SUBTYPE_DEFAULT ? this.toBase64() : `${this.subtype}:${this.toBase64()}`;
	}

	toJSON(): unknown {
		return { $binary: { base64: this.toBase64(), subType: this.subtype.toString(16).padStart(2, '0') } };
	}

	inspect(): string {
		return `Binary.createFromBase64("${this.toBase64()}", ${this.subtype})`;
	}
}

function vector(type: number, padding: number, elements: Uint8Array): Binary {
	if (!(padding >= 0 && padding <= (elements.length ? 7 : 0)))
		throw new BSONError('A vector leaves 0 to 7 bits of its last byte unused');
	const bytes = new Uint8Array(2 + elements.length);
	bytes[0] = type;
	bytes[1] = padding;
	bytes.set(elements, 2);
	return new Binary(bytes, Binary.SUBTYPE_VECTOR);
}

function elements({ bytes, subtype }: Binary, type: number): Uint8Array {
	if (
		subtype !== Binary.SUBTYPE_VECTOR ||
		bytes[0] !== type ||
		(type === Binary.VECTOR_TYPE.Float32 && bytes.length % 4 !== 2)
	)
		throw new BSONError('This Binary is no vector of that type');
	return bytes.subarray(2);
}

export class UUID extends Binary {
	/** A new random one, or that of 32 hexadecimal digits with or without dashes, or of 16 bytes. */
	constructor(id?: string | Uint8Array | UUID) {
		super(readUUID(id), Binary.SUBTYPE_UUID);
	}

	static isValid(id: unknown): boolean {
		return (
			id instanceof UUID ||
			(typeof id === 'string' && uuidForm.test(id)) ||
			(id instanceof Uint8Array && id.length === 16)
		);
	}

	static generate(): Uint8Array {
		const bytes = crypto.getRandomValues(new Uint8Array(16));
		bytes[6] = (bytes[6] & 0x0f) | 0x40;
		bytes[8] = (bytes[8] & 0x3f) | 0x80;
		return bytes;
	}

	/** The lower-case form with dashes. */
	toHexString(): string {
		return toHex(this.bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
	}

	override toString(): string {
		return this.toHexString();
	}

	override inspect(): string {
		return `new UUID("${this.toHexString()}")`;
	}
}

function readUUID(id: string | Uint8Array | UUID | undefined): Uint8Array {
	if (id === undefined) return UUID.generate();
	if (id instanceof UUID) return id.bytes;
	if (!UUID.isValid(id)) throw new BSONError('A UUID is 32 hexadecimal digits, with or without dashes, or 16 bytes');
	return typeof id === 'string' ? fromHex(id.replaceAll('-', '')) : id;
}
