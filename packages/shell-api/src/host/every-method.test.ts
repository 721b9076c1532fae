/*
 * Runs tables of shell code, one line after another, in a single shell on a test deployment, and
 * checks what each line sends to the server, gives to the user or fails with. The tables are
 * joined into one ordered list, and later lines depend on what earlier ones left in the collection
 * `crew`, the session and the settings. While the lines run, the shell reports its API calls as
 * events. The test repeats this on three topologies and compares the reported calls with the
 * signatures, so that a method without a line in the tables makes it fail.
 */
import { type Document, EJSON } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { expect, test } from 'vitest';
import { signatures } from '..';
import { CollectionDocuments } from '../collection/collection-documents';
import { DatabaseCommands } from '../database/database-commands';
import { isObject } from '../framework/markers';
import { startShell } from './test-shell';

/**
 * The fields are independent. A case with `sends` but no `answer` lets the deployment run the
 * command, and an empty record means just that the code must not throw.
 */
interface Expectations {
	/** The command that reaches the server, with its fields in their order. */
	sends?: Document;
	/** What the server answers instead of running it. */
	answer?: Document;
	/** What the user gets, or a part of it. */
	gives?: unknown;
	/** What the error says. */
	fails?: string;
}

/** A command that the deployment needn't know. */
const sends = (command: Document, answer: Document = {}, gives?: unknown): Expectations => ({
	sends: command,
	answer,
	...(gives !== undefined && { gives }),
});
/**
 * For code whose result comes from the deployment's real state, or from the shell alone: no answer
 * is prepared and no command is compared.
 */
const gives = (value: unknown): Expectations => ({ gives: value });
/**
 * The text may be any part of the error's message, so a case can quote just the telling piece.
 */
const fails = (message: string): Expectations => ({ fails: message });
/**
 * A reply with cursor id 0 has nothing left to fetch, so the first batch is the whole result and
 * no further command follows.
 */
const cursorOf = (...firstBatch: Document[]) => ({ cursor: { id: 0, ns: 'test.crew', firstBatch } });

/**
 * Commands with a prepared answer are not run, so 'ann' is never stored and `db.getUsers()` still
 * finds nobody. `passwordDigestor` becomes `digestPassword`: 'server' gives true with the password
 * as typed, 'client' gives false with another value in its place. The answer for `getUser` lists
 * 'bob' first, which shows that the user is picked by name and not by position.
 */
const users: [string, Expectations][] = [
	[
		"db.createUser({ roles: ['read'], pwd: 'x', user: 'ann', passwordDigestor: 'server', customData: {} }, { w: 1 })",
		sends({
			createUser: 'ann',
			roles: ['read'],
			pwd: 'x',
			customData: {},
			writeConcern: { w: 1 },
			digestPassword: true,
		}),
	],
	[
		"db.updateUser('ann', { pwd: 'x', passwordDigestor: 'client' })",
		sends({ updateUser: 'ann', pwd: 'ec26d492df39a3b76762c1e54fd17747', digestPassword: false }),
	],
	["db.changeUserPassword('ann', 'y', 0)", sends({ updateUser: 'ann', pwd: 'y' })],
	[
		"db.grantRolesToUser('ann', ['a'], { w: 1 })",
		sends({ grantRolesToUser: 'ann', roles: ['a'], writeConcern: { w: 1 } }),
	],
	["db.revokeRolesFromUser('ann', ['a'])", sends({ revokeRolesFromUser: 'ann', roles: ['a'] })],
	[
		"db.getUser('ann', { showPrivileges: true })",
		sends(
			{ usersInfo: { user: 'ann', db: 'test' }, showPrivileges: true },
			{ users: [{ user: 'bob' }, { user: 'ann' }] },
			{ user: 'ann' },
		),
	],
	['db.getUsers()', gives({ users: [] })],
	["show('users')", gives([])],
	["db.dropUser('ann')", sends({ dropUser: 'ann' })],
	['db.dropAllUsers()', sends({ dropAllUsersFromDatabase: 1 })],
	[
		"db.createRole({ privileges: [], role: 'cook', roles: [] })",
		sends({ createRole: 'cook', privileges: [], roles: [] }),
	],
	["db.updateRole('cook', { roles: ['a'] })", sends({ updateRole: 'cook', roles: ['a'] })],
	["db.grantRolesToRole('cook', ['a'])", sends({ grantRolesToRole: 'cook', roles: ['a'] })],
	["db.revokeRolesFromRole('cook', ['a'])", sends({ revokeRolesFromRole: 'cook', roles: ['a'] })],
	["db.grantPrivilegesToRole('cook', [{}])", sends({ grantPrivilegesToRole: 'cook', privileges: [{}] })],
	["db.revokePrivilegesFromRole('cook', [{}])", sends({ revokePrivilegesFromRole: 'cook', privileges: [{}] })],
	["db.getRole('cook')", sends({ rolesInfo: { role: 'cook', db: 'test' } }, { roles: [] }, null)],
	['db.getRoles()', sends({ rolesInfo: 1 })],
	["show('roles')", sends({ rolesInfo: 1, showBuiltinRoles: true }, { roles: [{ role: 'read' }] }, [{ role: 'read' }])],
	["db.dropRole('cook')", sends({ dropRole: 'cook' })],
	['db.dropAllRoles()', sends({ dropAllRolesFromDatabase: 1 })],
	['db.auth()', fails('auth expects (username), (username, password), or')],
];

/**
 * Arguments are often reshaped before they are sent. For `currentOp`, `$ownOps: true` turns into
 * `allUsers: false`, while the plain field `active` moves to a `$match` stage. 'storage.journal'
 * becomes nested records around the verbosity. In `getLastErrorObj(0, 5, false)` the 0 is left
 * out, but the false is sent as `j`. The `log` lines with an empty record merely have to run, and
 * they count as calls of the log's methods.
 */
