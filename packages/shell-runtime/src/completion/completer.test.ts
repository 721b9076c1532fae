/*
 * Runs the completers against made-up sources and compares the lines they return. The helpers
 * build parameters from a few facts and names, so that a test states only what matters to it. Most
 * cases compare text; those with hostile names also run the completed line as code, with stubs
 * that record whether anything was called.
 */
import type { AutocompleteParameters } from '@gannet/shell-api';
import type { ConnectExtraInfo } from '@gannet/shell-service-provider';
import { expect, test } from 'vitest';
import { completer, directCommandCompleter } from './completer';

/**
 * What goes into connectionInfo lies flat beside the two facts that the completer asks for
 * separately.
 */
interface Facts extends Partial<ConnectExtraInfo> {
	api?: { version: string; strict: boolean; deprecationErrors: boolean };
	topology?: 'ReplSet' | 'Standalone';
}

/**
 * Ignores case, as the lookup of "te" has to find both "test" and "Temp".
 */
const startingWith = (names: string[]) => async (prefix: string) =>
	names.filter(name => name.toLowerCase().startsWith(prefix.toLowerCase()));

/** Names that a stranger has given to his collections and databases. */
const evil = [
	'evil.findOne() + run()',
	`evil${' '.repeat(300)};run()//`,
	'evil"]; run(); ["',
	"evil\\'+run()+'",
	'evil`+run()',
	"(evil['drop']())",
	'evil = run()',
	'evil.drop',
	'dropDatabase',
	'stats.evil',
	'_evil',
	'constructor',
];

/**
 * Without other facts connectionInfo gives undefined, as without a connection: then neither server
 * version nor environment rules anything out.
 */
function parameters({ api, topology, ...facts }: Facts = {}, names: string[] = []): AutocompleteParameters {
	return {
		topology: () => topology,
		apiVersionInfo: () => api,
		connectionInfo: () => (Object.keys(facts).length ? (facts as ConnectExtraInfo) : undefined),
		getCollectionCompletionsForCurrentDb: startingWith(['users', 'orders', 'with-dash', '2020', 'old.users', ...names]),
		getDatabaseCompletions: startingWith(['test', 'Temp', 'shop', ...names]),
	};
}

const complete = async (line: string, facts?: Facts, names?: string[]) =>
	(await completer(parameters(facts, names), line))[0];

// Methods and collections match in any case, operators only in their own: "PRI" finds "print", but
// "$EXIS" finds nothing. Dots in texts, numbers and finished calls must not shift the chain, and
// "mydb" must not pass for "db".
test.each<[string, string[]]>([
	['use', ['use test', 'use Temp', 'use shop']],
	['use te', ['use test', 'use Temp']],
	['use a b', []],
	['show d', ['show databases']],
	['it', ['it']],
	['PRI', ['print', 'printjson']],
	['db.us', ['db.users']],
	['x = db.getSiblingD', ['x = db.getSiblingDB']],
	['db.users.find().lim', ['db.users.find().limit']],
	['db.users.aggregate().toA', ['db.users.aggregate().toArray']],
	['db.getCollection("a").insertO', ['db.getCollection("a").insertOne']],
	['db.e.find({ $exis', ['db.e.find({ $exists']],
	['db.e.find({ $EXIS', []],
	['db.e.aggregate([{ $group: { total: { $sum', ['db.e.aggregate([{ $group: { total: { $sum']],
	['db.aggregate([{ $curr', ['db.aggregate([{ $currentOp']],
	['db.aggregate([{ $mat', []],
	['mydb.fi', []],
	['db.with-d', ['db["with-dash"]']],
	['db["with', ['db["with-dash']],
	['db.20', ['db["2020"]']],
	['db.old', ['db.old.users']],
	['db["with-dash"].findOneAndR', ['db["with-dash"].findOneAndReplace']],
	['db.old.users.findOneAndR', ['db.old.users.findOneAndReplace']],
	['db["with.dot"].find({ a: "b.c" }).lim', ['db["with.dot"].find({ a: "b.c" }).limit']],
	['db.users.find({ a: 1.5, $o', ['db.users.find({ a: 1.5, $or']],
	['db.users.find({ a: x.y, b: db.orders.count(), $o', ['db.users.find({ a: x.y, b: db.orders.count(), $or']],
	['print(a.b(1.5) - db.us', ['print(a.b(1.5) - db.users']],
	['ids.forEach(id => { db.users.deleteO', ['ids.forEach(id => { db.users.deleteOne']],
	['constructor', []],
])('"%s" becomes %j', async (line, lines) => expect(await complete(line)).toEqual(lines));

