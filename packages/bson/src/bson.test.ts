/*
 * Checks the package through its index: values against their exact bytes, their Extended JSON and
 * their printed form. A table of values drives the round trips, and the later groups cover the
 * options of reading, the plain values that writing accepts, and input that must end in a
 * `BSONError`. Helpers build the bytes of a document with the one field "a", so a test states just
 * a type byte and its content. Tests that care about exact types read with `typed`, because
 * reading otherwise turns numbers into plain ones.
 */
import { describe, expect, test } from 'vitest';
import {
	Binary,
	BSONError,
	BSONRegExp,
	BSONSymbol,
	Code,
	calculateObjectSize,
	copyDocument,
	DBRef,
	Decimal128,
	type Document,
	Double,
	deserialize,
	deserializeToMap,
	EJSON,
	type EJSONFormat,
	fromHex,
	Int32,
	idInOrder,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	print,
	readDocuments,
	serialize,
	Timestamp,
	toHex,
	UUID,
} from './index';

/**
 * Keeps the classes of what is read: by default `Double(2)` and `Int32(2)` would both become 2 and
 * a mix-up would go unseen.
 */
const typed = { promoteValues: false, bsonRegExp: true };
const canonical = { relaxed: false };

/**
 * A typed array uses the byte order of the machine, which must be little-endian here, as BSON is:
 * 12 gives 0c000000.
 */
const int32Hex = (value: number) => toHex(new Uint8Array(Int32Array.of(value).buffer));
/** The bytes of a document with one field, "a". */
const documentHex = (type: string, content: string) => `${int32Hex(8 + content.length / 2)}${type}6100${content}00`;
const id = new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b');

// Value, type and content in bytes, canonical and (where it differs) relaxed Extended JSON.
const cases: [value: unknown, type: string, content: string, canonical: string, relaxed?: string][] = [
	[new Double(1.5), '01', '000000000000f83f', '{"$numberDouble":"1.5"}', '1.5'],
	[new Double(2), '01', '0000000000000040', '{"$numberDouble":"2.0"}', '2'],
	[new Double(-0), '01', '0000000000000080', '{"$numberDouble":"-0.0"}', '{"$numberDouble":"-0"}'],
	[
		new Double(2 ** 60),
		'01',
		'000000000000b043',
		'{"$numberDouble":"1152921504606847000.0"}',
		'{"$numberDouble":"1152921504606847000"}',
	],
	[new Double(Number.NaN), '01', '000000000000f87f', '{"$numberDouble":"NaN"}'],
	[new Double(-1 / 0), '01', '000000000000f0ff', '{"$numberDouble":"-Infinity"}'],
	['', '02', '0100000000', '""'],
	['é\0🙂\ufeff', '02', '0b000000c3a900f09f9982efbbbf00', '"é\\u0000🙂\ufeff"'],
	[{ b: true }, '03', '090000000862000100', '{"b":true}'],
	[[false, null], '04', '0c000000083000000a310000', '[false,null]'],
	[new Binary(Uint8Array.of(1, 255)), '05', '020000000001ff', '{"$binary":{"base64":"Af8=","subType":"00"}}'],
	[new Binary(Uint8Array.of(1), 2), '05', '05000000020100000001', '{"$binary":{"base64":"AQ==","subType":"02"}}'],
	[new Binary(Uint8Array.of(1), 128), '05', '010000008001', '{"$binary":{"base64":"AQ==","subType":"80"}}'],
	[
		new UUID('00112233-4455-6677-8899-AABBCCDDEEFF'),
		'05',
		'100000000400112233445566778899aabbccddeeff',
		'{"$binary":{"base64":"ABEiM0RVZneImaq7zN3u/w==","subType":"04"}}',
	],
	[id, '07', '5f0c1e2d3a4b5c6d7e8f9a0b', '{"$oid":"5f0c1e2d3a4b5c6d7e8f9a0b"}'],
	[new Date(0), '09', '0000000000000000', '{"$date":{"$numberLong":"0"}}', '{"$date":"1970-01-01T00:00:00Z"}'],
	[
		new Date(1.6e12 + 7),
		'09',
		'07806e8774010000',
		'{"$date":{"$numberLong":"1600000000007"}}',
		'{"$date":"2020-09-13T12:26:40.007Z"}',
	],
	[new Date('-000002-12-31T23:59:59.999Z'), '09', 'ff734a396ec7ffff', '{"$date":{"$numberLong":"-62198755200001"}}'],
	[new Date('+010000-01-01T00:00:00Z'), '09', '00dc1fd277e60000', '{"$date":{"$numberLong":"253402300800000"}}'],
	[new BSONRegExp('^a/b', 'mi'), '0b', '5e612f6200696d00', '{"$regularExpression":{"pattern":"^a/b","options":"im"}}'],
	[new Code('x'), '0d', '020000007800', '{"$code":"x"}'],
	[new BSONSymbol('x'), '0e', '020000007800', '{"$symbol":"x"}'],
	[
		new Code('x', { y: new Int32(1) }),
		'0f',
		'16000000020000007800' + '0c0000001079000100000000',
		'{"$code":"x","$scope":{"y":{"$numberInt":"1"}}}',
		'{"$code":"x","$scope":{"y":1}}',
	],
	[new Int32(-2), '10', 'feffffff', '{"$numberInt":"-2"}', '-2'],
	[new Timestamp({ t: 4294967295, i: 7 }), '11', '07000000ffffffff', '{"$timestamp":{"t":4294967295,"i":7}}'],
	[new Long(5), '12', '0500000000000000', '{"$numberLong":"5"}', '5'],
	[Long.MIN_VALUE, '12', '0000000000000080', '{"$numberLong":"-9223372036854775808"}'],
	[new Decimal128('-1.50'), '13', '96000000000000000000000000003cb0', '{"$numberDecimal":"-1.50"}'],
	[new MinKey(), 'ff', '', '{"$minKey":1}'],
	[new MaxKey(), '7f', '', '{"$maxKey":1}'],
	[
		new DBRef('c', id, 'd', { x: 'y' }),
		'03',
		'3600000002247265660002000000630007246964005f0c1e2d3a4b5c6d7e8f9a0b022464620002000000640002780002000000790000',
		'{"$ref":"c","$id":{"$oid":"5f0c1e2d3a4b5c6d7e8f9a0b"},"$db":"d","x":"y"}',
	],
];