const diagnostics: [string, Expectations][] = [
	[
		'db.currentOp({ $ownOps: true, $truncateOps: true, active: true })',
		sends(
			{
				aggregate: 1,
				pipeline: [
					{ $currentOp: { allUsers: false, idleConnections: false, truncateOps: false } },
					{ $match: { active: true } },
				],
			},
			cursorOf({ opid: 5 }),
			{ inprog: [{ opid: 5 }], ok: 1 },
		),
	],
	['db.killOp(5)', sends({ killOp: 1, op: 5 })],
	['db.shutdownServer({ force: true })', sends({ shutdown: 1, force: true })],
	['db.fsyncLock()', sends({ fsync: 1, lock: true })],
	['db.fsyncUnlock()', sends({ fsyncUnlock: 1 })],
	['db.version()', gives(expect.stringMatching(/^\d+\./))],
	['db.serverBits()', gives(64)],
	['db.serverBuildInfo()', gives({ bits: 64 })],
	['db.serverStatus({ repl: 0 })', sends({ serverStatus: 1, repl: 0 })],
	['db.stats(NumberInt(1024))', sends({ dbStats: 1, scale: 1024 })],
	['db.hostInfo()', gives({ os: { type: 'Linux' } })],
	['db.serverCmdLineOpts()', sends({ getCmdLineOpts: 1 })],
	['db.rotateCertificates()', sends({ rotateCertificates: 1 })],
	['db.printCollectionStats(0)', fails('scale has to be a number >=1, got 0')],
	['db.getProfilingStatus()', gives({ was: 0 })],
	['db.setProfilingLevel(3)', fails('Input level 3 is out of range [0..2]')],
	['db.setProfilingLevel(NumberInt(1), NumberInt(50))', sends({ profile: 1, slowms: 50 })],
	["db.createView('officers', 'crew', [], null)", sends({ create: 'officers', viewOn: 'crew', pipeline: [] })],
	['db.crew.aggregate(null).then(cursor => cursor.sort(null).toArray())', gives([])],
	['db.crew.explain().count(null)', sends({ explain: { count: 'crew', query: {} }, verbosity: 'queryPlanner' })],
	[
		"db.setLogLevel(NumberLong('2'), 'storage.journal')",
		sends({ setParameter: 1, logComponentVerbosity: { storage: { journal: { verbosity: 2 } } } }),
	],
	[
		'db.getLogComponents()',
		sends({ getParameter: 1, logComponentVerbosity: 1 }, { logComponentVerbosity: { verbosity: 0 } }, { verbosity: 0 }),
	],
	['db.cloneDatabase()', fails('[COMMON-10003] `cloneDatabase()` was removed')],
	['db.cloneCollection()', fails('`cloneCollection()` was removed')],
	['db.copyDatabase()', fails('`copyDatabase()` was removed')],
	["db.commandHelp('dropDatabase')", gives(expect.stringContaining('help for: dropDatabase'))],
	[
		'db.listCommands()',
		sends(
			{ listCommands: 1 },
			{ commands: { ping: { slaveOk: true, help: '' }, top: { secondaryOk: false } } },
			{ ping: { secondaryOk: true }, top: { secondaryOk: false } },
		),
	],
	['db.getLastErrorObj(0, 5, false)', sends({ getlasterror: 1, wtimeout: 5, j: false }, { err: 'x' }, { err: 'x' })],
	["db.getLastError('majority')", gives(null)],
	["show('log')", sends({ getLog: 'global' }, { log: ['a'] }, ['a'])],
	["show('logs')", sends({ getLog: '*' }, { names: ['global'] }, ['global'])],
	["show('profile')", gives({ count: 0 })],
	['db.printSlaveReplicationInfo()', fails('use db.printSecondaryReplicationInfo instead')],
	['log.getPath()', {}],
	["log.info('a')", {}],
	["log.warn('a')", {}],
	["log.error('a')", {}],
	["log.fatal('a')", {}],
	["log.debug('a', {}, 3)", {}],
];

/**
 * The key of the index `name_1`, which has to be the one left beside `_id` when `getIndexKeys` is
 * called.
 */
const key = { name: 1 };
/**
 * These lines build on each other. Creating `name_1`, `rank_1`, `ship_1` and `rank_-1` makes five
 * indexes with `_id_`. Dropping one reports 5, dropping two more at once reports 4, and two
 * remain. Hiding is answered without being run, so it changes nothing here. An explicit undefined,
 * as a misspelt variable would give, must not be taken for "drop all".
 */
