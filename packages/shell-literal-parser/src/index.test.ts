/*
 * Checks the parser from the outside. Each table pairs a text with the value that parse should
 * give, with the empty string that marks a refusal, or with part of an error's message. Calls
 * without options run in strict mode, so the first table shows what the narrowest preset takes.
 * Later tables cover the order of fields, the options, code that no mode may run, the place of
 * syntax errors and the forms of dates.
 */
import {
	Binary,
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
import { expect, test } from 'vitest';
import { type ParseOptions, parse, parseSort } from './index';

/**
 * The const assertion keeps the mode as the literal 'loose'; widened to string it would not fit
 * ParseOptions.
 */
const loose = { mode: 'loose' } as const;
const id = '5f0c1e2d3a4b5c6d7e8f9a0b';
/**
 * The UUID call and the BinData call with subtype 4 must both give this same value.
 */
const uuid = '00010203-0405-0607-0809-0a0b0c0d0e0f';

// Long whole numbers keep their digits where a double can't: 9007199254740993 is 2 ** 53 + 1 and
// becomes a Long, while 9007199254740994 fits a double and stays a number. 12345678901234567890 is
// beyond 64 signed bits and becomes a Decimal128. As an operand such a number is rounded first, so
// 18446744073709551557 + 1 gives 2 ** 64. In the row of operators, ~5 is -6, and -6 + 6 gives 0.
test.each([
	["{ a: 1, b: 'x' }\n", { a: 1, b: 'x' }],
	['[1, 2]', [1, 2]],
	['5', 5],
	['{ a: NaN, b: -Infinity, c: undefined }', { a: Number.NaN, b: Number.NEGATIVE_INFINITY, c: undefined }],
	[
		'{ a: ~5 + 3 * 2, b: 7 >>> 1, c: "1" == 1, d: !null, e: "a" in { a: 1 } }',
		{ a: 0, b: 3, c: true, d: true, e: true },
	],
	['{ 1.50: 1, 0x10: 2, "a.b": /x/i }', { 1.5: 1, 16: 2, 'a.b': /x/i }],
	['{ $where: function () { return this.a } }', { $where: 'function () { return this.a }' }],
	['{ f: x => x.constructor }', { f: 'x => x.constructor' }],
	[`{ _id: ObjectId('${id}') }`, { _id: new ObjectId(id) }],
	[`new ObjectID('${id}')`, new ObjectId(id)],
	["BinData(4, 'AAECAwQFBgcICQoLDA0ODw==')", new UUID(uuid)],
	["BinData(0, 'AQID\\r\\nBAU=\\n')", new Binary([1, 2, 3, 4, 5])],
	[`UUID('${uuid}')`, new UUID(uuid)],
	["UUID('0102')", new Binary([1, 2], 4)],
	['Binary([1, 2], 5)', new Binary([1, 2], 5)],
	["Code('x', { a: 1 })", new Code('x', { a: 1 })],
	["DBRef('c', 1, 'db')", new DBRef('c', 1, 'db')],
	["[NumberDecimal('1.50'), Decimal128(2)]", [new Decimal128('1.50'), new Decimal128('2')]],
	["[Double('1'), Int32(1)]", [new Double(1), new Int32(1)]],
	["NumberInt('12.7')", 12],
	["NumberLong('9007199254740993')", new Long('9007199254740993')],
	['[NumberLong(-9007199254740993), Int64(5.5)]', [new Long('-9007199254740993'), new Long(5)]],
	[
		'[9007199254740993, -1234567890123456789, 9007199254740994, 12345678901234567890, Double(9007199254740993)]',
		[
			new Long('9007199254740993'),
			new Long('-1234567890123456789'),
			9007199254740994,
			new Decimal128('12345678901234567890'),
			new Double(9007199254740992),
		],
	],
	[
		'[18446744073709551616, -18446744073709551557, 18446744073709551557 + 1, 0.12345678901234567890]',
		[2 ** 64, new Decimal128('-18446744073709551557'), 2 ** 64, 0.12345678901234568],
	],
	['NumberDecimal(0.12345678901234567890)', new Decimal128('0.12345678901234567890')],
	['[Long(1, 1), Int64(5)]', [new Long(2n ** 32n + 1n), new Long(5)]],
	[
		'[MaxKey(), new MinKey(), Symbol("s"), BSONSymbol("s")]',
		[new MaxKey(), new MinKey(), new BSONSymbol('s'), new BSONSymbol('s')],
	],
	['Timestamp(5, 1)', new Timestamp({ t: 5, i: 1 })],
	['Timestamp({ t: 5, i: 1 })', new Timestamp({ t: 5, i: 1 })],
	[
		"Map([['b', 1], ['a', 2]])",
		new Map([
			['b', 1],
			['a', 2],
		]),
	],
	["RegExp('a/b', 'i')", /a\/b/i],
	['/a.b/s', /a.b/s],
	// As JSON may hold it
	['"\u2028"', '\u2028'],
	['new Date(5)', new Date(5)],
])('%s', (text, value) => {
	// The strict comparison also tells classes apart and needs the key c to be there although its
	// value is undefined.
	expect(parse(text)).toStrictEqual(value);
});

test('fields stand in the order of the text, and none changes what a document is', () => {
	// A plain object lists whole-number keys first and in rising order, so 1 and 2 come before b
	// and a, which keep the order of the text.
	expect(Object.keys(parse('{ b: 1, 2: 1, a: 1, 1: 1 }') as object)).toEqual(['1', '2', 'b', 'a']);
	const document = parse('{ "__proto__": { polluted: 1 }, constructor: 2 }') as object;
	// An ordinary assignment to __proto__ would replace the prototype and leave no key, so both
	// the key and the prototype are checked.
	expect(Object.keys(document)).toEqual(['__proto__', 'constructor']);
	expect(Object.getPrototypeOf(document)).toBe(Object.prototype);
});

test.each([
	[
		'{ country: 1, 2021: -1 }',
		[
			['country', 1],
			['2021', -1],
		],
	],
	["{ 'a.b': 1, a: -1 }", { 'a.b': 1, a: -1 }],
	['{ 1: 1, a: 1 }', { 1: 1, a: 1 }],
])('the sort order %s stays as it is written', (text, expected) => {
	// A row written as pairs expects a Map, because a record would put 2021 before country. In {
	// 1: 1, a: 1 } the text already has the order of a record, so a plain object is enough.
	const sort = Array.isArray(expected) ? new Map(expected as [string, number][]) : expected;
	expect(parseSort(text)).toStrictEqual(sort);
	// parse itself has to keep the order below $sort and sortBy. The same text below $match is an
	// ordinary document and comes out as parse alone would make it.
	const stages = `[{ $sort: ${text} }, { $setWindowFields: { sortBy: ${text} } }, { $match: { a: ${text} } }]`;
	const [first, second, third] = parse(stages) as [{ $sort: object }, { $setWindowFields: object }, { $match: object }];
	expect([first.$sort, second.$setWindowFields]).toStrictEqual([sort, { sortBy: sort }]);
	expect(third.$match).toStrictEqual({ a: parse(text) });
});

// An option given beside the mode wins over the preset in both directions: strict with
// allowComments takes a comment, and loose without allowMethods refuses getTime.
test.each<[string, ParseOptions | undefined, unknown]>([
	['{ a: 1 } // why', undefined, ''],
	['{ a: 1 } // why', { mode: 'extended' }, ''],
	['{ a: 1 } // why', loose, { a: 1 }],
	['{ /* why */ a: 1 }', { mode: 'strict', allowComments: true }, { a: 1 }],
	['{ t: new Date(0).getTime() }', undefined, ''],
	['{ t: new Date(0).getTime() }', { mode: 'extended' }, { t: 0 }],
	['{ t: ISODate("1970-01-01").getTime() + Math.max(1, 2) }', loose, { t: 2 }],
	['{ t: new Date(0).getTime() }', { ...loose, allowMethods: false }, ''],
	['ObjectId.createFromTime(1)', loose, ObjectId.createFromTime(1)],
])('%s with %o', (text, options, value) => {
	expect(parse(text, options)).toEqual(value);
});

// The texts '1), (2' and '1);(2' close the bracket that parse puts around a text. With it they are
// valid script, so the syntax parser alone would let them pass.
test.each([
	// Names, and what could lead to functions that run code
	...['foo', '{ a: foo }', '{ constructor }', 'this', 'globalThis', 'hasOwnProperty', 'eval("1")', 'Function("1")()'],
	...['constructor("1")', 'toString()', '__proto__()', 'new Object()', '({}).constructor', 'Date.constructor("1")()'],
	...['Date["now"]()', 'Date[NaN]()', 'Date.prototype.getTime()', 'new Date().constructor("1")', 'Date.now.call()'],
	...['constructor.constructor()', 'toString.call()', '__proto__.valueOf()', 'ObjectId().hasOwnProperty("a")'],
	...['ObjectId().getTimestamp().getTime()', "'x'.toUpperCase()", '[1].map(x => x)', '{}.valueOf()', 'Math.has("abs")'],
	...[
		'(function () { return 1 })()',
		'(() => 1)()',
		'[function () {}]',
		'Date(function () {})',
		'new (Date)().now.x()',
	],
	// What runs when a value is made or read
	...[
		'{ get a() { return 1 } }',
		'{ set a(x) {} }',
		'{ a() {} }',
		'{ [1]: 1 }',
		'Date`1`',
		'`1`',
		'new.target',
		'super.x',
	],
	// Other syntax
	...['1 && 2', '1 ? 2 : 3', '[1, , 2]', '[...[1]]', 'Date(...[1])', 'a = 1', '1), (2', '1);(2', '1, 2', 'class {}'],
])('%s is refused in every mode', text => {
	for (const mode of ['strict', 'extended', 'loose'] as const) {
		// A refusal is either a returned empty string or a SyntaxError, which leaves this start
		// value in place. A real value or another class of error fails the test.
		let value: unknown = '';
		try {
			value = parse(text, { mode });
		} catch (error) {
			expect(error).toBeInstanceOf(SyntaxError);
		}
		expect(value).toBe('');
	}
});

test.each([
	['{ a: typeof 1 }', "Invalid UnaryExpression Provided: 'typeof'"],
	["ObjectId('1')", 'ObjectId'],
	["NumberInt('x')", '"x" is not a number'],
	['NumberInt()', 'not a number'],
	["ISODate('2020-01-02Z')", '"2020-01-02Z" is not a valid ISODate'],
	["RegExp('(')", 'Invalid regular expression'],
	["{ $set: { a: 1 }, a: 1, '$set': { b: 1 } }", 'There is another field "$set" before this one'],
	['{ a: [-1e400] }', '1e400 is too large a number'],
	["Binary('AAAA')", 'list of bytes'],
	['Binary([256])', 'not 256'],
	["BinData(-1, 'AAAA')", 'not -1'],
	["BinData(0, 'AQID BAU=')", 'can\'t hold " "'],
])('%s fails', (text, message) => {
	// A string given to toThrow needs to be only a part of the message.
	expect(() => parse(text)).toThrow(message);
});

// Lines count from 1, columns and the index from 0. For '{ a: 1' the parser stops at the added
// closing bracket, which lies behind the text, so the index is cut to the text's length of 6.
test.each([
	['', 0, 1, 0],
	['{ a: 1', 6, 1, 6],
	['{\n  a: 1 2 }', 9, 2, 7],
	['1; 2', 1, 1, 1],
])('a syntax error tells its place in %j', (text, index, line, column) => {
	const error = (() => {
		try {
			parse(text, loose);
		} catch (error) {
			// When nothing is thrown the result is undefined, and the next expectation fails.
			return error as SyntaxError;
		}
	})();
	expect(error).toMatchObject({ name: 'SyntaxError', loc: { index, line, column } });
	expect(error?.message).toContain(`(${line}:${column})`);
});

// An offset is subtracted to reach UTC: 03:00 at -01:30 is 04:30. The same step carries the last
// second of 9999 at -01:00 into the next year, which is out of range. Digits after the
// milliseconds are dropped.
test.each([
	['2020-01-02', '2020-01-02T00:00:00.000Z'],
	['20200102T0304', '2020-01-02T03:04:00.000Z'],
	['2020-01-02T03:04:05.6+01:00', '2020-01-02T02:04:05.600Z'],
	['2020-01-02 03-0130', '2020-01-02T04:30:00.000Z'],
	['0000-01-01', '0000-01-01T00:00:00.000Z'],
	['2020-02-29T23:59:59.123456789Z', '2020-02-29T23:59:59.123Z'],
	['2021-02-29', undefined],
	['2020-13-01', undefined],
	['2020-01-02T25:00', undefined],
	['2020-01-02T03:00+99:00', undefined],
	['9999-12-31T23:59:59-01:00', undefined],
	['12020-01-01', undefined],
])('ISODate(%j)', (text, expected) => {
	// Kept as a function so that toThrow can call it and catch the error.
	const make = () => (parse(`ISODate('${text}')`) as Date).toISOString();
	if (expected) expect(make()).toBe(expected);
	else expect(make).toThrow(`"${text}" is not a valid ISODate`);
});