test.each(cases)(
	'%s goes there and back in bytes and both forms of Extended JSON',
	(value, type, content, text, relaxed = text) => {
		const document = { a: value };
		// Around the content stand 8 bytes: 4 for the length, 1 for the type, 2 for the name "a"
		// with its NUL, and 1 that ends the document. An Int32 has 4 bytes of content, so its
		// document has 12.
		const hex = documentHex(type, content);
		expect(toHex(serialize(document))).toBe(hex);
		// The size is worked out without the bytes at hand, so it has to agree with what was
		// written. Two hexadecimal digits are one byte.
		expect(calculateObjectSize(document)).toBe(hex.length / 2);
		expect(deserialize(fromHex(hex), typed)).toStrictEqual(document);

		expect(EJSON.stringify(value, canonical)).toBe(text);
		expect(EJSON.parse(text, canonical)).toStrictEqual(value);
		expect(EJSON.stringify(value)).toBe(relaxed);
		// The relaxed form may lose the class, as "2" is read as a plain number and not as a
		// `Double`. So the text is compared after the second round, not the value.
		expect(EJSON.stringify(EJSON.parse(relaxed))).toBe(relaxed);
	},
);

// A Date reaches 8640000000000000 ms to either side of 1970. The cases are the largest 64-bit
// integer and the first millisecond that is too early.
test.each(['9223372036854775807', '-8640000000000001'])(
	'a date %s ms from 1970, which no Date can hold, stays what it is',
	time => {
		const text = `{"a":{"$date":{"$numberLong":"${time}"}}}`;
		const bytes = serialize(EJSON.parse(text));
		// A Long has the same 8 bytes as a date, under another type. In the hexadecimal text 8
		// digits of length, 2 of type and 4 of name come first, so the number stands from 14 to
		// 30.
		expect(toHex(bytes)).toBe(documentHex('09', toHex(serialize({ a: new Long(time) })).slice(14, 30)));
		const document = deserialize(bytes);
		// The Date that is read is invalid, yet the texts and bytes below must still give the
		// stored time, so it has to be remembered apart from the Date's own value. An invalid Date
		// that was not read this way is refused, as a case further down shows.
		expect(document.a).toEqual(new Date(Number.NaN));
		for (const relaxed of [true, false]) expect(EJSON.stringify(document, { relaxed })).toBe(text);
		expect(serialize(document)).toEqual(bytes);
	},
);

