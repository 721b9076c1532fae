/*
 * Writes a document as BSON in one pass over its values, into a writer that is handed down through
 * all the functions. A container writes its fields one by one, each field picks its type from the
 * value, and a value that is itself a container starts the same again one level deeper. Lengths
 * stand before content whose size isn't known yet, so a zero holds their place until the content
 * is written. The type and name of a field go out just before its value, and a field that is left
 * out writes nothing at all.
 */
import type { AnyBSONValue } from './any-bson-value';
import { BSONError } from './bson-error';
import { BSONType } from './bson-type';
import { BSONValue } from './bson-value';
import { ByteWriter } from './byte-writer';
import { timeOf } from './distant-dates';
import type { Document } from './document';
import { checkDepth } from './limits';
import { isInt32 } from './numbers';
import { BSONRegExp, type Code } from './other-values';
import { typeName } from './type-name';
import { asItWasRead, wholeDoublesOf } from './whole-doubles';

export interface SerializeOptions {
	/** Refuses names that begin with "$" or hold a ".". */
	checkKeys?: boolean;
	/** Writes functions as Code; they are left out otherwise. */
	serializeFunctions?: boolean;
	/** Leaves undefined fields out; they are written as null otherwise. */
	ignoreUndefined?: boolean;
}

export function serialize(document: Document, options: SerializeOptions = {}): Uint8Array {
	return ByteWriter.use(writer => {
		writeRoot(writer, document, options);
		return writer.take();
	});
}

/** How many bytes `serialize` makes of the document. */
export function calculateObjectSize(document: Document, options: SerializeOptions = {}): number {
	// Does the whole work of writing, so it takes as long as `serialize` and throws the same
	// errors; only the bytes aren't taken out.
	return ByteWriter.use(writer => {
		writeRoot(writer, document, options);
		return writer.end;
	});
}

/**
 * The root has no type byte that could tell an array or a single value from a document, so these
 * are refused. Unlike that of a class instance in a field, a `toBSON` method of the root isn't
 * called.
 */
function writeRoot(writer: ByteWriter, document: Document, options: SerializeOptions) {
	if (document === null || typeof document !== 'object' || Array.isArray(document) || document instanceof BSONValue)
		throw new BSONError('Only a document can be written as BSON');
	const type = isPlain(document) ? 'Object' : typeName(document);
	if (type === 'Map') writeMap(writer, document as Map<unknown, unknown>, options, 1);
	else if (type === 'Object') writeDocument(writer, document, options, 1);
	else throw new BSONError(`A value of the type ${type} can't be written as a document`);
}

function writeDocument(writer: ByteWriter, document: Document, options: SerializeOptions, depth: number) {
	const start = openDocument(writer, depth);
	// `writeElement` sees only a number and makes an int of 5. Where there is a record for this
	// very object, its values therefore pass through `asItWasRead` before a type is chosen.
	const wholeDoubles = wholeDoublesOf(document);
	for (const name of Object.keys(document)) {
		const value = document[name];
		writeField(writer, name, wholeDoubles ? asItWasRead(wholeDoubles, name, value) : value, options, depth);
	}
	closeDocument(writer, start);
}

/** A document whose fields keep their order even where their names are numbers. */
function writeMap(writer: ByteWriter, map: Map<unknown, unknown>, options: SerializeOptions, depth: number) {
	const start = openDocument(writer, depth);
	for (const [name, value] of map) writeField(writer, String(name), value, options, depth);
	closeDocument(writer, start);
}

function writeArray(writer: ByteWriter, array: readonly unknown[], options: SerializeOptions, depth: number) {
	const start = openDocument(writer, depth);
	const wholeDoubles = wholeDoublesOf(array);
	for (let i = 0; i < array.length; i++) {
		// An unchanged end shows that the field wrote nothing, as with undefined under
		// `ignoreUndefined` or a function that isn't serialized. Of [1, undefined, 3], the second
		// then becomes null under the name "1", and 3 keeps the name "2".
		const before = writer.end;
		const value = wholeDoubles ? asItWasRead(wholeDoubles, i, array[i]) : array[i];
		writeField(writer, String(i), value, options, depth);
		// What is left out of a document still has its place in an array.
		if (writer.end === before) writer.head(BSONType.null, String(i));
	}
	closeDocument(writer, start);
}

