/*
 * Checks the value classes of the package by what they do: how they are made, compared, printed
 * and refused. Where a value can be made in several ways, the results are compared with
 * `toStrictEqual`, which, unlike `toEqual`, also asks for the same class. Refusals have to be a
 * `BSONError`, apart from one `TypeError` in arithmetic. The tests share only the constant `hex`,
 * so their order doesn't matter.
 */
import { describe, expect, test } from 'vitest';
import {
	Binary,
	BSONError,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	Double,
	fromBase64,
	Int32,
	Long,
	MinKey,
	ObjectId,
	Timestamp,
	toBase64,
	toHex,
	UUID,
} from './index';

const hex = '5f0c1e2d3a4b5c6d7e8f9a0b';

describe('ObjectId', () => {
	test('is made of digits, bytes, a time or nothing', () => {
		const id = new ObjectId(hex.toUpperCase());
		expect([
			ObjectId.createFromHexString(hex),
			ObjectId.createFromBase64('XwweLTpLXG1+j5oL'),
			new ObjectId(id),
		]).toStrictEqual([id, id, id]);
		// The first four bytes, 5f0c1e2d, are the seconds since 1970: 1594629677.
		expect(id.getTimestamp()).toEqual(new Date('2020-07-13T08:41:17Z'));
		expect(ObjectId.createFromTime(1).hex).toBe('000000010000000000000000');
		expect([id.equals(hex.toUpperCase()), id.equals(new ObjectId()), id.equals(null)]).toEqual([true, false, false]);
	});

	test('new ones are of this second and all different', () => {
		const ids = Array.from({ length: 1000 }, () => new ObjectId());
		expect(new Set(ids.map(String)).size).toBe(1000);
		// An id holds whole seconds, so it can lie almost a second behind the clock even without
		// any delay.
		expect(Math.abs(ids[0].getTimestamp().getTime() - Date.now())).toBeLessThan(2000);
		expect(new ObjectId(0x7fffffff).hex).toMatch(/^7fffffff/);
	});

	test.each([
		[hex, true],
		[hex.slice(1), false],
		[`${hex}0`, false],
		['é'.repeat(24), false],
		[new Uint8Array(12), true],
		[new Uint8Array(13), false],
		[undefined, false],
		[null, false],
		[{}, false],
	])('%j is valid: %s', (id, valid) => {
		expect(ObjectId.isValid(id)).toBe(valid);
		// `undefined` is left out here, since to a parameter it is the same as no argument, and
		// that makes a new id.
		if (!valid && id !== undefined) expect(() => new ObjectId(id as string)).toThrow(BSONError);
	});
});

