/*
 * Runs operations against a fake server and compares the commands they send, and what they make of
 * its replies, with expected values. Each test calls `run`, which hands the fake to execute; the
 * fake records the command in `sent` and returns whatever `answer` yields. Both are shared by all
 * tests and reset before each, so a test that needs a clean record midway has to clear it itself.
 */
import { type Document, Long } from '@gannet/bson';
import { beforeEach, expect, test } from 'vitest';
import { VeltoServerError } from '../../errors';
import { VeltoClient } from '../client';
import { VeltoDBNamespace } from '../namespace';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { FindOptions, IndexSpecification } from '../types';
import { CreateCollectionOperation, DropCollectionOperation } from './collections';
import { GetMoreOperation } from './cursors';
import { ProfilingLevelOperation, SetProfilingLevelOperation, ValidateCollectionOperation } from './databases';
import { FindOperation } from './find';
import { CreateIndexesOperation, DropSearchIndexOperation } from './indexes';
import type { AbstractOperation } from './operation';

/** A server that keeps the commands it gets and answers as the test likes. */
const sent: Document[] = [];
/**
 * Replaced by tests that need a special reply; it may also throw to play a server error.
 */
let answer: (command: Document) => Document;
const makeServer = (maxWireVersion: number) =>
	({
		description: { maxWireVersion },
		async command(_ns: VeltoDBNamespace, command: Document) {
			// Recorded before answering, so commands that fail are in the list as well. The object
			// isn't copied.
			sent.push(command);
			return answer(command);
		},
	}) as unknown as Server;
/**
 * High enough for the version checks met here; tests of older servers make their own.
 */
const server = makeServer(21);
/**
 * No session or timeout is passed, so the operations tested have to manage without them.
 */
const run = <T>(operation: AbstractOperation<T>, on = server) =>
	operation.execute(on, undefined, undefined as unknown as TimeoutContext);

beforeEach(() => {
	// Emptied in place because `sent` is a constant that the fake server holds on to.
	sent.length = 0;
	answer = () => ({ ok: 1 });
});

const ns = new VeltoDBNamespace('db', 'c');
/**
 * Serves as the parent that gives operations their namespace; the commands go to the fake server
 * that `run` passes in.
 */
const db = new VeltoClient('veltodb://localhost').db('db');

test.each<[FindOptions, Document]>([
	[{ projection: ['a', 'b'] }, { projection: { a: 1, b: 1 } }],
	[{ projection: [] }, { projection: { _id: 1 } }],
	[{ limit: -5 }, { limit: 5, singleBatch: true }],
	[
		{ limit: 10, batchSize: -3 },
		{ limit: 3, singleBatch: true },
	],
	[
		{ limit: 2, batchSize: -3 },
		{ limit: 2, singleBatch: true },
	],
	[
		{ limit: -5, singleBatch: false },
		{ limit: 5, singleBatch: false },
	],
	[
		{ batchSize: 0, skip: 0 },
		{ batchSize: 0, skip: 0 },
	],
	[{ timeout: false, noCursorTimeout: false }, { noCursorTimeout: true }],
	[
		{ sort: { a: 'desc', b: 1 } },
		{
			sort: new Map([
				['a', -1],
				['b', 1],
			]),
		},
	],
	[
		{ sort: ['a', 'b'] },
		{
			sort: new Map([
				['a', 1],
				['b', 1],
			]),
		},
	],
	[{ sort: ['a', 'desc'] }, { sort: new Map([['a', -1]]) }],
	[
		{ readConcern: 'majority', comment: 0, maxTimeMS: 0 },
		{ readConcern: { level: 'majority' }, comment: 0, maxTimeMS: 0 },
	],
	[
		{ explain: { verbosity: 'queryPlanner', maxTimeMS: 5 } },
		{ explain: { find: 'c', filter: {} }, verbosity: 'queryPlanner', maxTimeMS: 5 },
	],
	[{ writeConcern: { w: 1 }, hint: '' }, {}],
])('a find with %j', async (options, fields) => {
	await run(new FindOperation(ns, {}, options));
	// An explained find nests the whole command, so its row spells out everything; other rows list
	// just what is added to the bare find. toEqual rejects extra fields, which is how the last row
	// shows that a write concern and an empty hint are dropped.
	expect(sent).toEqual([options.explain ? fields : { find: 'c', filter: {}, ...fields }]);
});

test('a cursor goes on with the options that its server knows', async () => {
	const options = { batchSize: -7, maxAwaitTimeMS: 9, comment: 'x' };
	// The same options go to wire versions 8 and 9, and the comment appears only in the second
	// command. The negative batch size is sent as 7, and maxAwaitTimeMS becomes maxTimeMS.
	for (const on of [makeServer(8), makeServer(9)]) await run(new GetMoreOperation(ns, Long.ONE, on, options), on);
	const command = { getMore: Long.ONE, collection: 'c', batchSize: 7, maxTimeMS: 9 };
	expect(sent).toEqual([command, { ...command, comment: 'x' }]);
	// The operation is bound to a new server but run on the default one, which it must refuse.
	await expect(run(new GetMoreOperation(ns, Long.ONE, makeServer(9)))).rejects.toThrow('must run on the same server');
	await expect(run(new GetMoreOperation(ns, Long.ZERO, server))).rejects.toThrow('Unable to iterate cursor with no id');
});

