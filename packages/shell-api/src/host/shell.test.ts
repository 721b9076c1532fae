/*
 * Exercises the shell's context and state against a deployment with users: names on the database
 * object, command options, reconnecting, signing in, interruption, hidden passwords and
 * completion. Most tests share one shell, signed in as ann; those needing another user, a lost
 * primary or untouched events start their own and close it when the test finishes. Before each
 * test the database ships is selected and dropped and a new record of received commands begins,
 * which the tests search by command name. Because the shell is shared, a test that changes its
 * user, options or configuration puts them back before it ends.
 */
import { inspect } from 'node:util';
import type { Document } from '@gannet/bson';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { Velto } from '..';
import { startShell, type TestShell } from './test-shell';

/**
 * The slash and the at sign would break a connection string unless encoded. The part before them
 * is the same in both forms, so one search finds the password either way.
 */
const password = 's3cret/p@ss';

let deployment: Deployment;
let uri: string;
let shell: TestShell;
let received: ReturnType<Deployment['record']>;

beforeAll(async () => {
	// The users share one password, so a URI for another user needs only the name exchanged. eve
	// may do nothing but find in ships.crew.
	deployment = await startDeployment({
		users: [
			{ name: 'ann', password },
			{ name: 'bob', password, roles: ['read'] },
			{
				name: 'eve',
				password,
				privileges: [{ resource: { db: 'ships', collection: 'crew' }, actions: ['find'] }],
			},
		],
	});
	const credentials = `ann:${encodeURIComponent(password)}@`;
	// The credentials go behind the scheme, then ships becomes the default database. With a
	// database in the path, authSource has to say that the users are looked up in admin.
	uri = deployment.connectionString.replace('//', `//${credentials}`).replace('/?', '/ships?authSource=admin&');
	shell = await startShell(deployment, uri);
});
afterAll(async () => {
	await shell.close();
	await deployment.close();
});
beforeEach(async () => {
	// A test may leave another database selected, and the drop below acts on whichever is current.
	shell.context.use('ships');
	await shell.state.fetchConnectionInfo();
	await shell.context.db.dropDatabase();
	// Recording starts after the connection query and the drop, so their commands don't show up in
	// what a test finds.
	received = deployment.record();
	shell.printed.length = 0;
});
/**
 * Reads received when called, so it searches the record of the running test although it is defined
 * once.
 */
const sent = (name: string) => received.filter(command => command.name === name).map(({ command }) => command);

test('members come before collections, and collections nest', async () => {
	const { db } = shell.context;
	expect(await shell.result(db)).toMatchObject({ type: 'Database', printable: 'ships' });
	expect(await shell.result(db.crew.archive)).toMatchObject({ type: 'Collection', printable: 'ships.crew.archive' });
	// toBe compares identity: both ways of naming a collection must lead to the same object.
	expect(db.crew).toBe(db.getCollection('crew'));
	expect(db.crew.archive).toBe(db.getCollection('crew.archive'));
	expect(db.runCommand).toBeTypeOf('function');
	// A member hides a collection of the same name, which then can be reached only through
	// getCollection.
	expect(await shell.show(db.getCollection('runCommand'))).toBe('ships.runCommand');
	// Names that start with an underscore or contain a dollar sign give undefined instead of a
	// collection.
	expect([db._x, db.a$b, db.crew._x, db.crew.a$b]).toEqual([undefined, undefined, undefined, undefined]);
	expect(await shell.show(db.constructor)).toBeTypeOf('function');
	expect(await shell.show(db.then)).toBe('ships.then');
	expect(() => db.getCollection('')).toThrow('Invalid collection name: ');
	expect(() => db.getCollection()).toThrow('Missing required argument at position 0 (Database.getColl)');
	expect(() => db.getSiblingDB('a.b')).toThrow('[COMMON-10001] Invalid database name: a.b');

	expect(inspect([db, db.crew, await db.crew.find()])).toBe('[ ships, ships.crew, [Cursor] ]');

	shell.events.length = 0;
	// Returning an object from an async function reads its then property. Here that is a
	// collection and not a function, so the promise resolves to db.crew itself, and the lookup
	// must leave no event.
	expect(await (async () => db.crew)()).toBe(db.crew);
	expect(shell.events).toEqual([]);
});

