/*
 * Drives a `WorkerRuntime` against a test deployment, with the shell served in this same thread
 * and joined to it by a channel pair. What the runtime tells its listener gathers in module
 * variables, which the tests read and `beforeEach` fills anew along with the runtime and the two
 * documents in `shop.orders`. Tests make commands hang or cut the channel to reach the moments at
 * which a shell is interrupted, closed or lost.
 */
import { setImmediate as settle } from 'node:timers/promises';
import { createContext, runInContext } from 'node:vm';
import { Double } from '@gannet/bson';
import { connect, createChannelPair } from '@gannet/ferrule-ipc';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { serveShell } from './serve-shell';
import { WorkerRuntime } from './worker-runtime';

let deployment: Deployment;
let runtime: WorkerRuntime;
let printed: unknown[];
let logged: string[];
let written: string[];
let usage: [string, Record<string, unknown>][];
let answer: string | Error;
/**
 * Closes the channel of the thread started last. Unlike `runtime.terminate`, this leaves the
 * session current, so the runtime takes it for an unexpected end and lets the next call start
 * another shell.
 */
let endThread: () => void;
let threads: number;

beforeEach(async () => {
	deployment = await startDeployment();
	await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1 }, { _id: 2 }] });
	[printed, logged, written, usage, threads] = [[], [], [], [], 0];
	runtime = new WorkerRuntime({
		// The shell runs in the test's own thread, with a global object of its own.
		startThread() {
			threads++;
			const { ends, close } = createChannelPair();
			// Each start gets a new context, so variables of an earlier shell can't survive in it.
			// The three constructors are shared with the test's realm.
			const context = createContext({ Object, Promise, Error });
			serveShell(connect(ends[1]), {
				sloppyEval: code => runInContext(code, context),
				getContextObject: () => runInContext('globalThis', context),
			});
			endThread = close;
			return { channel: ends[0], terminateExecution: async () => {}, terminate: close };
		},
		// The database goes into the path of the connection string, so that `db` is `shop` without
		// any `use`.
		getConnection: async () => ({
			url: deployment.connectionString.replace('/?', '/shop?'),
			options: {} as never,
			database: undefined,
		}),
		listener: {
			// One call stands for one message, whose values are stored before the wait. The answer
			// comes a turn of the event loop later, so whoever awaits it really waits.
			async onPrint(values) {
				printed.push(...values.map(({ printable }) => printable));
				await settle();
			},
			onPrompt() {
				if (answer instanceof Error) throw answer;
				return answer;
			},
			onClearCommand: () => void printed.splice(0),
			onWritten: names => void written.push(...names),
			onDatabaseChange() {},
		},
		onUsage: (event, properties) => void usage.push([event, properties]),
		onLogLine: line => logged.push(line),
	});
});
afterEach(async () => {
	runtime.terminate();
	await deployment.close();
});

/**
 * `isTyped` makes the runtime count a running command, on which it depends whether a lost shell is
 * told by print and whether a closed one says farewell to the server.
 */
const run = async (code: string) => runtime.evaluate(code, { isTyped: true });

/**
 * Leaves the transaction open after its insert. A test that needs the commit appends it.
 */
const transaction = `const session = db.getVelto().startSession(); session.startTransaction();
	session.getDatabase('shop').orders.insertOne({});`;

test('scripts reach the deployment, and the shell reaches the user', async () => {
	expect(await run('print("a"); db.orders.countDocuments()')).toMatchObject({ type: null, printable: 2 });
	expect(printed).toEqual(['a']);
	expect(await run('db.orders.find()')).toMatchObject({
		type: 'Cursor',
		printable: { documents: [{ _id: 1 }, { _id: 2 }] },
	});
	expect(await run('cls()')).toEqual({ type: null, printable: undefined, source: undefined });
	expect(printed).toEqual([]);
	answer = 'secret';
	expect(await run('var a = { f() {} }; a.a = a')).toMatchObject({
		type: 'InspectResult',
		printable: expect.stringContaining('[Circular'),
	});
	expect(await runtime.getShellPrompt()).toMatch(/shop> $/);
	await expect.poll(() => runtime.getCompletions('db.ord')).toEqual([{ completion: 'db.orders' }]);
	// `beforeEach` has stored `_id: 1` already, so this is a duplicate key. Name and code of the
	// error must survive the way through the channel.
	const failure = await run('db.orders.insertOne({ _id: 1 })').catch(error => error);
	expect(failure).toMatchObject({ name: 'VeltoServerError', code: 11000 });
});

