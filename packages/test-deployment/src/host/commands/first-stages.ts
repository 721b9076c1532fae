/*
 * Produces the documents for pipeline stages that begin an aggregation without reading a
 * collection's stored documents. The table at the end maps a stage's name to a function that takes
 * the stage's argument, the namespace, the command's context and the query context, and returns an
 * array. Stages about a collection look it up with requireTable and describe its sizes, indexes or
 * search indexes. $currentOp reports on the deployment's running operations instead, and
 * $documents evaluates its own argument.
 */
import { type Document, Long } from '@gannet/bson';
import { describeUser } from '../access';
import { CommandError } from '../errors';
import { compileExpression, type QueryContext } from '../query/expressions';
import { isDocument } from '../query/values';
import type { Collection } from '../storage/collection';
import { type Context, requireTable } from './context';

/** Stages that have no input: they tell about the server or bring documents of their own. */
type FirstStage = (argument: Document, namespace: string, context: Context, query: QueryContext) => Document[];

/**
 * Sizes are worked out anew at each call, with a fixed 4096 bytes counted as free space. With 10
 * documents of 1000 bytes in total and indexes of 500, avgObjSize is 100, storageSize 5096 and
 * totalSize 5596. An empty collection has no avgObjSize: spreading the 0 adds no field, and
 * nothing is divided by zero.
 */
function storageStatistics(collection: Collection): Document {
	const { documents, dataSize, indexes, options } = collection;
	const indexSizes = Object.fromEntries(indexes.map(index => [index.name, index.sizeFor(documents.size)]));
	const totalIndexSize = Object.values(indexSizes).reduce((sum, size) => sum + size, 0);
	return {
		size: dataSize,
		count: documents.size,
		...(documents.size && { avgObjSize: Math.floor(dataSize / documents.size) }),
		numOrphanDocs: 0,
		storageSize: dataSize + 4096,
		freeStorageSize: 4096,
		capped: options.capped === true,
		...(options.capped && { max: options.max, maxSize: options.size }),
		nindexes: indexes.length,
		indexBuilds: [],
		totalIndexSize,
		indexSizes,
		totalSize: dataSize + 4096 + totalIndexSize,
		scaleFactor: 1,
	};
}

function currentOperations({ idleConnections }: Document, context: Context): Document[] {
	const { deployment, connection } = context;
	const host = connection.server.address;
	const running = [...deployment.operations].map(({ id, database, command, startedAt }) => {
		// startedAt must come from performance.now() too, as the two are subtracted. An operation
		// that has run for 1.5 ms shows 1500 microseconds and 0 whole seconds.
		const microseconds = Math.round((performance.now() - startedAt) * 1000);
		// The first key of a command is its name, and the value beside it is the collection if it
		// is a string. On database db, { find: 'a' } gives the namespace db.a and { ping: 1 }
		// gives db.$cmd; an empty command falls back to the defaults.
		const [[name, target] = ['', 1]] = Object.entries(command);
		return {
			type: 'op',
			host,
			active: true,
			opid: id,
			op: name === 'find' ? 'query' : name === 'getMore' ? 'getmore' : 'command',
			ns: `${database}.${typeof target === 'string' ? target : '$cmd'}`,
			command,
			secs_running: Long.fromNumber(Math.floor(microseconds / 1_000_000)),
			microsecs_running: Long.fromNumber(microseconds),
			effectiveUsers: connection.user ? [describeUser(connection.user)] : [],
			waitingForLock: false,
		};
	});
	return idleConnections ? [...running, { type: 'op', host, active: false, desc: 'idle' }] : running;
}

export const firstStages: Record<string, FirstStage> = {
	$collStats(argument, namespace, context) {
		const collection = requireTable(namespace, context);
		return [
			{
				ns: namespace,
				host: context.connection.server.address,
				localTime: context.deployment.now(),
				...(argument.storageStats && { storageStats: storageStatistics(collection) }),
				...(argument.count && { count: collection.documents.size }),
			},
		];
	},
	$listSearchIndexes({ name, id }, namespace, context) {
		if (!context.deployment.hasSearch)
			throw new CommandError(6047401, '$listSearchIndexes stage is only allowed with search enabled');
		const { searchIndexes } = requireTable(namespace, context);
		// A name or id that is left out is replaced by the index's own, so that it matches; if
		// both are given, both must fit.
		return searchIndexes.filter(index => (name ?? index.name) === index.name && (id ?? index.id) === index.id);
	},
	$indexStats: (_, namespace, context) =>
		requireTable(namespace, context).indexes.flatMap(({ name, key, specification, usage }) => {
			const row = { name, key, host: context.connection.server.address, accesses: usage, spec: specification };
			// A router answers with two rows for each index, so callers must expect the same name
			// twice, told apart by shard.
			if (context.deployment.topology !== 'router') return [row];
			// All data lies on the first of two shards.
			const unused = { ops: Long.fromNumber(0), since: context.deployment.now() };
			return [
				{ ...row, shard: 'shard1' },
				{ ...row, shard: 'shard2', accesses: unused },
			];
		}),
	$currentOp: (argument, _, context) => currentOperations(argument, context),
	$documents(argument, _, __, query) {
		// There is no input document, so the expression is evaluated against an empty one, with
		// the variables of the query still at hand.
		const documents = compileExpression(argument, query)({}, query.variables);
		if (Array.isArray(documents) && documents.every(isDocument)) return documents;
		throw new CommandError(5858203, 'an array of documents is expected');
	},
};