test('who may read single collections gets to see these', async () => {
	await shell.context.db.crew.insertOne({});
	await shell.context.db.log.insertOne({});
	const other = await startShell(deployment, shell.context.db.getVelto().getURI().replace('ann', 'eve'));
	onTestFinished(() => other.close());
	// Though log exists as well, the list is cut down to what eve may read instead of failing.
	expect(await other.show(other.context.show('collections'))).toEqual([{ name: 'crew', badge: '' }]);
	// She has no rights at all in this database, so here the refusal does come through.
	other.context.use('other');
	await expect(other.context.db.getCollectionNames()).rejects.toThrow('not authorized');
});

test('databases are listed and changed', async () => {
	const { context, state } = shell;
	await context.db.crew.insertOne({});
	expect(context.use('test')).toBe('switched to db test');
	expect(context.use('test')).toBe('already on db test');
	expect(() => context.use('a.b')).toThrow('Invalid database name: a.b');
	expect(() => {
		context.db = 5;
	}).toThrow("[COMMON-10002] Cannot reassign 'db' to non-Database type");
	// Neither the invalid name nor the wrong assignment has changed the current database.
	expect(context.db.getName()).toBe('test');
	// Assigning a Database switches to it as use() does.
	context.db = context.db.getSiblingDB('ships');
	expect(state.currentCursor).toBeNull();

	const databases = await shell.result(context.show('dbs'));
	expect(databases).toMatchObject({ type: 'ShowDatabasesResult' });
	expect((databases.printable as Document[]).map(({ name }) => name)).toContain('ships');
	// An option the method doesn't know is left out of the command, while collation is a known
	// one.
	await context.db.createView('officers', 'crew', [{ $match: {} }], { collation: { locale: 'pt' }, other: 1 });
	expect(sent('create').at(-1)).not.toHaveProperty('other');
	// Creating the view also brings system.views into being, so three names are listed, and the
	// filter on type view further down leaves one.
	expect(await shell.result(context.show('collections'))).toMatchObject({
		type: 'ShowCollectionsResult',
		printable: [
			{ name: 'crew', badge: '' },
			{ name: 'officers', badge: '[view]' },
			{ name: 'system.views', badge: '' },
		],
	});
	await expect(context.show('foo')).rejects.toThrow('[COMMON-10001] \'foo\' is not a valid argument for "show".');
	expect(await context.db.getCollectionNames()).toHaveLength(3);
	expect(await context.db.getCollectionInfos({ type: 'view' })).toMatchObject([{ name: 'officers' }]);
	expect(await context.db.dropDatabase()).toMatchObject({ ok: 1 });
});

