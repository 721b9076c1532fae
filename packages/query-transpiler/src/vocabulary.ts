import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { ISODate } from '@gannet/shell-literal-parser';

/** The types that one argument may have; null when it may be left out. */
type Slot = readonly (string | null)[];

// biome-ignore lint/suspicious/noExplicitAny: the arguments are checked against their slots
type Value = (...args: any[]) => unknown;

/** A name that shell syntax may use, or an attribute of one. */
export interface Entry {
	/** How errors call it. */
	readonly id: string;
	/** The type of what a call gives, or of what the name stands for. */
	readonly type: string;
	/** Only what has them can be called. */
	readonly args?: readonly Slot[];
	readonly value?: Value;
	/** Its arguments are written as they are, for they may hold anything. Those of others are only read. */
	readonly isContainer?: true;
	/** Without arguments it depends on the present. */
	readonly isPresent?: true;
	/** Its own attributes, as in `ObjectId.createFromTime`. */
	readonly attr?: Readonly<Record<string, Entry>>;
	/** Takes the place of the usual messages about arguments. */
	readonly wrongCount?: string;
	readonly wrongArguments?: string;
}

const number: Slot = ['_numeric', '_string'];
const optionalNumber: Slot = ['_numeric', null];

/** These count as `_numeric`, and as each other. */
export const numericTypes = ['_integer', '_decimal', '_hex', '_octal', '_long', '_numeric', 'Double', 'Int32', 'Long'];

function toInteger(value: unknown): number {
	const integer = Number.parseInt(String(value), 10);
	if (Number.isNaN(integer)) throw new Error(`${JSON.stringify(value)} is not an integer`);
	return integer;
}

function toDate(...args: (number | string | Date)[]): Date {
	const [first = Date.now(), second, ...others] = args;
	const date =
		second === undefined
			? new Date(first)
			: new Date(Number(first), Number(second), ...(others as [number, ...number[]]));
	if (Number.isNaN(date.getTime())) throw new Error(`${JSON.stringify(first)} is not a date`);
	return date;
}

function toBSONRegExp(pattern: string, flags = ''): BSONRegExp {
	const unknown = /[^imxslu]/.exec(flags);
	if (unknown) throw new Error(`Invalid flag '${unknown}' passed to Regexp`);
	return new BSONRegExp(pattern, flags);
}

/** Whatever is no byte would be cut down to one. */
function toBinary(bytes: ArrayLike<number>, subtype = Binary.SUBTYPE_DEFAULT): Binary {
	if (![...Array.from(bytes), subtype].every(byte => byte === (byte & 255)))
		throw new Error('A byte is a whole number from 0 to 255');
	return new Binary(bytes, subtype);
}

const toTimestamp = (first: Long | number | { t: number; i: number }, second?: number) =>
	new Timestamp(second === undefined ? first : { t: Number(first), i: second });

const isContainer = true;
const isPresent = true;

const decimalEntry = {
	type: 'Decimal128',
	value: (value: unknown = '0') => new Decimal128(String(value)),
};
const numberLong = {
	id: 'NumberLong',
	type: 'Long',
	args: [[...number, null]],
	value: (value = 0) => Long.fromValue(value),
};
const objectId: Entry = {
	id: 'ObjectId',
	type: 'ObjectId',
	args: [[...number, 'ObjectId', null]],
	value: id => new ObjectId(id),
	isPresent,
	attr: {
		createFromTime: {
			id: 'ObjectIdCreateFromTime',
			type: 'ObjectId',
			args: [['_numeric', 'Date']],
			value: time => ObjectId.createFromTime(time instanceof Date ? Math.floor(time.getTime() / 1000) : time),
		},
	},
};
const bsonSymbol: Entry = {
	id: 'BSONSymbol',
	type: 'BSONSymbol',
	args: [['_string']],
	isContainer,
	value: text => new BSONSymbol(text),
};

