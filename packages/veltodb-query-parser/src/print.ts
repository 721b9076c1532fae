import { type AnyBSONValue, BSONValue, type DBRef, toRegExp, UUID } from '@gannet/bson';
import { SORT_ORDERS } from '@gannet/shell-literal-parser';

/**
 * The text of a value in the shell's syntax, which the parser reads back. From an indent of 1 on each field and item has
 * a line of its own. An absent value has no text.
 */
export function toJSString(value: unknown, indent = 2): string | undefined {
	return value === undefined ? undefined : print(value, ' '.repeat(indent), '\n');
}

/** The same on one line. */
export function stringify(value: unknown): string | undefined {
	// Line feeds inside of texts are written as escapes, so only those of the layout are found.
	return toJSString(value, 1)?.replace(/\n( *)/g, (_, blanks) => (blanks.length > 2 ? ' ' : ''));
}

function print(value: unknown, indent: string, lineStart: string): string {
	switch (typeof value) {
		case 'string':
			return quote(value);
		case 'bigint':
			return `NumberLong('${value}')`;
		case 'number':
			return printNumber(value);
		case 'object':
			return value === null ? 'null' : printObject(value, indent, lineStart);
		default:
			return String(value);
	}
}

function printNumber(value: number): string {
	if (Object.is(value, -0)) return '-0';
	// Whole numbers get all their digits: rounded ones would be read as another number.
	return Number.isInteger(value) && Math.abs(value) < 1e21 ? String(BigInt(value)) : String(value);
}

function printObject(value: object, indent: string, lineStart: string): string {
	if (value instanceof BSONValue) return printBSONValue(value as AnyBSONValue);
	if (value instanceof Date) return printDate(value);
	if (value instanceof RegExp) return printCall('RegExp', value.source, value.flags.replace(/[^gimsu]/g, ''));
	// A map is printed as one: its fields stand in an order that a document wouldn't keep.
	if (value instanceof Map) return `new Map(${printObject([...value], indent, lineStart)})`;
	if (!Array.isArray(value)) return printFields(Object.entries(value), indent, lineStart);
	const items = value.map(item => print(item, indent, lineStart + indent));
	return printMembers('[]', items, indent, lineStart);
}

function printFields(fields: [name: string, value: unknown][], indent: string, lineStart: string): string {
	const inside = lineStart + indent;
	const members = fields.map(([name, value]) => {
		// A sort order is printed as a document: its fields stay in their order when it is read again.
		const isOrdered = value instanceof Map && SORT_ORDERS.includes(name);
		const text = isOrdered ? printFields([...value], indent, inside) : print(value, indent, inside);
		return `${printName(name)}: ${text}`;
	});
	return printMembers('{}', members, indent, lineStart);
}

function printMembers([open, close]: string, members: string[], indent: string, lineStart: string): string {
	if (members.length === 0) return open + close;
	const inside = lineStart + indent;
	return indent
		? `${open}${inside}${members.join(`,${inside}`)}${lineStart}${close}`
		: `${open}${members.join(', ')}${close}`;
}

function printDate(date: Date): string {
	if (Number.isNaN(date.getTime())) return `ISODate('${date}')`;
	const text = date.toISOString();
	// ISODate knows the years from 0 to 9999 only.
	return /^\d{4}-/.test(text) ? `ISODate('${text}')` : `new Date(${date.getTime()})`;
}

function printBSONValue(value: AnyBSONValue): string {
	switch (value._bsontype) {
		case 'Binary':
			return value instanceof UUID ? `UUID('${value}')` : `BinData(${value.subtype}, '${value.toBase64()}')`;
		case 'BSONRegExp':
			return printCall(toRegExp(value) ? 'RegExp' : 'BSONRegExp', value.pattern, value.options);
		case 'BSONSymbol':
			return `BSONSymbol(${quote(value.value)})`; // in the shell, `Symbol` is the language's
		case 'Code':
			return `Code(${quote(value.code)}${value.scope ? `,${print(value.scope, '', '')}` : ''})`;
		case 'DBRef':
			return printDBRef(value);
		case 'Decimal128':
			return `NumberDecimal('${value}')`;
		case 'Double':
			return `Double('${value}')`;
		case 'Int32':
			return `NumberInt('${value}')`;
		case 'Long':
			return `NumberLong('${value}')`;
		case 'Timestamp':
			return `Timestamp({ t: ${value.t}, i: ${value.i} })`;
		case 'ObjectId':
			return `ObjectId('${value}')`;
		case 'MaxKey':
		case 'MinKey':
			return `${value._bsontype}()`;
	}
}

function printDBRef({ collection, oid, db, fields }: DBRef): string {
	const parts = [collection, oid];
	const hasFields = Object.keys(fields).length > 0;
	if (db !== undefined || hasFields) parts.push(db);
	if (hasFields) parts.push(fields);
	return `DBRef(${parts.map(part => print(part, '', '')).join(', ')})`;
}

const printName = (name: string) => (/^[a-z_$][\w$]*$/i.test(name) ? name : quote(name));

const printCall = (name: string, pattern: string, flags: string) =>
	`${name}(${escapeLineEnds(JSON.stringify(pattern))}${flags && `, ${quote(flags)}`})`;

/** A text between single quotes, with escapes for all that would end it. */
function quote(text: string): string {
	const inside = JSON.stringify(text).slice(1, -1).replaceAll('\\"', '"').replaceAll("'", "\\'");
	return `'${escapeLineEnds(inside)}'`;
}

/** JSON may hold two characters as they are that end a line in the shell. */
const escapeLineEnds = (json: string) => json.replaceAll('\u2028', '\\u2028').replaceAll('\u2029', '\\u2029');