test('commands get the options of the shell', async () => {
	const { context, state } = shell;
	// The configured limit fills in where a call gives none: the first ping is sent with 5000, the
	// second keeps its own 50.
	state.setEvaluationListener({ ...state.evaluationListener, getConfig: key => (key === 'maxTimeMS' ? 5000 : null) });
	expect(await context.db.runCommand('ping')).toMatchObject({ ok: 1 });
	expect(await context.db.runCommand({ ping: 1 }, { maxTimeMS: 50 })).toMatchObject({ ok: 1 });
	expect(sent('ping').map(({ maxTimeMS }) => Number(maxTimeMS))).toEqual([5000, 50]);
	await context.db.crew.find().then((cursor: { toArray(): unknown }) => cursor.toArray());
	expect(Number(sent('find')[0].maxTimeMS)).toBe(5000);
	// The shell is shared, so later tests would otherwise run with the limit of 5000.
	state.setEvaluationListener({ ...state.evaluationListener, getConfig: undefined });

	deployment.disturb('profile', { answer: {} });
	await context.db.adminCommand({ profile: 1, sampleRate: 1 });
	// A plain 1 would normally be sent as an integer; sampleRate has to go out as a double.
	expect(sent('profile')[0].sampleRate).toMatchObject({ _bsontype: 'Double', value: 1 });
	// The server's error is passed on with an example of a runCommand call added to its message.
	deployment.disturb('find', { error: { code: 13435, codeName: 'NotPrimaryNoSecondaryOk', errmsg: 'not primary' } });
	await expect(context.db.runCommand({ find: 'crew' })).rejects.toThrow('e.g. db.runCommand({ command }');
	// Where hello is unknown the method still answers in the form of hello: isWritablePrimary is
	// set and ismaster is left out.
	deployment.disturb('hello', { error: { code: 59, codeName: 'CommandNotFound', errmsg: 'no such command' } });
	const { ismaster, isWritablePrimary } = await context.db.hello();
	expect([ismaster, isWritablePrimary]).toEqual([undefined, true]);
	deployment.disturb('checkMetadataConsistency', {
		answer: { cursor: { id: 0, ns: 'a.b', firstBatch: [{ a: 1 }] }, ok: 1 },
	});
	expect(await shell.show(context.db.checkMetadataConsistency({ checkIndexes: true }))).toMatchObject({
		documents: [{ a: 1 }],
	});
	expect(sent('checkMetadataConsistency')).toMatchObject([{ checkIndexes: true }]);
});

test('some things need no collection, or several', async () => {
	const { db } = shell.context;
	await db.createCollection('crew', { capped: true, size: 4096 });
	expect(sent('create')).toMatchObject([{ create: 'crew', capped: true }]);
	const model = { name: 'insertOne', document: { _id: 1 } };
	// The same _id goes into two collections. Ids have to be unique only within one, so both
	// inserts count.
	const models = ['ships.crew', 'ships.cooks'].map(namespace => ({ ...model, namespace }));
	expect(await shell.result(db.getVelto().bulkWrite(models))).toMatchObject({
		type: 'ClientBulkWriteResult',
		printable: { acknowledged: true, insertedCount: 2 },
	});
	expect(await db.getVelto().getCollection('ships.cooks').estimatedDocumentCount()).toBe(1);
	// The part before the dot, the database, is empty.
	expect(() => db.getVelto().getCollection('.ships')).toThrow('Collection must be of the format <db>.<collection>');

	const answer = { cursor: { id: 0, ns: 'ships.$cmd.aggregate', firstBatch: [{ a: 1 }] } };
	// One prepared answer serves both calls, the aggregation and the SQL statement.
	deployment.disturb('aggregate', { answer, times: 2 });
	// A single stage may be given without an array. On a database the command carries the number 1
	// where a collection's name would stand.
	expect(await (await db.aggregate({ $currentOp: {} })).toArray()).toEqual([{ a: 1 }]);
	expect(await (await db.sql('SELECT 1')).toArray()).toEqual([{ a: 1 }]);
	expect(sent('aggregate')).toMatchObject([
		{ aggregate: { value: 1 } },
		{ pipeline: [{ $sql: { statement: 'SELECT 1' } }] },
	]);
	// When the server rejects the $sql stage, its error is replaced by one that says where db.sql
	// works.
	deployment.disturb('aggregate', { error: { code: 40324, errmsg: 'no $sql' } });
	await expect(db.sql('SELECT 1')).rejects.toThrow('db.sql currently only works when connected to a Data Lake');
});

