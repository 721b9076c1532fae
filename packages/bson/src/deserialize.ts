import { setField } from '@gannet/gannet-utils';
import { Binary } from './binary';
import { BSONError } from './bson-error';
import { BSONType } from './bson-type';
import { Decimal128 } from './decimal128';
import { dateOf } from './distant-dates';
import type { Document } from './document';
import { maxDepth } from './limits';
import { Long } from './long';
import { Double, Int32, isInt32 } from './numbers';
import { ObjectId } from './object-id';
import { BSONRegExp, BSONSymbol, Code, DBRef, MaxKey, MinKey, toRegExp } from './other-values';
import { isTextAt, readText, shortText } from './read-text';
import { Timestamp } from './timestamp';
import { rememberWholeDoubles, type WholeDoubles } from './whole-doubles';

export interface DeserializeOptions {
	/** Gives numbers, symbols and (with `promoteLongs`) 64-bit integers as plain values; true by default. */
	promoteValues?: boolean;
	/** Gives 64-bit integers as numbers where a number holds them exactly; true by default. */
	promoteLongs?: boolean;
	/** Gives binary data of the ordinary subtype as bytes. */
	promoteBuffers?: boolean;
	/** Gives 64-bit integers as bigints. */
	useBigInt64?: boolean;
	/** Gives all regular expressions as BSONRegExp, not only those that JavaScript can't hold. */
	bsonRegExp?: boolean;
	/** Leaves documents inside the document as the bytes they are. */
	raw?: boolean;
	/** Names of fields in which documents are left as bytes. */
	fieldsAsRaw?: Readonly<Record<string, boolean>>;
	/** Refuses text that is no UTF-8; true by default. */
	enableUtf8Validation?: boolean;
}

export function deserialize(bytes: Uint8Array, options: DeserializeOptions = {}): Document {
	const reader = new Reader(bytes, options);
	const size = reader.documentSize(0, bytes.length);
	if (size !== bytes.length) throw new BSONError(`The document ends before its ${bytes.length} bytes do`, size);
	return reader.document(0, size, 1, options.raw ?? false);
}

/** The fields of a document and of those inside it as maps, which keep the order even of names that are numbers. */
export function deserializeToMap(bytes: Uint8Array, options: DeserializeOptions = {}): Map<string, unknown> {
	const reader = new Reader(bytes, options, true);
	return reader.map(0, reader.documentSize(0, bytes.length), 1);
}

/** The documents of an encoded list, each decoded when it is asked for. Many come quicker so than one by one. */
export function* readDocuments(list: Uint8Array, options: DeserializeOptions = {}): Generator<Document, undefined> {
	const reader = new Reader(list, options);
	const end = reader.open(0, reader.documentSize(0, list.length), 1);
	while (reader.at < end) {
		if (list[reader.at++] !== BSONType.object)
			throw new BSONError('A list of documents holds something else', reader.at - 1);
		reader.skipName(end);
		yield reader.document(reader.at, reader.documentSize(reader.at, end), 1, options.raw ?? false);
	}
}

/** The bytes of records that are ids: the server tells ids by their order, too. */
const idBytes = new WeakMap<object, Uint8Array>();

/**
 * An id as a query can ask for it. One that was read as a record comes as a map, since a record puts names that are
 * numbers first.
 */
export function idInOrder(id: unknown): unknown {
	const bytes = typeof id === 'object' && id !== null && idBytes.get(id);
	return bytes ? deserializeToMap(bytes, { promoteValues: false, bsonRegExp: true, enableUtf8Validation: false }) : id;
}

/** Names that were read lately, each at its hash: most documents have the names of the one before. */
const knownNames = new Array<string>(4096).fill('');

export class Reader {
	readonly bytes: Uint8Array;
	readonly view: DataView;
	readonly options: DeserializeOptions;
	readonly promoteValues: boolean;
	readonly promoteLongs: boolean;
	readonly strictText: boolean;
	/** Where the next value begins. */
	at = 0;

	constructor(
		bytes: Uint8Array,
		options: DeserializeOptions,
		readonly makesMaps = false,
	) {
		this.bytes = bytes;
		this.view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
		this.options = options;
		this.promoteValues = options.promoteValues ?? true;
		this.promoteLongs = this.promoteValues && (options.promoteLongs ?? true);
		this.strictText = options.enableUtf8Validation ?? true;
	}

