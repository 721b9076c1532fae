/*
 * Tests the replication, sharding and statistics helpers of the shell against one deployment that
 * all tests share. Situations it can't be in by itself are played: `answer` and `refuse` have the
 * deployment reply to a named command by hand, `insert` writes documents past the shell, and
 * `sent` tells which commands arrived. Before each test the record of commands starts anew; after
 * it, the disturbances end and the databases written to are dropped, so the tests don't depend on
 * each other's data.
 */
import { type Document, Timestamp } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { startShell, type TestShell } from './test-shell';

let deployment: Deployment;
let shell: TestShell;
let scope: TestShell['context'];
let received: ReturnType<Deployment['record']>;
/**
 * What takes back the disturbances of the running test. A test that calls `deployment.disturb`
 * itself must push the result here as well.
 */
let endings: (() => void)[];

beforeAll(async () => {
	deployment = await startDeployment();
	shell = await startShell(deployment);
	scope = shell.context;
});
afterAll(async () => {
	await shell.close();
	await deployment.close();
});
beforeEach(() => {
	shell.printed.length = 0;
	received = deployment.record();
	endings = [];
});
afterEach(async () => {
	// A reply with uses left, such as one of the 100 that `answer` allows by default, would
	// otherwise still be given in the next test.
	for (const end of endings) end();
	for (const name of ['config', 'local', 'test']) await deployment.run(name, { dropDatabase: 1 });
});

/**
 * Disturbances of the same command are used up in the order they were made. A test that wants
 * different replies one after the other therefore gives `times`, and the next disturbance, or the
 * server itself, takes over afterwards.
 */
const answer = (name: string, reply: Document, times = 100) =>
	endings.push(deployment.disturb(name, { answer: reply, times }));
/**
 * The code name is also the message, so that a test can find it with `toThrow`.
 */
const refuse = (name: string, codeName: string, code = 1) =>
	endings.push(deployment.disturb(name, { error: { code, codeName, errmsg: codeName } }));
const sent = (name: string) => received.filter(command => command.name === name).map(({ command }) => command);
/**
 * Writes the collections side by side, so nothing may rest on their order. Going through the
 * deployment keeps the shell from announcing or printing anything for it.
 */
const insert = (database: string, collections: Record<string, Document[]>) =>
	Promise.all(
		Object.entries(collections).map(([collection, documents]) =>
			deployment.run(database, { insert: collection, documents }),
		),
	);
/**
 * The id 0 tells the driver that the first batch is also the last, so it doesn't ask for more.
 */
const cursorOf = (...firstBatch: Document[]) => ({ cursor: { id: 0, ns: 'test.crew', firstBatch } });

test('the oplog is measured', async () => {
	const { db } = scope;
	await deployment.run('local', { create: 'oplog.rs', capped: true, size: 990 * 2 ** 20 });
	// The collection exists but holds no entry yet, which is told apart from an entry without `ts`
	// below.
	await expect(db.getReplicationInfo()).rejects.toThrow('is this a new and empty db instance?');
	await insert('local', { 'oplog.rs': [{ _id: 1 }] });
	expect(await shell.show(db.printReplicationInfo())).toEqual({
		'actual oplog size': '990 MB',
		'configured oplog size': '990 MB',
		errmsg: 'ts element not found in oplog objects',
	});
	// A limit of 0 deletes all matches. The entry without `ts` has to go, or it would stand among
	// those with a time.
	await deployment.run('local', { delete: 'oplog.rs', deletes: [{ q: {}, limit: 0 }] });
	// The entries lie at 1000, 1060 and 8200 seconds: from first to last 7200 seconds, or 2 hours,
	// with the first event at 1,000,000 ms.
	await insert('local', { 'oplog.rs': [0, 60, 7200].map(t => ({ ts: new Timestamp({ t: t + 1000, i: 1 }) })) });
	expect(await db.getReplicationInfo()).toMatchObject({ usedMB: 0.01, timeDiff: 7200, timeDiffHours: 2 });
	expect(await shell.show(scope.rs.printReplicationInfo())).toMatchObject({
		'log length start to end': '7200 secs (2 hrs)',
		'oplog first event time': String(new Date(1_000_000)),
	});
});