describe('Binary', () => {
	test('is a UUID wherever one comes from', () => {
		const uuid = new UUID('00112233-4455-6677-8899-aabbccddeeff');
		// `new Binary` gives a `UUID` here, which the strict comparison proves; with one byte
		// less, further down, it stays a plain `Binary`.
		expect(new Binary(uuid.bytes, 4)).toStrictEqual(uuid);
		expect(Binary.createFromHexString('00112233445566778899aabbccddeeff', 4)).toBeInstanceOf(UUID);
		expect(new Binary(uuid.bytes.subarray(1), 4)).not.toBeInstanceOf(UUID);
		expect(new UUID().toHexString()).toMatch(/^.{8}-.{4}-4.{3}-[89ab].{3}-.{12}$/);
		// `map` calls `isValid` without its class and with the index as a second argument, so it
		// must depend on neither.
		expect(['x', `${uuid}0`, uuid.toHexString(), uuid].map(UUID.isValid)).toEqual([false, false, true, true]);
	});

	test('no two have the same text', () => {
		const bytes = new Uint8Array(16);
		// Subtype 0 has the bare Base64 and subtype 4 the form of a UUID; the others need their
		// number in front, or the same bytes would read alike.
		const texts = [0, 3, 4, 5].map(subtype => String(new Binary(bytes, subtype)));
		expect(texts).toEqual([
			'AAAAAAAAAAAAAAAAAAAAAA==',
			'3:AAAAAAAAAAAAAAAAAAAAAA==',
			'00000000-0000-0000-0000-000000000000',
			'5:AAAAAAAAAAAAAAAAAAAAAA==',
		]);
	});

	test('holds vectors', () => {
		// Two bytes stand before the elements, and -1 is stored as 255.
		expect(Binary.fromInt8Array(Int8Array.of(-1, 2))).toStrictEqual(new Binary(Uint8Array.of(3, 0, 255, 2), 9));
		expect(Binary.fromInt8Array(Int8Array.of(-1, 2)).toInt8Array()).toEqual(Int8Array.of(-1, 2));
		expect(toHex(Binary.fromFloat32Array(Float32Array.of(1.5)).bytes)).toBe('27000000c03f');
		expect(Binary.fromFloat32Array(Float32Array.of(1.5, -2)).toFloat32Array()).toEqual(Float32Array.of(1.5, -2));
		// Nine bits need two bytes: 10000001 is 129, and the ninth is the top bit of 128, whose
		// other 7 bits are ignored.
		expect(Binary.fromBits([1, 0, 0, 0, 0, 0, 0, 1, 1])).toStrictEqual(
			Binary.fromPackedBits(Uint8Array.of(129, 128), 7),
		);
		expect(() => Binary.fromPackedBits(new Uint8Array(), 1)).toThrow(BSONError);
		expect(() => new Binary(Uint8Array.of(3, 0, 1)).toInt8Array()).toThrow(BSONError);
	});

	test('bytes come back from Base64 of any length', () => {
		const bytes = Uint8Array.from({ length: 256 }, (_, i) => 255 - i);
		// Lengths 0 to 4 leave every remainder of a division by 3, so each amount of padding
		// occurs.
		for (let length = 0; length < 5; length++)
			expect(fromBase64(toBase64(bytes.subarray(0, length)))).toEqual(bytes.subarray(0, length));
		expect(toBase64(bytes)).toBe(btoa(String.fromCharCode(...bytes)));
		expect(fromBase64('_-8')).toEqual(fromBase64('/+8='));
		expect(fromBase64('AQID\r\nBAU=\n')).toEqual(Uint8Array.of(1, 2, 3, 4, 5));
		const long = `${'='.repeat(400_000)}A`; // takes a minute where each sign begins a search for the end
		for (const text of ['A', 'AA=A', 'A A=', 'éé', long]) expect(() => fromBase64(text)).toThrow(BSONError);
		expect(toHex(new Uint8Array(10_000).fill(171))).toBe('ab'.repeat(10_000));
	});
});

describe('numbers', () => {
	test('texts are read, and what is no number is refused', () => {
		expect([new Double('1.5').value, new Double('NaN').value, new Int32('5').value, new Int32('-1.9').value]).toEqual([
			1.5,
			Number.NaN,
			5,
			-1,
		]);
		// `Number` makes 0 of an empty text and of a blank, so these two need a check of their
		// own.
		for (const text of ['', ' ', 'x', '1x'])
			for (const Class of [Int32, Double]) expect(() => new Class(text)).toThrow(BSONError);
		for (const value of [2 ** 31, Number.NaN, 1 / 0]) expect(() => new Int32(value)).toThrow(BSONError);
	});

	test('a Long keeps all digits and wraps around at 64 bits', () => {
		// This is 2 ** 53 + 1, the first whole number that a double can't hold.
		const big = Long.fromString('9007199254740993');
		expect(String(big.multiply(3).subtract(1).divide(2))).toBe('13510798882111489');
		expect(Long.MAX_VALUE.add(1)).toStrictEqual(Long.MIN_VALUE);
		expect(Long.UZERO.subtract(1)).toStrictEqual(Long.MAX_UNSIGNED_VALUE);
		// The first shift fills up with zeros and leaves four ones, 15; the second repeats the
		// sign. A remainder has the sign of the dividend.
		expect([
			Long.NEG_ONE.shiftRightUnsigned(60).toNumber(),
			Long.NEG_ONE.shiftRight(60).toNumber(),
			new Long(-7).modulo(4).toNumber(),
		]).toEqual([15, -1, -3]);
		// The low half comes first and counts as unsigned, so -1 there is 4294967295. In the high
		// half -1 keeps its sign: -(2 ** 32) + 1.
		expect(
			[new Long(-1, 0), Long.fromBits(1, -1), Long.fromBytesLE(Uint8Array.of(1, 0, 0, 0, 0, 0, 0, 128))].map(String),
		).toEqual(['4294967295', '-4294967295', '-9223372036854775807']);
		expect([big.toInt(), big.compare(big), big.equals('9007199254740992'), Long.fromString('-1.9').toNumber()]).toEqual(
			[1, 0, false, -1],
		);
	});

	test('a Long compares exactly with what stands beside it', () => {
		// As texts "9" would come after "10", and as doubles `big` would equal 2 ** 53, so neither
		// may be what is compared. The cast only lets TypeScript accept the operators.
		const [nine, ten, big] = [new Long(9), new Long(10), new Long(2n ** 53n + 1n)] as unknown as number[];
		expect([nine < ten, big > 2 ** 53, nine + 1, `${nine}`, Number(big)]).toEqual([true, true, 10, '9', 2 ** 53]);
		expect(() => big - 1).toThrow(TypeError);
	});

	test.each(['', 'x', '1e3', '9223372036854775808', '-9223372036854775809'])('%j is no Long', text => {
		expect(() => Long.fromString(text)).toThrow(BSONError);
	});
	test('a fraction is refused where the text has to be an integer', () =>
		expect(() => Long.fromStringStrict('1.0')).toThrow(BSONError));
});

