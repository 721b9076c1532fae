/*
 * Builds the record of functions with which scripts make BSON values. constructShellBson first
 * checks that the library has each class of the table and puts help on its prototype. It then
 * wraps one maker per name through define, which lends the wrapper the prototype of the class and,
 * under the class's own name, its listed static members. Some makers check their arguments before
 * they call the library; the ones from defineClass hand them to the constructor of the class, at
 * times rewritten. ISODate stands apart: it yields a plain Date, read by the pattern and range at
 * the end.
 */
import { type Document, isRealDay } from '@gannet/bson';
import { CommonErrors, VeltoshInternalError, VeltoshInvalidInputError } from '@gannet/shell-errors';
import { type BSONLibrary, bson } from '@gannet/shell-service-provider';
import { makeHelp } from './framework/help';
import { addHiddenDataProperty } from './framework/markers';
import { assertArgsDefinedType } from './helpers/arguments';
import { toNumber } from './helpers/driver-options';

/** The classes of the library, with those of their static members that scripts see. */
const staticMembers = {
	Binary: [
		'createFromBase64',
		'createFromHexString',
		'fromInt8Array',
		'fromFloat32Array',
		'fromPackedBits',
		'fromBits',
		'BUFFER_SIZE',
		'SUBTYPE_DEFAULT',
		'SUBTYPE_FUNCTION',
		'SUBTYPE_BYTE_ARRAY',
		'SUBTYPE_UUID_OLD',
		'SUBTYPE_UUID',
		'SUBTYPE_MD5',
		'SUBTYPE_ENCRYPTED',
		'SUBTYPE_COLUMN',
		'SUBTYPE_SENSITIVE',
		'SUBTYPE_VECTOR',
		'SUBTYPE_USER_DEFINED',
		'VECTOR_TYPE',
	],
	Code: [],
	DBRef: [],
	Decimal128: ['fromString', 'fromStringWithRounding'],
	Double: ['fromString'],
	Int32: ['fromString'],
	Long: [
		'fromValue',
		'isLong',
		'fromBytesBE',
		'fromBytesLE',
		'fromBytes',
		'fromString',
		'fromStringStrict',
		'fromBigInt',
		'fromNumber',
		'fromInt',
		'fromBits',
		'MIN_VALUE',
		'MAX_VALUE',
		'NEG_ONE',
		'UONE',
		'ONE',
		'UZERO',
		'ZERO',
		'MAX_UNSIGNED_VALUE',
		'TWO_PWR_24',
	],
	MaxKey: [],
	MinKey: [],
	ObjectId: ['cacheHexString', 'generate', 'createFromTime', 'createFromHexString', 'createFromBase64', 'isValid'],
	Timestamp: ['fromInt', 'fromNumber', 'fromBits', 'fromString', 'MAX_VALUE'],
	BSONSymbol: [],
	BSONRegExp: ['parseOptions'],
} satisfies { [Name in keyof BSONLibrary]?: string[] };
/**
 * Derived from the table, so a class added there is at once covered by the check and the help in
 * constructShellBson. Scripts get a constructor for it only when the returned record has one too.
 */
type ClassName = keyof typeof staticMembers;

/**
 * Hands over keys, not text: for UUID the description is looked up under
 * shell-api.classes.UUID.help.description.
 */
const helpFor = (name: string) => {
	const key = `shell-api.classes.${name}.help`;
	return makeHelp({ help: `${key}.description`, docs: `${key}.link` });
};