test('members are compared with the primary, or with the freshest of them', async () => {
	const { db } = scope;
	await insert('local', { 'system.replset': [{ _id: 'rs0' }] });
	// `seconds` is how far a member lags behind the common moment of 1e6 ms. For b that is 1e6 -
	// 5000 * 1000 = -4e6, a date before 1970, which is just as good for comparing.
	const memberOf = (name: string, state: number, seconds: number, health = 1) => ({
		name,
		state,
		health,
		stateStr: 'DOWN',
		optime: {},
		optimeDate: new Date(1e6 - seconds * 1000),
	});
	// Of these, d is left out of the report for its state although it is up to date, and e, whose
	// health is 0, is named without a lag. The 5000 seconds of b are 1.39 hours, while the 10 of c
	// round to 0.
	const members = [memberOf('b', 2, 5000), memberOf('c', 2, 10), memberOf('d', 7, 0), memberOf('e', 8, 0, 0)];
	answer('replSetGetStatus', { members: [memberOf('a', 1, 0), ...members] }, 1);
	expect(await shell.show(db.printSecondaryReplicationInfo())).toEqual({
		'source: b': { syncedTo: String(new Date(-4e6)), replLag: '5000 secs (1.39 hrs) behind the primary ' },
		'source: c': { syncedTo: String(new Date(99e4)), replLag: '10 secs (0 hrs) behind the primary ' },
		'source: e': { 'no replication info, yet.  State': 'DOWN' },
	});
	// Without a there is no primary, so c, at 10 seconds, becomes the measure, and b lags by 5000
	// - 10 = 4990 seconds.
	answer('replSetGetStatus', { members: members.slice(0, 2) }, 1);
	// A member that isn't the primary is sent on to the report on secondaries, which uses up the
	// status prepared above.
	answer('hello', { isWritablePrimary: false }, 1);
	expect(await shell.show(db.printReplicationInfo())).toMatchObject({
		message: 'this is a secondary, printing secondary replication info.',
		'source: b': { replLag: expect.stringMatching(/^4990 secs .* behind the freshest member/) },
	});
	answer('hello', { arbiterOnly: true }, 1);
	expect(await shell.show(db.printReplicationInfo())).toEqual({
		message: 'cannot provide replication status from an arbiter',
	});
});

test('a member gets its vote first and its priority afterwards', async () => {
	const { rs } = scope;
	const before = {
		version: 5,
		protocolVersion: 1,
		members: [
			{ _id: 0, host: 'a', votes: 1 },
			{ _id: 1, host: 'b', votes: 0 },
		],
	};
	// Left at the default number of times, since each call of `reconfigForPSASet` below needs the
	// old configuration.
	answer('replSetGetConfig', { config: before });
	const configWith = (...members: Document[]) => ({ members: [{ _id: 0, host: 'a', votes: 1 }, ...members] });
	// The last case shows that the old member is found by its `_id` and not by its index: `_id` 0
	// at index 1 is compared with a, which has a vote already, and not with b, which has none.
	const refused = [
		[configWith(), 'Node at index 1 does not exist in the new config'],
		[configWith({ _id: 1, votes: 0 }), 'must have { votes: 1 } in the new config (actual: { votes: 0 })'],
		[configWith({ _id: 0, votes: 1 }), 'must have { votes: 0 } in the old config (actual: { votes: 1 })'],
	] as const;
	for (const [config, message] of refused) await expect(rs.reconfigForPSASet(1, config)).rejects.toThrow(message);
	// The checks come before the first command, so a refused configuration leaves the server as it
	// was.
	expect(sent('replSetReconfig')).toEqual([]);

	// The first reconfiguration succeeds and the second fails, which is the case in which the
	// member has its vote but not yet its priority.
	answer('replSetReconfig', {}, 1);
	refuse('replSetReconfig', 'NewReplicaSetConfigurationIncompatible');
	// The `_id` 7 is new but the host b is not. That is worth a warning and doesn't stop the
	// change.
	const config = configWith({ _id: 7, host: 'b', votes: 1, priority: 2 });
	await expect(rs.reconfigForPSASet(1, config)).rejects.toThrow('NewReplicaSetConfigurationIncompatible');
	// The version is the old 5 plus 1, and the protocol version is taken over from the old
	// configuration, as the new one names none. The priority of 2 is held back as 0 until the
	// second command.
	expect(sent('replSetReconfig').map(({ replSetReconfig }) => replSetReconfig)).toMatchObject([
		{
			version: { value: 6 },
			protocolVersion: { value: 1 },
			members: [{}, { votes: { value: 1 }, priority: { value: 0 } }],
		},
		{ members: [{}, { votes: { value: 1 }, priority: { value: 2 } }] },
	]);
	expect(shell.printed).toEqual([
		'Warning: Node at index 1 has { host: "b" }, which is also present in the old config, but with a different _id field.',
		'Running first reconfig to give member at index 1 { votes: 1, priority: 0 }',
		'Running second reconfig to give member at index 1 { priority: 2 }',
		'Second reconfig did not succeed, giving up',
		expect.stringContaining('Attempted command: rs.reconfig({\n  "members"'),
	]);

	// With a priority of 0 the first step already gives what was asked for, so its reply is the
	// result and one prepared answer is enough.
	answer('replSetReconfig', { a: 1 }, 1);
	expect(await rs.reconfigForPSASet(1, configWith({ _id: 2, votes: 1, priority: 0 }))).toMatchObject({ a: 1 });
	expect(shell.printed.at(-1)).toBe('No second reconfig necessary because .priority = 0');
});

