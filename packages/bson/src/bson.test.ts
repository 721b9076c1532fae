import { expect, test } from 'vitest';
import { Binary, BSONRegExp, BSONSymbol, Code, DBRef, Decimal128, deserialize, Double, EJSON, Int32, Long, MaxKey, MinKey, ObjectId, serialize, Timestamp, UUID } from './index';

const values = {
	double: new Double(1.5),
	wholeDouble: new Double(2),
	negativeZero: new Double(-0),
	string: 'wörter 🙂 \0 \ufeff',
	document: { nested: { deeper: [] } },
	array: [new Int32(1), 'two', [null]],
	binary: new Binary(Uint8Array.of(1, 2, 255)),
	md5: new Binary(new Uint8Array(16), 5),
	old: new Binary(Uint8Array.of(1, 2), 2),
	uuid: new UUID('00112233-4455-6677-8899-aabbccddeeff'),
	objectId: new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'),
	boolean: true,
	date: new Date('2020-01-02T03:04:05.006Z'),
	oldDate: new Date('-000100-01-01T00:00:00Z'),
	farDate: new Date('+012345-01-01T00:00:00Z'),
	null: null,
	regExp: new BSONRegExp('^a/b', 'im'),
	code: new Code('() => 1'),
	scoped: new Code('() => x', { x: new Long(1n) }),
	symbol: new BSONSymbol('s'),
	int: new Int32(-7),
	timestamp: new Timestamp({ t: 4294967295, i: 7 }),
	long: new Long(2n ** 63n - 1n),
	smallLong: new Long(5),
	decimal: new Decimal128('-1.50E+10'),
	minKey: new MinKey(),
	maxKey: new MaxKey(),
	reference: new DBRef('people', new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b'), 'db', { more: 'x' }),
};
const typed = { promoteValues: false, bsonRegExp: true };

test('every type comes back from its bytes and from canonical Extended JSON', () => {
	expect(deserialize(serialize(values), typed)).toStrictEqual(values);
	expect(EJSON.parse(EJSON.stringify(values, { relaxed: false }), { relaxed: false })).toStrictEqual(values);
});
