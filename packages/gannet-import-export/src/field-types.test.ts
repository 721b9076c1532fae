import {
	Binary,
	BSONRegExp,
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
import { describe, expect, test } from 'vitest';
import { findIncompatibleType, resolveDetectedType } from './csv-analysis';
import { castFieldValue, type DetectedType, detectFieldType, type FieldType, isCompatibleType } from './field-types';

const hexId = '5f0c1e2d3a4b5c6d7e8f9a0b';

test.each<[type: DetectedType, ...texts: string[]]>([
	['int', ' 12 ', '0', '1', '-2147483648'],
	['long', '2147483648', '9223372036854775807', '-9223372036854775808'],
	['leadingZeros', '007', '01.5', ' -00'],
	['double', '0.5', '1.', '.5', '1e3', '-2.5E-7', '-0'],
	['boolean', 't', 'TRUE', 'False'],
	['null', 'NULL'],
	['date', '2024-01-31', '2024-01-31T10:20Z', '2024-01-31 10:20:30.5+01:00', '+010000-01-01T04:59:59.999Z'],
	['uuid', '0F0e0d0c-0b0a-4908-8706-050403020100', '0f0e0d0c0b0a49088706050403020100'],
	['regex', '/ab+c/i'],
	['minKey', '$MinKey'],
	['ejson', '{"a": 1}', '[]'],
	[
		'string',
		'+5',
		'yes',
		'12e4567',
		'9223372036854775808',
		'{a: 1}',
		'2024-01-31T10:20:30',
		'2024-01-31 10:20:30Z',
		hexId,
	],
	['string', '0f0e0d0c-0b0a-1908-8706-050403020100', '12-5', '-', '2024-02-30', '2024-13-01', '2023-02-29T10:20Z'],
	['string', '2024-01-31T25:00Z', '2024-01-31T10:20+29:00'],
	['blank', ''],
])('%s is what %j and the like look like', (type, ...texts) => {
	for (const text of texts) expect([text, detectFieldType(text, 'a')]).toEqual([text, type]);
});

test('only in _id a text looks like an id', () => {
	expect(detectFieldType(hexId, '_id')).toBe('objectId');
	expect(detectFieldType(`ObjectId(${hexId})`, '_id')).toBe('objectId');
});

describe('a value of the chosen type', () => {
	test.each<[type: FieldType, text: string, value: unknown]>([
		['int', '12.0', new Int32(12)],
		['int', '', null],
		['int', '01234', new Int32(1234)],
		['long', '9007199254740993', new Long(9007199254740993n)],
		['long', '1e3', new Long(1000)],
		['double', '1', new Double(1)],
		['double', 'NaN', new Double(Number.NaN)],
		['double', '-Infinity', new Double(Number.NEGATIVE_INFINITY)],
		['number', ' ', null],
		['number', '01234', new Int32(1234)],
		['number', '1.5', new Double(1.5)],
		['number', '-0', new Double(-0)],
		['decimal', '1.50', new Decimal128('1.50')],
		['timestamp', '4294967298', new Timestamp({ t: 1, i: 2 })],
		['boolean', '1', true],
		['boolean', 'True', true],
		['boolean', 'f', false],
		['date', '2024-01-31', new Date('2024-01-31T00:00:00Z')],
		['date', '2.1.2027', new Date('2027-01-02T00:00:00Z')],
		['date', '31.12.2026 14:30', new Date('2026-12-31 14:30')],
		['date', 'Do, 31. 12. 2026., 14:30', new Date('2026-12-31 14:30')],
		['date', '+010000-01-01T04:59:59.999Z', new Date(253402318799999)],
		['date', '1700000000000', new Date(1_700_000_000_000)],
		['date', '', null],
		['null', 'Null', null],
		['string', '', ''],
		['objectId', `ObjectId(${hexId})`, new ObjectId(hexId)],
		['uuid', '0F0E0D0C-0b0a-1908-8706-050403020100', new UUID('0f0e0d0c0b0a19088706050403020100')],
		['binData', 'AQ I=', new Binary(Uint8Array.of(1, 2))],
		['md5', 'AQI', new Binary(Uint8Array.of(1, 2), 5)],
		['md5', `${'00'.repeat(14)}01fF`, new Binary(Uint8Array.of(...Array(14).fill(0), 1, 255), 5)],
		['regex', '/a/b/xi', new BSONRegExp('a/b', 'ix')],
		['minKey', '$MinKey', new MinKey()],
		['maxKey', '$MaxKey', new MaxKey()],
		[
			'ejson',
			'{"b":{"$date":"2024-01-31T00:00:00Z"},"ref":{"$ref":"c","$id":{"d":"e"}},"1":[5]}',
			new Map<string, unknown>([
				['b', new Date('2024-01-31')],
				['ref', new Map<string, unknown>(Object.entries({ $ref: 'c', $id: new Map([['d', 'e']]) }))],
				['1', [new Int32(5)]],
			]),
		],
		['string', ' a ', ' a '],
	])('%s of "%s"', (type, text, value) => expect(castFieldValue(text, type)).toStrictEqual(value));

	test.each<[type: FieldType, text: string, reason: string]>([
		['int', 'abc', 'is not a number'],
		['int', '2.5', "doesn't fit into Int32"],
		['int', '2147483648', "doesn't fit into Int32"],
		['long', '2.5', "doesn't fit into Long"],
		['long', '9223372036854775808', "doesn't fit into Long"],
		['timestamp', '-1', "doesn't fit into Timestamp"],
		['double', '1,5', 'is not a number'],
		['double', '94940e567', "doesn't fit into Double"],
		['number', '9223372036854775808', 'is too large a number'],
		['boolean', 'no', 'is not a boolean'],
		['date', 'soon', 'is not a date'],
		['date', '2023-02-29T10:20Z', 'is not a date'],
		['date', '29.02.2023', 'is not a date'],
		['date', '02.01.27', 'is not a date'],
		['date', '+012023-02-29T10:20:00.000Z', 'is not a date'],
		['null', 'none', 'is not null'],
		['objectId', '5f0c', 'is not an ObjectId'],
		['binData', 'über', 'is not Base64'],
		['regex', '/a', 'is not a regular expression'],
	])('%s can\'t be made of "%s"', (type, text, reason) =>
		expect(() => castFieldValue(text, type)).toThrow(`"${text}" ${reason}`),
	);
});

test('a chosen type suits the values that look like it, and some others', () => {
	const detected: DetectedType[] = ['int', 'long', 'double', 'boolean', 'date', 'string', 'null'];
	const accepted = (chosen: FieldType) => detected.filter(type => isCompatibleType(chosen, type)).join(' ');
	expect(accepted('mixed')).toBe(detected.join(' '));
	expect(accepted('objectId')).toBe(detected.join(' '));
	expect(accepted('decimal')).toBe('int long double');
	expect(accepted('long')).toBe('int long');
	expect(accepted('int')).toBe('int');
	expect(accepted('date')).toBe('int long double date string');
	expect(accepted('timestamp')).toBe('long');
	const met = (type: DetectedType) =>
		[type, { count: 1, firstRowIndex: 3, firstColumnIndex: 0, firstValue: 'x' }] as const;
	expect(findIncompatibleType(new Map([met('blank'), met('int'), met('date')]), 'int')).toEqual(met('date'));
	expect(findIncompatibleType(new Map([met('blank'), met('int')]), 'int')).toBeUndefined();
});

test.each<[resolved: FieldType, ...met: DetectedType[]]>([
	['string', 'blank'],
	['string', 'regex'],
	['string', 'blank', 'regex'],
	['date', 'date', 'blank'],
	['string', 'uuid', 'string', 'boolean', 'blank'],
	['uuid', 'uuid', 'blank'],
	['number', 'int', 'double', 'blank'],
	['number'],
	['mixed', 'int', 'string'],
	['mixed', 'boolean', 'null', 'blank'],
	['mixed', 'boolean', 'string', 'int'],
])('%s suits a field with values of %j and the like', (resolved, ...met) => {
	const occurrence = { count: 1, firstRowIndex: 0, firstColumnIndex: 0, firstValue: 'f' };
	expect(resolveDetectedType({ types: new Map(met.map(type => [type, occurrence])) })).toBe(resolved);
});