describe('reading', () => {
	const read = (type: string, content: string, options?: object) =>
		deserialize(fromHex(documentHex(type, content)), options).a;
	const long = '0100000000002000'; // 2^53 + 1

	test('gives plain values for what a number, text or regular expression of the language holds exactly', () => {
		const document = {
			double: new Double(1.5),
			int: new Int32(1),
			long: new Long(2 ** 40),
			symbol: new BSONSymbol('s'),
			regExp: /^a\d/im,
		};
		expect(deserialize(serialize(document))).toStrictEqual({
			double: 1.5,
			int: 1,
			long: 2 ** 40,
			symbol: 's',
			regExp: /^a\d/im,
		});
		// 2^53 + 1 is the first whole number that a plain number can't hold, so it stays a Long.
		expect(read('12', long)).toStrictEqual(new Long(2n ** 53n + 1n));
		// The language has no flag `x`, so this can't become a RegExp.
		expect(read('0b', '286f29007800')).toStrictEqual(new BSONRegExp('(o)', 'x'));
		expect(read('0b', '61006700')).toMatchObject({ pattern: 'a', options: 'g' });
		// The constructor sorts options, as the table shows for 'mi', which is written as 'im'.
		// Stored options in another order must be kept as they are, or writing the document again
		// would change it.
		expect(read('0b', '61006d6900')).toMatchObject({ pattern: 'a', options: 'mi' });
		// Types 06 and 0c are the deprecated undefined and DBPointer of BSON. They can still be
		// read, the pointer as a `DBRef`.
		expect(read('06', '')).toBe(undefined);
		expect(read('0c', `020000006300${id.hex}`)).toStrictEqual(new DBRef('c', id));
	});

	test('follows its options', () => {
		expect(read('12', long, { useBigInt64: true })).toBe(2n ** 53n + 1n);
		expect(read('12', '0500000000000000', { promoteLongs: false })).toStrictEqual(new Long(5));
		expect(read('05', '020000000001ff', { promoteBuffers: true })).toStrictEqual(Uint8Array.of(1, 255));
		// The byte ff never occurs in UTF-8. Without validation it is read as the replacement
		// character instead of failing.
		expect(read('02', '02000000ff00', { enableUtf8Validation: false })).toBe('\ufffd');
		const [one, two] = [{ b: 1 }, { c: { d: 2 } }].map(document => serialize(document));
		const reply = serialize({ cursor: { batch: [{ b: 1 }, { c: { d: 2 } }], id: 0 }, e: { f: 1 } });
		// The items of the list named `batch` stay bytes although the list lies inside `cursor`;
		// the records around it are read as usual.
		expect(deserialize(reply, { fieldsAsRaw: { batch: true } })).toEqual({
			cursor: { batch: [one, two], id: 0 },
			e: { f: 1 },
		});
		// An embedded document stays bytes with `raw`, but a list is still read.
		expect(deserialize(serialize({ a: { b: 1 }, c: [1] }), { raw: true })).toEqual({ a: one, c: [1] });
	});

	test('gives the documents of a list one after the other', () => {
		const documents = [{ a: 1 }, {}, { b: [{ c: 2 }] }];
		// Spread into an object, the list gets the names "0", "1" and "2", which is how BSON
		// stores an array.
		expect([...readDocuments(serialize({ ...documents }))]).toEqual(documents);
		expect(() => [...readDocuments(serialize({ 0: {}, 1: 5 }))]).toThrow(BSONError);
	});

	test('leaves documents that are not quite references as they are', () => {
		// A reference starts with a text in `$ref`, then has `$id`, and `$db` may only follow
		// directly. The cases break this in turn: no `$id`, the wrong order, a field before `$db`,
		// and a `$ref` that is a number.
		for (const value of [
			{ $ref: 'c' },
			{ $id: 1, $ref: 'c' },
			{ $ref: 'c', $id: 1, x: 1, $db: 'd' },
			{ $ref: 1, $id: 1 },
		])
			expect(deserialize(serialize({ value }))).toStrictEqual({ value });
	});
});