/** The constructors of BSON values for scripts, by their names. All work with and without `new`. */
export function constructShellBson(
	library: BSONLibrary = bson,
	printWarning: (text: string) => void = () => {},
): Record<string, unknown> {
	// Runs before any constructor is made, so a library without one of these classes fails here
	// and not at some later call of a script. The help lands on the prototypes of the library
	// itself, so values made elsewhere with the same library have it too.
	for (const name of Object.keys(staticMembers) as ClassName[]) {
		if (!library[name]) throw new VeltoshInternalError(`${name} does not exist in provided BSON package.`);
		addHiddenDataProperty(library[name].prototype, 'help', helpFor(name));
	}
	const { Binary, Code, DBRef, Decimal128, Int32, Long, MaxKey, MinKey, ObjectId, Timestamp } = library;

	/** What it makes is an instance of a class of the library. */
	function define(name: string, className: ClassName | undefined, make: (...args: never[]) => unknown) {
		// Has to be a plain function, as an arrow function can't be called with `new`. When make
		// gives an object, `new` yields that object and drops the fresh `this`, so both ways of
		// calling come to the same.
		function construct(...args: never[]) {
			return make(...args);
		}
		if (className) {
			const type = library[className];
			// With the prototype shared, `instanceof` in scripts also holds for values that the
			// library made itself, such as those in documents it has read.
			construct.prototype = type.prototype;
			// Static members are copied only under the class's own name: ObjectId gets isValid,
			// while UUID, though it makes a Binary, gets none. Copying the descriptors and not the
			// values keeps a getter a getter and a constant read-only.
			for (const member of name === className ? staticMembers[className] : []) {
				Object.defineProperty(construct, member, Object.getOwnPropertyDescriptor(type, member) ?? {});
			}
		}
		// The name of a function can't be assigned, only redefined. Without this line each of them
		// would be called "construct".
		Object.defineProperty(construct, 'name', { value: name });
		return addHiddenDataProperty(construct, 'help', helpFor(name));
	}
	// For classes whose constructor takes the arguments of the script. readArguments may rewrite
	// the list first; by default it goes on unchanged and the library alone judges it.
	const defineClass = (name: ClassName, readArguments = (args: unknown[]) => args) =>
		define(name, name, (...args) => Reflect.construct(library[name] as new () => unknown, readArguments(args)));
	/** A number of another type is read by its digits; what has none is refused. */
	const defineNumberClass = (name: 'Double' | 'Int32') =>
		defineClass(name, args => (typeof args[0] === 'number' ? args : [String(args[0])]));

	// Only warns, the value is still used. A number holds whole values exactly only up to 2^53 -
	// 1: 9007199254740993 has already become 9007199254740992 when it arrives here, while the same
	// digits in a string arrive whole.
	const warnOfNumber = (name: string, value: unknown) => {
		if (typeof value !== 'number') return;
		printWarning(
			`${name}: specifying a number as argument is deprecated and may lead to loss of precision, pass a string instead`,
		);
	};
	const integers = ['string', 'number', 'bson:Long', 'bson:Int32'];

	return {
		DBRef: define('DBRef', 'DBRef', (collection: string, id: unknown, db?: string, fields?: Document) => {
			// An inner list names alternatives, and undefined among them makes the argument
			// optional: db and fields may be left out.
			const expected = ['string', true, [undefined, 'string'], [undefined, 'object']] as const;
			assertArgsDefinedType([collection, id, db, fields], expected, 'DBRef');
			return new DBRef(collection, id, db, fields);
		}),
		bsonsize: define('bsonsize', undefined, (document: Document) => {
			assertArgsDefinedType([document], ['object'], 'bsonsize');
			return library.calculateObjectSize(document);
		}),
		// these functions are stored as their values, too, if somebody forgets to call them
		MaxKey: addHiddenDataProperty(
			define('MaxKey', 'MaxKey', () => new MaxKey()),
			'toBSON',
			() => new MaxKey(),
		),
		MinKey: addHiddenDataProperty(
			define('MinKey', 'MinKey', () => new MinKey()),
			'toBSON',
			() => new MinKey(),
		),
		ObjectId: define('ObjectId', 'ObjectId', (id?: string) => {
			assertArgsDefinedType([id], [[undefined, 'string', 'number', 'object']], 'ObjectId');
			return new ObjectId(id);
		}),
		Timestamp: define('Timestamp', 'Timestamp', (first?: number | { t: number; i: number }, second?: number) => {
			assertArgsDefinedType(
				[first, second],
				[
					[undefined, 'number', 'object'],
					[undefined, 'number'],
				],
				'Timestamp',
			);
			// A record such as { t: 5, i: 1 } goes to the library as it is. Otherwise the two
			// numbers are put into one, with 0 for what is left out: Timestamp(5) gives { t: 5, i:
			// 0 } and Timestamp() gives { t: 0, i: 0 }.
			if (second === undefined && typeof first === 'object') return new Timestamp(first);
			return new Timestamp({ t: Number(first ?? 0), i: Number(second ?? 0) });
		}),
		Code: define('Code', 'Code', (code: string | (() => unknown) = '', scope?: Document) => {
			assertArgsDefinedType(
				[code, scope],
				[
					['string', 'function'],
					[undefined, 'object'],
				],
				'Code',
			);
			return new Code(code, scope);
		}),
		NumberDecimal: define('NumberDecimal', 'Decimal128', (value: unknown = '0') => {
			assertArgsDefinedType([value], [[...integers, 'bson:Decimal128']], 'NumberDecimal');
			warnOfNumber('NumberDecimal', value);
			// Every accepted type goes through its decimal text, so a Long keeps all its digits on
			// the way.
			return Decimal128.fromString(String(value));
		}),
		NumberInt: define('NumberInt', 'Int32', (value: unknown) => {
			// `??` covers null as well, which a default parameter would not: NumberInt() and
			// NumberInt(null) both give 0.
			const given = value ?? '0';
			assertArgsDefinedType([given], [integers], 'NumberInt');
			// parseInt only has its turn when toNumber yields null or undefined.
			return new Int32(toNumber(given) ?? Number.parseInt(String(given), 10));
		}),
		NumberLong: define('NumberLong', 'Long', (value: unknown) => {
			const given = value ?? '0';
			assertArgsDefinedType([given], [integers], 'NumberLong');
			warnOfNumber('NumberLong', given);
			// A number can't go through text here, since 1e21 would become "1e+21", which isn't a
			// row of digits. The other types can, and '9223372036854775807' keeps its last digit
			// that way.
			return typeof given === 'number' ? Long.fromNumber(given) : Long.fromString(String(given));
		}),
		ISODate: define('ISODate', undefined, readISODate),
		BinData: define('BinData', 'Binary', (subtype: number, data: string) => {
			assertArgsDefinedType([subtype, data], ['number', 'string'], 'BinData');
			// Scripts name the subtype first, the library wants it last.
			return Binary.createFromBase64(data, Number(subtype));
		}),
		HexData: define('HexData', 'Binary', (subtype: number, data: string) => {
			assertArgsDefinedType([subtype, data], ['number', 'string'], 'HexData');
			return Binary.createFromHexString(data, Number(subtype));
		}),
		UUID: define('UUID', 'Binary', (id: string = crypto.randomUUID()) => {
			assertArgsDefinedType([id], ['string'], 'UUID');
			// The dashes must go because only hex digits are read: 36 characters leave 32 digits,
			// which are 16 bytes.
			return Binary.createFromHexString(id.replaceAll('-', ''), Binary.SUBTYPE_UUID);
		}),
		MD5: define('MD5', 'Binary', (digest: string) => {
			assertArgsDefinedType([digest], ['string'], 'MD5');
			return Binary.createFromHexString(digest, Binary.SUBTYPE_MD5);
		}),
		Decimal128: defineClass('Decimal128', args => {
			const [value, high] = args;
			if (typeof high === 'bigint') return args; // the two halves of its bits
			// A number is warned about and then passed as its text, 1.5 as "1.5".
			warnOfNumber('Decimal128', value);
			return [String(value)];
		}),
		BSONSymbol: defineClass('BSONSymbol'),
		Int32: defineNumberClass('Int32'),
		Long: defineClass('Long'),
		Binary: defineClass('Binary'),
		Double: defineNumberClass('Double'),
		BSONRegExp: defineClass('BSONRegExp'),
		EJSON: addHiddenDataProperty(
			{
				parse: library.EJSON.parse,
				serialize: library.EJSON.serialize,
				stringify: library.EJSON.stringify,
				deserialize: library.EJSON.deserialize,
			},
			'help',
			helpFor('EJSON'),
		),
	};
}

