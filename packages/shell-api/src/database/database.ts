import { since } from '../framework/metadata';
import { registerClass } from '../framework/register-class';
import { withCollections } from '../framework/with-collections';
import type { Velto } from '../velto';
import type { OwningSession } from './database-commands';
import { DatabaseReplication } from './database-replication';

/**
 * One database of a connection. Its collections are its members. What it can do stands in classes of their own, each made
 * on top of the one before.
 */
export class Database extends DatabaseReplication {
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
		createUser: { returnsPromise: true, apiVersions: [] },
		updateUser: { returnsPromise: true },
		changeUserPassword: { returnsPromise: true, apiVersions: [] },
		logout: { returnsPromise: true, apiVersions: [] },
		dropUser: { returnsPromise: true, apiVersions: [] },
		dropAllUsers: { returnsPromise: true, apiVersions: [] },
		auth: { returnsPromise: true },
		grantRolesToUser: { returnsPromise: true, apiVersions: [] },
		revokeRolesFromUser: { returnsPromise: true, apiVersions: [] },
		getUser: { returnsPromise: true, apiVersions: [] },
		getUsers: { returnsPromise: true, apiVersions: [] },
		createRole: { returnsPromise: true, apiVersions: [] },
		updateRole: { returnsPromise: true, apiVersions: [] },
		dropRole: { returnsPromise: true, apiVersions: [] },
		dropAllRoles: { returnsPromise: true },
		grantRolesToRole: { returnsPromise: true, apiVersions: [] },
		revokeRolesFromRole: { returnsPromise: true, apiVersions: [] },
		grantPrivilegesToRole: { returnsPromise: true },
		revokePrivilegesFromRole: { returnsPromise: true, apiVersions: [] },
		getRole: { returnsPromise: true, apiVersions: [] },
		getRoles: { returnsPromise: true, apiVersions: [] },
		currentOp: { returnsPromise: true, apiVersions: [] },
		killOp: { returnsPromise: true, apiVersions: [] },
		shutdownServer: { returnsPromise: true, apiVersions: [] },
		fsyncLock: { returnsPromise: true, apiVersions: [] },
		fsyncUnlock: { returnsPromise: true, apiVersions: [] },
		version: { returnsPromise: true, apiVersions: [] },
		serverBits: { returnsPromise: true, apiVersions: [] },
		serverBuildInfo: { returnsPromise: true, apiVersions: [] },
		serverStatus: { returnsPromise: true, apiVersions: [] },
		stats: { returnsPromise: true, apiVersions: [] },
		hostInfo: { returnsPromise: true, apiVersions: [] },
		serverCmdLineOpts: { returnsPromise: true, apiVersions: [] },
		rotateCertificates: { returnsPromise: true, apiVersions: [], serverVersions: since('5.0.0') },
		printCollectionStats: { returnsPromise: true, apiVersions: [] },
		getProfilingStatus: { returnsPromise: true, apiVersions: [] },
		setProfilingLevel: { returnsPromise: true, apiVersions: [] },
		setLogLevel: { returnsPromise: true, apiVersions: [] },
		getLogComponents: { returnsPromise: true, apiVersions: [] },
		cloneDatabase: { deprecated: true },
		cloneCollection: { deprecated: true },
		copyDatabase: { deprecated: true },
		commandHelp: { returnsPromise: true, apiVersions: [1] },
		listCommands: { returnsPromise: true, apiVersions: [] },
		getLastErrorObj: { returnsPromise: true, apiVersions: [], serverVersions: ['0.0.0', '5.1.0'], deprecated: true },
		getLastError: { returnsPromise: true, apiVersions: [], deprecated: true },
		printShardingStatus: { returnsPromise: true, apiVersions: [1], topologies: ['Sharded'] },
		getReplicationInfo: { returnsPromise: true, apiVersions: [], topologies: ['ReplSet'] },
		printReplicationInfo: { returnsPromise: true, apiVersions: [], topologies: ['ReplSet'] },
		printSecondaryReplicationInfo: { returnsPromise: true, apiVersions: [], topologies: ['ReplSet'] },
		printSlaveReplicationInfo: { deprecated: true },
	},
});
