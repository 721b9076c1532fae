/*
 * Pins down how the shell rewrites what users pass before it reaches the driver or the server, and
 * how it words sizes, shard statistics and collection badges. The helpers are called directly with
 * literal values and their results or error texts compared, so no server is needed. Tables of
 * cases hold the input first and the expected result last. The encryption and user cases also fix
 * the wording of errors.
 */
import { type Document, Double, Int32, Long, Timestamp } from '@gannet/bson';
import { expect, test } from 'vitest';
import { assertArgsDefinedType, isValidCollectionName, isValidDatabaseName } from './arguments';
import * as options from './options';
import { getBadge } from './results';
import { dataFormat, scaleIndividualShardStatistics, tsToSeconds } from './sharding';

test('arguments may be missing, of one type or of several', () => {
	// Returns a function instead of checking at once: called directly it must not throw, and
	// handed to `expect` it lets `toThrow` catch the error.
	const check = (value: unknown, types: Parameters<typeof assertArgsDefinedType>[1][number]) => () =>
		assertArgsDefinedType([value], [types]);
	check(null, true)();
	// Null counts as given, even where an object is wanted; undefined alone is missing, unless the
	// list of types contains undefined.
	check(null, 'object')();
	check(undefined, [undefined, 'string'])();
	check(new Int32(1), ['number', 'bson:Int32'])();
	expect(check(undefined, true)).toThrow(/^\[COMMON-10001\] Missing required argument at position 0$/);
	expect(check('a', ['number', 'bson:Int32'])).toThrow(/must be of type number or Int32, got string instead$/);
	expect(['a', 'a.b', '', 'a b'].map(isValidDatabaseName)).toEqual([true, false, false, false]);
	expect(['a.b', 'a$b', ''].map(isValidCollectionName)).toEqual([true, false, false]);
});

// Each row is the input and the result. In the second, `returnDocument` wins and `returnOriginal`
// is dropped, yet `new` stays, because that branch doesn't take it out. In the fourth,
// `returnNewDocument: true` beats `new: false`, and both disappear.
test.each<[Document, Document]>([
	[{}, { returnDocument: 'before' }],
	[
		{ returnDocument: 'after', returnOriginal: true, new: 1 },
		{ returnDocument: 'after', new: 1 },
	],
	[
		{ returnOriginal: false, returnNewDocument: false, new: false },
		{ returnDocument: 'after', new: false },
	],
	[{ returnNewDocument: true, new: false }, { returnDocument: 'after' }],
	[
		{ new: true, sort: 1 },
		{ returnDocument: 'after', sort: 1 },
	],
])('of %j the version of the document is %j', (given, processed) =>
	expect(options.processFindAndModifyOptions(given)).toEqual(processed),
);

test('options of aggregations are for the pipeline, the database or the shell', () => {
	const given = {
		writeConcern: { w: 'majority', wtimeout: 5 },
		readConcern: { level: 'local' },
		explain: true,
		allowDiskUse: true,
	};
	// The write concern is spread out, so `w` and `wtimeout` stand beside `readConcern` and not
	// inside a record of their own.
	expect(options.adaptAggregateOptions(given)).toEqual({
		aggOptions: { allowDiskUse: true },
		dbOptions: { readConcern: { level: 'local' }, w: 'majority', wtimeout: 5 },
		explain: 'allPlansExecution',
	});
	expect(options.adaptAggregateOptions()).toEqual({ aggOptions: {}, dbOptions: {} });
});

