/*
 * Sends values through `encode` and straight back through `decode`, then compares the copy with
 * the original. The first tests cover what has to arrive unchanged, the later ones what is left
 * out, cut or refused, above all in errors that refer to each other.
 */
import {
	Binary,
	Code,
	Decimal128,
	Double,
	dateOf,
	Int32,
	Long,
	MinKey,
	ObjectId,
	Timestamp,
	timeOf,
	UUID,
} from '@gannet/bson';
import { expect, test } from 'vitest';
import { decode, encode } from './codec';

/**
 * Passes no list for callbacks, so functions are refused here, and drops the signals that `encode`
 * returns.
 */
function cross(value: unknown) {
	const { text, bytes } = encode(value);
	return decode(text, bytes, new AbortController());
}

// The long list has 4 × 11 = 44 items, above the codec's threshold of 16, so it takes the path
// through BSON bytes, while the short lists before it cross item by item as EJSON.
test.each([
	['plain data', { a: [1, 'two', null, true, { b: 1.5 }], '': '' }],
	['what JSON loses', [undefined, Number.NaN, -0, Number.POSITIVE_INFINITY, 12345678901234567890n, { a: undefined }]],
	['dates', [new Date(0), new Date('2026-02-03T04:05:06.007Z')]],
	['collections', new Map<unknown, unknown>([[1, new Set(['a', /b\/c/gi])]])],
	['bytes', { first: new Uint8Array([1, 2]), 1: [new Uint8Array(0), new Uint8Array([255])], text: 'ä€' }],
	[
		'BSON values',
		{
			_id: new ObjectId('0123456789abcdef01234567'),
			numbers: [new Int32(1), new Double(1), new Double(Number.NaN), new Long(-5n), new Decimal128('1.50')],
			others: [new MinKey(), new Timestamp({ t: 1, i: 2 }), new Code('a', { b: new Int32(1) })],
			bytes: [new Binary(new Uint8Array([1, 2]), 5), new UUID('0123456789ab4def8123456789abcdef')],
		},
	],
	[
		'long lists of BSON values',
		Array.from({ length: 4 }, (_, i) => [
			new ObjectId(`0123456789abcdef0123456${i}`),
			...[new Int32(i), new Double(i), new Double(-0), new Long(i), new Decimal128('1.50')],
			...[new MinKey(), new Timestamp({ t: 1, i }), new Code('a'), new Binary(new Uint8Array([i]), 5), new UUID()],
		]).flat(),
	],
	['fields that look like tags', { $: 'date', value: 1, nested: { $: undefined } }],
	['a field named __proto__', JSON.parse('{"__proto__": {"$": 1, "date": null}, "a": 1}')],
])('%s cross unchanged', (_, value) => {
	const copy = cross(value);
	expect(copy).toStrictEqual(value);
	// Guards the `__proto__` case: a plain assignment while copying would replace the prototype
	// instead of making a field.
	expect(Object.getPrototypeOf(copy)).toBe(Object.getPrototypeOf(value));
});

test('dates that only the database can tell keep their time, and an invalid one stays so', () => {
	// Far beyond the 8.64e15 milliseconds that a Date can hold, and as a JSON number it would be
	// rounded, so it crosses as text.
	const milliseconds = 2n ** 63n - 1n;
	expect(timeOf(cross(dateOf(milliseconds)) as Date)).toBe(milliseconds);
	expect(timeOf(cross(new Date(Number.NaN)) as Date)).toBe(undefined);
});

test('the hidden list of decrypted fields stays with its record', () => {
	const marker = Symbol.for('@@vdb.decryptedKeys');
	// Defined this way the marker isn't enumerable, and JSON skips symbols anyway, so it arrives
	// only because the codec sends it in a tag of its own.
	const document = Object.defineProperty({ name: 'a', ssn: '1' }, marker, { value: ['ssn'] });
	const [copy] = cross([document]) as Record<symbol, unknown>[];
	expect(copy?.[marker]).toEqual(['ssn']);
	expect(Object.keys(copy ?? {})).toEqual(['name', 'ssn']);
});

test('an error keeps its class, its fields and its cause, but nothing that cannot be sent', () => {
	const cause = Object.assign(new Error('refused'), { code: 'ECONNREFUSED' });
	const error = Object.assign(new RangeError('too long', { cause }), {
		code: 50,
		errInfo: { at: new Date(1) },
		retry() {},
	});
	const copy = cross(error) as typeof error;
	expect(copy).toBeInstanceOf(RangeError);
	expect(copy).toMatchObject({ message: 'too long', stack: error.stack, code: 50, errInfo: { at: new Date(1) } });
	expect(copy.cause).toMatchObject({ message: 'refused', code: 'ECONNREFUSED' });
	// The field has to be missing altogether, not present as undefined.
	expect('retry' in copy).toBe(false);
});

test('errors that lead to themselves or to each other cross, once for each place', () => {
	const cause = new Error('refused');
	const error = Object.assign(new Error('failed', { cause }), { reason: cause, list: [] as unknown[], info: {} });
	error.list.push(error, cause);
	const loop = { bytes: new Uint8Array(1000) };
	Object.assign(loop, { loop });
	// `loop` isn't an error, so nothing stops its recursion until the stack runs out, with 1000
	// bytes packed at each level. `signals` fails at its function after its signal has been noted.
	// Both fields are dropped.
	Object.assign(error, { self: error, info: { error, id: 5 }, loop, signals: [AbortSignal.abort(), () => {}] });
	Object.defineProperty(error, 'broken', { get: () => expect.unreachable() });
	const { bytes } = encode(error);
	// Shows that the bytes gathered for `loop` were taken back when it failed.
	expect(bytes).toBeUndefined();
	const copy = cross(error) as typeof error;
	expect(copy).toMatchObject({ cause: { message: 'refused' }, reason: { message: 'refused' }, info: { id: 5 } });
	// The error is still being packed when its list leads to it, so undefined stands there; the
	// cause is finished by then and crosses again.
	expect(copy.list).toEqual([undefined, cause]);
	// `self` keeps its key with the value undefined, unlike the fields that couldn't be sent.
	expect(Object.keys(copy)).toEqual(['reason', 'list', 'info', 'self']);
});

test('a long chain of errors, or a crowd that all know each other, is cut', () => {
	let chain = new Error('first');
	// Of these 10,000 causes only the outermost 100 cross.
	for (let length = 0; length < 10_000; length++) chain = new Error('next', { cause: chain });
	expect(cross(chain)).toMatchObject({ cause: { cause: { cause: { message: 'next' } } } });
	const crowd = Array.from({ length: 20 }, () => Object.assign(new Error('no'), { others: [] as unknown[] }));
	// Without a limit, the ways through 20 errors that all lead to each other would be endless in
	// practice. The count starts again for each item of the outer list, so the last one still
	// arrives with its message.
	for (const error of crowd) error.others = crowd;
	expect(cross(crowd)).toMatchObject(crowd.map(() => ({ message: 'no' })));
});

test('a function is refused', () => expect(() => encode({ a() {} })).toThrow("A function can't be sent"));