// The second case shows that even an explicit wish for the primary in the URI doesn't prevent the
// fallback to other members.
test.each(['', '&readPreference=primary'])(
	'without a primary the other members tell how things are, but not within a transaction (%s)',
	async options => {
		// These local names hide the shared ones, so the loss of the primary touches no other
		// test.
		const deployment = await startDeployment({ members: 2 });
		onTestFinished(() => deployment.close());
		deployment.elect(undefined);
		// Looking for a primary that isn't there lasts until this timeout, so 300 ms keeps the
		// test short.
		const shell = await startShell(deployment, `${deployment.connectionString}&serverSelectionTimeoutMS=300${options}`);
		onTestFinished(() => shell.close());
		const { db, rs } = shell.context;
		expect([await db.hello(), await db.version()]).toMatchObject([{ secondary: true }, '7.0.14']);
		expect(await rs.conf()).toMatchObject({ members: [{ _id: 0 }, { _id: 1 }] });
		const session = db.getVelto().startSession();
		session.startTransaction();
		// Within a transaction there is no fallback: the command waits for a primary and fails
		// when the time is up.
		await expect(session.getDatabase('ships').hello()).rejects.toMatchObject({ name: 'VeltoServerSelectionError' });
	},
);

test('a connection is opened anew with other options', async () => {
	const velto = shell.context.db.getVelto();
	// Opened before the options change, so that its end can be seen below.
	const cursor = await shell.context.db.crew.find();
	expect(velto.getReadPrefMode()).toBe('primary');
	// With the default mode, primary, the status is asked for with primaryPreferred. Once the user
	// has chosen a mode, that one is sent.
	await shell.context.rs.status();
	await velto.setReadPref('secondaryPreferred', [{ region: 'south' }]);
	await shell.context.rs.status();
	expect(sent('replSetGetStatus').map(({ $readPreference }) => $readPreference.mode)).toEqual([
		'primaryPreferred',
		'secondaryPreferred',
	]);
	expect([velto.getReadPrefMode(), velto.getReadPrefTagSet()]).toEqual(['secondaryPreferred', [{ region: 'south' }]]);
	await velto.setReadConcern('majority');
	await velto.setWriteConcern('majority', 500, true);
	expect([velto.getReadConcern(), velto.getWriteConcern()]).toMatchObject([
		'majority',
		{ w: 'majority', wtimeoutMS: 500, journal: true },
	]);
	// fsync wins over j here: with j false and fsync true the journal is still asked for.
	await velto.setWriteConcern({ j: false, fsync: true });
	expect(velto.getWriteConcern()).toMatchObject({ journal: true });
	await expect(velto.setWriteConcern({ w: 1 }, 100)).rejects.toThrow('no other arguments must be specified');
	await expect(velto.setWriteConcern(-1)).rejects.toThrow('[COMMON-10001] w value must be equal to');
	// The cursor belonged to the connection that the new options replaced, so reading on fails
	// with the reason.
	await expect(cursor.toArray()).rejects.toThrow('This cursor has ended because the connection was opened anew');
	await velto.setReadPref('primary');
	await velto.setSecondaryOk();
	expect(velto.getReadPrefMode()).toBe('primaryPreferred');
	expect(shell.printed).toHaveLength(2);
	// Connecting without arguments returns to the options of the start, which also leaves the
	// shared shell with primary for the next tests.
	await velto.connect();
	expect(await shell.context.db.runCommand('ping')).toMatchObject({ ok: 1 });
	expect(velto.getReadPrefMode()).toBe('primary');
});

test('another user can sign in; a wrong password changes nothing', async () => {
	const { currentServiceProvider: provider } = shell.state;
	// Asks the server who is signed in, so the answer doesn't depend on what the shell remembers.
	const signedIn = async () => {
		const { authInfo } = await shell.context.db.runCommand({ connectionStatus: 1 });
		return authInfo.authenticatedUsers.map(({ user }: Document) => user);
	};
	await expect(provider.authenticate({ user: 'bob', pwd: 'x', authDb: 'admin' })).rejects.toThrow(
		'Authentication failed',
	);
	// The failed attempt must not have cost ann her sign-in.
	expect(await signedIn()).toEqual(['ann']);
	await provider.authenticate({ user: 'bob', pwd: password, authDb: 'admin' });
	expect(await signedIn()).toEqual(['bob']);
	expect(await shell.context.db.logout()).toEqual({ ok: 1 });
	// Three requests at once may use several connections, and none of them may still be signed in.
	expect(await Promise.all([signedIn(), signedIn(), signedIn()])).toEqual([[], [], []]);
	// The tests that follow need ann again.
	await provider.authenticate({ user: 'ann', pwd: password, authDb: 'admin' });
});