test('where the server may not say its configuration, it is read', async () => {
	// Either refusal leads to `local.system.replset`. While that is empty, its own error is told
	// and not the refusal of the command.
	refuse('replSetGetConfig', 'CommandNotFound');
	await expect(scope.rs.conf()).rejects.toThrow('No documents in local.system.replset');
	await insert('local', { 'system.replset': [{ _id: 'rs0', version: 3 }] });
	refuse('replSetGetConfig', 'APIStrictError');
	expect(await scope.rs.conf()).toMatchObject({ version: 3 });
});

/**
 * The index of a row is its lower bound, so `min: { a: 19 }` is the 20th row, the last one shown
 * unless everything is asked for.
 */
const rows = (count: number, fields: Document) =>
	Array.from({ length: count }, (_, min) => ({ ...fields, min: { a: min } }));
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000);

test('the state of a cluster is shown, with 20 chunks and zones of a collection', async () => {
	// An hour ago lies well within the 24 hours that the report looks back on.
	const migrationOf = (details: Document) => ({ what: 'moveChunk.from', time: minutesAgo(60), details });
	// The pings of a and b lie half a minute apart and count as active, while c is three minutes
	// behind the latest and doesn't. The chunks of `ships.cooks` are found by `uuid` because its
	// entry has a `timestamp`, those of `ships.crew` by `ns`; tags go by `ns` for both.
	await insert('config', {
		version: [{ _id: 1, clusterId: 5, currentVersion: 6, upgradeId: 1 }],
		shards: [{ _id: 'two' }, { _id: 'one' }],
		veltos: [
			{ _id: 'a', ping: minutesAgo(2), veltoVersion: '8.0.0' },
			{ _id: 'b', ping: minutesAgo(2.5), veltoVersion: '8.0.0' },
			{ _id: 'c', ping: minutesAgo(5), veltoVersion: '7.0.0' },
		],
		settings: [
			{ _id: 'balancer', stopped: true, activeWindow: { start: '23:00', stop: '6:00' } },
			{ _id: 'automerge', enabled: false },
		],
		locks: [{ _id: 'a.b', state: 2, when: 'noon' }],
		actionlog: [5, 4, 3].map(minutes => ({
			what: 'balancer.round',
			time: minutesAgo(minutes),
			details: minutes === 3 ? {} : { errorOccured: true, errmsg: `failure ${minutes}` },
		})),
		changelog: [
			migrationOf({ note: 'success' }),
			migrationOf({ note: 'aborted', from: 'one', to: 'two' }),
			migrationOf({ errmsg: 'no', from: 'one', to: 'two' }),
			migrationOf({ errmsg: 'no', from: 'one', to: 'two' }),
		],
		databases: [{ _id: 'ships', primary: 'one' }],
		collections: [
			{ _id: 'ships.crew', key: { a: 1 }, unique: 1 },
			{ _id: 'ships.cooks', key: { a: 1 }, timestamp: 1, uuid: 'u', noBalance: true },
			{ _id: 'other.crew', key: { a: 1 } },
			{ _id: 'ships.gone', dropped: true },
		],
		chunks: [...rows(20, { ns: 'ships.crew', shard: 'one' }), ...rows(21, { uuid: 'u', shard: 'two', jumbo: true })],
		tags: [...rows(21, { ns: 'ships.crew', tag: 'z' }), ...rows(20, { ns: 'ships.cooks', tag: 'z' })],
	});
	answer('balancerStatus', { inBalancerRound: true });
	const { sh, db } = scope;
	const report = (await shell.show(sh.status())) as Document;
	const { databases, ...rest } = report;
	// Migrations are grouped by how often the same outcome occurred: success and 'aborted' once
	// each, joined under 1, and 'no' twice. Of the failed rounds the more recent one, 4 minutes
	// ago, gives the last error. A missing autosplit setting counts as enabled.
	expect(rest).toEqual({
		shardingVersion: { _id: 1, clusterId: 5 },
		shards: [{ _id: 'one' }, { _id: 'two' }],
		'most recently active veltoses': [{ '8.0.0': 2 }],
		autosplit: { 'Currently enabled': 'yes' },
		automerge: { 'Currently enabled': 'no' },
		balancer: {
			'Currently enabled': 'no',
			'Currently running': 'yes',
			'Balancer active window is set between': '23:00 and 6:00 server local time',
			'Collections with active migrations': ['a.b started at noon'],
			'Failed balancer rounds in last 5 attempts': 2,
			'Last reported error': 'failure 4',
			'Time of Reported error': expect.any(Date),
			'Migration Results for the last 24 hours': {
				1: "Success; Failed with error 'aborted', from one to two",
				2: "Failed with error 'no', from one to two",
			},
		},
		shardedDataDistribution: undefined,
	});
	// `other` has no entry among the databases and is known from its collection alone. The order
	// by name puts `ships` at index 2, which the lines below rely on.
	expect(databases.map(({ database }: Document) => database)).toEqual([
		{ _id: 'config', primary: 'config', partitioned: true },
		{ _id: 'other' },
		{ _id: 'ships', primary: 'one' },
	]);
	const { 'ships.cooks': cooks, 'ships.crew': crew } = databases[2].collections;
	expect(crew).toMatchObject({
		unique: [true, { unique: 1 }],
		balancing: true,
		chunkMetadata: [{ shard: 'one', nChunks: 20 }],
	});
	expect(cooks).toMatchObject({ unique: false, balancing: false });
	// Exactly 20 chunks are printed without a remark; the 21 of `ships.cooks` are cut to 20 with
	// the remark in place of the rest. For the tags the two collections change roles, so both
	// sides of the limit are tried for each.
	expect([crew.chunks.length, crew.chunks[19]['on shard']]).toEqual([20, 'one']);
	expect(cooks.chunks[19]).toMatchObject({ min: { a: 19 }, jumbo: 'yes' });
	expect(cooks.chunks.slice(20)).toEqual(['too many chunks to print, use verbose if you want to force print']);
	expect(crew.tags.slice(20)).toEqual(['too many tags to print, use verbose if you want to force print']);
	expect(cooks.tags).toHaveLength(20);

	// The verbose form lists all 21 chunks without a remark, and the active members themselves
	// instead of a count for each version.
	const inFull = (await shell.show(db.printShardingStatus(true))) as Document;
	expect(inFull.databases[2].collections['ships.cooks'].chunks).toHaveLength(21);
	expect(inFull['most recently active veltoses']).toMatchObject([{ _id: 'a' }, { _id: 'b' }]);
	expect(shell.printed).toEqual([expect.stringContaining('You are not connected to a veltos')]); // once
});

