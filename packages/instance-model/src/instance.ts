import type { CSFLEMode, InstanceInfo, ServerDescription, TopologyDescription } from '@gannet/data-service-types';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { type Changes, defineModel, shareCall } from '@gannet/observable-model';
import type { CollectionModel } from './collection';
import { DatabaseCollection } from './database';
import { type FetchOptions, fetchEach, isRefusal, type LoadOptions, type LoadStatus, load } from './loads';
import { ServerType, TopologyType } from './topology';

export interface RefreshOptions {
	/** Each `fetch…` loads what hasn't been loaded yet; what has been is loaded again in any case. */
	fetchDatabases?: boolean;
	fetchDbStats?: boolean;
	fetchCollections?: boolean;
	fetchCollStats?: boolean;
	/** The details that the model was made with are still fresh. */
	firstRun?: boolean;
}

const values = {
	/** The first host of the connection string. */
	_id: '',
	hostname: '',
	port: undefined as number | undefined,

	/** How the load of the instance's own details stands. */
	status: 'initial' as LoadStatus,
	statusError: null as string | null,
	databasesStatus: 'initial' as LoadStatus,
	databasesStatusError: null as string | null,
	refreshingStatus: 'initial' as LoadStatus,
	refreshingStatusError: null as string | null,

	isSkyloft: false,
	isLocalSkyloft: false,
	skyloftVersion: '',
	/** Undefined until somebody asks. */
	isSearchIndexesSupported: undefined as boolean | undefined,
	csfleMode: 'unavailable' as CSFLEMode,
	/** Follows the preference `enableDbAndCollStats`. */
	shouldFetchDbAndCollStats: false,
	/** Follows the preference `readOnly`. */
	isReadOnlyMode: false,

	host: {} as Partial<InstanceInfo['host']>,
	build: { isEnterprise: false, version: '' },
	genuineVeltoDB: { isGenuine: true, dbType: '' },
	dataLake: { isDataLake: false, version: null as string | null },
	auth: { user: null, roles: null, privileges: null } as {
		[Name in keyof InstanceInfo['auth']]: InstanceInfo['auth'][Name] | null;
	},
	topologyDescription: { type: 'Unknown', servers: [], setName: undefined } as {
		type: TopologyDescription['type'];
		servers: Pick<ServerDescription, 'address' | 'type' | 'tags'>[];
		setName?: string | null;
	},
};

export type InstanceValues = Changes<typeof values> & {
	preferences: Pick<PreferencesAccess, 'getPreferences' | 'onPreferenceValueChanged'>;
};

const writingActions = new Set([
	...['anyAction', 'insert', 'update', 'remove', 'collMod', 'createCollection', 'dropCollection', 'dropDatabase'],
	...['renameCollectionSameDB', 'convertToCapped', 'createIndex', 'dropIndex', 'enableSharding'],
	...['createSearchIndexes', 'updateSearchIndex', 'dropSearchIndex'],
]);

/**
 * The server has told the user's rights, and none of them changes anything. Without a sign-in there are none to tell, and
 * other products may mean something else by them. A server that tells of its host without the right to that checks none.
 */
function mayOnlyRead({ auth: { privileges }, genuineVeltoDB, host }: typeof values) {
	if (!genuineVeltoDB.isGenuine || !privileges?.length) return false;
	const actions = privileges.flatMap(privilege => privilege.actions);
	return !actions.some(action => writingActions.has(action)) && (!host.os || actions.includes('hostInfo'));
}

function derive(instance: typeof values) {
	const { refreshingStatus, topologyDescription, isSkyloft, isLocalSkyloft, dataLake, isReadOnlyMode } = instance;
	const { type, servers } = topologyDescription;
	const isTopologyWritable = TopologyType.isWritable(type);
	/** Null unless the connection is to one server. */
	const singleServerType = type === 'Single' ? (servers[0]?.type ?? null) : null;
	const isServerWritable = ServerType.isWritable(singleServerType);
	const isWritable = isTopologyWritable && (type !== 'Single' || isServerWritable);
	const subject =
		type === 'Single'
			? `Single connection to server type: ${ServerType.humanize(singleServerType)}`
			: `Topology type: ${TopologyType.humanize(type)}`;
	const cloudEnv = dataLake.isDataLake ? 'qdl' : 'skyloft';
	const description = `${subject} is ${isWritable ? '' : 'not '}writable`;
	const mayWrite = !dataLake.isDataLake && !isReadOnlyMode;
	const obstacle = isWritable ? mayOnlyRead(instance) && 'You have no right to change anything here.' : description;
	return {
		isRefreshing: refreshingStatus === 'fetching' || refreshingStatus === 'refreshing',
		isTopologyWritable,
		singleServerType,
		isServerWritable,
		/** The deployment has a server that takes writes. */
		isWritable,
		/** The user may write here, as far as the deployment, its kind, the settings and the rights to all of it go. */
		canWrite: mayWrite && !obstacle,
		/** Why the server would refuse to write now. Null where it wouldn't, and in read-only mode and on data lakes. */
		writeObstacle: (mayWrite && obstacle) || null,
		/** None of its servers answers. */
		isLost: servers.length > 0 && servers.every(server => server.type === 'Unknown'),
		/** Says whether, and if not why not, this can be written to. */
		description,
		/** "qdl" is a data lake of the cloud service. */
		env: isSkyloft || isLocalSkyloft ? (cloudEnv as 'qdl' | 'skyloft') : ('on-prem' as const),
	};
}