const indexes: [string, Expectations][] = [
	['db.crew.createIndex({ name: 1 }, { unique: true })', gives('name_1')],
	['db.crew.createIndex({ name: 1 }, [])', fails('The "options" argument must be an object.')],
	['db.crew.createIndexes([{ rank: 1 }, { ship: 1 }])', gives(['rank_1', 'ship_1'])],
	['db.crew.createIndexes({ rank: 1 })', fails('must be given as a list')],
	['db.crew.ensureIndex({ rank: -1 })', gives(['rank_-1'])],
	["db.crew.hideIndex('rank_1')", sends({ collMod: 'crew', index: { name: 'rank_1', hidden: true } })],
	['db.crew.unhideIndex({ rank: 1 })', sends({ collMod: 'crew', index: { keyPattern: { rank: 1 }, hidden: false } })],
	['db.crew.getIndexes()', gives([{ name: '_id_' }, { name: 'name_1', unique: true }, {}, {}, {}])],
	['db.crew.getIndexSpecs().then(list => list.length)', gives(5)],
	['db.crew.getIndices().then(list => list.length)', gives(5)],
	['db.crew.dropIndex("*")', fails("To drop indexes in the collection using '*'")],
	['db.crew.dropIndex(["rank_1"])', fails('The index to drop must be either')],
	['db.crew.dropIndex("rank_1")', gives({ nIndexesWas: 5 })],
	['db.crew.dropIndexes(["ship_1", "rank_-1"])', gives({ nIndexesWas: 4 })],
	['db.crew.dropIndexes({}.misspelt)', fails('To drop all, use db.collection.dropIndexes().')],
	['db.crew.getIndexKeys()', gives([{ _id: 1 }, key])],
	['db.crew.reIndex()', sends({ reIndex: 'crew' })],
	[
		"db.crew.createSearchIndex('s', { mappings: {} })",
		sends(
			{ createSearchIndexes: 'crew', indexes: [{ name: 's', definition: { mappings: {} } }] },
			{ indexesCreated: [{ name: 's' }] },
			's',
		),
	],
	[
		"db.crew.createSearchIndex('v', 'vectorSearch', { fields: [] })",
		sends({ createSearchIndexes: 'crew', indexes: [{ name: 'v', type: 'vectorSearch', definition: { fields: [] } }] }),
	],
	[
		'db.crew.createSearchIndex({ mappings: {} })',
		sends({ createSearchIndexes: 'crew', indexes: [{ name: 'default', definition: { mappings: {} } }] }),
	],
	[
		"db.crew.createSearchIndex({ type: 'search', definition: {} })",
		sends({ createSearchIndexes: 'crew', indexes: [{ type: 'search', definition: {} }] }),
	],
	[
		"db.crew.createSearchIndexes([{ type: 'search', name: 'a' }, { type: 'vectorSearch', name: 'b' }])",
		sends({ createSearchIndexes: 'crew', indexes: [{ name: 'a' }, { name: 'b', type: 'vectorSearch' }] }),
	],
	[
		"db.crew.getSearchIndexes('s')",
		sends({ aggregate: 'crew', pipeline: [{ $listSearchIndexes: { name: 's' } }] }, cursorOf({ name: 's' }), [
			{ name: 's' },
		]),
	],
	["db.crew.updateSearchIndex('s', {})", sends({ updateSearchIndex: 'crew', name: 's', definition: {} })],
	["db.crew.dropSearchIndex('s')", sends({ dropSearchIndex: 'crew', name: 's' })],
];

/**
 * `dropDatabase` accepts a write concern and refuses whatever looks like the name of a database,
 * undefined included, because it would drop the current one. The sizes rely on the table before:
 * `crew` exists with two indexes and no documents, and its 4096 bytes of storage show as 2048
 * under a scale of 2. At the end `crew` is renamed to `cooks`, so dropping `crew` gives false and
 * dropping `cooks` gives true.
 */
const administration: [string, Expectations][] = [
	...[
		...["'archive'", '{}.misspelt', "db.getSiblingDB('archive')", "{ name: 'archive' }", "{ w: 1, db: 'archive' }"],
		...['{ writeConcern: {}.misspelt }', "{ writeConcern: { db: 'archive' } }"],
	].map((name): [string, Expectations] => [
		`db.dropDatabase(${name})`,
		fails('drops the database "test". To drop another one, use db.getSiblingDB(name).dropDatabase().'),
	]),
	...["'majority'", "{ w: 'majority' }", "{ writeConcern: 'majority' }"].map((concern): [string, Expectations] => [
		`db.getSiblingDB('archive').dropDatabase(${concern})`,
		sends({ dropDatabase: 1, writeConcern: { w: 'majority' } }),
	]),
	[
		"db.getSiblingDB('archive').dropDatabase({ w: 1, j: true, comment: 'old', maxTimeMS: 500 })",
		sends({ dropDatabase: 1, comment: 'old', writeConcern: { w: 1, j: true }, maxTimeMS: 500 }),
	],
	['db.crew.exists()', gives({ name: 'crew' })],
	['db.crew.isCapped()', gives(false)],
	['db.nobody.isCapped()', fails('collection test.nobody not found')],
	['db.crew.convertToCapped(5)', sends({ convertToCapped: 'crew', size: 5 })],
	['db.crew.compactStructuredEncryptionData()', fails('requires Velto instance configured with auto encryption')],
	['db.crew.validate(true)', sends({ validate: 'crew', full: true })],
	["db.crew.runCommand('collMod', { validator: {} })", sends({ collMod: 'crew', validator: {} })],
	['db.crew.runCommand({ ping: 1 })', sends({ ping: 1 })],
	["db.crew.runCommand('ping', { ping: 1 })", fails('cannot be passed as an option to "runCommand"')],
	[
		"db.crew.mapReduce(function () { emit(1); }, 'r', { out: 'o', explain: 'executionStats', maxTimeMS: 9 })",
		sends({
			explain: { mapReduce: 'crew', map: { $code: 'function () { emit(1); }' }, reduce: 'r', out: 'o' },
			verbosity: 'executionStats',
			maxTimeMS: 9,
		}),
	],
	['db.crew.watch({ startAtOperationTime: Timestamp(1, 1) })', gives('ChangeStreamCursor on crew')],
	['db.crew.getPlanCache()', gives('PlanCache for collection crew.')],
	['db.crew.getPlanCache().clear()', sends({ planCacheClear: 'crew' })],
	[
		'db.crew.getPlanCache().clearPlansByQuery({ a: 1 }, null, { b: 1 })',
		sends({ planCacheClear: 'crew', query: { a: 1 }, sort: { b: 1 } }),
	],
	[
		'db.crew.getPlanCache().list([{ $limit: 1 }])',
		sends({ aggregate: 'crew', pipeline: [{ $planCacheStats: {} }, { $limit: 1 }] }, cursorOf({ a: 1 }), [{ a: 1 }]),
	],
	['db.crew.getPlanCache().listQueryShapes()', fails('[COMMON-10003] PlanCache.listQueryShapes was deprecated')],
	['db.crew.getPlanCache().getPlansByQuery()', fails('please use PlanCache.list instead')],
	['db.crew.dataSize()', gives(0)],
	['db.crew.storageSize()', gives(4096)],
	['db.crew.totalIndexSize()', gives(expect.any(Number))],
	['db.crew.totalIndexSize(1)', fails('"totalIndexSize" takes no argument.')],
	['db.crew.totalSize()', gives(12288)],
	[
		"db.crew.stats(NumberLong('2'))",
		gives({ ok: 1, sharded: false, count: 0, storageSize: 2048, ns: 'test.crew', nindexes: 2, scaleFactor: 2 }),
	],
	[
		'db.crew.latencyStats({ histograms: true })',
		sends({ aggregate: 'crew', pipeline: [{ $collStats: { latencyStats: { histograms: true } } }] }, cursorOf({}), [
			{},
		]),
	],
	['db.crew.getShardVersion()', sends({ getShardVersion: 'test.crew' })],
	['db.crew.getShardDistribution()', fails('[SHAPI-10001] Collection crew is not sharded')],
	[
		'db.crew.getShardLocation()',
		sends(
			{
				aggregate: 1,
				pipeline: [
					{ $listClusterCatalog: { shards: true } },
					{ $match: { ns: 'test.crew' } },
					{ $project: { _id: 0, shards: 1, sharded: 1 } },
				],
			},
			cursorOf({ shards: ['a'], sharded: false }),
			{ shards: ['a'], sharded: false },
		),
	],
	[
		'db.crew.analyzeShardKey({ a: 1 }, { sampleSize: 5 })',
		sends({ analyzeShardKey: 'test.crew', key: { a: 1 }, sampleSize: 5 }),
	],
	["db.crew.configureQueryAnalyzer({ mode: 'off' })", sends({ configureQueryAnalyzer: 'test.crew', mode: 'off' })],
	[
		'db.crew.checkMetadataConsistency({ checkIndexes: true }).then(cursor => cursor.toArray())',
		sends({ checkMetadataConsistency: 'crew', checkIndexes: true }, cursorOf({ a: 1 }), [{ a: 1 }]),
	],
	["db.crew.renameCollection('crew')", fails('')],
	["db.crew.renameCollection('cooks', true)", gives({ ok: 1 })],
	['db.crew.drop()', gives(false)],
	['db.cooks.drop()', gives(true)],
];

