import {
	Binary,
	BSONRegExp,
	BSONSymbol,
	Code,
	DBRef,
	Decimal128,
	Double,
	Int32,
	Long,
	MaxKey,
	ObjectId,
	Timestamp,
} from '@gannet/bson';
import { expect, test } from 'vitest';
import { BsonTypeCaster } from './index';

const { type, cast, castableTypes } = BsonTypeCaster;

/** Records from the server may have fields with the names of methods. */
const hostile = { toString: 1, valueOf: 2, toJSON: 3 };

test('names the type of any value', () => {
	for (const [name, values] of Object.entries({
		Int32: [5, -7, -0, 2 ** 31 - 1, new Int32(1)],
		Int64: [2 ** 31, -(2 ** 31) - 1, new Long(1)],
		Double: [2 ** 53, 1.5, Number.NaN, Number.NEGATIVE_INFINITY, 1e21, new Double(1)],
		Object: [{}, hostile],
		Array: [[]],
		String: ['a'],
		Boolean: [false],
		Null: [null],
		Undefined: [undefined],
		Date: [new Date()],
		RegExp: [/a/],
		ObjectId: [new ObjectId()],
		BSONSymbol: [new BSONSymbol('a')],
		DBRef: [new DBRef('c', 1)],
	}))
		for (const value of values) expect(type(value)).toBe(name);
});

test('lists the types', () => {
	expect(castableTypes(true).join()).toBe(
		'Array,Binary,Boolean,Code,Date,Decimal128,Double,Int32,Int64,MaxKey,MinKey,Null,Object,ObjectId,BSONRegExp,String,' +
			'BSONSymbol,Timestamp,Undefined',
	);
	expect(castableTypes()).toEqual(castableTypes(true).filter(name => name !== 'Decimal128'));
});

const list = [1];
const record = { a: 1 };
const largeLong = new Long('9007199254740993');

test.each<[type: string, value: unknown, result: unknown]>([
	['Array', record, []],
	['Array', 5, [5]],
	['Binary', 'é', new Binary([0xc3, 0xa9])],
	['Boolean', 'TRUE', true],
	['Boolean', 0, false],
	['Boolean', new Int32(0), false],
	['Boolean', new Long(2), true],
	['Boolean', record, true],
	['Code', null, new Code('null')],
	['Date', ' 2020 ', new Date('2020-01-01')],
	['Date', '2020-01-01 02:03', new Date('2020-01-01T02:03Z')],
	['Date', '2021-03-04 05:06:07 +0100', new Date('2021-03-04T04:06:07Z')],
	['Date', '2021-03-04t05:06:07.891234-05', new Date('2021-03-04T10:06:07.891Z')],
	['Date', '2021-03-04 05:06 UTC', new Date('2021-03-04T05:06Z')],
	['Date', '+010000-01-01T00:30+01:00', new Date('9999-12-31T23:30Z')],
	['Date', '-000001-02-28 00:00 GMT', new Date('-000001-02-28T00:00Z')],
	['Date', '2021-03-04 05:06 PM', new Date(Number.NaN)],
	['Date', '2021-03-04 05:06 +01:00 CET', new Date(Number.NaN)],
	['Date', '2021-03-04 +0100', new Date(Number.NaN)],
	['Date', '2021-02-29 05:06', new Date(Number.NaN)],
	['Date', list, new Date(Number.NaN)],
	['String', [new Date(0), new Date(Number.NaN)], '1970-01-01T00:00:00.000Z,Invalid Date'],
	['Date', null, new Date(0)],
	['Date', new Int32(5), new Date(5)],
	['Date', new Long(5), new Date(5)],
	['Date', largeLong, new Date(Number.NaN)],
	['Date', hostile, new Date(Number.NaN)],
	['Decimal128', largeLong, new Decimal128('9007199254740993')],
	['Decimal128', 1.5, new Decimal128('1.5')],
	['Double', 'abc', new Double(Number.NaN)],
	['Double', new Int32(2), new Double(2)],
	['Int32', ' 12 ', new Int32(12)],
	['Int32', '0x10', new Int32(16)],
	['Int32', '1.9', new Int32(1)],
	['Int32', null, new Int32(0)],
	['Int32', [5], new Int32(5)],
	['Int64', '9007199254740993', largeLong],
	['Int64', new Decimal128('9007199254740993.5'), largeLong],
	['Int64', '1e3', new Long(1000)],
	['Int64', '900719925474099.3e+1', largeLong],
	['Int64', new Decimal128('9007199254740993E+1'), new Long(90071992547409930n)],
	['Int64', '-90071992547409939E-1', new Long(-9007199254740993n)],
	['Int64', '12e-3', new Long(0)],
	['Int64', '0x20000000000001', largeLong],
	['Int64', new Date(5), new Long(5)],
	['MaxKey', 1, new MaxKey()],
	['Null', 1, null],
	['Object', list, {}],
	['ObjectId', '5f0c1e2d3a4b5c6d7e8f9a0b', new ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b')],
	['BSONRegExp', 'a+', new BSONRegExp('a+')],
	['String', record, ''],
	['String', hostile, ''],
	['String', '[object Object]', '[object Object]'],
	['String', [1, 'a', null, [undefined, -0]], '1,a,null,undefined,-0'],
	['String', null, ''],
	['String', largeLong, '9007199254740993'],
	['BSONSymbol', [1, null], new BSONSymbol('1,')],
	['Timestamp', largeLong, new Timestamp(largeLong)],
	['Timestamp', 'abc', new Timestamp(0)],
	['Undefined', 1, undefined],
	['constructor', 1, 1],
])('to %s from %o', (type, value, result) => {
	expect(cast(value, type)).toStrictEqual(result);
});

test('records, lists and new ids', () => {
	expect(cast(record, 'Object')).toBe(record);
	expect(cast(list, 'Array')).toBe(list);
	expect(cast('', 'ObjectId')).not.toEqual(cast('', 'ObjectId'));
});

test.each<[type: string, value: unknown, message: string]>([
	['Boolean', 'yes', "'yes' is not a valid boolean string"],
	['Boolean', '', "'' is not a valid boolean string"],
	['Double', '1.', 'Please enter at least one digit after the decimal'],
	['Double', '-', "Value '-' is not a valid Double value"],
	['Double', '1,5', '1,5 is not a valid double format'],
	['Double', '١٥', '١٥ is not a valid double format'],
	['Double', '1e400', 'Value 1e400 is outside the valid Double range'],
	['Double', new Decimal128('-1E+400'), 'Value -1E+400 is outside the valid Double range'],
	['Int32', '', "Value '' is not a valid Int32 value"],
	['Int32', ' ', "Value ' ' is not a valid Int32 value"],
	['Int32', '2147483648', 'Value 2147483648 is outside the valid Int32 range'],
	['Int32', '1e10', 'Value 10000000000 is outside the valid Int32 range'],
	['Int32', '-0x10', 'Value NaN is outside the valid Int32 range'],
	['Int64', '1e30', 'Value 1e30 is outside the valid Int64 range'],
	['Int64', '9223372036854775808', 'Value 9223372036854775808 is outside the valid Int64 range'],
	['Int64', null, 'Value null is outside the valid Int64 range'],
	['Int64', hostile, 'Value [object Object] is outside the valid Int64 range'],
	['Decimal128', 'abc', 'abc'],
	['ObjectId', 'abc', '24 hexadecimal digits'],
])('to %s from %o fails', (type, value, message) => {
	expect(() => cast(value, type)).toThrow(message);
});
