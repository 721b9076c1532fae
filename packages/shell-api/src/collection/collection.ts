/*
 * Joins the last of the classes behind a collection to the two things that users rely on: members
 * that are themselves collections, and the table of what each method answers with. A new
 * collection is built by the base classes and then handed to withCollections together with a
 * function that turns a member's name into another collection of the same database. That function
 * asks the database, which keeps one object per name, so nothing is stored here. The registration
 * runs once, when the module is loaded, and describes methods that are written in the base
 * classes.
 */
import type { Database } from '../database/database';
import { since } from '../framework/metadata';
import { registerClass } from '../framework/register-class';
import { withCollections } from '../framework/with-collections';
import type { Velto } from '../velto';
import { CollectionStatistics } from './collection-statistics';

/**
 * One collection of a database. Collections whose names begin with its own and a dot are its members. What it can do stands
 * in classes of their own, each made on top of the one before.
 */
export class Collection extends CollectionStatistics {
	/**
	 * What `new Collection(...)` gives is the value returned at the end and not the bare `this`,
	 * since a constructor that returns an object replaces the one it has built. Code that needs
	 * the members has to hold on to that result. A reference to `this` taken in a base constructor
	 * is the bare object, without the lookup of members.
	 */
	constructor(velto: Velto, database: Database, name: string) {
		// The base classes have to run first: `this` doesn't exist in a derived class before this
		// call, and the lookup below needs it.
		super(velto, database, name);
		// biome-ignore lint/correctness/noConstructorReturn: nobody ever gets to see the collection without its members
		return withCollections(this, member => {
			// The full name is the collection's own name, a dot and the member. In a collection
			// `logs`, the member `2024` leads to `logs.2024`, and the member `old` of that one
			// leads to `logs.2024.old`. For `then` the quiet `_getCollection` is taken, because
			// the language reads that property by itself whenever a collection is awaited or
			// returned from an async function. getCollection would report an API call there that
			// nobody has made, and it checks the name as well.
			const fullName = `${name}.${member}`;
			// `then` is asked for by whoever waits for a collection, and by no user
			return member === 'then' ? database._getCollection(fullName) : database.getCollection(fullName);
		});
	}
}