// Only the first four characters are typed, so that the rest of the name has to come from the
// completer.
test.each(evil)('a collection or database named %j is offered, and nothing of it runs', async name => {
	const reads: unknown[] = [];
	const run = () => reads.push('run');
	const getCollection = (name: string) => ({ read: name });
	const methods: Record<string, unknown> = { getCollection, dropDatabase: run, stats: run };
	// Like the shell's database, this gives a method where there is one and a collection
	// otherwise. Inherited members count as methods here, so "constructor" is only read as a
	// collection through getCollection.
	const db = new Proxy(methods, { get: (_, key) => methods[String(key)] ?? getCollection(String(key)) });
	const lines = await complete(`db.${name.slice(0, 4)}`, {}, [name]);
	// The line is evaluated as it would be after Enter. Methods may be among the lines, but
	// without parentheses they are read and not called.
	const read = lines.map(line => Function('db', 'run', 'evil', `return ${line}`)(db, run, { drop: run }));
	expect(read).toContainEqual({ read: name });
	expect(reads).toEqual([]);

	// With an open quote the line stops inside the text, so the quote and bracket that the editor
	// would have closed are added here.
	for (const quote of ['"', "'"]) {
		const [line] = await complete(`db[${quote}${name.slice(0, 4)}`, {}, [name]);
		expect(Function('db', 'run', `return ${line}${quote}]`)({ [name]: 'found' }, run)).toBe('found');
	}

	// A name comes either bare behind "use" or as a call with a quoted text. The call is evaluated
	// to see that the text gives back the exact name.
	const commands = await complete(`use ${name.slice(0, 4)}`, {}, [name]);
	const use = (name: string) => name;
	const used = commands.map(line => (line.startsWith('use ') ? line.slice(4) : Function('use', `return ${line}`)(use)));
	expect(used).toContain(name);
	expect(commands.filter(line => /^use .*[^\w-]/.test(line))).toEqual([]);
});

// A prerelease such as 7.0.1-rc0 has to count as within the range of its version. With a strict
// API, the API version decides about methods even though no server version is known.
test('only what the deployment knows is offered', async () => {
	const stage = 'db.e.aggregate([{ $unionWi';
	expect(await complete(stage, { server_version: '4.2.0' })).toEqual([]);
	expect(await complete(stage, { server_version: '7.0.1-rc0' })).toHaveLength(1);
	const search = 'db.e.aggregate([{ $searchM';
	expect(await complete(search, { server_version: '7.0.0' })).toEqual([]);
	expect(await complete(search, { server_version: '7.0.0', is_skyloft: true })).toHaveLength(1);
	const api = { version: '1', strict: true, deprecationErrors: false };
	expect(await complete('db.e.getIndexK', { api })).not.toEqual([]);
	expect(await complete('db.e.mapR', { api })).toEqual([]);
});

// The third entry tells the caller to ask no other completer. The direct completer leaves "db.s"
// alone, as its first word is no command.
test('commands are completed alone', async () => {
	const context = {
		currentDatabaseAndConnection: () => ({ connectionId: 'a', databaseName: 'test' }),
		databasesForConnection: async () => ['shop', 'test'],
		collectionsForDatabase: async () => [],
		schemaInformationForCollection: async () => ({}),
	};
	expect((await completer(parameters(), 'use s'))[2]).toBe('exclusive');
	expect(await directCommandCompleter(context, 'use s')).toEqual(['use shop']);
	expect(await directCommandCompleter(context, 'db.s')).toEqual([]);
});
