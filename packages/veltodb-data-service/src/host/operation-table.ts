import type { Document } from '@gannet/bson';
import type { ExplainOptions } from '@gannet/data-service-types';
import type { HostOperations, Operation } from './operation';
import * as administration from './operations/administration';
import * as collections from './operations/collections';
import * as encryption from './operations/encryption';
import { indexes } from './operations/indexes';
import { _connectionStatus, instance } from './operations/instance';
import { collectionInfo, listCollections, listDatabases } from './operations/listings';
import { previewUpdate } from './operations/preview-update';
import * as reads from './operations/reads';
import { collectionStats, databaseStats } from './operations/statistics';
import * as writes from './operations/writes';

type Result<Name extends keyof HostOperations> = Awaited<ReturnType<HostOperations[Name]>>;

/** What the log says beside the name. The result is missing when the operation has failed. */
type Describe<Name extends keyof HostOperations> = (
	result: Result<Name> | undefined,
	...args: Parameters<HostOperations[Name]>
) => object;

interface Entry<Name extends keyof HostOperations> {
	run: Operation<Name>;
	/** Absent for an operation that isn't logged. */
	logId?: number;
	/** The namespace or database, unless given. */
	describe?: Describe<Name>;
}

const stageNames = (pipeline: Document[]) => pipeline.map(stage => Object.keys(stage)[0]);

const withResult =
	<Args extends unknown[]>(describe: (...args: Args) => object) =>
	(result: unknown, ...args: Args) => ({ ...describe(...args), ...(Boolean(result) && { result }) });

const describeExplain = (
	_: unknown,
	ns: string,
	_query: unknown,
	_options?: unknown,
	execution: ExplainOptions = {},
) => ({
	ns,
	verbosity: execution.explainVerbosity ?? reads.defaultVerbosity,
});