/**
 * In the long case each of four ships has two documents. `updateOne` changes one and `update` both
 * of ship 2, where 5 passes the filter `$gt: 2`, which makes 3 modified; the upsert counts apart.
 * The removals take 1 + 2 + 1 + 2 = 6. Inserts, updates and removals form 3 batches. The sailor
 * loop adds the same object twice and leaves `n` at 3, so finding 2 and 1 proves that `insert`
 * keeps a copy. The document with `_id: 5` stays behind for the next table.
 */
const bulk: [string, Expectations][] = [
	[
		'db.crew.initializeOrderedBulkOp().then(bulk => bulk.toString())',
		gives('{"nInsertOps":0,"nUpdateOps":0,"nRemoveOps":0,"nBatches":0}'),
	],
	[
		'db.crew.initializeUnorderedBulkOp().then(bulk => bulk.getOperations())',
		fails('[COMMON-10002] Cannot call getOperations'),
	],
	[
		`db.crew.initializeOrderedBulkOp().then(async bulk => {
			for (const ship of [1, 1, 2, 2, 3, 3, 4, 4]) bulk.insert({ ship, list: [1, 5] });
			bulk.find({ ship: 1 }).collation({ locale: 'simple' }).hint('_id_').updateOne({ $set: { a: 1 } });
			bulk.find({ ship: 2 }).arrayFilters([{ item: { $gt: 2 } }]).update({ $set: { 'list.$[item]': 0 } });
			bulk.find({ _id: 9 }).upsert().replaceOne({ b: 1 });
			bulk.find({ ship: 1 }).deleteOne().find({ ship: 2 }).delete().find({ ship: 3 }).removeOne().find({ ship: 4 }).remove();
			const done = await bulk.execute();
			await db.crew.deleteMany({});
			return { ...bulk.toJSON(), ...done };
		})`,
		gives({
			nInsertOps: 8,
			nUpdateOps: 3,
			nRemoveOps: 4,
			nBatches: 3,
			insertedCount: 8,
			modifiedCount: 3,
			upsertedCount: 1,
			deletedCount: 6,
		}),
	],
	[
		'db.crew.initializeOrderedBulkOp().then(bulk => bulk.insert({ _id: 5 }).execute({ w: 1 }))',
		{
			sends: { insert: 'crew', ordered: true, writeConcern: { w: 1 }, documents: [{ _id: 5 }] },
			gives: { acknowledged: true, insertedCount: 1, insertedIds: { 0: 5 } },
		},
	],
	[
		`db.crew.initializeOrderedBulkOp().then(async bulk => {
			const sailor = {};
			for (sailor.n = 1; sailor.n < 3; sailor.n++) bulk.insert(sailor);
			await bulk.execute();
			const sailors = await db.crew.findOneAndDelete({ n: 2 }, { projection: { _id: 0 } });
			return [sailors, await db.crew.findOneAndDelete({ n: 1 }, { projection: { _id: 0 } })];
		})`,
		gives([{ n: 2 }, { n: 1 }]),
	],
	[
		'db.crew.initializeOrderedBulkOp().then(bulk => { try { bulk.insert(); } catch {} return bulk; })',
		gives({ nInsertOps: 0 }),
	],
];

