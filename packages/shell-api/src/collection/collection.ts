import type { Database } from '../database/database';
import { since } from '../framework/metadata';
import { registerClass } from '../framework/register-class';
import { withCollections } from '../framework/with-collections';
import type { Velto } from '../velto';
import { CollectionDocuments } from './collection-documents';

/**
 * One collection of a database. Collections whose names begin with its own and a dot are its members. What it can do stands
 * in classes of their own, each made on top of the one before.
 */
export class Collection extends CollectionDocuments {
	constructor(velto: Velto, database: Database, name: string) {
		super(velto, database, name);
		// biome-ignore lint/correctness/noConstructorReturn: nobody ever gets to see the collection without its members
		return withCollections(this, member => {
			const fullName = `${name}.${member}`;
			// who waits for a collection looks whether it has a member `then`, and no user has asked for that
			return member === 'then' ? database._getCollection(fullName) : database.getCollection(fullName);
		});
	}
}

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
		remove: { returnsPromise: true, apiVersions: [1], serverVersions: ['0.0.0', '3.2.0'], deprecated: true },
		replaceOne: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		update: { returnsPromise: true, apiVersions: [1], serverVersions: ['0.0.0', '3.2.0'], deprecated: true },
		updateMany: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		updateOne: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.2.0') },
		getDB: { returnType: 'DatabaseWithSchema' },
		getVelto: { returnType: 'Velto' },
		getFullName: {},
		getName: {},
		explain: { apiVersions: [1], returnType: 'Explainable' },
	},
});