test('a Timestamp is both parts or one number', () => {
	// The highest bit of `t` is set, so a conversion that takes it for a sign gives a negative
	// part and fails.
	const timestamp = new Timestamp({ t: 0x80000001, i: 2 });
	expect([
		new Timestamp(new Long(2, 0x80000001)),
		Timestamp.fromBits(2, 0x80000001),
		Timestamp.fromString(String(timestamp)),
		new Timestamp(timestamp.toBigInt()),
	]).toStrictEqual(Array(4).fill(timestamp));
	for (const parts of [
		{ t: -1, i: 0 },
		{ t: 0, i: 2 ** 32 },
		{ t: 0.5, i: 0 },
	])
		expect(() => new Timestamp(parts)).toThrow(BSONError);
});

test('the options of a regular expression are sorted and known', () => {
	expect(new BSONRegExp('a', 'xmi').options).toBe('imx');
	expect(() => new BSONRegExp('a', 'g')).toThrow(BSONError);
	expect(() => new BSONRegExp('a\0')).toThrow(BSONError);
});

test('values read as text', () => {
	const values = [
		new Code('() => 1'),
		new BSONRegExp('a', 'i'),
		new BSONSymbol('s'),
		new Double(-0),
		new Int32(5),
		new Decimal128('1.50'),
		new Timestamp({ t: 1, i: 2 }),
		new MinKey(),
		new DBRef('c', new Int32(1)),
	];
	// `String` of the bare number -0 would be "0", and the timestamp is 2 ** 32 + 2.
	expect(values.map(String)).toEqual([
		'() => 1',
		'/a/i',
		's',
		'-0',
		'5',
		'1.50',
		'4294967298',
		'MinKey()',
		'DBRef("c", new Int32(1))',
	]);
});

test('every value prints the code that makes it', () => {
	const values = [
		new ObjectId(hex),
		new Double(1.5),
		new Int32(1),
		new Long(1),
		new Decimal128('1.0'),
		new Binary(Uint8Array.of(1)),
		new Timestamp({ t: 1, i: 2 }),
		new BSONRegExp('a"', 'i'),
		new MinKey(),
		new Code('x', { y: 1 }),
		new DBRef('c', new ObjectId(hex), 'd'),
	];
	expect(values.map(value => value.inspect())).toEqual([
		`new ObjectId("${hex}")`,
		'new Double(1.5)',
		'new Int32(1)',
		'new Long("1")',
		'new Decimal128("1.0")',
		'Binary.createFromBase64("AQ==", 0)',
		'new Timestamp({ t: 1, i: 2 })',
		'new BSONRegExp("a\\"", "i")',
		'new MinKey()',
		'new Code("x", {"y":1})',
		`new DBRef("c", new ObjectId("${hex}"), "d")`,
	]);
});