test('the hash of a shard key is found without touching the user’s cursor', async () => {
	const cursor = await shell.context.db.crew.find();
	const answer = { cursor: { id: 0, ns: 'admin.$cmd.aggregate', firstBatch: [{ _id: 'hash' }] }, ok: 1 };
	// The two disturbances are used in turn: the first attempt fails for want of $documents, the
	// second, on admin, gets the hash.
	deployment.disturb('aggregate', { error: { code: 40324, errmsg: 'no $documents' } });
	deployment.disturb('aggregate', { answer });
	expect(await shell.context.convertShardKeyToHashed('Ann')).toBe('hash');
	expect(sent('aggregate').map(({ $db }) => $db)).toEqual(['_fakeDbForVeltoshCSKTH', 'admin']);
	// The aggregations have cursors of their own, yet it() must still go on with the one from
	// find.
	expect(shell.state.currentCursor).toBe(cursor);
});

test('an interruption ends what runs, and what was read before', async () => {
	const { context, state } = shell;
	await context.db.crew.insertMany(Array.from({ length: 5 }, () => ({})));
	// With 5 documents in batches of 2, one is still buffered after next() and three are left on
	// the server, so reading on would need both.
	const cursor = (await context.db.crew.find()).batchSize(2);
	await cursor.next();
	// A promise that never resolves holds the answer back for good; only the interruption can end
	// this find.
	deployment.disturb('find', { delay: new Promise(() => {}) });
	const running = context.db.crew.findOne();
	expect(await state.onInterruptExecution()).toBe(true);
	await expect(running).rejects.toMatchObject({
		name: 'VeltoshInterruptedError',
		message: 'execution was interrupted',
	});
	// Until the execution is resumed, new commands are refused as well.
	await expect(context.db.crew.countDocuments({})).rejects.toThrow('execution was interrupted');
	expect(await state.onResumeExecution()).toBe(true);
	expect(await context.db.crew.countDocuments({})).toBe(5);
	// Resuming allows new commands but doesn't revive cursors from before.
	await expect(cursor.toArray()).rejects.toThrow('This cursor has ended because the shell was interrupted');
});

test('no password leaves the shell', async () => {
	const own = await startShell(deployment, uri); // it tells of its connection once
	onTestFinished(() => own.close());
	const { context, events, printed } = own;
	const { db } = context;
	await db.runCommand({ createUser: 'bea', pwd: password, roles: [] });
	await db.changeUserPassword('bea', password);
	await db.updateUser('bea', { pwd: password, passwordDigestor: 'server' });
	// Dropped first, so that the sign-in below fails and this path is covered too.
	await db.dropUser('bea');
	await expect(db.auth('bea', password)).rejects.toThrow('Authentication failed');
	await own.state.fetchConnectionInfo();
	await db.getVelto().getDBs();
	// A password could hide in whatever leads to the connection, so many kinds of shell objects
	// are gathered here.
	const shown = [
		...[db, db.crew, db.getVelto(), await db.crew.find(), context.config, context.DBQuery],
		...[context.rs, context.sh, context.sp, context.sp.alarms, context.log, db.getVelto().startSession()],
		...[db.crew.explain(), db.crew.getPlanCache(), await db.crew.initializeOrderedBulkOp(), await db.watch()],
	];
	for (const value of shown) {
		await context.print(value);
		// Shown in two ways: by the shell's own printing and by Node's inspect, which looks into
		// the properties.
		printed.push(inspect(value, { depth: 20 }));
	}
	// Makes sure events were gathered at all; a search through an empty list would prove nothing.
	expect(events.map(([name]) => name)).toContain('veltosh:connect');
	// Without these limits lifted, inspect would shorten long arrays and strings, and a password
	// behind the cut would go unnoticed.
	const everything = inspect([events, printed], { depth: 30, maxArrayLength: null, maxStringLength: null });
	expect(everything).not.toMatch(/s3cret/);
	// The URI itself keeps the password until hidesSecrets is set. From then on it still has a
	// part before the at sign, but without the password.
	expect(db.getVelto().getURI()).toMatch(/s3cret/);
	own.state.hidesSecrets = true;
	expect([db.getVelto()._uri, db.getVelto().getURI()]).toEqual(
		Array(2).fill(expect.stringMatching(/^veltodb:\/\/(?!.*s3cret).*@/)),
	);
	// Another connection is opened for this, by the real one.
	expect(await db.getSiblingDB('admin').auth('ann', password)).toMatchObject({ ok: 1 });
});