test('statistics come from the older command where the stage is refused, and the first failure counts', async () => {
	const { crew } = scope.db;
	await crew.insertOne({ a: 1 });
	await crew.createIndex({ a: 1 });
	refuse('aggregate', 'StaleConfig');
	answer('collStats', { size: 5 }, 1);
	// The size stays 5 and isn't halved, because the older command is given the scale and is
	// expected to have applied it.
	expect(await crew.stats({ scale: 2 })).toMatchObject({ size: 5 });
	expect(sent('collStats')).toMatchObject([{ collStats: 'crew', scale: { value: 2 } }]);
	// Both ways fail here, and the error of the stage is the one told, not that of the fallback.
	refuse('aggregate', 'FailedToParse');
	refuse('collStats', 'Unauthorized');
	await expect(crew.stats()).rejects.toThrow('FailedToParse');
	await expect(crew.stats({ indexDetailsKey: { a: 1 }, indexDetailsName: 'a_1' })).rejects.toThrow('on both');

	const indexDetails = { _id_: { b: 1 }, a_1: { b: 2 } };
	// One reply for each of the three calls of `detailsFor`. Afterwards `aggregate` reaches the
	// server again, which the real count of 1 at the end needs.
	answer('aggregate', cursorOf({ shard: 'one', storageStats: { indexDetails } }), 3);
	const detailsFor = async (options?: Document) => {
		const { indexDetails, shards } = await crew.stats(options);
		expect(shards.one.indexDetails).toEqual(indexDetails);
		return indexDetails;
	};
	expect(await detailsFor()).toBeUndefined();
	expect(await detailsFor({ indexDetails: true })).toEqual(indexDetails);
	// The key `{ a: 1 }` is turned into a name through the index created above, so only the
	// details of `a_1` remain.
	expect(await detailsFor({ indexDetails: true, indexDetailsKey: { a: 1 } })).toEqual({ a_1: { b: 2 } });
	expect(await shell.show(scope.db.printCollectionStats())).toMatchObject({ crew: { ok: 1, count: 1 } });
});

