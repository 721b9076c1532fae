import { type Document, deserialize, Timestamp } from '@gannet/bson';
import { VeltoParseError } from '../../errors';
import type { BSONOptions } from '../bson-options';

const type = { double: 1, text: 2, document: 3, array: 4, boolean: 8, int32: 16, timestamp: 17, int64: 18 } as const;

/** Lengths of the values that always have the same. */
const fixedLengths = new Map<number, number>([
	[type.double, 8],
	[6, 0], // undefined
	[7, 12], // ObjectId
	[type.boolean, 1],
	[9, 8], // date
	[10, 0], // null
	[type.int32, 4],
	[type.timestamp, 8],
	[type.int64, 8],
	[19, 16], // Decimal128
	[127, 0], // MaxKey
	[255, 0], // MinKey
]);

/**
 * An encoded document whose fields are found without decoding it: of most replies the driver needs two or three fields, and
 * the rest may be large or wanted as it is.
 */
export class RawDocument {
	readonly bytes: Buffer;
	/** Where each field's type stands, and its value. */
	private readonly fields = new Map<string, { type: number; start: number; end: number }>();

	constructor(bytes: Uint8Array) {
		this.bytes = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
		if (bytes.length < 5 || this.bytes.readInt32LE(0) !== bytes.length || bytes[bytes.length - 1] !== 0) {
			throw new VeltoParseError('The server sent a document with a wrong length');
		}
		let position = 4;
		const last = bytes.length - 1;
		while (position < last) {
			const fieldType = bytes[position++] as number;
			const nameEnd = this.findZero(position);
			const name = this.bytes.toString('latin1', position, nameEnd);
			const start = nameEnd + 1;
			position = start + this.valueLength(fieldType, start);
			if (position > last) throw new VeltoParseError(`The server sent a document that breaks off in field ${name}`);
			this.fields.set(name, { type: fieldType, start, end: position });
		}
	}

	private findZero(from: number): number {
		const position = this.bytes.indexOf(0, from);
		if (position === -1) throw new VeltoParseError('The server sent a document that breaks off');
		return position;
	}

	private valueLength(fieldType: number, start: number): number {
		const fixed = fixedLengths.get(fieldType);
		if (fixed !== undefined) return fixed;
		if (fieldType === 11) return this.findZero(this.findZero(start) + 1) + 1 - start; // regular expression: two texts
		if (start + 4 > this.bytes.length) throw new VeltoParseError('The server sent a document that breaks off');
		const length = this.bytes.readInt32LE(start);
		if (length < 0) throw new VeltoParseError('The server sent a value with a negative length');
		switch (fieldType) {
			case type.text:
			case 13: // code
			case 14: // symbol
				return length + 4;
			case type.document:
			case type.array:
			case 15: // code with scope
				return length;
			case 5: // binary
				return length + 5;
			case 12: // reference
				return length + 16;
			default:
				throw new VeltoParseError(`The server sent a value of the unknown type ${fieldType}`);
		}
	}

	has(name: string): boolean {
		return this.fields.has(name);
	}

	/** The number in a field; booleans count as 0 and 1. */
	number(name: string): number | undefined {
		const field = this.fields.get(name);
		switch (field?.type) {
			case type.double:
				return this.bytes.readDoubleLE(field.start);
			case type.int32:
				return this.bytes.readInt32LE(field.start);
			case type.int64:
				return Number(this.bytes.readBigInt64LE(field.start));
			case type.boolean:
				return this.bytes[field.start];
			default:
				return undefined;
		}
	}

	bigint(name: string): bigint | undefined {
		const field = this.fields.get(name);
		if (field?.type === type.int64) return this.bytes.readBigInt64LE(field.start);
		const number = this.number(name);
		return number === undefined ? undefined : BigInt(number);
	}

	text(name: string): string | undefined {
		const field = this.fields.get(name);
		return field?.type === type.text ? this.bytes.toString('utf8', field.start + 4, field.end - 1) : undefined;
	}

	timestamp(name: string): Timestamp | undefined {
		const field = this.fields.get(name);
		if (field?.type !== type.timestamp) return undefined;
		return new Timestamp({ i: this.bytes.readUInt32LE(field.start), t: this.bytes.readUInt32LE(field.start + 4) });
	}

	/** The bytes of a document or list. */
	encoded(name: string): Buffer | undefined {
		const field = this.fields.get(name);
		if (field?.type !== type.document && field?.type !== type.array) return undefined;
		return this.bytes.subarray(field.start, field.end);
	}

	document(name: string): RawDocument | undefined {
		const bytes = this.encoded(name);
		return bytes && new RawDocument(bytes);
	}

	decode(options?: BSONOptions): Document {
		// servers cut off long texts of errors after so many bytes, which may be in the middle of a character
		const isFailure = this.number('ok') === 0 || this.has('writeErrors') || this.has('writeConcernError');
		return deserialize(this.bytes, isFailure ? { ...options, enableUtf8Validation: false } : options);
	}
}

/** Where each document of an encoded list begins and ends, as flat pairs. */
export function documentsOf(list: Buffer): number[] {
	const bounds: number[] = [];
	const last = list.length - 1;
	let position = 4;
	while (position < last) {
		const start = list.indexOf(0, position) + 1;
		if (list[position] !== type.document || start === 0 || start + 4 > last) {
			throw new VeltoParseError('The server sent a batch that holds something other than documents');
		}
		position = start + list.readInt32LE(start);
		if (position <= start || position > last) throw new VeltoParseError('The server sent a batch that breaks off');
		bounds.push(start, position);
	}
	return bounds;
}
