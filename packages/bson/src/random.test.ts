/*
 * Makes 500 nested documents from fixed seeds and checks how BSON is read and written with them.
 * One test sends each through bytes, a map and Extended JSON and expects the same content back;
 * another damages the bytes and accepts only a BSONError or a plain document. Both share the
 * documents, which are made once as the module loads, so no test may change them. The other tests
 * build their own input for the limits of size and depth.
 */
import { expect, test } from 'vitest';
import {
	Binary,
	BSONError,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	type Document,
	Double,
	deserialize,
	deserializeToMap,
	EJSON,
	Int32,
	Long,
	MaxKey,
	MinKey,
	ObjectId,
	print,
	serialize,
	Timestamp,
} from './index';
import { randomNumbers } from './random-numbers';

/**
 * Each choice draws from the same `random`, so the order of the calls decides the document: one
 * more maker or draw changes what a seed gives. The items of a `pick` draw numbers too, even those
 * that aren't chosen.
 */
function randomDocument(random: (limit: number) => number, depth = 0): Document {
	const pick = <Item>(items: Item[]) => items[random(items.length)];
	const text = () =>
		Array.from({ length: pick([0, 1, 5, 20, 70, 300]) }, () =>
			pick(['a', 'Z', '0', ' ', '"', '\\', '\n', 'é', 'Ж', '漢', '🙂', '\ufeff']),
		).join('');
	const bytes = (length: number) => Uint8Array.from({ length }, () => random(256));
	const long = () => new DataView(bytes(8).buffer).getBigInt64(0);
	const makers: (() => unknown)[] = [
		text,
		() => new Int32(random(2 ** 32) | 0),
		() => new Double(new DataView(bytes(8).buffer).getFloat64(0) || 0.5),
		() => new Long(long()),
		() => new Decimal128(`${pick(['', '-'])}${BigInt.asUintN(63, long())}E${random(200) - 100}`),
		() => new Binary(bytes(random(40)), pick([0, 2, 3, 4, 5, 128])),
		() => new ObjectId(bytes(12)),
		() => new Date(random(2 ** 32) * pick([1, -1, 1000, -1000, 2000])),
		() => new Timestamp({ t: random(2 ** 32), i: random(2 ** 32) }),
		() => new BSONRegExp(text(), pick(['', 'i', 'imx'])),
		() => new BSONSymbol(text()),
		() => new Code(text(), pick([null, {}, { x: text() }])),
		() => new DBRef(text(), new ObjectId(bytes(12)), pick([undefined, 'db'])),
		() => pick([null, true, false, new MinKey(), new MaxKey()]),
		() => randomDocument(random, depth + 1),
		() => Object.values(randomDocument(random, depth + 1)),
	];
	const names = [
		'a',
		'bc',
		'',
		'é',
		'__proto__',
		'a.b',
		'toJSON',
		'7',
		'a name of more than sixty-four letters, which nobody would give to a field',
	];
	// From depth 6 on the last two makers, which nest, are out of reach, and so the recursion
	// ends. They have to stay at the end of the list for this.
	const values = Array.from({ length: random(8) }, () => makers[random(makers.length - (depth > 5 ? 2 : 0))]());
	// A name drawn twice keeps its first place and its last value. `fromEntries` makes an own
	// field of `__proto__`, where an assignment would set the prototype.
	return Object.fromEntries(values.map(value => [pick(names), value]));
}

const toText = (bytes: Uint8Array) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);
const typed = { promoteValues: false, bsonRegExp: true };
const documents = Array.from({ length: 500 }, (_, seed) => randomDocument(randomNumbers(seed)));

test('any document comes back from its bytes and from canonical Extended JSON', () => {
	for (const document of documents) {
		const bytes = serialize(document);
		expect(deserialize(bytes, typed)).toStrictEqual(document);
		expect(EJSON.parse(EJSON.stringify(document, { relaxed: false }), { relaxed: false })).toStrictEqual(document);
		// Comparing objects ignores the order of their fields; comparing bytes doesn't.
		expect(serialize(deserialize(bytes, typed))).toEqual(bytes);
		expect(serialize(deserializeToMap(bytes, typed))).toEqual(bytes);
		expect(toText(print(bytes, 'canonical'))).toBe(EJSON.stringify(document, null, 2, { relaxed: false }));
	}
});

test('damaged bytes give a BSONError with its place, or a whole document', () => {
	const random = randomNumbers(1);
	let refused = 0;
	for (const document of documents) {
		const bytes = serialize(document);
		for (let i = 0; i < 40; i++) {
			// Standing within other bytes, a read beyond the end would go unnoticed by the runtime.
			const surrounded = new Uint8Array(bytes.length + 64).fill(random(256));
			// Odd rounds cut the document short, even ones keep its length. At least 32 bytes of
			// filler stay on either side.
			const damaged = surrounded.subarray(32, 32 + (i % 2 ? random(bytes.length) : bytes.length));
			damaged.set(bytes.subarray(0, damaged.length));
			for (let k = random(4); k >= 0 && damaged.length; k--) damaged[random(damaged.length)] = random(256);
			try {
				// An expectation that fails here lands in the catch as well, where it is no
				// BSONError and still fails the test.
				expect(Object.getPrototypeOf(deserialize(damaged, typed))).toBe(Object.prototype);
			} catch (error) {
				expect(error).toBeInstanceOf(BSONError);
				expect((error as BSONError).offset).toBeLessThanOrEqual(damaged.length);
				refused++;
			}
		}
	}
	expect(refused).toBeGreaterThan(10_000);
});

/** A document in a document in a document…: each level adds its length, a type, an empty name and an end. */
function nestedBytes(levels: number): Uint8Array {
	// Seven bytes for each level, but the innermost has no type and no name: two levels take 12.
	const bytes = new Uint8Array(7 * levels - 2);
	const view = new DataView(bytes.buffer);
	for (let level = 0; level < levels; level++) {
		// A level begins six bytes after the one around it and ends one byte before it: of 12
		// bytes in all, the second level starts at 6 and is 5 long.
		view.setInt32(6 * level, bytes.length - 7 * level, true);
		if (level < levels - 1) bytes[6 * level + 4] = 3;
	}
	return bytes;
}

test('a document that just fills what is kept ready for it is whole', () => {
	let nested: Document = {};
	for (let i = 0; i < 60; i++) nested = { a: nested };
	for (let length = 65_000; length < 65_200; length += 3)
		expect(deserialize(serialize({ bytes: new Uint8Array(length), nested })).nested).toEqual(nested);
});

test('documents of 16 MB are read and written, and refused when they nest too deep', () => {
	const list = Array.from({ length: 100_000 }, (_, i) => ({ i, text: 'x'.repeat(140) }));
	const bytes = serialize({ list, text: 'y'.repeat(1_000_000), bytes: new Uint8Array(1_000_000) });
	expect(bytes.length).toBeGreaterThan(16_000_000);
	const again = serialize(deserialize(bytes));
	expect(again.length === bytes.length && again.every((byte, i) => byte === bytes[i])).toBe(true);

	const deep = deserialize(nestedBytes(1000));
	expect(EJSON.parse(EJSON.stringify(deep))).toEqual(deserialize(serialize(deep)));
	// The level with the index 1000 is the first beyond the limit, and it begins at byte 6 * 1000.
	expect(() => deserialize(nestedBytes(2_300_000))).toThrow('nest deeper than 1000 levels (at byte 6000)');
	expect(() => EJSON.parse(`${'['.repeat(5000)}${']'.repeat(5000)}`)).toThrow(BSONError);
});