// The entries must agree with the methods in the base classes. Those without `returnsPromise`,
// such as `getName`, `explain` and `getPlanCache`, answer at once, and the others are waited for.
// Where one method takes over from another, the version ranges show it: `count` is deprecated and
// has the range 0.0.0 to 4.0.0, while `countDocuments` and `estimatedDocumentCount` begin with
// 4.0.3. An empty `apiVersions` list is not the same as a missing one: `getName` has none at all,
// `distinct` has an empty one.
registerClass(Collection, {
	name: 'Collection',
	addSourceToResults: true,
	methods: {
		aggregate: { returnsPromise: true, apiVersions: [1], returnType: 'AggregationCursor' },
		bulkWrite: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		count: { returnsPromise: true, apiVersions: [], serverVersions: ['0.0.0', '4.0.0'], deprecated: true },
		countDocuments: { returnsPromise: true, apiVersions: [1], serverVersions: since('4.0.3') },
		deleteMany: { returnsPromise: true, apiVersions: [1] },
		deleteOne: { returnsPromise: true, apiVersions: [1] },
		distinct: { returnsPromise: true, apiVersions: [] },
		estimatedDocumentCount: { returnsPromise: true, apiVersions: [1], serverVersions: since('4.0.3') },
		find: { returnsPromise: true, apiVersions: [1], returnType: 'Cursor' },
		findAndModify: { returnsPromise: true, apiVersions: [1], deprecated: true },
		findOne: { returnsPromise: true, apiVersions: [1], returnType: 'Document' },
		renameCollection: { returnsPromise: true, apiVersions: [1] },
		findOneAndDelete: {
			returnsPromise: true,
			apiVersions: [1],
			returnType: 'Document',
			serverVersions: since('3.2.0'),
		},
		findOneAndReplace: {
			returnsPromise: true,
			apiVersions: [1],
			returnType: 'Document',
			serverVersions: since('3.2.0'),
		},
		findOneAndUpdate: {
			returnsPromise: true,
			apiVersions: [1],
			returnType: 'Document',
			serverVersions: since('3.2.0'),
		},
		insert: { returnsPromise: true, apiVersions: [1], serverVersions: ['0.0.0', '3.6.0'], deprecated: true },
		insertMany: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		insertOne: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		isCapped: { returnsPromise: true, apiVersions: [1] },
		remove: { returnsPromise: true, apiVersions: [1], serverVersions: ['0.0.0', '3.2.0'], deprecated: true },
		replaceOne: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		update: { returnsPromise: true, apiVersions: [1], serverVersions: ['0.0.0', '3.2.0'], deprecated: true },
		updateMany: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		updateOne: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		compactStructuredEncryptionData: { returnsPromise: true, apiVersions: [] },
		convertToCapped: { returnsPromise: true, apiVersions: [] },
		createIndexes: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		createIndex: { returnsPromise: true, apiVersions: [1] },
		ensureIndex: { returnsPromise: true, apiVersions: [1] },
		getIndexes: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		getIndexSpecs: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		getIndices: { returnsPromise: true, apiVersions: [1] },
		getIndexKeys: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		dropIndexes: { returnsPromise: true, apiVersions: [1] },
		dropIndex: { returnsPromise: true, apiVersions: [1] },
		totalIndexSize: { returnsPromise: true, apiVersions: [] },
		reIndex: { returnsPromise: true, apiVersions: [], topologies: ['Standalone'], deprecated: true },
		getDB: { returnType: 'DatabaseWithSchema' },
		getVelto: { returnType: 'Velto' },
		dataSize: { returnsPromise: true, apiVersions: [] },
		storageSize: { returnsPromise: true, apiVersions: [] },
		totalSize: { returnsPromise: true, apiVersions: [] },
		drop: { returnsPromise: true, apiVersions: [1] },
		exists: { returnsPromise: true, apiVersions: [1] },
		getFullName: {},
		getName: {},
		runCommand: { returnsPromise: true, apiVersions: [1] },
		explain: { apiVersions: [1], returnType: 'Explainable' },
		stats: { returnsPromise: true, apiVersions: [] },
		latencyStats: { returnsPromise: true, apiVersions: [] },
		initializeOrderedBulkOp: { returnsPromise: true, apiVersions: [1], returnType: 'Bulk' },
		initializeUnorderedBulkOp: { returnsPromise: true, apiVersions: [1], returnType: 'Bulk' },
		getPlanCache: { apiVersions: [], returnType: 'PlanCache' },
		mapReduce: { returnsPromise: true, apiVersions: [], serverVersions: ['0.0.0', '4.9.0'], deprecated: true },
		validate: { returnsPromise: true, apiVersions: [] },
		getShardVersion: { returnsPromise: true, apiVersions: [], topologies: ['Sharded'] },
		getShardDistribution: { returnsPromise: true, apiVersions: [], topologies: ['Sharded'] },
		getShardLocation: {
			returnsPromise: true,
			apiVersions: [],
			serverVersions: since('8.0.10'),
			topologies: ['Sharded'],
		},
		watch: {
			returnsPromise: true,
			apiVersions: [1],
			serverVersions: since('3.1.0'),
			topologies: ['ReplSet', 'Sharded'],
		},
		hideIndex: { returnsPromise: true, apiVersions: [1], serverVersions: since('4.4.0') },
		unhideIndex: { returnsPromise: true, apiVersions: [1], serverVersions: since('4.4.0') },
		analyzeShardKey: {
			returnsPromise: true,
			apiVersions: [],
			serverVersions: since('7.0.0'),
			topologies: ['ReplSet', 'Sharded'],
		},
		configureQueryAnalyzer: {
			returnsPromise: true,
			apiVersions: [],
			serverVersions: since('7.0.0'),
			topologies: ['ReplSet', 'Sharded'],
		},
		checkMetadataConsistency: { returnsPromise: true, serverVersions: since('7.0.0'), topologies: ['Sharded'] },
		getSearchIndexes: { returnsPromise: true, apiVersions: [], serverVersions: since('6.0.0') },
		createSearchIndex: { returnsPromise: true, apiVersions: [], serverVersions: since('6.0.0') },
		createSearchIndexes: { returnsPromise: true, apiVersions: [], serverVersions: since('6.0.0') },
		dropSearchIndex: { returnsPromise: true, apiVersions: [], serverVersions: since('6.0.0') },
		updateSearchIndex: { returnsPromise: true, apiVersions: [], serverVersions: since('6.0.0') },
	},
});