test('the distribution of a collection follows what the cluster knows of it', async () => {
	await insert('config', {
		collections: [{ _id: 'test.system.buckets.crew', timestamp: 1, uuid: 'u' }],
		shards: [{ _id: 'one', host: 'a:1' }],
		chunks: rows(2, { uuid: 'u', shard: 'one' }),
	});
	// The statistics name the buckets collection, and it is this name, not `test.crew`, under
	// which the cluster keeps the entry. Its 2 chunks share 2048 bytes, hence 1KiB for each.
	const timeseries = { bucketsNs: 'test.system.buckets.crew' };
	answer('aggregate', cursorOf({ shard: 'one', storageStats: { size: 2048, count: 4, timeseries } }), 1);
	expect(await shell.result(scope.db.crew.getShardDistribution())).toMatchObject({
		type: 'StatsResult',
		printable: { 'Shard one at a:1': { chunks: 2, 'estimated data per chunk': '1KiB' } },
	});
});

test('a server that is no router says so when it is asked like one', async () => {
	// Disturbed directly, since `refuse` would make the code name and the message the same, and
	// here the server's own message must turn up at the end of the new one.
	endings.push(deployment.disturb('aggregate', { error: { code: 40324, errmsg: 'Unrecognized stage' } }));
	await expect(scope.sh.getShardedDataDistribution()).rejects.toThrow(
		/only works on veltos .* \[Original Error: Unrecognized stage\]$/,
	);
	await expect(scope.sh.enableSharding('a')).rejects.toThrow(/enableSharding'. Are you connected to veltos\?$/);
});

test('servers of version 4.0 drop indexes one by one', async () => {
	const { crew } = scope.db;
	const error = { code: 27, codeName: 'IndexNotFound', errmsg: 'invalid index name spec' };
	// Each call of `dropIndexes` first meets this error and then asks for the version. For 8.0.0
	// the error is passed on; for 4.0.1 the two names are sent one after the other, and the reply
	// to the last is the result.
	endings.push(deployment.disturb('dropIndexes', { error, times: 2 }));
	answer('buildInfo', { version: '8.0.0' }, 1);
	await expect(crew.dropIndexes(['a', 'b'])).rejects.toThrow('invalid index name spec');
	answer('buildInfo', { version: '4.0.1' }, 1);
	answer('dropIndexes', { nIndexesWas: 2 }, 1);
	answer('dropIndexes', { nIndexesWas: 3 }, 1);
	expect(await crew.dropIndexes(['a', 'b'])).toMatchObject({ nIndexesWas: 3 });
});

test('notices are shown by themselves, and never fail', async () => {
	const { show } = scope;
	const banner = (name: string) => shell.result(show(name));
	// A line that isn't JSON is shown with a remark instead of making the whole notice fail.
	answer('getLog', { log: ['{"t":{"$date":"noon"},"msg":"no"}', 'nonsense'] }, 1);
	expect(await banner('startupWarnings')).toMatchObject({
		type: 'ShowBannerResult',
		printable: { content: 'noon: no\nUnexpected log line format: nonsense' },
	});
	answer('getLog', { log: [] }, 1);
	expect((await banner('startupWarnings')).printable).toBeUndefined();
	// Emptied so that the error event found below must come from the refused `getLog`.
	shell.events.length = 0;
	refuse('getLog', 'Unauthorized');
	expect((await banner('startupWarnings')).printable).toBeUndefined();
	expect(shell.events).toContainEqual([
		'veltosh:error',
		expect.objectContaining({ codeName: 'Unauthorized' }),
		'shell-api',
	]);
	answer('hello', { automationServiceDescriptor: 'robot' }, 1);
	expect((await banner('automationNotices')).printable).toEqual({
		content: expect.stringContaining("service 'robot'.\n"),
	});
	expect((await banner('nonGenuineVeltoDBCheck')).printable).toBeUndefined();

	// Of seven entries five are shown, from 6 down to 2, while the count tells of all seven.
	await insert('test', { 'system.profile': Array.from({ length: 7 }, (_, millis) => ({ millis })) });
	expect(await shell.result(show('profile'))).toMatchObject({
		type: 'ShowProfileResult',
		printable: { count: 7, result: [{ millis: 6 }, {}, {}, {}, { millis: 2 }] },
	});
});