	/** The length that a document gives itself, once it is known to lie within the bytes. */
	documentSize(start: number, end: number): number {
		if (end - start < 5) throw new BSONError('A document ends too early', start);
		const size = this.view.getInt32(start, true);
		if (size < 5 || size > end - start) throw new BSONError(`A document can't be ${size} bytes long here`, start);
		if (this.bytes[start + size - 1] !== 0) throw new BSONError('A document lacks its closing zero', start + size - 1);
		return size;
	}

	document(start: number, size: number, depth: number, raw: boolean): Document {
		const document: Document = {};
		let wholeDoubles: WholeDoubles | undefined;
		const end = this.open(start, size, depth);
		while (this.at < end) {
			const type = this.view.getInt8(this.at++);
			const name = this.name(end);
			const start = this.at;
			const value = this.value(type, end, depth, raw || this.options.fieldsAsRaw?.[name] === true);
			setField(document, name, value);
			if (type === BSONType.double && isInt32(value)) {
				wholeDoubles ??= {};
				setField(wholeDoubles, name, value);
			}
			if (type === BSONType.object && name === '_id') idBytes.set(value as object, this.bytes.slice(start, this.at));
		}
		this.at = end + 1;
		if (wholeDoubles) rememberWholeDoubles(document, wholeDoubles);
		return document;
	}

	map(start: number, size: number, depth: number): Map<string, unknown> {
		const map = new Map<string, unknown>();
		const end = this.open(start, size, depth);
		while (this.at < end) {
			const type = this.view.getInt8(this.at++);
			map.set(this.name(end), this.value(type, end, depth, false));
		}
		this.at = end + 1;
		return map;
	}

	array(start: number, size: number, depth: number, raw: boolean): unknown[] {
		const array: unknown[] = [];
		let wholeDoubles: WholeDoubles | undefined;
		const end = this.open(start, size, depth);
		while (this.at < end) {
			const type = this.view.getInt8(this.at++);
			this.skipName(end); // the order is the array's, whatever its indexes say
			const value = this.value(type, end, depth, raw);
			if (type === BSONType.double && isInt32(value)) {
				wholeDoubles ??= {};
				wholeDoubles[array.length] = value;
			}
			array.push(value);
		}
		this.at = end + 1;
		if (wholeDoubles) rememberWholeDoubles(array, wholeDoubles);
		return array;
	}

	open(start: number, size: number, depth: number): number {
		if (depth > maxDepth) throw new BSONError(`Documents nest deeper than ${maxDepth} levels`, start);
		this.at = start + 4;
		return start + size - 1;
	}

	/** Moves over `count` bytes and gives their start. */
	take(count: number, end: number): number {
		const start = this.at;
		if (count < 0 || count > end - start) throw new BSONError(`A value can't be ${count} bytes long here`, start);
		this.at = start + count;
		return start;
	}

	skipName(end: number) {
		const start = this.at;
		while (this.bytes[this.at++] !== 0);
		if (this.at > end) throw new BSONError('A name lacks its closing zero', start);
	}

	name(end: number): string {
		const { bytes, at: start } = this;
		let at = start;
		let hash = 0;
		for (let byte = bytes[at]; byte !== 0; byte = bytes[++at]) hash = (hash * 31 + byte) | 0;
		if (at >= end) throw new BSONError('A name lacks its closing zero', start);
		this.at = at + 1;

		const slot = hash & (knownNames.length - 1);
		const known = knownNames[slot];
		if (known.length === at - start && isTextAt(bytes, start, known)) return known;
		const name = readText(bytes, start, at, this.strictText);
		const isASCII = name.length === at - start;
		if (isASCII && name.length <= shortText) knownNames[slot] = name;
		return name;
	}

	int32(end: number): number {
		return this.view.getInt32(this.take(4, end), true);
	}

	text(end: number): string {
		const start = this.skipText(end);
		return this.textAt(start, this.at - 1);
	}

	/** Moves behind a text and its closing zero, and gives its start. */
	skipText(end: number): number {
		const length = this.int32(end);
		if (length < 1) throw new BSONError(`A text can't be ${length} bytes long`, this.at - 4);
		const start = this.take(length, end);
		if (this.bytes[this.at - 1] !== 0) throw new BSONError('A text lacks its closing zero', this.at - 1);
		return start;
	}

	textAt(start: number, end: number): string {
		return readText(this.bytes, start, end, this.strictText);
	}