function openDocument(writer: ByteWriter, depth: number): number {
	checkDepth(depth);
	const start = writer.end;
	writer.int32(0);
	return start;
}

/**
 * The length counts its own four bytes and the closing zero, so the zero has to be written first.
 * An empty document has the length 5.
 */
function closeDocument(writer: ByteWriter, start: number) {
	writer.reserve(1);
	writer.byte(0);
	writer.setInt32(start, writer.end - start);
}

function writeField(writer: ByteWriter, name: string, value: unknown, options: SerializeOptions, depth: number) {
	// Comes before the test for undefined: a forbidden name is refused even if its field would be
	// left out.
	if (options.checkKeys && (name.startsWith('$') || name.includes('.')))
		throw new BSONError(`The name ${JSON.stringify(name)} begins with "$" or holds a "."`);
	if (value === undefined) {
		if (!options.ignoreUndefined) writer.head(BSONType.null, name);
	} else writeElement(writer, name, value, options, depth);
}

function writeElement(
	writer: ByteWriter,
	name: string,
	value: unknown,
	options: SerializeOptions,
	depth: number,
): void {
	switch (typeof value) {
		case 'string':
			writer.head(BSONType.string, name);
			writer.text(value);
			return;
		case 'number':
			if (isInt32(value)) {
				writer.head(BSONType.int, name);
				writer.int32(value);
			} else {
				writer.head(BSONType.double, name);
				writer.float64(value);
			}
			return;
		case 'boolean':
			writer.head(BSONType.bool, name);
			writer.byte(value ? 1 : 0);
			return;
		case 'bigint':
			// `asIntN` wraps what is too large: 2n ** 63n turns into -(2n ** 63n), differs from
			// the value and is refused before anything of the field is written.
			if (BigInt.asIntN(64, value) !== value) throw new BSONError(`${value} doesn't fit into 64 bits`);
			writer.head(BSONType.long, name);
			writer.int64(value);
			return;
		case 'object':
			writeObject(writer, name, value, options, depth);
			return;
		case 'function':
			// A `toBSON` counts even where functions are otherwise left out.
			if ('toBSON' in value) writeElement(writer, name, (value.toBSON as () => unknown)(), options, depth);
			else if (options.serializeFunctions) {
				writer.head(BSONType.javascript, name);
				writer.text(String(value));
			}
			return;
		// Symbols end here, and so does undefined when a `toBSON` returns it; `writeField` catches
		// only that of a field.
		default:
			throw new BSONError(`A ${typeof value} can't be written as BSON`);
	}
}

function writeObject(writer: ByteWriter, name: string, value: object | null, options: SerializeOptions, depth: number) {
	if (value === null) {
		writer.head(BSONType.null, name);
		return;
	}
	if (Array.isArray(value)) {
		writer.head(BSONType.array, name);
		writeArray(writer, value, options, depth + 1);
		return;
	}
	// A document from outside may have a field `_bsontype`; only the class makes a BSON value.
	if (value instanceof BSONValue) {
		writeBSONValue(writer, name, value as AnyBSONValue, options, depth);
		return;
	}
	// Plain objects skip this, so a function named `toBSON` in one of them is a field like others.
	// After false, nothing has been written yet and the head is still due.
	if (!isPlain(value) && writeInstance(writer, name, value, options, depth)) return;
	writer.head(BSONType.object, name);
	writeDocument(writer, value, options, depth + 1);
}

/**
 * An object of another realm, such as a frame, has another `Object.prototype`. It isn't plain here
 * and is judged by its type name instead.
 */
function isPlain(value: object): boolean {
	const prototype = Object.getPrototypeOf(value);
	return prototype === Object.prototype || prototype === null;
}