test('connection info is asked for once, and shown in the prompt', async () => {
	const { state, events } = shell;
	await state.fetchConnectionInfo();
	events.length = 0;
	// Two calls at the same time, after the answer is known, must not report the connection again.
	await Promise.all([state.fetchConnectionInfo(), state.fetchConnectionInfo()]);
	expect(events.filter(([name]) => name === 'veltosh:connect')).toEqual([]);
	expect(await state.getDefaultPrompt()).toBe('rs0 [primary] ships> ');
});

test('completion knows names and documents', async () => {
	const { context, state } = shell;
	await context.db.crew.insertOne({ name: 'Ann' });
	// The prefix is given in capitals below and still finds crew, so case doesn't matter.
	const parameters = state.getAutocompleteParameters();
	expect(parameters.topology()).toBe('ReplSet');
	// What a slow server doesn't answer in time is known the next time.
	await expect.poll(() => parameters.getCollectionCompletionsForCurrentDb('CR')).toEqual(['crew']);
	const sources = state.getAutocompletionContext();
	const { connectionId, databaseName } = sources.currentDatabaseAndConnection() ?? {
		connectionId: '',
		databaseName: '',
	};
	// Polled, because the first call may return before the names have arrived.
	await expect.poll(() => sources.databasesForConnection(connectionId)).toContain('ships');
	expect(await sources.collectionsForDatabase(connectionId, databaseName)).toEqual(['crew']);
	// The type is derived from the stored document, whose name is 'Ann', hence string.
	await expect
		.poll(() => sources.schemaInformationForCollection(connectionId, databaseName, 'crew'))
		.toMatchObject({ properties: { name: { bsonType: 'string' } } });
	expect(() => sources.databasesForConnection('connection_0')).toThrow(
		'velto with connection id connection_0 not found',
	);

	let answer = () => {};
	// The function given to a Promise runs at once, so answer is already the real resolve when the
	// delay is used.
	const delay = new Promise<void>(resolve => {
		answer = resolve;
	});
	deployment.disturb('listCollections', { delay });
	// The new listing is held back, so the completion has to come from the names known before.
	// Calling answer() afterwards lets the held request finish.
	expect(await parameters.getCollectionCompletionsForCurrentDb('')).toEqual(['crew']);
	answer();
});

test('what belongs to the shell’s own program is refused here', async () => {
	const { context } = shell;
	await expect(context.connect('veltodb://localhost')).rejects.toThrow(
		'[COMMON-90002] new Velto connections are not supported for current platform: Gannet',
	);
	await expect(new context.Velto('veltodb://localhost')).rejects.toThrow('not supported');
	// The type of the argument is checked first, so a string is refused as such.
	await expect(context.exit('1')).rejects.toThrow(
		'Argument at position 0 must be of type number, got string instead (exit)',
	);
	const velto: Velto = context.db.getVelto();
	expect(() => velto.getClientEncryption()).toThrow('[SHAPI-10005]');
});
