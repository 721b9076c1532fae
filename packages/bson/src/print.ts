import { BSONType } from './bson-type';
import { ByteWriter } from './byte-writer';
import { type DeserializeOptions, Reader } from './deserialize';
import { lastReadableDate, serialize } from './ejson';
import { Double } from './numbers';
import { toHex } from './text-encoding';

/**
 * How Extended JSON is written. "canonical" keeps every type. "default" does too, but for whole numbers of 32 bits, doubles
 * and usual dates, which stand there as people write them. "relaxed" also has plain 64-bit integers.
 */
export type EJSONFormat = 'canonical' | 'default' | 'relaxed';

/**
 * The Extended JSON of an encoded document, in lines that are indented by two blanks, as UTF-8. Made from the bytes, it is
 * quick, and every field keeps its place. Without `enableUtf8Validation` it has "\ufffd" for what is no UTF-8.
 */
export function print(
	document: Uint8Array,
	format: EJSONFormat,
	{ enableUtf8Validation }: Pick<DeserializeOptions, 'enableUtf8Validation'> = {},
): Uint8Array {
	return ByteWriter.use(writer => {
		const reader = new Reader(document, { promoteValues: false, bsonRegExp: true, enableUtf8Validation });
		new Printer(reader, writer, format).fields(reader.documentSize(0, document.length), 1, '{}');
		return writer.take();
	});
}

const [lineFeed, blank, quote, backslash] = [10, 32, 34, 92];

class Printer {
	readonly #reader: Reader;
	readonly #writer: ByteWriter;
	readonly #format: EJSONFormat;

	constructor(reader: Reader, writer: ByteWriter, format: EJSONFormat) {
		this.#reader = reader;
		this.#writer = writer;
		this.#format = format;
	}

	/** Prints the document or list that begins here. */
	fields(size: number, depth: number, brackets: '{}' | '[]') {
		const reader = this.#reader;
		const writer = this.#writer;
		const end = reader.open(reader.at, size, depth);
		writer.utf8(brackets[0]);
		for (let isFirst = true; reader.at < end; isFirst = false) {
			if (!isFirst) writer.utf8(',');
			this.#breakLine(depth);
			const type = reader.view.getInt8(reader.at++);
			const nameStart = reader.at;
			reader.skipName(end);
			if (brackets === '{}') {
				this.#text(nameStart, reader.at - 1);
				writer.utf8(': ');
			}
			this.#value(type, end, depth);
		}
		reader.at = end + 1;
		if (size > 5) this.#breakLine(depth - 1);
		writer.utf8(brackets[1]);
	}

	#value(type: number, end: number, depth: number) {
		const reader = this.#reader;
		const writer = this.#writer;
		const format = this.#format;
		switch (type) {
			case BSONType.string: {
				const start = reader.skipText(end);
				this.#text(start, reader.at - 1);
				break;
			}
			case BSONType.int: {
				const digits = String(reader.int32(end));
				if (format === 'canonical') this.#wrap('$numberInt', `"${digits}"`, depth);
				else writer.utf8(digits);
				break;
			}
			case BSONType.double: {
				const value = reader.view.getFloat64(reader.take(8, end), true);
				if (format !== 'canonical' && Number.isFinite(value) && !Object.is(value, -0)) writer.utf8(plainDouble(value));
				else this.#wrap('$numberDouble', `"${serialize(new Double(value), { relaxed: false }).$numberDouble}"`, depth);
				break;
			}
			case BSONType.long: {
				const digits = String(reader.view.getBigInt64(reader.take(8, end), true));
				if (format === 'relaxed') writer.utf8(digits);
				else this.#wrap('$numberLong', `"${digits}"`, depth);
				break;
			}
			case BSONType.date:
				this.#date(reader.view.getBigInt64(reader.take(8, end), true), depth);
				break;
			case BSONType.objectId: {
				const start = reader.take(12, end);
				this.#wrap('$oid', `"${toHex(reader.bytes, start, start + 12)}"`, depth);
				break;
			}
			case BSONType.bool:
				writer.utf8(String(reader.value(type, end, depth, false)));
				break;
			case BSONType.undefined:
				this.#wrap('$undefined', 'true', depth);
				break;
			case BSONType.object:
				this.fields(reader.documentSize(reader.at, end), depth + 1, '{}');
				break;
			case BSONType.array:
				this.fields(reader.documentSize(reader.at, end), depth + 1, '[]');
				break;
			case BSONType.javascriptWithScope:
				this.#codeWithScope(end, depth);
				break;
			default:
				this.#json(serialize(reader.value(type, end, depth, false), { relaxed: false }), depth);
		}
	}

	#date(time: bigint, depth: number) {
		if (this.#format === 'canonical' || time < 0 || time > lastReadableDate) {
			this.#json({ $date: { $numberLong: String(time) } }, depth);
			return;
		}
		const text = new Date(Number(time)).toISOString();
		this.#wrap('$date', `"${this.#format === 'relaxed' ? text.replace('.000Z', 'Z') : text}"`, depth);
	}

	#codeWithScope(end: number, depth: number) {
		const reader = this.#reader;
		const writer = this.#writer;
		reader.take(4, end);
		writer.utf8('{');
		this.#breakLine(depth + 1);
		writer.utf8('"$code": ');
		const start = reader.skipText(end);
		this.#text(start, reader.at - 1);
		writer.utf8(',');
		this.#breakLine(depth + 1);
		writer.utf8('"$scope": ');
		this.fields(reader.documentSize(reader.at, end), depth + 2, '{}');
		this.#breakLine(depth);
		writer.utf8('}');
	}

	/** A document of one field, whose value is given as JSON. */
	#wrap(name: string, json: string, depth: number) {
		this.#writer.utf8('{');
		this.#breakLine(depth + 1);
		this.#writer.utf8(`"${name}": ${json}`);
		this.#breakLine(depth);
		this.#writer.utf8('}');
	}

	#json(value: unknown, depth: number) {
		this.#writer.utf8(JSON.stringify(value, null, 2).replaceAll('\n', `\n${'  '.repeat(depth)}`));
	}

	#breakLine(depth: number) {
		const writer = this.#writer;
		writer.reserve(2 * depth + 1);
		writer.bytes[writer.end++] = lineFeed;
		for (let count = 2 * depth; count > 0; count--) writer.bytes[writer.end++] = blank;
	}

	/** Copies the bytes of a text. Where JSON has another form for some of them, it makes the whole. */
	#text(start: number, end: number) {
		const reader = this.#reader;
		const writer = this.#writer;
		const { bytes } = reader;
		writer.reserve(end - start + 2);
		const target = writer.bytes;
		let to = writer.end;
		target[to++] = quote;
		for (let at = start; at < end; at++) {
			const byte = bytes[at];
			if (byte < blank || byte > 0x7f || byte === quote || byte === backslash) {
				writer.utf8(JSON.stringify(reader.textAt(start, end)));
				return;
			}
			target[to++] = byte;
		}
		target[to++] = quote;
		writer.end = to;
	}
}

/** The usual form, unless that would have the digits of a 64-bit integer, but rounded. */
const plainDouble = (value: number) =>
	Math.abs(value) > Number.MAX_SAFE_INTEGER ? value.toExponential() : String(value);