describe('writing', () => {
	test('takes plain values as the type that holds them', () => {
		// A whole number within 32 bits becomes an Int32. 2^31 is one too large for that and
		// becomes a Double, as does -0, because an Int32 has no negative zero. A bigint becomes a
		// Long.
		const document = {
			int: -(2 ** 31),
			double: 2 ** 31,
			zero: -0,
			long: 5n,
			bytes: Uint8Array.of(1),
			map: new Map([
				['b', 1],
				['a', 2],
			]),
			none: undefined,
			list: [undefined, () => 1],
			// A function in a field is left out, but in a list it becomes null, so that the items
			// behind it keep their places.
			left: () => 1,
		};
		expect(deserialize(serialize(document), typed)).toStrictEqual({
			int: new Int32(-(2 ** 31)),
			double: new Double(2 ** 31),
			zero: new Double(-0),
			long: new Long(5),
			bytes: new Binary(Uint8Array.of(1)),
			map: { b: new Int32(1), a: new Int32(2) },
			none: null,
			list: [null, null],
		});
		expect(
			deserialize(serialize({ none: undefined, f: Object }, { ignoreUndefined: true, serializeFunctions: true })),
		).toEqual({ f: new Code(Object) });
	});

	test('asks what knows its own form', () => {
		// A function would otherwise be left out or become null, so this shows that `toBSON` is
		// asked first. It also calls `serialize` while the outer document is being written, which
		// must not disturb the outer bytes.
		const itself = Object.assign(() => {}, { toBSON: () => serialize({ inner: 1 }) && new MaxKey() });
		expect(deserialize(serialize({ a: itself, b: [itself] }))).toStrictEqual({
			a: new MaxKey(),
			b: [new MaxKey()],
		});
	});

	test('a document that was read keeps its types while its numbers are the same', () => {
		const original = {
			price: new Double(10),
			place: [new Double(7), new Double(-0), new Int32(2)],
			count: new Int32(3),
		};
		const document = deserialize(serialize(original));
		expect(document).toStrictEqual({ price: 10, place: [7, -0, 2], count: 3 });
		// A plain 10 on its own would be written as an Int32. The Double must be remembered with
		// the document, inside lists too, and `copyDocument` has to carry that along.
		expect(deserialize(serialize(copyDocument(document)), typed)).toStrictEqual(original);
		expect(EJSON.stringify(document, canonical)).toBe(EJSON.stringify(original, canonical));
		// A changed number takes the type of its new value: 8 becomes an Int32, while its
		// neighbours in the list keep theirs.
		Object.assign(document, { price: 11, more: undefined });
		document.place[0] = 8;
		const changed = { price: new Int32(11), place: [new Int32(8), ...original.place.slice(1)], count: new Int32(3) };
		expect(deserialize(serialize(document, { ignoreUndefined: true }), typed)).toStrictEqual(changed);

		const reference = new DBRef('c', new Double(5), undefined, { x: new Double(6) });
		// The brackets make `__proto__` a field of its own; written plainly in a literal it would
		// set the prototype. The numbers inside the reference check that types are remembered
		// there as well.
		const bytes = serialize(new Map<string, unknown>(Object.entries({ reference, ['__proto__']: new Double(4) })));
		expect(serialize(copyDocument(deserialize(bytes)))).toEqual(bytes);
	});

	const loop: Document = {};
	// Without a check this would recurse until the stack overflows, which is no `BSONError`.
	loop.loop = loop;
	test.each<[string, unknown, object?]>([
		['a name with a NUL character', { 'a\0b': 1 }],
		['an invalid date', { a: new Date(Number.NaN) }],
		['an integer of more than 64 bits', { a: 2n ** 63n }],
		['a promise', { a: Promise.resolve() }],
		['a document that holds itself', loop],
		['a list', []],
		['a promise as the whole', Promise.resolve()],
		['a date as the whole', new Date()],
		['a value', new Int32(1)],
		['an operator where names are checked', { a: { $b: 1 } }, { checkKeys: true }],
		['a dotted name where names are checked', { 'a.b': 1 }, { checkKeys: true }],
	])('refuses %s', (_, document, options) => {
		expect(() => serialize(document as Document, options)).toThrow(BSONError);
		// A failure can come halfway through a document, and must leave nothing behind that spoils
		// the next one.
		expect(deserialize(serialize({ still: 'works' }))).toEqual({ still: 'works' });
	});
});

