import type { ConnectionOptions } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import type { AppRegistry, PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import { followInstances, type VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { closeToast, openToast } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import { followModel, type VeltoDBInstance } from '@gannet/instance-model';
import omit from 'lodash/omit';
import { createDatabasesReader, type SidebarDatabase } from './databases';

/** What the model of a deployment knew when it was last copied. */
export type SidebarInstance = ReturnType<VeltoDBInstance['toJSON']>;

export interface SidebarConnectionOptions {
	sshTunnel: boolean;
	/** Host and port of the tunnel, short enough to be shown. */
	sshTunnelHostPortString: string;
}

type ByConnection<Value> = Readonly<Record<string, Value | undefined>>;

export interface SidebarState {
	/** Only of deployments that are connected. */
	instance: ByConnection<SidebarInstance>;
	databases: ByConnection<readonly SidebarDatabase[]>;
	connectionOptions: ByConnection<SidebarConnectionOptions>;
	/** Whether the server can tell what it is busy with. */
	isPerformanceTabSupported: ByConnection<boolean>;
}

type SidebarAction = { connectionId: string } & (
	| { type: 'sidebar/instance/SETUP_INSTANCE'; instance: SidebarInstance }
	| { type: 'sidebar/instance/CLOSE_INSTANCE' }
	| { type: 'sidebar/databases/CHANGE_DATABASES'; databases: readonly SidebarDatabase[] }
	| { type: 'sidebar/connection-options/CHANGE_CONNECTION_OPTIONS'; options: SidebarConnectionOptions }
	| { type: 'gannet-sidebar/SET_IS_PERFORMANCE_TAB_SUPPORTED'; isSupported: boolean }
);

interface SidebarServices {
	connections: Pick<ConnectionsService, 'getDataServiceForConnection'>;
	globalAppRegistry: Pick<AppRegistry, 'emit'>;
	instancesManager: Pick<VeltoDBInstancesManager, 'listVeltoDBInstances' | 'on' | 'removeListener' | 'events'>;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
}

function reduce(state: SidebarState, action: SidebarAction): SidebarState {
	/** Leaves the state as it is when the value isn't new. */
	const put = <Slice extends keyof SidebarState>(slice: Slice, value: SidebarState[Slice][string]) =>
		state[slice][action.connectionId] === value
			? state
			: { ...state, [slice]: { ...state[slice], [action.connectionId]: value } };
	switch (action.type) {
		case 'sidebar/instance/SETUP_INSTANCE':
			return put('instance', action.instance);
		case 'sidebar/instance/CLOSE_INSTANCE':
			return { ...state, instance: omit(state.instance, action.connectionId) };
		case 'sidebar/databases/CHANGE_DATABASES':
			return put('databases', action.databases);
		case 'sidebar/connection-options/CHANGE_CONNECTION_OPTIONS':
			return put('connectionOptions', action.options);
		case 'gannet-sidebar/SET_IS_PERFORMANCE_TAB_SUPPORTED':
			return put('isPerformanceTabSupported', action.isSupported);
		default:
			return state;
	}
}

export const sidebarStore = createFeatureStore<SidebarState, SidebarServices, SidebarAction>(reduce);

/** Reads and writes encrypted fields in plain from now on, or as they are stored. */
export const switchEncryption =
	(connectionId: string, isEnabled: boolean): FeatureThunk<void, SidebarState, SidebarServices, SidebarAction> =>
	(_dispatch, _getState, { connections, globalAppRegistry }) => {
		connections.getDataServiceForConnection(connectionId).setCSFLEEnabled(isEnabled);
		queueMicrotask(() => globalAppRegistry.emit('refresh-data'));
	};

/** The tree keeps what it shows when that fails, so a notice says it. */
export const refreshDatabases =
	(connectionId: string, title: string): FeatureThunk<void, SidebarState, SidebarServices, SidebarAction> =>
	(_dispatch, _getState, { globalAppRegistry, instancesManager }) => {
		const failureId = `databases-not-refreshed--${connectionId}`;
		closeToast(failureId);
		globalAppRegistry.emit('refresh-databases', { connectionId });
		const instance = instancesManager.listVeltoDBInstances().get(connectionId);
		instance?.once('change:refreshingStatus', () => {
			if (instance.refreshingStatus !== 'error') return;
			openToast(failureId, {
				title: `Failed to refresh the databases of ${title}`,
				description: instance.refreshingStatusError,
				variant: 'warning',
			});
		});
	};

const copiedEvents = {
	// Menus lead to the collection that a view shows, which must not be the one from before its last change.
	atOnce: ['change:databasesStatus', 'change:collections.sourceName'],
	throttled: [
		...['change:status', 'change:refreshingStatus', 'change:csfleMode', 'change:topologyDescription'],
		...['change:canWrite', 'change:env', 'add:databases', 'remove:databases', 'change:databases'],
		...['add:collections', 'remove:collections', 'change:collections._id', 'change:collections.status'],
	],
};

/** Keeps copies of all connected deployments, so that the tree never reads the models themselves. */
export function activateSidebar(
	services: SidebarServices,
	{ on, addCleanup, cleanup }: Pick<PluginHelpers, 'on' | 'addCleanup' | 'cleanup'>,
) {
	const { connections, instancesManager, logger } = services;
	const { store, context } = sidebarStore.activate(
		{ instance: {}, databases: {}, connectionOptions: {}, isPerformanceTabSupported: {} },
		services,
	);

	async function probePerformanceTab(connectionId: string, dataService: DataService) {
		let isSupported = true;
		try {
			await Promise.all([dataService.currentOp(), dataService.top()]);
		} catch (error) {
			const { message, codeName } = error as Error & { codeName?: string };
			const { log, veltoLogId } = logger;
			log.info(veltoLogId(1_001_000_278), 'Sidebar', 'Performance tab required commands failed', { error: message });
			// The tab is offered also to those who may not run the commands: it tells them so.
			isSupported = codeName !== 'SkyloftError';
		}
		store.dispatch({ type: 'gannet-sidebar/SET_IS_PERFORMANCE_TAB_SUPPORTED', connectionId, isSupported });
	}

	followInstances(instancesManager, { on, addCleanup }, (connectionId, instance, { on, addCleanup }) => {
		const readDatabases = createDatabasesReader(instance);
		const copy = () => {
			store.dispatch({ type: 'sidebar/instance/SETUP_INSTANCE', connectionId, instance: instance.toJSON() });
			store.dispatch({ type: 'sidebar/databases/CHANGE_DATABASES', connectionId, databases: readDatabases() });
		};
		addCleanup(followModel(instance, copiedEvents, copy));
		// Who has opened a database sees its collections at once. When many load theirs, as for a filter, they come together.
		on(instance, 'change:databases.collectionsStatus', () => {
			if (![...instance.databases].some(({ collectionsStatus }) => collectionsStatus === 'fetching')) copy();
		});

		const dataService = connections.getDataServiceForConnection(connectionId);
		const options = describeTunnel(dataService.getConnectionOptions());
		store.dispatch({ type: 'sidebar/connection-options/CHANGE_CONNECTION_OPTIONS', connectionId, options });
		probePerformanceTab(connectionId, dataService);
		copy();
	});
	on(instancesManager, 'instance-removed', connectionId =>
		store.dispatch({ type: 'sidebar/instance/CLOSE_INSTANCE', connectionId }),
	);
	return { store, context, deactivate: cleanup };
}

function describeTunnel({ sshTunnel }: ConnectionOptions): SidebarConnectionOptions {
	if (!sshTunnel) return { sshTunnel: false, sshTunnelHostPortString: '' };
	const { host, port } = sshTunnel;
	const shownHost = host.length < 25 ? host : `${host.slice(0, 9)}...${host.slice(-9)}`;
	return { sshTunnel: true, sshTunnelHostPortString: `${shownHost}:${port}` };
}