/** A connected deployment, with its databases and collections as far as they have been loaded. */
export class VeltoDBInstance extends defineModel('Instance', values, derive) {
	readonly databases = new DatabaseCollection(this);
	readonly #ignorePreferences: (() => void)[];

	constructor({ preferences, ...values }: InstanceValues) {
		const { enableDbAndCollStats, readOnly } = preferences.getPreferences();
		super({ ...values, shouldFetchDbAndCollStats: enableDbAndCollStats, isReadOnlyMode: readOnly });
		this.#ignorePreferences = [
			preferences.onPreferenceValueChanged('enableDbAndCollStats', value =>
				this.set({ shouldFetchDbAndCollStats: value }),
			),
			preferences.onPreferenceValueChanged('readOnly', value => this.set({ isReadOnlyMode: value })),
		];
	}

	/** Loads the instance's own details. */
	fetch({ dataService, force = false }: FetchOptions): Promise<void> {
		return shareCall(this, 'fetch', async () => {
			if (force || this.status !== 'ready') await load(this, 'status', () => dataService.instance());
		});
	}

	fetchDatabases({ dataService, force = false }: FetchOptions): Promise<void> {
		return shareCall(this, 'fetchDatabases', async () => {
			if (this.databasesStatus === 'ready' && !force) return;
			await load(this, 'databasesStatus', () => this.databases.fetch({ dataService }));
		});
	}

	/** Loads again whatever has been loaded before, and what the options name. */
	refresh({ dataService, ...options }: RefreshOptions & LoadOptions): Promise<void> {
		const force = true;
		return shareCall(this, 'refresh', () =>
			load(this, 'refreshingStatus', async () => {
				await this.fetch({ dataService, force: !options.firstRun });
				if (options.fetchDatabases || this.databasesStatus !== 'initial') {
					await this.fetchDatabases({ dataService, force });
				}
				const listed = [...this.databases].filter(
					({ collectionsStatus }) => options.fetchCollections || collectionsStatus !== 'initial',
				);
				const failures = await fetchEach(listed, database => database.fetchCollections({ dataService, force }));
				const failure = failures.find(error => !isRefusal(error));
				if (failure) throw failure;

				const databases = [...this.databases].filter(({ status }) => options.fetchDbStats || status !== 'initial');
				const collections = [...this.databases]
					.flatMap(database => [...database.collections])
					.filter(({ status }) => options.fetchCollStats || status !== 'initial');
				await Promise.all([
					fetchEach(databases, database => database.fetch({ dataService, force })),
					fetchEach(collections, collection => collection.fetch({ dataService, force, fetchInfo: false })),
				]);
			}),
		);
	}

	/** Lists databases and collections anew, as far as the user's rights go by now, and fetches the statistics of all databases. */
	async refreshDatabases({ dataService }: LoadOptions): Promise<void> {
		const options = { dataService, force: true };
		await load(this, 'refreshingStatus', async () => {
			await this.fetch(options);
			await this.fetchDatabases(options);
			const failures = await fetchEach(this.databases, async database => {
				await Promise.all([database.fetchCollections(options), database.fetch(options)]);
			});
			const failure = failures.find(error => !isRefusal(error));
			if (failure && failures.length === this.databases.length) throw failure;
		});
	}

	async getIsSearchSupported({ ns, dataService, force = false }: FetchOptions & { ns: string }): Promise<boolean> {
		if (this.isSearchIndexesSupported === undefined || force) {
			this.set({ isSearchIndexesSupported: await dataService.isListSearchIndexesSupported(ns) });
		}
		return Boolean(this.isSearchIndexesSupported);
	}

	/** Gives the model of a collection, or null when there is none. Loads the lists that it takes to know. */
	async getNamespace({
		dataService,
		database,
		collection,
		force,
	}: FetchOptions & { database: string; collection: string }): Promise<CollectionModel | null> {
		await this.fetchDatabases({ dataService, force });
		const model = this.databases.get(database);
		await model?.fetchCollections({ dataService, force });
		return model?.collections.get(`${database}.${collection}`) ?? null;
	}

	override removeAllListeners(name?: string): this {
		if (name === undefined) {
			for (const ignore of this.#ignorePreferences) ignore();
			this.databases.removeAllListeners();
		}
		return super.removeAllListeners(name);
	}
}