test.each<[IndexSpecification, [string, unknown][]]>([
	['a', [['a', 1]]],
	[['a', -1], [['a', -1]]],
	[['loc', '2dsphere'], [['loc', '2dsphere']]],
	[
		['a', 'b'],
		[
			['a', 1],
			['b', 1],
		],
	],
	[
		[
			['a', 1],
			['b', 'text'],
		],
		[
			['a', 1],
			['b', 'text'],
		],
	],
	[
		[{ b: -1 }, new Map([['a', 1]]), { b: 1 }],
		[
			['b', 1],
			['a', 1],
		],
	],
])('an index on %j', async (specification, key) => {
	// The three options part ways: unique and collation belong inside the index, commitQuorum
	// beside it. The exact comparison below would fail on a collation at the top level.
	const options = { unique: true, commitQuorum: 'majority', collation: { locale: 'en' } };
	const names = await run(CreateIndexesOperation.fromIndexSpecification(db, 'c', specification, options));
	// Worked out from the expected key, so a wrong field order would show in the name too: a, then
	// b as text, gives a_1_b_text.
	const name = key.flat().join('_');
	expect(names).toEqual([name]);
	const index = { unique: true, collation: { locale: 'en' }, name, key: new Map(key) };
	expect(sent).toEqual([{ createIndexes: 'c', indexes: [index], commitQuorum: 'majority' }]);
	// Wire version 8 is just below the limit of 9 for commitQuorum.
	const old = run(CreateIndexesOperation.fromIndexSpecification(db, 'c', 'a', options), makeServer(8));
	await expect(old).rejects.toThrow('not supported on servers < 4.4');
});

test('a collection with encrypted fields comes and goes with the two beside it', async () => {
	// ecocCollection replaces one default name, while the other is derived from the collection.
	// `w` is there to show that it stays out of the create command.
	const options = { encryptedFields: { fields: [], ecocCollection: 'own' }, capped: false, session: undefined, w: 1 };
	await run(new CreateCollectionOperation(db, 'c', options));
	const clusteredIndex = { key: { _id: 1 }, unique: true };
	expect(sent.slice(0, 3)).toEqual([
		{ create: 'enxcol_.c.esc', clusteredIndex },
		{ create: 'own', clusteredIndex },
		{ create: 'c', encryptedFields: options.encryptedFields, capped: false },
	]);
	// The index comes fourth, after the collection it is built on. Its name is the field
	// __safeContent__ joined with the direction 1.
	expect(sent[3]).toMatchObject({ createIndexes: 'c', indexes: [{ name: '__safeContent___1' }] });
	await expect(run(new CreateCollectionOperation(db, 'c', options), makeServer(20))).rejects.toThrow('required is 7.0');

	// The creation commands are still in the list, and the reset before each test doesn't run in
	// between.
	sent.length = 0;
	answer = command => {
		// Only the main collection exists for this server, so the drops of the two beside it fail
		// with code 26 and mustn't stop the third.
		if (command.drop === 'c') return { ok: 1 };
		throw new VeltoServerError({ code: 26, errmsg: 'ns not found' });
	};
	expect(await run(new DropCollectionOperation(db, 'c', options))).toBe(true);
	expect(sent.map(({ drop }) => drop)).toEqual(['enxcol_.c.esc', 'own', 'c']);
	// This command has no `drop` field, so it gets the same error; the test passes only if the
	// operation swallows it.
	await run(new DropSearchIndexOperation(db, 'index'));
});

test('odd answers of a server are told as such', async () => {
	const validate = (reply: Document) => {
		answer = () => reply;
		return run(new ValidateCollectionOperation(db, 'c', { full: true }));
	};
	expect(await validate({ valid: true, result: 'fine' })).toEqual({ valid: true, result: 'fine' });
	// Checked before the further calls, which add commands of their own.
	expect(sent).toEqual([{ validate: 'c', full: true }]);
	// The text of the result counts even when `valid` is true.
	await expect(validate({ valid: true, result: 'looks corrupt' })).rejects.toThrow('Invalid collection c');
	await expect(validate({ valid: false })).rejects.toThrow('Invalid collection c');
	// A result that isn't a string is reported as bad data, not as an invalid collection.
	await expect(validate({ result: 1 })).rejects.toThrow('Error with validation data');

	answer = () => ({ ok: 1, was: 1 });
	expect(await run(new ProfilingLevelOperation(db))).toBe('slow_only');
	answer = () => ({ ok: 1, was: 3 });
	// A level of 1 has a name, but 3 has none and is refused rather than returned.
	await expect(run(new ProfilingLevelOperation(db))).rejects.toThrow('Illegal profiling level value 3');
	await expect(run(new SetProfilingLevelOperation(db, 'slowOnly', {}))).rejects.toThrow(
		'must be one of "off, slow_only, all"',
	);
});