/** Writes what the language's own classes hold; false for an object that is to be written as a document. */
function writeInstance(
	writer: ByteWriter,
	name: string,
	value: object,
	options: SerializeOptions,
	depth: number,
): boolean {
	if ('toBSON' in value && typeof value.toBSON === 'function') {
		writeElement(writer, name, value.toBSON(), options, depth);
		return true;
	}
	const type = typeName(value);
	switch (type) {
		case 'Date': {
			const time = timeOf(value as Date);
			if (time === undefined) throw new BSONError(`The date in ${JSON.stringify(name)} is invalid`);
			writer.head(BSONType.date, name);
			if (typeof time === 'bigint') writer.int64(time);
			else {
				// The low half goes first, then the high half, rounded down so that negative times
				// come out right. For -1 both halves are -1, which is -1 in 64 bits; a high half
				// cut to 0 would make it 4294967295. 2 ** 32 + 5 gives 5 and 1.
				writer.int32(time | 0);
				writer.int32(Math.floor(time / 2 ** 32));
			}
			return true;
		}
		case 'RegExp':
			writeBSONValue(writer, name, BSONRegExp.fromRegExp(value as RegExp), options, depth);
			return true;
		case 'Uint8Array':
			writeBinary(writer, name, value as Uint8Array, 0);
			return true;
		case 'Number':
		case 'String':
		case 'Boolean':
			writeElement(writer, name, value.valueOf(), options, depth);
			return true;
		case 'Map':
			writer.head(BSONType.object, name);
			writeMap(writer, value as Map<unknown, unknown>, options, depth + 1);
			return true;
		case 'Object':
			return false;
		default:
			throw new BSONError(`${JSON.stringify(name)} holds a value of the type ${type}, which can't be written as BSON`);
	}
}

function writeBSONValue(
	writer: ByteWriter,
	name: string,
	value: AnyBSONValue,
	options: SerializeOptions,
	depth: number,
) {
	switch (value._bsontype) {
		case 'ObjectId':
			writer.head(BSONType.objectId, name);
			writer.hex(value.hex);
			break;
		case 'Int32':
			writer.head(BSONType.int, name);
			writer.int32(value.value);
			break;
		// Stays a double even for a whole number such as 5, which as a plain number would become
		// an int.
		case 'Double':
			writer.head(BSONType.double, name);
			writer.float64(value.value);
			break;
		case 'Long':
			writer.head(BSONType.long, name);
			writer.int64(value.value);
			break;
		case 'Decimal128':
			writer.head(BSONType.decimal, name);
			writer.int64(value.low);
			writer.int64(value.high);
			break;
		case 'Binary':
			writeBinary(writer, name, value.bytes, value.subtype);
			break;
		case 'Timestamp':
			writer.head(BSONType.timestamp, name);
			// Both halves form one 64-bit number with its low end first, and `t` is the high half.
			writer.int32(value.i);
			writer.int32(value.t);
			break;
		case 'BSONRegExp':
			writer.head(BSONType.regex, name);
			// Both texts end at a zero byte and have no length before them, which is why the
			// constructor of BSONRegExp refuses NUL.
			writer.name(value.pattern);
			writer.name(value.options);
			break;
		case 'BSONSymbol':
			writer.head(BSONType.symbol, name);
			writer.text(value.value);
			break;
		case 'MinKey':
			writer.head(BSONType.minKey, name);
			break;
		case 'MaxKey':
			writer.head(BSONType.maxKey, name);
			break;
		case 'DBRef':
			writer.head(BSONType.object, name);
			// The names `$ref` and `$id` would fail the check of names, so it is off for the
			// reference and everything within it.
			writeDocument(writer, value.toJSON(), { ...options, checkKeys: false }, depth + 1);
			break;
		case 'Code':
			writeCode(writer, name, value, options, depth);
	}
}

function writeCode(writer: ByteWriter, name: string, { code, scope }: Code, options: SerializeOptions, depth: number) {
	if (!scope) {
		writer.head(BSONType.javascript, name);
		writer.text(code);
		return;
	}
	writer.head(BSONType.javascriptWithScope, name);
	// This length covers itself, the text and the scope, but not the head. The code "x" with an
	// empty scope gives 4 + 6 + 5 = 15. An empty scope is still a scope, as only null or undefined
	// takes the shorter form above.
	const start = writer.end;
	writer.int32(0);
	writer.text(code);
	writeDocument(writer, scope, options, depth + 1);
	writer.setInt32(start, writer.end - start);
}

function writeBinary(writer: ByteWriter, name: string, bytes: Uint8Array, subtype: number) {
	writer.head(BSONType.binData, name);
	// Subtype 2 repeats the length inside.
	writer.int32(bytes.length + (subtype === 2 ? 4 : 0));
	// The length before this byte doesn't count it. Three bytes of subtype 2 are written as 7, the
	// subtype, 3 and then the bytes.
	writer.byte(subtype);
	if (subtype === 2) writer.int32(bytes.length);
	writer.raw(bytes);
}
