/*
 * Checks the printed form of BSON values in two ways. Fixed tables pin down the exact text of each
 * type, of the layouts and of sort orders. After that, random documents are printed in three
 * layouts, parsed again and compared as serialized bytes, which covers mixes of types, names and
 * escapes that no table lists.
 */
import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	type Document,
	Double,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	serialize,
	Timestamp,
	UUID,
} from '@gannet/bson';
import { randomNumbers } from '@gannet/bson/test';
import { parse } from '@gannet/shell-literal-parser';
import { expect, test } from 'vitest';
import { stringify, toJSString } from './index';

const id = new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b');
const uuid = new UUID('00010203-0405-0607-0809-0a0b0c0d0e0f');

test.each([
	[id, `ObjectId('${id}')`],
	[uuid, `UUID('${uuid}')`],
	[new Binary([1, 2], 4), "BinData(4, 'AQI=')"],
	[new Code("it's\n"), "Code('it\\'s\\n')"],
	[new Code('x', { a: id }), `Code('x',{a: ObjectId('${id}')})`],
	[new DBRef("o'c", id), `DBRef('o\\'c', ObjectId('${id}'))`],
	[new DBRef('c', 'x', 'db'), "DBRef('c', 'x', 'db')"],
	[new DBRef('c', 1, undefined, { a: 1 }), "DBRef('c', 1, undefined, {a: 1})"],
	[new Timestamp({ t: 1, i: 2 }), 'Timestamp({ t: 1, i: 2 })'],
	[new Long(5), "NumberLong('5')"],
	[new Decimal128('1.50'), "NumberDecimal('1.50')"],
	[new Double(1), "Double('1')"],
	[new Int32(1), "NumberInt('1')"],
	[new MaxKey(), 'MaxKey()'],
	[new Date('2020-01-01'), "ISODate('2020-01-01T00:00:00.000Z')"],
	[new Date(Number.NaN), "ISODate('Invalid Date')"],
	[new Date(253402300800000), 'new Date(253402300800000)'],
	[/a"\/b/ims, `RegExp("a\\"\\\\/b", 'ims')`],
	[new BSONRegExp('a', 'i'), `RegExp("a", 'i')`],
	[new BSONRegExp('a', 'x'), `BSONRegExp("a", 'x')`],
	[Object.assign(new BSONRegExp('a'), { options: "'); b('" }), `BSONRegExp("a", '\\'); b(\\'')`],
	[{}, '{}'],
	[undefined, undefined],
	[{ a: { 'b-c': [1, 'x'] } }, "{\n  a: {\n    'b-c': [\n      1,\n      'x'\n    ]\n  }\n}"],
])('%o is printed', (value, text) => {
	expect(toJSString(value)).toBe(text);
});

test('on one line the blanks inside of texts stay', () => {
	// Shrinking all runs of blanks in the indented text would also change the two blanks inside 'x
	// y'.
	expect(stringify({ a: 'x  y\n   z', b: { c: { d: 1 } } })).toBe("{a: 'x  y\\n   z',b: {c: { d: 1}}}");
	expect(toJSString({ a: 'x', b: [1, 2] }, 0)).toBe("{a: 'x', b: [1, 2]}");
});

test('a sort order keeps the order of its fields', () => {
	// JavaScript puts a key such as '2021' before country in a plain record, whatever the order of
	// writing. The text comes back unchanged only if parser and printer both keep the order.
	for (const text of ["[{$sort: {country: 1, '2021': -1}}]", "{$top: {sortBy: {b: 1, '1': 1}, output: '$a'}}"])
		expect(toJSString(parse(text), 0)).toBe(text);
	expect(toJSString(parse("{$sort: {b: 1, '1': 1}}"))).toBe("{\n  $sort: {\n    b: 1,\n    '1': 1\n  }\n}");
});

/**
 * Builds a document of up to seven fields from the numbers that random gives, each below its
 * limit. It calls itself for nested records, arrays and the scope of Code, and depth keeps this
 * from going on without end.
 */
function randomDocument(random: (limit: number) => number, depth = 0): Document {
	const pick = <Item>(items: Item[]) => items[random(items.length)];
	// The pieces are mostly those that a printer has to escape or could take for blanks, comments
	// or line ends.
	const text = () =>
		Array.from({ length: random(8) }, () =>
			pick([
				'a',
				' ',
				'  ',
				"'",
				'"',
				'\\',
				'\n',
				'\r',
				'\t',
				'\0',
				'\u2028',
				'\u2029',
				'`',
				'$',
				'//',
				'/*',
				'é',
				'🙂',
			]),
		).join('');
	const bytes = (length: number) => Uint8Array.from({ length }, () => random(256));
	// The two makers that nest have to stay last, as the choice below cuts them off by their
	// position.
	const makers: (() => unknown)[] = [
		text,
		() => random(2 ** 32) * 2 ** random(40),
		() => pick([0, -0, 1.5, -7, 1e21, Number.NaN, Number.NEGATIVE_INFINITY, null, true, false]),
		() => new Int32(random(2 ** 32) | 0),
		() => new Double((1 + random(9)) / pick([2, 3, -0, 1e300])),
		() => new Long(new DataView(bytes(8).buffer).getBigInt64(0)),
		() => new Decimal128(`${random(99)}E${random(200) - 100}`),
		() => new Binary(bytes(pick([0, 5, 16])), pick([0, 3, 4, 5, 128])),
		() => new ObjectId(bytes(12)),
		() => new Date((random(2 ** 32) - random(2 ** 32)) * pick([1, 1000, 1_000_000])),
		() => new Timestamp({ t: random(2 ** 32), i: random(2 ** 32) }),
		() => new BSONRegExp(pick(['a b', '\'"`', '^é$', '', 'a/b', '\n']), pick(['', 'i', 'im', 'ix', 'u'])),
		() => /é/u,
		() => new BSONSymbol(text()),
		() => new Code(text(), pick([null, randomDocument(random, 5)])),
		() =>
			new DBRef(
				text(),
				pick([new ObjectId(bytes(12)), text(), 5]),
				pick([undefined, '', 'd b']),
				pick([{}, { a: new Long(1) }]),
			),
		() => pick([new MinKey(), new MaxKey()]),
		() => randomDocument(random, depth + 1),
		() => Object.values(randomDocument(random, depth + 1)),
	];
	const names = ['a', 'bc', '$in', '', 'é', '__proto__', 'a.b', "a'b", 'new', '7', 'toString'];
	// Beyond depth 4 the last two makers are left out. Code is still possible there, but its scope
	// starts at depth 5 and so holds no nested records or arrays of its own.
	const values = Array.from({ length: random(8) }, () => makers[random(makers.length - (depth > 4 ? 2 : 0))]());
	// Object.fromEntries makes '__proto__' a field like others, where an assignment would set the
	// prototype. A name picked twice keeps the later value.
	return Object.fromEntries(values.map(value => [pick(names), value]));
}

test('whatever is printed reads back as the same BSON', () => {
	for (let seed = 0; seed < 1000; seed++) {
		const document = randomDocument(randomNumbers(seed));
		for (const text of [toJSString(document), toJSString(document, 0), stringify(document)]) {
			const read = parse(text as string) as Document;
			// Bytes also differ when only the type or the order of fields does, such as an Int32
			// read back as a Double. The text is passed along to show which output failed.
			expect(serialize(read), text).toEqual(serialize(document));
		}
	}
});