test('what a command has written is told once, also when it has failed', async () => {
	await deployment.run('shop', { create: 'cheap', viewOn: 'orders', pipeline: [] });
	await run('db.orders.find().toArray()');
	// One command lacks its pipeline and the other has a null stage. Both fail, and neither names
	// a target to write to.
	for (const command of ['{ aggregate: "orders" }', '{ aggregate: "orders", pipeline: [null], cursor: {} }']) {
		await expect(run(`db.runCommand(${command})`)).rejects.toMatchObject({ name: 'VeltoServerError' });
	}
	expect(written).toEqual([]);
	// Names come in the order in which they are first written. Three updates give `shop.orders`
	// once, while the rename and the drop give the bare database names `shop` and `old`. The
	// `mapReduce` commands lack their functions, hence the `try`; their targets `shop.all` and
	// `old.all` are told all the same, and `inline` adds none.
	const script = `for (let i = 0; i < 3; i++) db.orders.updateOne({ _id: 1 }, { $inc: { i } });
		db.new.insertOne({}); db.orders.aggregate([{ $out: { db: 'old', coll: 'orders' } }]); db.orders.renameCollection('sold');
		db.getSiblingDB('old').orders.drop(); db.sold.findOneAndDelete({ _id: 1 });
		db.getSiblingDB('fresh').orders.createIndex({ a: 1 }); db.getSiblingDB('fresh').orders.dropIndexes();
		db.runCommand({ collMod: 'cheap', viewOn: 'sold', pipeline: [] });
		for (const out of ['all', { merge: 'all', db: 'old' }, { inline: 1 }]) {
			try { db.runCommand({ mapReduce: 'sold', out }) } catch {}
		}
		throw new Error('no')`;
	await expect(run(script)).rejects.toThrow('no');
	// `written` is a plain array, so a name told twice would appear twice here.
	await expect
		.poll(() => written)
		.toEqual([
			'shop.orders',
			'shop.new',
			'old.orders',
			'shop',
			'old',
			'shop.sold',
			'fresh',
			'fresh.orders',
			'shop.cheap',
			'shop.all',
			'old.all',
		]);
});

test('what a command has written, and that it may be done, is told also when its shell is closed meanwhile', async () => {
	const running = run('db.orders.insertOne({}); sleep(100000)');
	// The rejection may come before an expectation is attached to it. Without this handler it
	// would count as unhandled and fail the test run.
	running.catch(() => {});
	// Two orders exist from the start, so a count of 3 shows that the insert is done and the
	// script is in its sleep.
	await expect.poll(async () => (await deployment.run('shop', { count: 'orders' })).n).toBe(3);
	runtime.terminate();
	// Nothing is awaited in between: `terminate` must tell the names before its first wait.
	expect(written).toEqual(['shop.orders']);
	await expect(running).rejects.toThrow('The shell has ended, and what the command was doing may be done.');
});