export const operations: { [Name in keyof HostOperations]: Entry<Name> } = {
	instance: {
		run: instance,
		logId: 1_001_000_024,
		describe: result => ({
			serverVersion: result?.build.version,
			genuineVeltoDB: result?.genuineVeltoDB,
			dataLake: result?.dataLake,
			featureCompatibilityVersion: result?.featureCompatibilityVersion,
		}),
	},
	_connectionStatus: { run: _connectionStatus, logId: 1_001_000_100 },

	listDatabases: {
		run: listDatabases,
		logId: 1_001_000_033,
		describe: (result, { nameOnly = false } = {}) => ({ nameOnly, databasesCount: result?.length }),
	},
	databaseStats: { run: databaseStats, logId: 1_001_000_057 },
	dropDatabase: { run: collections.dropDatabase, logId: 1_001_000_040, describe: withResult(db => ({ db })) },

	listCollections: {
		run: listCollections,
		logId: 1_001_000_032,
		describe: (result, db, _filter, { nameOnly = false } = {}) => ({ db, nameOnly, collectionsCount: result?.length }),
	},
	collectionInfo: { run: collectionInfo, logId: 1_001_000_179 },
	collectionStats: {
		run: collectionStats,
		logId: 1_001_000_178,
		describe: withResult((database, collection) => ({ ns: `${database}.${collection}` })),
	},
	createCollection: {
		run: collections.createCollection,
		logId: 1_001_000_036,
		describe: (_, ns, options) => ({ ns, options }),
	},
	createView: {
		run: collections.createView,
		logId: 1_001_000_055,
		describe: (_, name, sourceNs, pipeline, options) => ({ name, sourceNs, stages: stageNames(pipeline), options }),
	},
	updateCollection: { run: collections.updateCollection, logId: 1_001_000_050, describe: withResult(ns => ({ ns })) },
	renameCollection: { run: collections.renameCollection, logId: 1_001_000_276 },
	dropCollection: { run: collections.dropCollection, logId: 1_001_000_059, describe: withResult(ns => ({ ns })) },

	find: {
		run: reads.find,
		logId: 1_001_000_060,
		describe: (_, ns, _filter, options) => ({ ns, maxTimeMS: options?.maxTimeMS }),
	},
	findCursor: { run: reads.findCursor, logId: 1_001_000_043 },
	aggregate: {
		run: reads.aggregate,
		logId: 1_001_000_181,
		describe: (_, ns, pipeline, options) => ({ ns, stages: stageNames(pipeline), maxTimeMS: options?.maxTimeMS }),
	},
	aggregateCursor: {
		run: reads.aggregateCursor,
		logId: 1_001_000_041,
		describe: (_, ns, pipeline, options) => ({ ns, stages: stageNames(pipeline), maxTimeMS: options?.maxTimeMS }),
	},
	sample: { run: reads.sample },
	sampleCursor: { run: reads.sampleCursor },
	count: { run: reads.count, logId: 1_001_000_035 },
	estimatedCount: {
		run: reads.estimatedCount,
		logId: 1_001_000_034,
		describe: (_, ns, options) => ({ ns, maxTimeMS: options?.maxTimeMS }),
	},
	explainFind: {
		run: reads.explainFind,
		logId: 1_001_000_046,
		describe: describeExplain,
	},
	explainAggregate: {
		run: reads.explainAggregate,
		logId: 1_001_000_177,
		describe: describeExplain,
	},

	insertOne: {
		run: writes.insertOne,
		logId: 1_001_000_048,
		describe: (result, ns) => ({ ns, acknowledged: result?.acknowledged }),
	},
	insertMany: {
		run: writes.insertMany,
		logId: 1_001_000_049,
		describe: (result, ns) => ({ ns, acknowledged: result?.acknowledged, insertedCount: result?.insertedCount }),
	},
	updateOne: { run: writes.updateOne, logId: 1_001_000_183 },
	updateMany: { run: writes.updateMany },
	replaceOne: { run: writes.replaceOne, logId: 1_001_000_191 },
	findOneAndUpdate: { run: writes.findOneAndUpdate, logId: 1_001_000_045 },
	findOneAndReplace: { run: writes.findOneAndReplace, logId: 1_001_000_044 },
	deleteOne: { run: writes.deleteOne, logId: 1_001_000_038, describe: withResult(ns => ({ ns })) },
	deleteMany: { run: writes.deleteMany, logId: 1_001_000_039, describe: withResult(ns => ({ ns })) },
	bulkWrite: { run: writes.bulkWrite },
	previewUpdate: { run: previewUpdate, logId: 1_001_000_266 },

	indexes: { run: indexes, logId: 1_001_000_047 },
	createIndex: {
		run: collections.createIndex,
		logId: 1_001_000_037,
		describe: withResult((ns, spec, options) => ({ ns, spec, options })),
	},
	dropIndex: {
		run: collections.dropIndex,
		logId: 1_001_000_182,
		describe: withResult((ns, name) => ({ ns, name })),
	},
	isListSearchIndexesSupported: { run: collections.isListSearchIndexesSupported, logId: 1_001_000_237 },
	getSearchIndexes: { run: collections.getSearchIndexes, logId: 1_001_000_238 },
	createSearchIndex: { run: collections.createSearchIndex, logId: 1_001_000_239 },
	updateSearchIndex: { run: collections.updateSearchIndex, logId: 1_001_000_240 },
	dropSearchIndex: { run: collections.dropSearchIndex, logId: 1_001_000_241 },

	serverStatus: { run: administration.serverStatus, logId: 1_001_000_061, describe: withResult(() => ({})) },
	top: { run: administration.top, logId: 1_001_000_062, describe: withResult(() => ({})) },
	currentOp: { run: administration.currentOp, logId: 1_001_000_053 },
	killOp: { run: administration.killOp, logId: 1_001_000_031 },
	listStreamProcessors: { run: administration.listStreamProcessors, logId: 1_001_000_284 },
	startStreamProcessor: { run: administration.startStreamProcessor, logId: 1_001_000_285 },
	stopStreamProcessor: { run: administration.stopStreamProcessor, logId: 1_001_000_286 },
	dropStreamProcessor: { run: administration.dropStreamProcessor, logId: 1_001_000_287 },

	isUpdateAllowed: { run: encryption.isUpdateAllowed },
	knownSchemaForCollection: { run: encryption.knownSchemaForCollection },
	createDataKey: {
		run: encryption.createDataKey,
		logId: 1_001_000_123,
		describe: (_, provider) => ({ provider }),
	},
};