test('names from outside are fields and nothing else', () => {
	const text = '{"__proto__":{"admin":true},"constructor":1,"_bsontype":"ObjectId","toJSON":"x"}';
	// The record is checked both as read from text and as read from bytes, since each reader makes
	// its own objects.
	for (const document of [EJSON.parse(text), deserialize(serialize(EJSON.parse(text)))]) {
		expect(Object.keys(document)).toEqual(['__proto__', 'constructor', '_bsontype', 'toJSON']);
		// Plain assignment to `__proto__` would replace the prototype and lose the field, so
		// readers have to define it.
		expect(Object.getPrototypeOf(document)).toBe(Object.prototype);
		// A `_bsontype` in a record does not make it a value of that class, and a `toJSON` that is
		// no function is written like other fields.
		expect(EJSON.stringify(document)).toBe(text);
	}
});

describe('Extended JSON', () => {
	test('reads plain numbers canonically as the smallest type that holds them', () => {
		const text =
			'[1, 2147483648, -9223372036854775808, 9223372036854775807, 9223372036854775808, 12345678901234567000, 18446744073709551557, 1.5, -0, "12345678901234567890", "\\"12345678901234567"]';
		// Past 64 bits, a number here is a Double when it is exactly one, like 2^63, or is what
		// the language prints for one, like 12345678901234567000. 18446744073709551557 is neither,
		// as it would round to 2^64, so it becomes a Decimal128. Digits within a text stay text,
		// even behind an escaped quote.
		expect(EJSON.parse(text, canonical)).toStrictEqual([
			new Int32(1),
			new Long(2 ** 31),
			Long.MIN_VALUE,
			Long.MAX_VALUE,
			new Double(2 ** 63),
			new Double(12345678901234567000),
			new Decimal128('18446744073709551557'),
			new Double(1.5),
			new Double(-0),
			'12345678901234567890',
			'"12345678901234567',
		]);
		// Relaxed reading gives plain numbers too, except where digits would be lost.
		expect(EJSON.parse('{"a": 9007199254740993, "b": 5}')).toStrictEqual({ a: new Long(2n ** 53n + 1n), b: 5 });
	});

	test('keeps plain numbers what they are', () => {
		// Large whole numbers are the hard ones: digits past 2^53 may be read as a Long, as above,
		// yet 2^60 has to come back as a plain number.
		const numbers = [0, -0, 1.5, 2 ** 53 - 1, 2 ** 53, -(2 ** 60), 2 ** 63, 1e300, Number.NaN];
		expect(EJSON.parse(EJSON.stringify(numbers))).toStrictEqual(numbers);
	});

	test('takes options of a regular expression that only old documents have', () => {
		const stored = deserialize(fromHex(documentHex('0b', '61006700')));
		expect(EJSON.parse(EJSON.stringify(stored))).toStrictEqual(stored);
	});

	test('is written like JSON', () => {
		expect(EJSON.stringify({ a: new Int32(1), b: undefined }, null, 2)).toBe('{\n  "a": 1\n}');
		// The list of names applies at every depth, as in `JSON.stringify`. It drops `$numberInt`
		// too, which leaves an empty record.
		expect(EJSON.stringify({ a: new Int32(1), b: 2 }, ['a'], 0, canonical)).toBe('{"a":{}}');
		// `JSON.stringify` goes through `toJSON`, so a Long is wrapped when a plain number might
		// not hold it.
		expect(JSON.stringify({ a: new Long(2n ** 60n), b: new Double(0.5) })).toBe(
			'{"a":{"$numberLong":"1152921504606846976"},"b":0.5}',
		);
	});

	test.each([
		'{"$oid":"xyz"}',
		'{"$oid":5}',
		'{"$numberInt":"2147483648"}',
		'{"$numberInt":""}',
		'{"$numberInt":"1.5"}',
		'{"$numberDouble":"1e400"}',
		'[-1e400]',
		`[${'9'.repeat(310)}]`,
		'{"$numberLong":"9223372036854775808"}',
		'{"$numberLong":"1.5"}',
		'{"$date":"yesterday"}',
		'{"$date":"2024/01/31"}',
		'{"$date":"2023-02-29T00:00:00Z"}',
		'{"$date":"-000000-01-01"}',
		'{"$date":null}',
		'{"$binary":null}',
		'{"$binary":{"base64":"A","subType":"00"}}',
		'{"$binary":{"base64":"","subType":"x"}}',
		'{"$timestamp":{"t":-1,"i":0}}',
		'{"$timestamp":1}',
		'{"$regularExpression":{"pattern":"a"}}',
		'{"$uuid":"1"}',
		'{"$numberDecimal":"x"}',
		'{"$minKey":{"a":1}}',
		'{"$undefined":{"a":1}}',
	])('refuses %s', text => {
		// These have the shape of a typed value or a number but content that doesn't fit. They
		// must fail and not pass as ordinary records.
		expect(() => EJSON.parse(text)).toThrow(BSONError);
	});

	test('leaves operators and mixed documents alone', () => {
		// `$oid` with another field beside it is no id, so its text is not even checked, while
		// `{"$oid":"xyz"}` alone is refused above.
		const filter = { a: { $regex: 'x', $options: 'i' }, b: { $gt: 1 }, c: { $oid: 'x', more: 1 } };
		expect(EJSON.parse(JSON.stringify(filter))).toEqual(filter);
	});
});