test('whole numbers go out as doubles where the server wants them', () => {
	const adjust = (command: Document) => options.adjustRunCommand(command, { Double });
	const command = { replSetResizeOplog: 1, size: 990, minRetentionHours: new Int32(2) };
	expect(adjust(command)).toEqual({ replSetResizeOplog: 1, size: new Double(990), minRetentionHours: new Double(2) });
	// The caller's command must keep its plain number: the doubles go into a copy.
	expect(command.size).toBe(990);
	// 0.5 is no integer and stays a plain number; `profile` isn't among the fields to convert.
	expect(adjust({ profile: 1, sampleRate: 0.5 })).toEqual({ profile: 1, sampleRate: 0.5 });
	expect(adjust({ setParameter: 1, mirrorReads: { samplingRate: 1, x: 1 } })).toEqual({
		setParameter: 1,
		mirrorReads: { samplingRate: new Double(1), x: 1 },
	});
	const other = { ping: 1, size: 1 };
	// `toBe` asks for the same object: a command without such fields is handed back uncopied.
	expect(adjust(other)).toBe(other);
});

test('users and encryption', () => {
	const digest = (...args: string[]) => args.join(':');
	const process = (digestor: unknown, command: Document) =>
		options.processDigestPassword('ann', digestor, command, digest);
	expect(process(undefined, {})).toEqual({});
	expect(process('server', {})).toEqual({ digestPassword: true });
	expect(process('client', { pwd: 'x' })).toEqual({ digestPassword: false, pwd: 'ann:x' });
	expect(() => process('client', {})).toThrow('Was given password with type undefined');
	expect(() => process('x', {})).toThrow("must be 'client' or 'server', got x");
	expect(
		options.adaptOptions({ user: 'createUser', digestor: null }, {}, { user: 'ann', digestor: 1, roles: [] }),
	).toEqual({
		createUser: 'ann',
		roles: [],
	});

	const encryption = { keyVaultNamespace: 'a.b', kmsProviders: { local: { key: 'k' } }, bypassAutoEncryption: false };
	// The result also has `keyVaultClient: undefined`, which `toEqual` ignores.
	// `bypassAutoEncryption: false` must survive, so it is compared with undefined and not tested
	// for truth.
	expect(options.processFLEOptions(encryption)).toEqual(encryption);
	expect(() => options.processFLEOptions({ ...encryption, x: 1 })).toThrow('Unrecognized FLE Client Option x');
	expect(() => options.processFLEOptions({})).toThrow('Missing required property: "keyVaultNamespace"');
});

// Sizes are cut, not rounded: 1,600,000 / 1,048,576 is about 1.526 and gives 1.52, and one byte
// less than 1MiB is still 1023KiB.
test.each([
	[null, '0B'],
	[1023.9, '1023B'],
	[1_048_575, '1023KiB'],
	[1_048_576, '1MiB'],
	[1_600_000, '1.52MiB'],
	[3 * 1024 ** 3, '3GiB'],
])('%s bytes are %s', (bytes, text) => expect(dataFormat(bytes)).toBe(text));

test('statistics of shards', () => {
	const statistics = { ns: 'a.b', size: Long.fromNumber(2048), scaleFactor: 1, indexSizes: { _id_: 1024 } };
	expect(scaleIndividualShardStatistics(statistics, 1024)).toEqual({
		ns: 'a.b',
		size: 2,
		scaleFactor: 1024,
		indexSizes: { _id_: 1 },
	});
	// With all the low 32 bits set, any rounding up would give the next second. The plain number 2
	// ** 33 divided by 2 ** 32 is 2.
	const timestamp = new Timestamp({ t: 1_700_000_000, i: 0xffffffff });
	expect([timestamp, new Long(timestamp.toBigInt()), 2 ** 33].map(tsToSeconds)).toEqual([
		1_700_000_000, 1_700_000_000, 2,
	]);
});

test.each([
	[{ name: 'a', type: 'collection' }, '[queryable-encryption]'],
	[{ name: 'a', type: 'timeseries' }, '[time-series]'],
	[{ name: 'enxcol_.a.esc', type: 'collection' }, ''],
	[{ name: 'b', type: 'view' }, '[view]'],
])('%j has the badge "%s"', (collection, badge) =>
	expect(getBadge(collection, new Set(['a', 'enxcol_.a.esc', 'enxcol_.a.ecoc']))).toBe(badge),
);
