import {
	Binary,
	BSONRegExp,
	checkJSON,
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
import { isRealDate, readDate } from './date-text';
import { parseOrdered, renewBinaries } from './ordered-ejson';

/** The types that the values of a field can be given, in the order of the menu. */
export const FIELD_TYPE_LABELS = {
	int: 'Int32',
	long: 'Long',
	double: 'Double',
	boolean: 'Boolean',
	date: 'Date',
	string: 'String',
	null: 'Null',
	objectId: 'ObjectId',
	binData: 'Binary',
	uuid: 'UUID',
	md5: 'MD5',
	timestamp: 'Timestamp',
	decimal: 'Decimal128',
	regex: 'RegExpr',
	minKey: 'MinKey',
	maxKey: 'MaxKey',
	ejson: 'EJSON',
	/** Each value is of the numeric type that it looks like. */
	number: 'Number',
	/** Each value is of the type that it looks like. */
	mixed: 'Mixed',
} as const;

export type FieldType = keyof typeof FIELD_TYPE_LABELS;
/** What a single value looks like. Numbers with leading zeros are such as postcodes, which would lose them as numbers. */
export type DetectedType = Exclude<FieldType, 'number' | 'mixed'> | 'blank' | 'leadingZeros';

const words = new Map<string, DetectedType>([
	...['t', 'true', 'TRUE', 'True', 'f', 'false', 'FALSE', 'False'].map(word => [word, 'boolean'] as const),
	...['Null', 'NULL', 'null'].map(word => [word, 'null'] as const),
	['$MinKey', 'minKey'],
	['$MaxKey', 'maxKey'],
]);

const objectIdText = /^(ObjectId\()?([0-9a-fA-F]{24})\)?$/;
const numberText = /^\s*-?(\d+\.?|\.\d+|\d+\.\d+)([eE][-+]?\d+)?\s*$/;
/** What exports write for a Double that is no number or has no end. */
const noFiniteNumber = /^\s*(NaN|[-+]?Infinity)\s*$/;
const leadingZeros = /^\s*-?0\d/;
const dateTimeText =
	/^(((\d{4}|[+-]\d{6})-[01]\d-[0-3]\d[T ][0-2]\d:[0-5]\d:[0-5]\d\.\d+([+-][0-2]\d:[0-5]\d|Z))|(\d{4}-[01]\d-[0-3]\dT[0-2]\d:[0-5]\d:[0-5]\d([+-][0-2]\d:[0-5]\d|Z))|(\d{4}-[01]\d-[0-3]\dT[0-2]\d:[0-5]\d([+-][0-2]\d:[0-5]\d|Z)))$/;
const dateText = /^\d{4}-[01]\d-[0-3]\d$/;
const uuidText =
	/^(?:[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}|[0-9a-f]{12}4[0-9a-f]{3}[89ab][0-9a-f]{15})$/i;
/** A hash as most programs print it. It could also be Base64, but of too many bytes. */
const md5Text = /^[0-9a-f]{32}$/i;
const regexText = /^\/.*\/\w*$/;
const regexParts = /^\/(.*)\/(.*)$/;

/** The type that a cell of a CSV file looks like. The path is that of its field, without positions. */
export function detectFieldType(text: string, path: string): DetectedType {
	if (path === '_id' && objectIdText.test(text)) return 'objectId';
	if (text === '') return 'blank';
	if (isJSON(text)) return 'ejson';
	const word = words.get(text);
	if (word) return word;
	if (numberText.test(text)) return leadingZeros.test(text) ? 'leadingZeros' : detectNumber(text);
	if ((dateTimeText.test(text) || dateText.test(text)) && isRealDate(text)) return 'date';
	if (uuidText.test(text)) return 'uuid';
	return regexText.test(text) ? 'regex' : 'string';
}

function isJSON(text: string): boolean {
	if (!(text.startsWith('{') && text.endsWith('}')) && !(text.startsWith('[') && text.endsWith(']'))) return false;
	try {
		JSON.parse(text);
		return true;
	} catch {
		return false;
	}
}

/** The type of a text that is a number, whatever it begins with. */
function detectNumber(text: string): DetectedType {
	const number = Number(text);
	if (/[.eE]/.test(text) || Object.is(number, -0)) return Number.isFinite(number) ? 'double' : 'string';
	if (number === (number | 0)) return 'int';
	return Number.isSafeInteger(number) || readLong(text) !== undefined ? 'long' : 'string';
}

/** The whole number that a text names, if it fits into 64 bits. */
function readLong(text: string, isUnsigned = false): bigint | undefined {
	const digits = text.trim();
	const number = Number(digits);
	if (!/^[-+]?\d+$/.test(digits) && !Number.isSafeInteger(number)) return undefined;
	const value = BigInt(Number.isSafeInteger(number) ? number : digits.replace('+', ''));
	return (isUnsigned ? BigInt.asUintN(64, value) : BigInt.asIntN(64, value)) === value ? value : undefined;
}

/** The value that a cell has as one of the type. Fails when it can't be one. Only texts can be blank. */
export function castFieldValue(text: string, type: FieldType | DetectedType, isDayFirst = false): unknown {
	if (type === 'string') return text;
	if (text.trim() === '') return null;
	const refuse = (reason: string): never => {
		throw new Error(`"${text}" ${reason}`);
	};
	const number = Number(text);
	const refuseNumber = (label: string) =>
		refuse(Number.isNaN(number) ? 'is not a number' : `doesn't fit into ${label}`);
	switch (type) {
		case 'int':
			return number === (number | 0) ? new Int32(number) : refuseNumber('Int32');
		case 'long':
			return new Long(readLong(text) ?? refuseNumber('Long'));
		case 'double':
			return Number.isFinite(number) || noFiniteNumber.test(text) ? new Double(number) : refuseNumber('Double');
		case 'number': {
			const isDecimal = numberText.test(text);
			const detected = isDecimal ? detectNumber(text) : detectFieldType(text, '');
			if (!isNumber(detected)) refuse(isDecimal ? 'is too large a number' : `is not a number (found "${detected}")`);
			return castFieldValue(text, detected);
		}
		case 'timestamp':
			return new Timestamp(readLong(text, true) ?? refuseNumber('Timestamp'));
		case 'decimal':
			return new Decimal128(text);
		case 'boolean':
			if (text === '1') return true;
			if (text === '0') return false;
			return words.get(text) === 'boolean' ? /^t/i.test(text) : refuse('is not a boolean');
		case 'date': {
			const date = readDate(text, isDayFirst);
			return Number.isNaN(date.getTime()) ? refuse('is not a date') : date;
		}
		case 'null':
			return words.get(text) === 'null' ? null : refuse('is not null');
		case 'objectId':
			return new ObjectId(objectIdText.exec(text)?.[2] ?? refuse('is not an ObjectId'));
		case 'uuid':
			return new UUID(text);
		case 'binData':
			return readBase64(text, Binary.SUBTYPE_DEFAULT) ?? refuse('is not Base64');
		case 'md5':
			if (md5Text.test(text)) return Binary.createFromHexString(text, Binary.SUBTYPE_MD5);
			return readBase64(text, Binary.SUBTYPE_MD5) ?? refuse('is not Base64');
		case 'regex': {
			const [, pattern, options] = regexParts.exec(text) ?? refuse('is not a regular expression');
			return new BSONRegExp(pattern as string, options);
		}
		case 'minKey':
			return text === '$MinKey' ? new MinKey() : refuse('is not $MinKey');
		case 'maxKey':
			return text === '$MaxKey' ? new MaxKey() : refuse('is not $MaxKey');
		case 'ejson':
			checkJSON(text);
			return parseOrdered(renewBinaries(text));
		default:
			return text;
	}
}

function readBase64(text: string, subtype: number): Binary | undefined {
	try {
		return Binary.createFromBase64(text.replace(/\s/g, ''), subtype);
	} catch {
		return undefined;
	}
}

export const isNumber = (type: DetectedType | FieldType): type is 'int' | 'long' | 'double' =>
	['int', 'long', 'double'].includes(type);

const numbers: readonly DetectedType[] = ['int', 'long', 'double', 'leadingZeros'];
const accepted: { readonly [Type in FieldType]?: readonly DetectedType[] } = {
	number: numbers,
	double: numbers,
	decimal: numbers,
	int: ['leadingZeros'],
	long: ['int', 'leadingZeros'],
	date: ['string', ...numbers],
	timestamp: ['long'],
};
const acceptsEverything: readonly FieldType[] = ['string', 'mixed', 'objectId', 'uuid', 'md5', 'binData'];

/** Whether values that look like one type are likely to become values of another. */
export const isCompatibleType = (chosen: FieldType, detected: DetectedType): boolean =>
	detected === 'blank' ||
	detected === chosen ||
	acceptsEverything.includes(chosen) ||
	(accepted[chosen]?.includes(detected) ?? false);
