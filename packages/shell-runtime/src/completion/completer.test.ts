import type { AutocompleteParameters } from '@gannet/shell-api';
import type { ConnectExtraInfo } from '@gannet/shell-service-provider';
import { expect, test } from 'vitest';
import { completer, directCommandCompleter } from './completer';

interface Facts extends Partial<ConnectExtraInfo> {
	api?: { version: string; strict: boolean; deprecationErrors: boolean };
	topology?: 'ReplSet' | 'Standalone';
}

const startingWith = (names: string[]) => async (prefix: string) =>
	names.filter(name => name.toLowerCase().startsWith(prefix.toLowerCase()));

function parameters({ api, topology, ...facts }: Facts = {}): AutocompleteParameters {
	return {
		topology: () => topology,
		apiVersionInfo: () => api,
		connectionInfo: () => (Object.keys(facts).length ? (facts as ConnectExtraInfo) : undefined),
		getCollectionCompletionsForCurrentDb: startingWith(['users', 'orders']),
		getDatabaseCompletions: startingWith(['test', 'Temp', 'shop']),
	};
}

const complete = async (line: string, facts?: Facts) => (await completer(parameters(facts), line))[0];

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
	['constructor', []],
])('"%s" becomes %j', async (line, lines) => expect(await complete(line)).toEqual(lines));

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