/**
 * Dashes and colons may be left out, the time may stop after the hours or the minutes, and a zone
 * needs a time before it. So "20240229T10" and "2024-02-29 10:30+01" fit, while "2024-2-9"
 * doesn't, as month and day need two digits.
 */
const dateForm =
	/^(\d{4})-?(\d\d)-?(\d\d)(?:[T ](\d\d)(?::?(\d\d)(?::?(\d\d)(?:\.(\d+))?)?)?(Z|[+-]\d\d:?(?:\d\d)?)?)?$/;
/** The years 0 to 9999, with four digits. */
const firstTime = -62_167_219_200_000;
const lastTime = 253_402_300_799_999;

/**
 * Only strings are held to the pattern and the range. No value gives the present time, and
 * anything else goes to Date as it is.
 */
function readISODate(value?: unknown): Date {
	if (value === undefined) return new Date();
	if (typeof value !== 'string') return new Date(value as number);
	// Parts left out count as midnight in UTC. When the text doesn't fit, year, month and day stay
	// undefined, so that no date comes of them and the error at the end is reached without a test
	// of its own.
	const [, year, month, day, hour = '00', minute = '00', second = '00', fraction = '000', zone = 'Z'] =
		dateForm.exec(value) ?? [];
	// Brings the zone into the one form needed below: "+0100" and "+01" both become "+01:00". "Z"
	// is too short for the pattern and stays.
	const offset = zone.replace(/^(...):?(..)?$/, (_, hours, minutes = '00') => `${hours}:${minutes}`);
	const date = new Date(`${year}-${month}-${day}T${hour}:${minute}:${second}.${fraction}${offset}`);
	// Compared in UTC, so the zone counts: 0000-01-01T00:00+01:00 lies an hour before firstTime
	// and is refused. An invalid Date has the time NaN, for which both comparisons are false.
	const isInRange = date.getTime() >= firstTime && date.getTime() <= lastTime;
	// The day is tested apart because Date can roll over instead of failing, and make 2 March of
	// 2023-02-30.
	if (isInRange && isRealDay(`${year}-${month}-${day}`)) return date;
	throw new VeltoshInvalidInputError(`${JSON.stringify(value)} is not a valid ISODate`, CommonErrors.InvalidArgument);
}
