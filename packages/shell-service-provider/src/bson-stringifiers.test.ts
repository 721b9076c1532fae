import { type Binary, Binary as BinaryClass, Long, ObjectId, UUID } from '@gannet/bson';
import { expect, test } from 'vitest';
import { bsonStringifiers } from '.';

const hex = '0123456789abcdef0123456789abcdef';

test.each<[{ _bsontype: string }, string]>([
	[new ObjectId(hex.slice(0, 24)), `ObjectId("${hex.slice(0, 24)}")`],
	[Long.fromString('5'), 'Long("5")'],
	[new UUID(hex), "UUID('01234567-89ab-cdef-0123-456789abcdef')"],
	[BinaryClass.createFromHexString(hex, 5), `MD5('${hex}')`],
	[BinaryClass.createFromHexString('00', 4), 'Binary.createFromBase64("AA==", 4)'],
	[BinaryClass.fromInt8Array(new Int8Array([1, -2])), 'Binary.fromInt8Array(new Int8Array([ 1, -2 ]))'],
	[BinaryClass.fromPackedBits(new Uint8Array([8]), 3), 'Binary.fromPackedBits(new Uint8Array([ 8 ]), 3)'],
	[BinaryClass.fromPackedBits(new Uint8Array([8])), 'Binary.fromPackedBits(new Uint8Array([ 8 ]))'],
	[new BinaryClass([99, 0], 9) as Binary, 'Binary.createFromBase64("YwA=", 9)'],
])('%j is %s', (value, text) => {
	expect(bsonStringifiers[value._bsontype]?.call(value)).toBe(text);
});