test('a printed document keeps the order of its fields, and says its types as the format has them', () => {
	const printed = (value: unknown, format: EJSONFormat) => {
		const text = new TextDecoder().decode(print(serialize({ a: value }), format));
		// Parsing and writing again takes out the line breaks and indents, so the table can hold
		// compact texts.
		return JSON.stringify(JSON.parse(text).a);
	};
	// The formats differ in two rows: only the default one wraps this Long, and only the relaxed
	// one leaves out the zero milliseconds. A date before 1970 is a wrapped number in both.
	const values: [value: unknown, relaxed: string, byDefault: string][] = [
		[new Int32(-7), '-7', '-7'],
		[new Double(0.5), '0.5', '0.5'],
		[new Double(-0), '{"$numberDouble":"-0.0"}', '{"$numberDouble":"-0.0"}'],
		[new Double(Number.NaN), '{"$numberDouble":"NaN"}', '{"$numberDouble":"NaN"}'],
		[new Long(5_000_000_000), '5000000000', '{"$numberLong":"5000000000"}'],
		[new Date(0), '{"$date":"1970-01-01T00:00:00Z"}', '{"$date":"1970-01-01T00:00:00.000Z"}'],
		[new Date(-1), '{"$date":{"$numberLong":"-1"}}', '{"$date":{"$numberLong":"-1"}}'],
		[new Code('f', { x: new Int32(1) }), '{"$code":"f","$scope":{"x":1}}', '{"$code":"f","$scope":{"x":1}}'],
	];
	for (const [value, relaxed, byDefault] of values) {
		expect(printed(value, 'relaxed')).toBe(relaxed);
		expect(printed(value, 'default')).toBe(byDefault);
	}

	// A Map, because a plain object lists names that look like indexes first and would give 1, 7,
	// b.
	const document = new Map<string, unknown>([
		['b', [{}, []]],
		['7', 9_007_199_254_740_993n],
		// Its usual digits, 1152921504606847000, are those of another whole number.
		['1', 2 ** 60],
	]);
	const text = '{\n  "b": [\n    {},\n    []\n  ],\n  "7": 9007199254740993,\n  "1": 1.152921504606847e+18\n}';
	expect(new TextDecoder().decode(print(serialize(document), 'relaxed'))).toBe(text);
	expect([...deserializeToMap(serialize(document)).keys()]).toEqual(['b', '7', '1']);
});

test('text that is no UTF-8 is printed only where that is allowed', () => {
	const broken = fromHex(documentHex('02', '0300000061ff00'));
	expect(() => print(broken, 'default')).toThrow(BSONError);
	// A decoder that is `fatal` throws on bad bytes, so this also proves that the printed output
	// is proper UTF-8 and the ff was not copied into it.
	const text = new TextDecoder('utf-8', { fatal: true }).decode(
		print(broken, 'default', { enableUtf8Validation: false }),
	);
	expect(JSON.parse(text)).toEqual({ a: 'a\ufffd' });
});

test('an id that is a record can be asked for as it was written, whatever its names look like', () => {
	const id = new Map<string, unknown>([
		['b', new Long(1n)],
		['10', 1.5],
		['2', [new Map(['x', '1'].map(name => [name, new Double(1)]))]],
	]);
	const bytes = serialize({ found: { _id: id } });
	const { found } = deserialize(bytes);
	// The order in which the id was written, b, 10, 2, can't be seen in the plain object any more.
	expect(Object.keys(found._id)).toEqual(['2', '10', 'b']);
	// Equal bytes need the order and the types back, also in the record within the list, where x
	// comes before 1 and both are Doubles.
	expect(serialize({ found: { _id: idInOrder(found._id) } })).toEqual(bytes);
	// Ids that are no records pass through unchanged.
	expect([1, 'a', null].map(idInOrder)).toEqual([1, 'a', null]);
});
