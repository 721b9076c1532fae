/*
 * Checks the rule that read-only mode relies on, isWriting, against what really reaches a server.
 * Each operation runs with sample arguments while the deployment records the commands, and these
 * are sorted into reads and writes. The type of the argument table demands an entry for every
 * operation but createDataKey, so a new operation can't be left out unnoticed.
 */
import type { Document } from '@gannet/bson';
import { type DataService, isWriting, type Operations } from '@gannet/data-service-types';
import { type Deployment, startDeployment } from '@gannet/test-deployment/host';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { createTestWindow } from './test-window';

let deployment: Deployment;
let dataService: DataService;

beforeAll(async () => {
	deployment = await startDeployment({ searchIndexes: true });
	dataService = await createTestWindow().connectTo(deployment.connectionString);
});
afterAll(async () => {
	await dataService.disconnect();
	await deployment.close();
});
// Operations drop, rename and fill collections, so each case starts again from a database with a
// single order.
beforeEach(async () => {
	await deployment.run('shop', { dropDatabase: 1 });
	await deployment.run('shop', { insert: 'orders', documents: [{ _id: 1 }] });
});

const ns = 'shop.orders';
const change = { $set: { a: 1 } };
const mappings = { mappings: { dynamic: true } };

/** The arguments that each operation is tried with. Data keys need the library that encrypts. */
const calls: { [Name in Exclude<keyof Operations, 'createDataKey'>]: Parameters<Operations[Name]>[] } = {
	instance: [[]],
	listDatabases: [[]],
	databaseStats: [['shop']],
	dropDatabase: [['shop']],
	listCollections: [['shop']],
	collectionInfo: [['shop', 'orders']],
	collectionStats: [['shop', 'orders']],
	createCollection: [['shop.new', {}]],
	createView: [['view', ns, []]],
	updateCollection: [[ns, { validationLevel: 'off' }]],
	renameCollection: [[ns, 'old']],
	dropCollection: [[ns]],
	find: [[ns, {}]],
	aggregate: [
		[ns, [{ $match: {} }]],
		[ns, [{ $match: {} }, { $out: 'copy' }]],
		[ns, [{ $merge: 'copy' }]],
	],
	sample: [[ns]],
	count: [[ns, {}]],
	estimatedCount: [[ns]],
	explainFind: [[ns, {}]],
	explainAggregate: [[ns, [{ $out: 'copy' }]]],
	insertOne: [[ns, {}]],
	insertMany: [[ns, [{}]]],
	updateOne: [[ns, {}, change]],
	updateMany: [[ns, {}, change]],
	replaceOne: [[ns, {}, {}]],
	findOneAndUpdate: [[ns, {}, change]],
	findOneAndReplace: [[ns, {}, {}]],
	deleteOne: [[ns, {}]],
	deleteMany: [[ns, {}]],
	bulkWrite: [[ns, [{ insertOne: { document: {} } }]]],
	previewUpdate: [[ns, {}, change]],
	indexes: [[ns]],
	createIndex: [[ns, [['a', 1]]]],
	dropIndex: [[ns, 'a_1']],
	isListSearchIndexesSupported: [[ns]],
	getSearchIndexes: [[ns]],
	createSearchIndex: [[ns, { name: 'a', definition: mappings }]],
	updateSearchIndex: [[ns, 'a', mappings]],
	dropSearchIndex: [[ns, 'a']],
	serverStatus: [[]],
	top: [[]],
	currentOp: [[]],
	killOp: [[-1]],
	listStreamProcessors: [[]],
	startStreamProcessor: [['a']],
	stopStreamProcessor: [['a']],
	dropStreamProcessor: [['a']],
	isUpdateAllowed: [[ns, {}]],
	knownSchemaForCollection: [[ns]],
};

/** Whatever else arrives counts as a write. */
const reads = [
	...['aggregate', 'buildInfo', 'connectionStatus', 'count', 'dbStats', 'explain', 'find', 'getCmdLineOpts', 'getLog'],
	...['getMore', 'getParameter', 'hello', 'hostInfo', 'ismaster', 'killCursors', 'listCollections', 'listDatabases'],
	...['listIndexes', 'listStreamProcessors', 'ping', 'serverStatus', 'skyloftVersion', 'top'],
];
/**
 * An aggregate is among the reads, but writes when its pipeline has $out or $merge:
 * [{"$out":"copy"}] matches the pattern. Commands without a pipeline of their own are tested as
 * "[]", which never matches.
 */
const isWrite = ({ name, command }: { name: string; command: Document }) =>
	!reads.includes(name) || /"\$(out|merge)"/.test(JSON.stringify(command.pipeline ?? []));

/**
 * One case for each set of arguments: aggregate gives three, since whether it writes depends on
 * its stages.
 */
const cases = Object.entries(calls).flatMap(([name, tries]) =>
	tries.map(args => [name as keyof typeof calls, args] as const),
);

test.each(cases)('read-only mode knows whether %s writes: %j', async (name, args) => {
	const received = deployment.record();
	// Whether the operation succeeds doesn't matter, only what it has sent until then.
	await (dataService[name] as (...args: unknown[]) => Promise<unknown>)(...args).catch(() => {});
	// Writes of an aborted transaction leave nothing behind, so such an operation counts as one
	// that only reads.
	const isTakenBack = received.some(({ name }) => name === 'abortTransaction');
	const writes = isTakenBack ? [] : received.filter(isWrite).map(({ name }) => name);
	// Both directions matter: a write taken for a read would get through in read-only mode, and a
	// read taken for a write would be blocked for nothing. Arguments for a writing operation must
	// therefore get as far as sending its command.
	if (isWriting(name, args)) expect(writes).not.toEqual([]);
	else expect(writes, 'commands that aren’t among the reads').toEqual([]);
});