/**
 * The explained command is nested under `explain`, while `verbosity` and `maxTimeMS` stay beside
 * it. Without an argument the verbosity is 'queryPlanner', and `true` stands for
 * 'allPlansExecution'. The find-and-change helpers are compared by a telling field, not in full.
 * The closing count of 1 is the document that the bulk table left in `crew`, so no explained
 * removal was carried out.
 */
const explained: [string, Expectations][] = [
	['db.crew.explain()', gives('Explainable(test.crew)')],
	['db.crew.explain().getCollection()', gives('test.crew')],
	['db.crew.explain(true).getVerbosity()', gives('allPlansExecution')],
	['db.crew.explain().setVerbosity(5)', fails('[COMMON-10001] verbosity must be a string')],
	[
		'db.crew.explain().find({ a: 1 }).then(cursor => cursor.sort({ b: 1 }).finish())',
		sends(
			{ explain: { find: 'crew', filter: { a: 1 }, sort: { b: 1 } }, verbosity: 'queryPlanner' },
			{ executionStats: 1, queryPlanner: 1 },
		),
	],
	[
		'db.crew.explain().aggregate({ $match: {} }, { $limit: 1 })',
		sends({
			explain: { aggregate: 'crew', pipeline: [{ $match: {} }, { $limit: 1 }], cursor: {} },
			verbosity: 'queryPlanner',
		}),
	],
	[
		"db.crew.explain('executionStats').count({ a: 1 }, { limit: 5, maxTimeMS: 9 })",
		sends({ explain: { count: 'crew', query: { a: 1 }, limit: 5 }, verbosity: 'executionStats', maxTimeMS: 9 }),
	],
	[
		"db.crew.explain().distinct('a')",
		sends({ explain: { distinct: 'crew', key: 'a', query: {} }, verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().findAndModify({ query: {}, remove: true })',
		sends({ explain: expect.objectContaining({ remove: true }), verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().findOneAndDelete({})',
		sends({ explain: expect.objectContaining({ remove: true }), verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().findOneAndReplace({}, { a: 1 })',
		sends({ explain: expect.objectContaining({ update: { a: 1 } }), verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().findOneAndUpdate({}, { $set: { a: 1 } })',
		sends({ explain: expect.objectContaining({ findAndModify: 'crew' }), verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().remove({}, true)',
		sends({ explain: { delete: 'crew', deletes: [{ q: {}, limit: 1 }], ordered: true }, verbosity: 'queryPlanner' }),
	],
	[
		'db.crew.explain().update({}, { $set: { a: 1 } })',
		sends({ explain: expect.objectContaining({ update: 'crew' }), verbosity: 'queryPlanner' }),
	],
	[
		"db.crew.explain().mapReduce('m', 'r', 'o')",
		sends({ explain: { mapReduce: 'crew', map: 'm', reduce: 'r', out: 'o' }, verbosity: 'queryPlanner' }),
	],
	["db.crew.explain().mapReduce('m', 'r', {})", fails("[COMMON-10001] Missing 'out' option")],
	['db.crew.countDocuments({})', gives(1)],
];

/**
 * One session goes through these steps in order. The commit fails because the transaction was
 * aborted just before, and `endSession` has to be last, as the lines above it need a live session.
 * The database taken from the session is the same object on each request, but not the shell's own
 * `db`.
 */
const sessions: [string, Expectations][] = [
	['session.getDatabase("a.b")', fails('Invalid database name: a.b')],
	['session.getDatabase("test") === session.getDatabase("test")', gives(true)],
	['session.getDatabase("test") === db', gives(false)],
	['session.getOptions()', gives({ causalConsistency: false })],
	['session.advanceOperationTime(Timestamp(1, 1))', {}],
	['session.getOperationTime()', gives({ _bsontype: 'Timestamp' })],
	['session.advanceClusterTime(session.getClusterTime())', fails('A cluster time is a record')],
	['session.startTransaction({ readConcern: { level: "snapshot" } })', {}],
	['session.abortTransaction()', {}],
	['session.commitTransaction()', fails('The transaction was aborted')],
	['session.withTransaction("x")', fails('Argument at position 0 must be of type function')],
	['session.withTransaction(() => 5)', gives(5)],
	['session.endSession().then(() => session.hasEnded())', gives(true)],
];

/**
 * The replica set configuration that the deployment reports throughout. The ids 0 and 5 leave a
 * gap on purpose of the arithmetic: a new member gets 6, one more than the highest id, where
 * counting the members would give 2.
 */
const config = {
	_id: 'rs0',
	version: 5,
	members: [
		{ _id: 0, host: 'a:1' },
		{ _id: 5, host: 'b:1' },
	],
};
const [first, last] = config.members;
/**
 * The command expected after a change of members: the version is 6, one above the reported 5.
 */
const configOf = (...members: unknown[]) => ({ replSetReconfig: { _id: 'rs0', version: 6, members } });
/**
 * `add`, `addArb` and `remove` read the reported configuration and send it back changed. `add`
 * keeps an `_id` that the caller gives, such as 9. `reconfig` replaces the caller's version too: 1
 * becomes 6. `stepDown` without arguments asks for 60 seconds.
 */
const replicaSet: [string, Expectations][] = [
	['rs', gives(expect.stringMatching(/^ReplicaSet class connected to veltodb:.* via db test$/))],
	['rs.initiate()', sends({ replSetInitiate: {} })],
	['rs.config()', sends({ replSetGetConfig: 1 }, { config }, { version: 5 })],
	['rs.conf()', sends({ replSetGetConfig: 1 }, {}, undefined)],
	['rs.status()', sends({ replSetGetStatus: 1 })],
	['rs.isMaster()', gives({ ismaster: true })],
	['rs.hello()', gives({ isWritablePrimary: true })],
	['rs.printSecondaryReplicationInfo()', fails('[SHAPI-10002] local.system.replset is empty')],
	['rs.printReplicationInfo()', fails('[SHAPI-10002] Replication not detected')],
	['rs.printSlaveReplicationInfo()', fails('Use printSecondaryReplicationInfo instead')],
	["rs.add('c:1')", sends(configOf(first, last, { _id: 6, host: 'c:1' }))],
	["rs.add({ _id: 9, host: 'c:1' })", sends(configOf(first, last, { _id: 9, host: 'c:1' }))],
	["rs.add({ host: 'c:1' }, true)", fails('Expected first parameter to be a host-and-port string of arbiter')],
	["rs.addArb('c:1')", sends(configOf(first, last, { _id: 6, host: 'c:1', arbiterOnly: true }))],
	["rs.remove('a:1')", sends(configOf(last))],
	["rs.remove('c:1')", fails(`Couldn't find c:1 in [{"_id":0,"host":"a:1"}`)],
	['rs.reconfig({ version: 1 }, { force: true })', sends({ replSetReconfig: { version: 6 }, force: true })],
	['rs.reconfigForPSASet(2, { members: [] })', fails('Node at index 2 does not exist in the new config')],
	['rs.freeze(5)', sends({ replSetFreeze: 5 })],
	['rs.stepDown()', sends({ replSetStepDown: 60 })],
	['rs.stepDown(NumberInt(30), NumberInt(10))', sends({ replSetStepDown: 30, secondaryCatchUpPeriodSecs: 10 })],
	["rs.syncFrom('b:1')", sends({ replSetSyncFrom: 'b:1' })],
	['rs.secondaryOk()', {}],
];

/**
 * The namespace and bounds as shell code; `ofRange` holds the same bounds as command fields, so
 * the two must change together.
 */
const range = "'a.b', { a: 1 }, { a: 5 }";
const ofRange = { min: { a: 1 }, max: { a: 5 } };
/**
 * Older names share the command of the newer ones, and removing a range is an update with `zone:
 * null`. A `key` among the options replaces the key argument, so `{ b: 1 }` is sent instead of `{
 * a: 1 }`. The settings lines need their order: enabling auto-split first inserts the setting,
 * which disabling then modifies, and the auto-merger is on until it is stopped. Balancing 'a.b'
 * matches 0 entries, since the sharding commands above were answered and not run.
 */
const sharding: [string, Expectations][] = [
	["sh.enableSharding('a')", sends({ enableSharding: 'a' })],
	[
		"sh.shardCollection('a.b', { a: 1 }, { numInitialChunks: 5 })",
		sends({ shardCollection: 'a.b', key: { a: 1 }, numInitialChunks: 5 }),
	],
	[
		"sh.shardCollection('a.b', { a: 1 }, true, { key: { b: 1 } })",
		sends({ shardCollection: 'a.b', key: { b: 1 }, unique: true }),
	],
	["sh.reshardCollection('a.b', { a: 1 })", sends({ reshardCollection: 'a.b', key: { a: 1 } })],
	[
		"sh.shardAndDistributeCollection('a.b', { a: 1 }, null, { numInitialChunks: 5 })",
		sends({ reshardCollection: 'a.b', key: { a: 1 }, numInitialChunks: 5, forceRedistribution: true }),
	],
	["sh.commitReshardCollection('a.b')", sends({ commitReshardCollection: 'a.b' })],
	["sh.abortReshardCollection('a.b')", sends({ abortReshardCollection: 'a.b' })],
	['sh.status()', fails('[SHAPI-10003] This db does not have sharding enabled')],
	['db.printShardingStatus()', fails('[SHAPI-10003] This db does not have sharding enabled')],
	["sh.addShard('rs0/a:1')", sends({ addShard: 'rs0/a:1' })],
	["sh.addShardToZone('s', 'z')", sends({ addShardToZone: 's', zone: 'z' })],
	["sh.addShardTag('s', 'z')", sends({ addShardToZone: 's', zone: 'z' })],
	["sh.removeShardFromZone('s', 'z')", sends({ removeShardFromZone: 's', zone: 'z' })],
	["sh.removeShardTag('s', 'z')", fails('This method aliases to removeShardFromZone which exists only for')],
	[`sh.updateZoneKeyRange(${range})`, fails('Missing required argument at position 3 (Shard.updateZoneKeyRange)')],
	[`sh.updateZoneKeyRange(${range}, 'z')`, sends({ updateZoneKeyRange: 'a.b', ...ofRange, zone: 'z' })],
	[`sh.addTagRange(${range}, 'z')`, sends({ updateZoneKeyRange: 'a.b', ...ofRange, zone: 'z' })],
	[`sh.removeRangeFromZone(${range})`, sends({ updateZoneKeyRange: 'a.b', ...ofRange, zone: null })],
	[`sh.removeTagRange(${range})`, sends({ updateZoneKeyRange: 'a.b', ...ofRange, zone: null })],
	['sh.enableAutoSplit()', gives({ acknowledged: true, upsertedCount: 1 })],
	['sh.disableAutoSplit()', gives({ acknowledged: true, modifiedCount: 1 })],
	["sh.splitAt('a.b', { a: 1 })", sends({ split: 'a.b', middle: { a: 1 } })],
	["sh.splitFind('a.b', { a: 1 })", sends({ split: 'a.b', find: { a: 1 } })],
	["sh.moveChunk('a.b', { a: 1 }, 's')", sends({ moveChunk: 'a.b', find: { a: 1 }, to: 's' })],
	["sh.moveRange('a.b', 's', undefined, { a: 5 })", sends({ moveRange: 'a.b', toShard: 's', max: { a: 5 } })],
	["sh.balancerCollectionStatus('a.b')", sends({ balancerCollectionStatus: 'a.b' })],
	["sh.enableBalancing('a.b')", gives({ matchedCount: 0 })],
	["sh.disableBalancing('a.b')", gives({ matchedCount: 0 })],
	['sh.getBalancerState()', gives(true)],
	['sh.isBalancerRunning()', sends({ balancerStatus: 1 })],
	['sh.setBalancerState(true)', sends({ balancerStart: 1, maxTimeMS: 60_000 })],
	['sh.setBalancerState(false)', sends({ balancerStop: 1, maxTimeMS: 60_000 })],
	["sh.setBalancerState('on')", fails('must be of type boolean, got string instead (Shard.setBalancerState)')],
	['sh.startBalancer(5000)', sends({ balancerStart: 1, maxTimeMS: 5000 })],
	['sh.stopBalancer(5000)', sends({ balancerStop: 1, maxTimeMS: 5000 })],
	[
		'sh.getShardedDataDistribution({ a: 1 }).then(cursor => cursor.toArray())',
		sends({ aggregate: 1, pipeline: [{ $shardedDataDistribution: { a: 1 } }] }, cursorOf({ b: 1 }), [{ b: 1 }]),
	],
	['sh.isAutoMergerEnabled()', gives(true)],
	['sh.stopAutoMerger().then(() => sh.isAutoMergerEnabled())', gives(false)],
	['sh.startAutoMerger().then(() => sh.isAutoMergerEnabled())', gives(true)],
	["sh.disableAutoMerger('a.b')", gives({ matchedCount: 0 })],
	["sh.enableAutoMerger('a.b')", gives({ matchedCount: 0 })],
	[
		'sh.checkMetadataConsistency({ checkIndexes: true }).then(cursor => cursor.toArray())',
		sends({ checkMetadataConsistency: 1, checkIndexes: true }, cursorOf(), []),
	],
	["sh.moveCollection('a.b', 's')", sends({ moveCollection: 'a.b', toShard: 's' })],
	["sh.abortMoveCollection('a.b')", sends({ abortMoveCollection: 'a.b' })],
	["sh.unshardCollection('a.b', 's')", sends({ unshardCollection: 'a.b', toShard: 's' })],
	["sh.abortUnshardCollection('a.b')", sends({ abortUnshardCollection: 'a.b' })],
	['sh.listShards()', sends({ listShards: 1 }, {}, [])],
	[
		'sh.isConfigShardEnabled()',
		sends({ listShards: 1 }, { shards: [{ _id: 'config', host: 'a' }] }, { enabled: true, host: 'a' }),
	],
];

/**
 * A property such as `sp.abc` stands for the processor of that name, just as `getProcessor('abc')`
 * does. For `modify`, the pipeline goes after the fields of the options. `sp.process` is run for
 * real, and the server's refusal comes back as a result with `ok: 0`, not as an error.
 */
const streams: [string, Expectations][] = [
	['sp', gives('Skyloft Stream Processing')],
	['sp._abc', {}],
	['sp.abc', gives('Skyloft Stream Processor: abc')],
	["sp.getProcessor('abc').start({ a: 1 })", sends({ startStreamProcessor: 'abc', a: 1 })],
	['sp.abc.stop()', sends({ stopStreamProcessor: 'abc' })],
	['sp.abc.drop()', sends({ dropStreamProcessor: 'abc' })],
	['sp.abc.stats()', sends({ getStreamProcessorStats: 'abc' })],
	['sp.abc.modify([{ a: 1 }], { b: 1 })', sends({ modifyStreamProcessor: 'abc', b: 1, pipeline: [{ a: 1 }] })],
	['sp.abc.modify({}, {})', fails('the second argument should not be specified')],
	['sp.abc.modify(5)', fails('The first argument to modify must be an array or object.')],
	['sp.abc.sample()', sends({ startSampleStreamProcessor: 'abc' }, { cursorId: 0 })],
	['sp.process([])', fails('[COMMON-10001] Invalid pipeline')],
	['sp.process([{ a: 1 }])', { gives: { ok: 0, codeName: 'CommandNotFound' } }],
	["sp.createStreamProcessor(' ', [{}])", fails('Invalid processor name:  ')],
	[
		"sp.createStreamProcessor('abc', [{}])",
		sends({ createStreamProcessor: 'abc', pipeline: [{}] }, {}, 'Skyloft Stream Processor: abc'),
	],
	[
		'sp.listStreamProcessors()',
		sends({ listStreamProcessors: 1 }, { streamProcessors: [{ name: 'abc', x: 1 }] }, [{ name: 'abc', x: 1 }]),
	],
	[
		'sp.listConnections({ a: 1 })',
		sends({ listStreamConnections: 1, filter: { a: 1 } }, { connections: [{ a: 1 }] }, [{ a: 1 }]),
	],
];

/** Last, as it ends sessions, too. */
const logout: [string, Expectations][] = [['db.logout()', gives({ ok: 1 })]];

/**
 * The order of the tables matters. The indexes table creates `crew`, administration drops it, bulk
 * fills it anew and explained counts what is left. `flat` removes one level, which joins the
 * tables but keeps each pair of code and expectations whole.
 */
const calls = [
	...[users, diagnostics, indexes, administration, bulk, explained, sessions, replicaSet, sharding, streams, logout],
].flat();

/** What the driver adds to each command. */
const ofDriver = ['lsid', '$db', '$clusterTime', '$readPreference', 'txnNumber', 'cursor'];

/**
 * Plays all cases in one shell and returns the API calls it reported, each as 'Class.method'.
 * Mismatches are recorded as soft failures, so the list is complete even when some cases fail.
 */
async function run(deployment: Deployment) {
	const shell = await startShell(deployment);
	const { context, events } = shell;
	// Shared by the lines of the sessions table, under the name `session`.
	const session = context.db.getVelto().startSession({ causalConsistency: false, other: 1 });
	const scope = { ...context, db: context.db, session };
	// The names in the scope become parameters, and the direct `eval` sees them as local
	// variables. Keys and values of a record come in the same order, so the values can be passed
	// by position, with the code as the last argument.
	const evaluate = new Function(...Object.keys(scope), 'code', 'return eval(code)');
	// The deployment keeps adding to this array, which is why it is emptied in place below and not
	// replaced.
	const received = deployment.record();
	// These two answers stand for the whole run. A case answers just the command that its `sends`
	// names, while `rs.add`, for one, also needs a configuration to start from, and
	// `shardAndDistributeCollection` expects `reshardCollection`.
	deployment.disturb('replSetGetConfig', { answer: { config }, times: 1000 });
	deployment.disturb('shardCollection', { answer: {}, times: 1000 });

	for (const [code, { sends: command, answer, gives: value, fails: message }] of calls) {
		// Drops the commands of earlier cases, so a command that this case fails to send can't be
		// mistaken for one of theirs.
		received.length = 0;
		// The first field of a command is its name, such as `killOp` in `{ killOp: 1, op: 5 }`.
		const [name = ''] = Object.keys(command ?? {});
		// An empty record is truthy, so `{}` does replace the server's reply. Without an answer
		// nothing is prepared, and `end` is undefined.
		const end = answer && deployment.disturb(name, { answer });
		let shown: unknown;
		let failure: unknown;
		try {
			// Evaluating stays inside the `try`, as some code throws at once while other code
			// returns a promise that rejects; `show` gets the promise itself, and both ways end in
			// `failure`.
			shown = await shell.show(evaluate(...Object.values(scope), code));
		} catch (error) {
			failure = (error as Error).message;
		}
		// Runs for each case: where no message is expected, `failure` must be undefined, so an
		// unforeseen error is reported with its text. The code serves as the label of the failure.
		expect.soft(failure, code).toEqual(message === undefined ? undefined : expect.stringContaining(message));
		// A record may hold more fields than the expected ones, so `{ nIndexesWas: 5 }` is enough
		// for a longer reply. Lists need the same length, with `{}` for an entry that may be
		// anything. Other values, null among them, must be identical.
		if (isObject(value)) expect.soft(shown, code).toMatchObject(value);
		else if (value !== undefined) expect.soft(shown, code).toBe(value);
		// Ends the answer before the next case, which may want the same command to be run or
		// answered in another way.
		end?.();
		if (!command) continue;
		// A method may send the same command more than once, and the last one counts. If none was
		// sent, the empty record makes the comparison below fail with the missing fields listed.
		const sent = received.findLast(one => one.name === name)?.command ?? {};
		// Serializing turns wrapped numbers and code into plain values: `NumberLong('2')` compares
		// as 2 and a function as `{ $code: … }`. Only top-level fields are filtered, so the
		// `cursor` of an aggregation is ignored by itself but expected inside `explain`.
		const fields = Object.entries(EJSON.serialize(sent)).filter(([field]) => !ofDriver.includes(field));
		// Comparing lists of entries also checks the order of the top-level fields, which
		// comparing the records would not.
		expect.soft(fields, code).toEqual(Object.entries(command));
	}
	await shell.close();
	// Read after the shell is closed, from the events gathered since it started.
	const apiCalls = events.filter(([name]) => name === 'veltosh:api-call') as [string, Document][];
	return apiCalls.map(([, { class: className, method }]) => `${className}.${method}`);
}

// Each topology gets a fresh deployment, because the cases count on an empty one and leave changes
// behind. A new method in a listed class needs a case in the tables, or this test fails.
test.each(['standalone', 'replicaSet', 'router'] as const)('every method does its work on a %s', async topology => {
	const deployment = await startDeployment({ topology });
	const called = new Set(await run(deployment));
	await deployment.close();
	// Methods defined directly on these two prototypes are exempt from the check below. The other
	// classes have no entry, and the empty record used for them exempts nothing.
	const layers: Record<string, object> = {
		Collection: CollectionDocuments.prototype,
		Database: DatabaseCommands.prototype,
	};
	// These names have to match both the keys of `signatures` and the class names in the events; a
	// name without a signature would add no methods to the check.
	const classes = [
		...['Database', 'Collection', 'Session', 'PlanCache', 'Bulk', 'BulkFindOp', 'Explainable', 'ExplainableCursor'],
		...['ReplicaSet', 'Shard', 'Streams', 'StreamProcessor', 'ShellLog'],
	];
	// Inherited methods are skipped, too. What remains is every method that a class declares for
	// itself and that no case has called.
	const missing = classes.flatMap(name =>
		Object.entries(signatures[name]?.attributes ?? {})
			.filter(([method, { inherited }]) => !inherited && !Object.hasOwn(layers[name] ?? {}, method))
			.map(([method]) => `${name}.${method}`)
			.filter(method => !called.has(method)),
	);
	// Comparing with an empty list makes a failure name the methods that went uncalled.
	expect(missing).toEqual([]);
});
