import type { DataService, TopologyDescription } from '@gannet/data-service-types';
import type { AppRegistry, ConnectionEvents, PluginHelpers } from '@gannet/gannet-app-registry';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { Subscribable } from '@gannet/gannet-utils';
import { fetchEach, type RefreshOptions, type VeltoDBInstance } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { VeltoDBInstancesManager } from './instances-manager';
import { describeTarget, shareChanges, type Target } from './share-changes';

interface InstanceStoreServices {
	connections: Pick<ConnectionsService, 'events' | 'on' | 'removeListener' | 'getDataServiceForConnection'>;
	globalAppRegistry: AppRegistry;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	preferences: PreferencesAccess;
	openToast(id: string, toast: { title: string; description: string; variant: 'important' }): void;
	closeToast(id: string): void;
}

interface Connected {
	connectionId: string;
	instance: VeltoDBInstance;
	dataService: DataService;
}

/** Keeps a model of each connected deployment, and follows what features say that they have changed there. */
export function activateInstanceStore(
	{ connections, globalAppRegistry, logger, preferences, openToast, closeToast }: InstanceStoreServices,
	{ on, addCleanup, cleanup }: PluginHelpers,
) {
	const instancesManager = new VeltoDBInstancesManager();
	/** Where each connection leads. Closed ones stay: what they were still writing is told only after their end. */
	const targets = new Map<string, Target>();

	const find = (connectionId?: string): Connected => {
		if (!connectionId) throw new Error('No connectionId provided');
		return {
			connectionId,
			instance: instancesManager.getVeltoDBInstanceForConnection(connectionId),
			dataService: connections.getDataServiceForConnection(connectionId),
		};
	};

	const warn = (logId: number, message: string, error: unknown, attributes: object) => {
		const { log, veltoLogId } = logger;
		log.warn(veltoLogId(logId), 'Instance Store', message, { message: (error as Error).message, ...attributes });
	};

	const firstLoadFailureId = 'instance-refresh-failed';
	/** The connection that this notice is about. */
	let failedConnectionId: string | undefined;
	function closeFirstLoadFailure(connectionId: string) {
		if (connectionId === failedConnectionId) closeToast(firstLoadFailureId);
	}

	async function refreshInstance(connectionId: string, options?: RefreshOptions) {
		closeFirstLoadFailure(connectionId);
		const instance = instancesManager.getVeltoDBInstanceForConnection(connectionId);
		try {
			const dataService = connections.getDataServiceForConnection(connectionId);
			// Databases that the refresh finds have no statistics yet.
			await instance.refresh({ fetchDbStats: true, ...options, dataService });
		} catch (error) {
			// The connection is closed by now: nobody wants to hear that the rest couldn't be loaded.
			if (instancesManager.listVeltoDBInstances().get(connectionId) !== instance) return;
			const isFirstRun = options?.firstRun;
			warn(1_001_000_295, 'Failed to refresh instance', error, { connectionId, isFirstRun });
			if (!isFirstRun) return;
			failedConnectionId = connectionId;
			openToast(firstLoadFailureId, {
				title: 'Failed to retrieve server info',
				description: `${(error as Error).name}: ${(error as Error).message}`,
				variant: 'important',
			});
		}
	}

	const refreshAll = () => {
		for (const connectionId of instancesManager.listVeltoDBInstances().keys()) refreshInstance(connectionId);
	};

	async function fetchAllCollections(connectionId: string) {
		try {
			const { instance, dataService } = find(connectionId);
			await instance.fetchDatabases({ dataService });
			const failures = await fetchEach(instance.databases, database => database.fetchCollections({ dataService }));
			if (failures.length) throw failures[0];
		} catch (error) {
			warn(1_001_000_324, 'Failed to respond to fetch all collections', error, { connectionId });
		}
	}

	addCleanup(
		preferences.onPreferenceValueChanged('enableDbAndCollStats', isEnabled => {
			if (isEnabled) refreshAll();
		}),
	);

	on(connections, 'connected', (connectionId, _info, instanceInfo) => {
		const dataService = connections.getDataServiceForConnection(connectionId);
		// What the connection was opened with. By now, something else may be saved under its id.
		const options = dataService.getConnectionOptions();
		const followTopology = (topology: TopologyDescription | null) => {
			targets.set(connectionId, describeTarget(options, topology));
			return toTopologyDescription(topology);
		};
		const instance = instancesManager.createVeltoDBInstanceForConnection(connectionId, {
			...instanceInfo,
			...describeHost(dataService.getConnectionString().hosts[0]),
			status: 'ready',
			topologyDescription: followTopology(dataService.getLastSeenTopology()),
			preferences,
		});
		refreshInstance(connectionId, { fetchDatabases: true, firstRun: true });
		// A disconnect takes the listeners of the data service away.
		dataService.on('topologyDescriptionChanged', ({ newDescription }) =>
			instance.set({ topologyDescription: followTopology(newDescription) }),
		);
		// The lists are loaded again: what the write was to create, rename or drop may be as it was or not.
		dataService.on('writeUnsure', () => globalAppRegistry.emit('refresh-databases', { connectionId }));
	});
	addCleanup(() => {
		for (const instance of instancesManager.listVeltoDBInstances().values()) instance.removeAllListeners();
	});

	on(connections, 'disconnected', connectionId => {
		try {
			instancesManager.getVeltoDBInstanceForConnection(connectionId).removeAllListeners();
		} catch (error) {
			warn(1_001_000_322, 'Failed to remove instance listeners upon disconnect', error, { connectionId });
		}
		instancesManager.removeVeltoDBInstanceForConnection(connectionId);
	});

	/** Answers an event, whose last argument names the connection. A failure is only logged. */
	function react<Name extends keyof ConnectionEvents>(
		event: Name,
		[logId, warning]: [number, string],
		reaction: (connected: Connected, ...args: ConnectionEvents[Name]) => unknown,
	) {
		on(globalAppRegistry as Subscribable, event, async (...args: unknown[]) => {
			const { connectionId } = (args.at(-1) ?? {}) as { connectionId?: string };
			try {
				await reaction(find(connectionId), ...(args as ConnectionEvents[Name]));
			} catch (error) {
				warn(logId, warning, error, { connectionId });
			}
		});
	}

	on(globalAppRegistry, 'refresh-data', () => refreshAll());

	react(
		'refresh-databases',
		[1_001_000_296, 'Failed to refresh databases'],
		({ connectionId, instance, dataService }) => {
			closeFirstLoadFailure(connectionId);
			return instance.refreshDatabases({ dataService });
		},
	);

	on(globalAppRegistry, 'sidebar-filter-navigation-list', () => {
		for (const connectionId of instancesManager.listVeltoDBInstances().keys()) fetchAllCollections(connectionId);
	});

	react(
		'sidebar-expand-database',
		[1_001_000_323, 'Failed to respond to sidebar-expand-database'],
		({ connectionId, instance, dataService }, name) => {
			const failureId = `collections-not-loaded--${connectionId}--${name}`;
			closeToast(failureId);
			return instance.databases
				.get(name)
				?.fetchCollections({ dataService })
				.catch((error: Error) => {
					// A notice tells the error: the sidebar has no room for it, and the database would only look empty.
					const title = `Failed to load the collections of ${name}`;
					openToast(failureId, { title, description: error.message, variant: 'important' });
					throw error;
				});
		},
	);

	react('database-dropped', [1_001_000_325, 'Failed to respond to database-dropped'], ({ instance }, name) =>
		instance.databases.remove(name)?.removeAllListeners(),
	);

	react(
		'collection-dropped',
		[1_001_000_317, 'Failed to respond to collection-dropped'],
		({ instance, dataService }, ns) => {
			const database = instance.databases.get(new Namespace(ns).database);
			if (!database?.collections.get(ns)) return;
			// A database goes with its last collection. Before the list is loaded, nobody knows which is the last one.
			if (database.collectionsStatus === 'ready' && database.collections.length === 1) {
				instance.databases.remove(database._id)?.removeAllListeners();
			} else {
				database.collections.remove(ns)?.removeAllListeners();
				database.fetch({ dataService, force: true }).catch(() => {});
			}
		},
	);

	react(
		'collection-renamed',
		[1_001_000_318, 'Failed to respond to collection-renamed'],
		({ instance }, { from, to }) =>
			instance.databases.get(new Namespace(from).database)?.collections.get(from)?.set({ _id: to }),
	);

	react('view-edited', [1_001_000_321, 'Failed to respond to view-edited'], ({ instance, dataService }, ns) =>
		instance.databases.get(new Namespace(ns).database)?.collections.get(ns)?.fetch({ dataService, force: true }),
	);

	for (const event of ['document-deleted', 'document-inserted', 'import-finished'] as const) {
		react(event, [1_001_000_319, 'Failed to refresh databases'], ({ instance, dataService }, { ns }) => {
			const database = instance.databases.get(new Namespace(ns).database);
			const models = [database, database?.collections.get(ns)];
			return Promise.allSettled(models.map(model => model?.fetch({ dataService, force: true })));
		});
	}

	react(
		'documents-written',
		[1_001_000_319, 'Failed to refresh databases'],
		async ({ instance, dataService }, { ns }) => {
			const options = { dataService, force: true };
			const findDatabase = () => instance.databases.get(new Namespace(ns).database);
			// The database may be new: what was written can be the first that it holds.
			if (!findDatabase()) await instance.fetchDatabases(options);
			const database = findDatabase();
			if (!database?.collections.get(ns)) await database?.fetchCollections(options);
			await Promise.allSettled([database, database?.collections.get(ns)].map(model => model?.fetch(options)));
		},
	);

	for (const event of ['collection-created', 'view-created', 'agg-pipeline-out-executed'] as const) {
		react(event, [1_001_000_320, 'Failed to refresh collection model'], async ({ instance, dataService }, ns) => {
			if (!ns) return;
			const name = new Namespace(ns).database;
			const database = instance.databases.get(name) ?? instance.databases.add({ _id: name, name });
			const known = database.collections.get(ns);
			const collection = known ?? database.collections.add({ _id: ns });
			// A secondary may not know the view yet when it is asked for the kind.
			if (event === 'view-created') collection.set({ type: 'view', readonly: true });
			const fetchInfo = !known || known.is_non_existent;
			await Promise.allSettled([database.fetch({ dataService, force: true })]);
			await Promise.allSettled([collection.fetch({ dataService, force: true, fetchInfo })]);
		});
	}

	const open = {
		getIds: () => instancesManager.listVeltoDBInstances().keys(),
		getTarget: (id: string) => targets.get(id),
	};
	shareChanges(globalAppRegistry, open, { on, addCleanup });

	return { store: { state: { instancesManager } }, deactivate: cleanup };
}

function describeHost(host = '') {
	const [, bracketed, plain, port] = /^(?:\[(.*)\]|([^:]*))(?::(\d+))?/.exec(host) ?? [];
	return { _id: host, hostname: bracketed ?? plain, port: port ? Number(port) : undefined };
}

function toTopologyDescription(description: TopologyDescription | null) {
	if (!description) return undefined;
	const { type, setName, servers } = description;
	return {
		type,
		setName,
		servers: Array.from(servers.values(), ({ address, type, tags }) => ({ address, type, tags })),
	};
}