/** Every name that shell syntax may use. */
export const symbols: Readonly<Record<string, Entry>> = {
	NaN: { id: 'NaN', type: '_decimal' },
	Infinity: { id: 'Infinity', type: '_decimal' },
	Number: { id: 'Number', type: '_numeric', args: [[...number, null]], value: (value = 0) => Number(value) },
	Int32: { id: 'Int32', type: 'Int32', args: [[...number, null]], value: (value = 0) => new Int32(value) },
	NumberInt: { id: 'NumberInt', type: 'Int32', args: [[...number, null]], value: (value = 0) => toInteger(value) },
	Double: { id: 'Double', type: 'Double', args: [[...number, null]], value: (value = 0) => new Double(value) },
	NumberLong: numberLong,
	Int64: numberLong,
	Long: {
		id: 'Long',
		type: 'Long',
		args: [number, optionalNumber],
		value: (low, high) => (high === undefined ? Long.fromValue(low) : Long.fromBits(low, high)),
		attr: {
			fromBits: {
				id: 'LongfromBits',
				type: 'Long',
				args: [['_numeric'], ['_numeric']],
				value: (low, high) => Long.fromBits(low, high),
			},
		},
	},
	Decimal128: {
		...decimalEntry,
		id: 'Decimal128',
		args: [[...number, 'Decimal128']],
		wrongCount: 'Argument count mismatch: Decimal128 requires one argument',
	},
	NumberDecimal: { ...decimalEntry, id: 'NumberDecimal', args: [[...number, 'Decimal128', null]] },
	ObjectId: objectId,
	ObjectID: objectId,
	Date: {
		id: 'Date',
		type: 'Date',
		args: [[...number, 'Date', null], ...Array<Slot>(6).fill(optionalNumber)],
		value: toDate,
		isPresent,
		wrongArguments: 'Invalid argument to Date: requires no args, one string/number, or up to 7 numbers',
		attr: { now: { id: 'now', type: '_numeric', args: [], value: () => Date.now(), isPresent } },
	},
	ISODate: {
		id: 'ISODate',
		type: 'Date',
		args: [[...number, 'Date', null]],
		value: ISODate,
		isPresent,
		wrongArguments: 'Invalid argument to Date: requires no args, one string/number, or up to 7 numbers',
	},
	RegExp: {
		id: 'RegExp',
		type: '_regex',
		args: [
			['_string', '_regex'],
			['_string', null],
		],
		value: (pattern, flags) => new RegExp(pattern, flags),
	},
	BSONRegExp: { id: 'BSONRegExp', type: 'BSONRegExp', args: [['_string'], ['_string', null]], value: toBSONRegExp },
	Timestamp: {
		id: 'Timestamp',
		type: 'Timestamp',
		args: [['_numeric', '_object'], optionalNumber],
		value: toTimestamp,
	},
	Code: {
		id: 'Code',
		type: 'Code',
		args: [['_string'], ['_object', null]],
		value: (code = '', scope) => new Code(code, scope),
	},
	DBRef: {
		id: 'DBRef',
		type: 'DBRef',
		args: [['_string'], ['_any'], ['_string', null]],
		isContainer,
		value: (collection, id, database) => new DBRef(collection, id, database),
	},
	MinKey: { id: 'MinKey', type: 'MinKey', args: [], isContainer, value: () => new MinKey() },
	MaxKey: { id: 'MaxKey', type: 'MaxKey', args: [], isContainer, value: () => new MaxKey() },
	BSONSymbol: bsonSymbol,
	Symbol: bsonSymbol,
	UUID: { id: 'UUID', type: 'UUID', args: [['_string', null]], isContainer, value: text => new UUID(text) },
	Binary: { id: 'Binary', type: 'Binary', args: [['_array'], optionalNumber], value: toBinary },
	BinData: {
		id: 'BinData',
		type: 'Binary',
		args: [number, ['_string']],
		value: (subtype, base64) => toBinary(Binary.createFromBase64(base64).bytes, Number(subtype)),
	},
};

const method = (id: string, type: string, value: Value, args: readonly Slot[] = []): Entry => ({
	id,
	type,
	args,
	value,
});

/** The attributes of values, by their type. The first argument of a method's value is what it is called on. */
export const attributes: Readonly<Record<string, Readonly<Record<string, Entry>>>> = {
	ObjectId: {
		toString: method('ObjectIdtoString', '_string', (id: ObjectId) => id.toString()),
		toHexString: method('ObjectIdtoHexString', '_string', (id: ObjectId) => id.toString()),
		getTimestamp: method('ObjectIdgetTimestamp', 'Date', (id: ObjectId) => id.getTimestamp()),
	},
	// The digits are always decimal ones.
	Long: { toString: method('Long toString', '_string', (value: Long) => value.toString(), [optionalNumber]) },
	Date: {
		getTime: method('DategetTime', '_numeric', (date: Date) => date.getTime()),
		valueOf: method('DatevalueOf', '_numeric', (date: Date) => date.getTime()),
		toISOString: method('DatetoISOString', '_string', (date: Date) => date.toISOString()),
	},
};
