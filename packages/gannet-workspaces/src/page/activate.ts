import type { AppRegistry, PluginHelpers, WindowEvents } from '@gannet/gannet-app-registry';
import { followInstances, type VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { CollectionModel, DatabaseModel } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { isLost } from './lost-collection';
import { getActiveTab, getNamespaceId } from './reducer';
import { activateTabs, confirmDisconnect, getCollectionTabInfo, releaseTab } from './store';
import { getLocalAppRegistryForTab } from './tab-registries';
import { getNamespaceMemory } from './tab-state';
import type { CollectionTabRecord, Workspace, WorkspaceTabRecord } from './workspace';

interface Services {
	connections: Pick<
		ConnectionsService,
		'addDisconnectGuard' | 'getDataServiceForConnection' | 'events' | 'on' | 'removeListener'
	>;
	globalAppRegistry: AppRegistry;
	instancesManager: VeltoDBInstancesManager;
	logger: Logger;
}

/** Opens the tabs of the window, and keeps them in step with the deployments that they show. */
export function activateWorkspaces(
	initialTabs: readonly Workspace[] | undefined,
	{ connections, globalAppRegistry, instancesManager, logger }: Services,
	{ on, addCleanup, cleanup }: PluginHelpers,
) {
	const { store, context } = activateTabs(initialTabs, { connections, instancesManager, logger });
	const { dispatch } = store;
	addCleanup(() => {
		for (const { id } of store.getState().tabs) releaseTab(id);
	});

	followInstances(instancesManager, { on, addCleanup }, (connectionId, instance, { on, signal }) => {
		on(instance, 'change:collections._id', ({ previous, ns }: CollectionModel) =>
			dispatch({ type: 'gannet-workspaces/CollectionRenamed', connectionId, from: previous._id, to: ns }),
		);
		on(instance, 'remove:collections', ({ ns }: CollectionModel) =>
			dispatch({ type: 'gannet-workspaces/CollectionRemoved', connectionId, namespace: ns }),
		);
		// A nightly job drops collections and fills them again.
		on(instance, 'add:collections', (model: CollectionModel) => {
			const tabIds: string[] = [];
			for (const tab of store.getState().tabs) {
				if (!isLost(tab) || tab.lost.renamedTo) continue;
				if (tab.connectionId !== connectionId || tab.namespace !== model.ns) continue;
				tabIds.push(tab.id);
				// What stands in the tab holds on to the model that went.
				const { model: old } = getNamespaceMemory(tab.id);
				if (old) old.parent = model.parent;
			}
			if (!tabIds.length) return;
			dispatch({ type: 'gannet-workspaces/CollectionReturned', tabIds });
			// Nothing was fetched for these tabs meanwhile.
			globalAppRegistry.emit('documents-written', { ns: model.ns }, { connectionId });
		});
		on(instance, 'remove:databases', ({ name }: DatabaseModel) =>
			dispatch({ type: 'gannet-workspaces/DatabaseRemoved', connectionId, namespace: name }),
		);
		on(instance, 'change:collections.is_non_existent', (model: CollectionModel) =>
			dispatch({
				type: 'gannet-workspaces/FetchCollectionTabInfo',
				namespaceId: getNamespaceId(connectionId, model._id),
				info: getCollectionTabInfo(model),
			}),
		);
		on(instance, 'change:databases.is_non_existent', ({ _id, is_non_existent }: DatabaseModel) =>
			dispatch({
				type: 'gannet-workspaces/FetchDatabaseTabInfo',
				namespaceId: getNamespaceId(connectionId, _id),
				info: { isNonExistent: is_non_existent },
			}),
		);
		/** Looks whether a tab's collection is gone, or back: other programs and people tell nobody. */
		const followCollection = async (tab: WorkspaceTabRecord) => {
			if (tab.type !== 'Collection' || tab.connectionId !== connectionId || tab.lost?.renamedTo) return;
			const { database, collection } = new Namespace(tab.namespace);
			try {
				const dataService = connections.getDataServiceForConnection(connectionId);
				// Nothing is asked where one signs in by the browser: that would open it each time that the user comes by.
				const authMechanism = dataService.getConnectionString().searchParams.get('authMechanism');
				if (authMechanism?.toUpperCase() === 'VELTODB-OIDC') return;
				const isThere = (await dataService.collectionInfo(database, collection)) !== null;
				if (isThere === !tab.lost) return;
				if (isThere) await instance.fetchDatabases({ dataService, force: true });
				await instance.databases.get(database)?.fetchCollections({ dataService, force: true });
			} catch (error) {
				logger.debug(`failed to look for ${tab.namespace}`, error);
			}
		};
		// Lost collections are found on each return to the window: writing to one would create it anew.
		window.addEventListener('focus', () => store.getState().tabs.forEach(followCollection), { signal });
	});
	addCleanup(connections.addDisconnectGuard(connectionId => dispatch(confirmDisconnect(connectionId))));
	on(connections, 'disconnected', connectionId =>
		dispatch({ type: 'gannet-workspaces/ConnectionDisconnected', connectionId }),
	);

	/** Menu items that are about the collection on the screen. */
	const onMenuItem = (event: keyof WindowEvents, act: (tab: CollectionTabRecord) => void) =>
		on(globalAppRegistry, event, () => {
			const tab = getActiveTab(store.getState());
			if (tab?.type === 'Collection') act(tab);
		});
	onMenuItem('menu-share-schema-json', ({ id }) => getLocalAppRegistryForTab(id).emit('menu-share-schema-json'));
	onMenuItem('open-active-namespace-export', ({ connectionId, namespace, lost }) => {
		const request = { exportFullCollection: true, namespace, origin: 'menu' };
		if (!lost) globalAppRegistry.emit('open-export', request, { connectionId });
	});
	onMenuItem('open-active-namespace-import', ({ connectionId, namespace, lost }) => {
		if (!lost) globalAppRegistry.emit('open-import', { namespace, origin: 'menu' }, { connectionId });
	});

	return { store, context, deactivate: cleanup };
}