	value(type: number, end: number, depth: number, raw: boolean): unknown {
		switch (type) {
			case BSONType.string:
				return this.text(end);
			case BSONType.int: {
				const value = this.int32(end);
				return this.promoteValues ? value : new Int32(value);
			}
			case BSONType.double: {
				const value = this.view.getFloat64(this.take(8, end), true);
				return this.promoteValues ? value : new Double(value);
			}
			case BSONType.objectId: {
				const start = this.take(12, end);
				return new ObjectId(this.bytes.subarray(start, start + 12));
			}
			case BSONType.bool: {
				const byte = this.bytes[this.take(1, end)];
				if (byte > 1) throw new BSONError(`A boolean is 0 or 1, not ${byte}`, this.at - 1);
				return byte === 1;
			}
			case BSONType.date: {
				const start = this.take(8, end);
				const date = new Date(this.view.getInt32(start + 4, true) * 2 ** 32 + this.view.getUint32(start, true));
				return Number.isNaN(date.getTime()) ? dateOf(this.view.getBigInt64(start, true)) : date;
			}
			case BSONType.null:
				return null;
			case BSONType.undefined:
				return undefined;
			case BSONType.object: {
				const start = this.at;
				const size = this.documentSize(start, end);
				if (raw) return this.bytes.subarray(this.take(size, end), this.at);
				if (this.makesMaps) {
					const map = this.map(start, size, depth + 1);
					const reference = map.has('$ref') && DBRef.fromDocument(Object.fromEntries(map));
					return reference instanceof DBRef ? reference : map;
				}
				return DBRef.fromDocument(this.document(start, size, depth + 1, raw));
			}
			case BSONType.array:
				return this.array(this.at, this.documentSize(this.at, end), depth + 1, raw);
			case BSONType.long:
				return this.long(end);
			case BSONType.decimal: {
				const start = this.take(16, end);
				return new Decimal128(this.view.getBigUint64(start, true), this.view.getBigUint64(start + 8, true));
			}
			case BSONType.binData:
				return this.binary(end);
			case BSONType.timestamp: {
				const start = this.take(8, end);
				return new Timestamp({ t: this.view.getUint32(start + 4, true), i: this.view.getUint32(start, true) });
			}
			case BSONType.regex:
				return this.regularExpression(this.name(end), this.name(end));
			case BSONType.javascript:
				return new Code(this.text(end));
			case BSONType.javascriptWithScope:
				return this.codeWithScope(end, depth);
			case BSONType.symbol: {
				const text = this.text(end);
				return this.promoteValues ? text : new BSONSymbol(text);
			}
			case BSONType.dbPointer: {
				const collection = this.text(end);
				const start = this.take(12, end);
				return new DBRef(collection, new ObjectId(this.bytes.subarray(start, start + 12)));
			}
			case BSONType.minKey:
				return new MinKey();
			case BSONType.maxKey:
				return new MaxKey();
			default:
				throw new BSONError(`There is no type ${type}`, this.at);
		}
	}

	long(end: number): unknown {
		const start = this.take(8, end);
		if (this.promoteLongs && !this.options.useBigInt64) {
			const number = this.view.getInt32(start + 4, true) * 2 ** 32 + this.view.getUint32(start, true);
			if (Number.isSafeInteger(number)) return number;
		}
		const value = this.view.getBigInt64(start, true);
		return this.options.useBigInt64 ? value : new Long(value);
	}

	binary(end: number): Binary | Uint8Array {
		let length = this.int32(end);
		const subtype = this.bytes[this.take(1, end)];
		if (subtype === Binary.SUBTYPE_BYTE_ARRAY) {
			const inner = this.int32(end);
			if (inner !== length - 4)
				throw new BSONError(`Binary data in ${length} bytes can't be ${inner} bytes long`, this.at - 4);
			length = inner;
		}
		const bytes = this.bytes.slice(this.take(length, end), this.at); // a copy, so that the answer it came in can go
		return this.options.promoteBuffers && subtype === Binary.SUBTYPE_DEFAULT ? bytes : new Binary(bytes, subtype);
	}

	regularExpression(pattern: string, options: string): RegExp | BSONRegExp {
		const expression = BSONRegExp.fromStored(pattern, options);
		return (!this.options.bsonRegExp && toRegExp(expression)) || expression;
	}

	codeWithScope(end: number, depth: number): Code {
		const start = this.at;
		const size = this.int32(end);
		const code = this.text(end);
		const scopeSize = this.documentSize(this.at, end);
		if (this.at + scopeSize !== start + size)
			throw new BSONError(`Code with its scope can't be ${size} bytes long here`, start);
		return new Code(code, this.document(this.at, scopeSize, depth + 1, false));
	}
}
