import { since } from '../framework/metadata';
import { registerClass } from '../framework/register-class';
import { withCollections } from '../framework/with-collections';
import type { Velto } from '../velto';
import { DatabaseCommands, type OwningSession } from './database-commands';

/**
 * One database of a connection. Its collections are its members. What it can do stands in classes of their own, each made
 * on top of the one before.
 */
export class Database extends DatabaseCommands {
	constructor(velto: Velto, name: string, session?: OwningSession) {
		super(velto, name, session);
		// biome-ignore lint/correctness/noConstructorReturn: nobody ever gets to see the database without its collections
		return withCollections(this, collection => this._getCollection(collection));
	}
}

registerClass(Database, {
	name: 'Database',
	methods: {
		getVelto: { returnType: 'Velto' },
		getName: {},
		getCollectionNames: { returnsPromise: true, apiVersions: [1] },
		getCollectionInfos: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.0.0') },
		runCommand: { returnsPromise: true, apiVersions: [1] },
		adminCommand: { returnsPromise: true, apiVersions: [1], serverVersions: since('3.4.0') },
		aggregate: { returnsPromise: true, apiVersions: [1], returnType: 'AggregationCursor' },
		getSiblingDB: { returnType: 'Database' },
		getCollection: { returnType: 'Collection' },
		dropDatabase: { returnsPromise: true, apiVersions: [1] },
		createCollection: { returnsPromise: true, apiVersions: [1] },
		createEncryptedCollection: { returnsPromise: true, apiVersions: [1] },
		createView: { returnsPromise: true, apiVersions: [1] },
		isMaster: { returnsPromise: true, apiVersions: [] },
		hello: { returnsPromise: true, apiVersions: [1], serverVersions: since('5.0.0') },
		setSecondaryOk: { returnsPromise: true, deprecated: true },
		watch: {
			returnsPromise: true,
			apiVersions: [1],
			serverVersions: since('3.1.0'),
			topologies: ['ReplSet', 'Sharded'],
		},
		sql: { returnsPromise: true, serverVersions: since('4.4.0'), returnType: 'AggregationCursor' },
		checkMetadataConsistency: { returnsPromise: true, serverVersions: since('7.0.0'), topologies: ['Sharded'] },
	},
});