test('usage events tell what the shell is used for, and nothing of the data', async () => {
	await run('use secrets\ndb.secret.insertOne({ secret: 1 }); db.secret.count({ secret: 1 })');
	const common = { veltosh_version: '3.67.0', session_id: '' };
	const call = (method: string) => ['Shell API Call', { class: 'Collection', method, count: 1, ...common }];
	await expect
		.poll(() => usage.filter(([event]) => event !== 'Shell New Connection'))
		.toEqual([
			['Shell Use', common],
			['Shell Deprecated Method', { class: 'Collection', method: 'count', ...common }],
			call('insertOne'),
			call('count'),
		]);
	const [, connection] = usage.find(([event]) => event === 'Shell New Connection') ?? [];
	expect(connection).toMatchObject({ is_localhost: true, skyloft_hostname: null });
	// The word is part of the names of the database, the collection and the field, so a leak of
	// any of them matches, as does an address.
	expect(JSON.stringify(usage)).not.toMatch(/secret|127\.0\.0\.1|:\/\//);
});

test('what copies of a document hold keeps its type', async () => {
	await deployment.run('shop', { insert: 'prices', documents: [{ _id: 1, price: new Double(10) }] });
	// Copies by spread, by rest and by `Object.assign`, since each reads the properties in its own
	// way.
	await run(`const doc = db.prices.findOne(), { _id, ...rest } = doc;
		db.prices.insertMany([{ ...doc, _id: 2 }, { _id: 3, ...rest }, Object.assign({}, doc, { _id: 4 })])`);
	const query = { price: { $type: 'double' } };
	// The original and its three copies make 4. A copy that went back as a whole number would drop
	// out of the count.
	expect(await deployment.run('shop', { count: 'prices', query })).toMatchObject({ n: 4 });
});

test('statistics arrive as they are shown where they were made', async () => {
	const { type, printable } = await run('db.printCollectionStats()');
	expect(type).toBe('StatsResult');
	// The value is text already laid out, not an object, and its count of 2 is that of the two
	// initial orders.
	expect((printable as Record<string, string>).orders).toMatch(/^\{\n.* {2}count: 2,/s);
});

test('much is printed in few messages, in its order and before the result', async () => {
	// `onPrint` calls `push` once for each message, however many values it holds, so these calls
	// count the messages. Fewer than 300 for 3000 values means more than ten in each on average.
	const messages = vi.spyOn(printed, 'push');
	expect(await run('for (let i = 0; i < 3000; i++) print(i); "end"')).toMatchObject({ printable: 'end' });
	expect(printed).toEqual([...Array(3000).keys()]);
	expect(messages.mock.calls.length).toBeLessThan(300);
});

test('a warning comes once for each typed command, and pushes nothing else out', async () => {
	for (const count of [1, 2]) {
		await run('for (let i = 0; i < 2000; i++) NumberLong(i); db.orders.find().forEach(() => false)');
		// Both statements warn, so the length is 2 after the first round and 4 after the second:
		// the 2000 repetitions add nothing, but a new command warns again.
		expect(printed).toHaveLength(2 * count);
	}
});

test('lines of the log go together, and the last ones come before the shell ends', async () => {
	await run('for (let i = 0; i < 300; i++) db.orders.findOne({ i })');
	runtime.terminate();
	// One entry of `logged` may hold many lines, so the calls are counted in the joined text.
	// Until the first one arrives the result is undefined, and the poll goes on.
	const countCalls = () => logged.join('').match(/"method":"findOne"/g)?.length;
	await expect.poll(countCalls).toBe(300);
	expect(logged.length).toBeLessThan(300);
});

test('of a long list only what is shown leaves the shell; a log is shown whole', async () => {
	const { type, printable } = await run('[...Array(5000).keys()]');
	// The first 100 items are shown, up to index 99, which leaves 4900 of the 5000.
	expect([type, String(printable).split('\n').slice(-3)]).toEqual([
		'InspectResult',
		['  99,', '  ... 4900 more items', ']'],
	]);
	// With 200 lines the log is longer than the 100 items at which a list is cut.
	const log = Array.from({ length: 200 }, (_, line) => `line ${line}`);
	deployment.disturb('getLog', { answer: { log } });
	expect((await run('show log')).printable).toMatch(/'line 199'\n\]$/);
});

test('an interruption ends what runs, and the shell goes on', async () => {
	await run('var kept = 5');
	// Neither `catch` nor `finally` may run on an interruption: `kept` would then be 6 or 7
	// instead of 5.
	const running = run('try { sleep(100000) } catch { kept = 6 } finally { kept = 7 }');
	running.catch(() => {});
	// The first request can reach the shell before the command does and find nothing to stop, so
	// it is repeated until one answers true.
	while (!(await runtime.interrupt())) await settle();
	await expect(running).rejects.toThrow('execution was interrupted');
	expect(await run('[kept, db.orders.countDocuments()]')).toMatchObject({ printable: [5, 2] });
});

// The first column is the command that hangs on the server. Only a write that may take effect by
// itself is `unsure`: an insert in an uncommitted transaction is not, nor is a read that hangs
// after an insert has been answered.
test.each<[string, string, effect?: 'unsure']>([
	['update', 'db.orders.updateMany({}, { $inc: { n: 1 } })', 'unsure'],
	['insert', 'db.orders.bulkWrite([{ insertOne: { _id: 5 } }])', 'unsure'],
	['aggregate', 'db.orders.aggregate([{ $out: "copy" }])', 'unsure'],
	['createUser', 'db.createUser({ user: "ann", pwd: "x", roles: [] })', 'unsure'],
	['commitTransaction', `${transaction} session.commitTransaction()`, 'unsure'],
	['insert', transaction],
	['count', 'db.orders.insertOne({}); db.orders.count()'],
	['aggregate', 'db.orders.aggregate([]).toArray()'],
])('who interrupts a write hears that it may be done: %s, %s', async (command, script, effect) => {
	const received = deployment.record();
	// The delay never ends, so the command stays unanswered until the interruption.
	onTestFinished(deployment.disturb(command, { delay: new Promise(() => {}) }));
	const running = run(script).catch(error => error);
	await expect.poll(() => received.at(-1)?.name).toBe(command);
	expect(await runtime.interrupt()).toBe(true);
	const { message, effect: told } = await running;
	expect([message, told]).toEqual(['execution was interrupted', effect]);
	// The doubt belongs to the interrupted command alone. A later one that only sleeps must not
	// inherit it.
	const later = run('sleep(100000)').catch(error => error);
	while (!(await runtime.interrupt())) await settle();
	expect(await later).not.toHaveProperty('effect');
});

test('a shell that is closed has the server stop what its command does', async () => {
	const received = deployment.record();
	onTestFinished(deployment.disturb('delete', { delay: new Promise(() => {}) }));
	const running = run('db.orders.deleteMany({})');
	running.catch(() => {});
	await expect.poll(() => received.at(-1)?.name).toBe('delete');
	// The session id of the hanging delete, by which the server can be told to end it.
	const { lsid } = received.at(-1)?.command ?? {};
	// Awaited, because the runtime gives the shell a limited time to send its farewell before the
	// thread is ended.
	await runtime.terminate();
	await expect(running).rejects.toThrow('what the command was doing may be done');
	const killed = received.filter(({ name }) => name === 'killSessions').flatMap(({ command }) => command.killSessions);
	expect(killed).toContainEqual(lsid);
});

test('who interrupts the wait for another primary hears of a write only if it was sent before', async () => {
	const received = deployment.record();
	onTestFinished(deployment.disturb('update', { delay: new Promise(() => {}) }));
	// The update reaches the server before the primary is lost. That round leaves no primary
	// behind, so the insert of the second one waits and is never sent.
	for (const [command, effect] of [['updateOne({}, { $inc: { n: 1 } })', 'unsure'], ['insertOne({})']]) {
		const running = run(`db.orders.${command}`).catch(error => error);
		if (effect) await expect.poll(() => received.at(-1)?.name).toBe('update');
		deployment.elect(undefined);
		deployment.disconnect();
		await expect.poll(() => received.at(-1)?.name).toMatch(/hello/i);
		while (!(await runtime.interrupt())) await settle();
		const { message, effect: told } = await running;
		expect([message, told]).toEqual(['execution was interrupted', effect]);
	}
});

test('a shell that ends is replaced by a new one, and the user hears of it', async () => {
	const running = run('var lost = 1; db.orders.insertOne({}); sleep(100000)');
	running.catch(() => {});
	await expect.poll(async () => (await deployment.run('shop', { count: 'orders' })).n).toBe(3);
	endThread();
	// A typed command was running, so its own error carries the news and nothing is printed.
	await expect(running).rejects.toThrow(/begins anew.* may be done\.$/);
	expect(written).toEqual(['shop.orders']);
	expect(await run('typeof lost')).toMatchObject({ printable: 'undefined' });
	expect(threads).toBe(2);
	const asking = runtime.getShellPrompt(); // nobody reads what becomes of this
	endThread();
	await expect(asking).rejects.toThrow();
	// The one print is from the second end, when only a prompt was waiting, whose error is not
	// shown to the user.
	expect(printed).toEqual([expect.stringMatching(/variables are gone\.$/)]);

	await run('1');
	const interrupted = runtime.interrupt();
	endThread();
	// A shell that ends during its interruption runs nothing any more, which counts as success.
	expect(await interrupted).toBe(true);
});

test('a new shell goes on in the database of the one before, and runs nothing again', async () => {
	const end = () => {
		endThread();
		return runtime.getShellPrompt();
	};
	const running = run('use old\ndb.orders.insertOne({}); sleep(100000)');
	running.catch(() => {});
	const countOld = async () => (await deployment.run('old', { count: 'orders' })).n;
	await expect.poll(countOld).toBe(1);
	// The second of these shells has never seen `use old`, so the name must be kept by the
	// runtime. The count of 1 shows that the insert is not repeated.
	expect([await end(), await end()]).toEqual([expect.stringMatching(/old> $/), expect.stringMatching(/old> $/)]);
	expect(await countOld()).toBe(1);
	endThread();
	const early = run('db.orders.insertOne({})');
	endThread(); // before the command has begun
	// This shell had not opened yet, so the message ends without the words about what may be done.
	await expect(early).rejects.toThrow(/variables are gone\.$/);
	expect([await runtime.getShellPrompt(), await countOld()]).toEqual([expect.stringMatching(/old> $/), 1]);
	// Here `db` is assigned without `use`, and the new shell must follow that as well.
	await run('db.dropDatabase(); db = db.getVelto().startSession().getDatabase("new")');
	expect(await end()).toMatch(/new> $/);
});

test('without a connection each call says why, and tries again', async () => {
	await deployment.close();
	await expect(run('1')).rejects.toThrow();
	await expect(run('1')).rejects.toThrow();
	// The constructor started the first thread, whose failure reached the first call. The second
	// call started the other.
	expect(threads).toBe(2);
	runtime.terminate();
	await expect(run('1')).rejects.toThrow('The shell has ended');
});
