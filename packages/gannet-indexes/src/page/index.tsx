/*
 * Registers the plugin behind the sub-tab for indexes and exports the description of that tab.
 * Activation builds a store from the properties of the collection and the injected services, then
 * turns outside events into dispatches: requests for a dialog, a refresh, a changed write state
 * and new collection statistics. Thunks get the services, the pollers and the abort signal of this
 * activation as their third argument. The views sit behind a dynamic import, apart from the store.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { connectionSupports } from '@gannet/connection-info';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { closeToast, describeDialog, loadWhenDrawn, openToast, protectWork } from '@gannet/gannet-components/page';
import {
	connectionInfoRefLocator,
	connectionTelemetryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { cloudServicesLocator } from '@gannet/skyloft-service/page';
import type { ReactNode } from 'react';
import { openCreateIndex } from './state/create-index';
import { refetch, stopPolling } from './state/polling';
import { RollingIndexesService } from './state/rolling-indexes';
import { createInitialState, findEditedDialog, indexesStore } from './state/store';
import { TabTitle } from './views/tab-title';

/** Active from the start: other parts of the tab ask for an index before anybody has opened the sub-tab. */
const GannetIndexes = registerGannetPlugin(
	{
		name: 'GannetIndexes',
		component: ({ children }: CollectionTabProps & { children?: ReactNode }) => children,
		activate(
			{ namespace, serverVersion, isReadonly, isSearchIndexesSupported },
			{ globalAppRegistry, localAppRegistry, instance, collection, cloud, workspaces, ...services },
			{ on, addCleanup, cleanup, signal },
		) {
			const { preferences, connectionInfoRef } = services;
			const isRollingBuildSupported =
				preferences.getPreferences().enableRollingIndexes &&
				connectionSupports(connectionInfoRef.current, 'rollingIndexCreation');
			// Undefined unless the preference, the connection and the cloud service all allow
			// rolling builds. The state gets only a flag derived from this, and submitIndex builds
			// in the ordinary way when the service is missing.
			const rollingIndexesService =
				isRollingBuildSupported && cloud?.skyloftService.hasCloud
					? new RollingIndexesService(cloud.skyloftService, connectionInfoRef)
					: undefined;
			// A function, as the model's numbers change: it is read once for the initial state and
			// again whenever the collection becomes ready.
			const pickStats = () => ({ index_count: collection.index_count, index_size: collection.index_size });
			const activation = indexesStore.activate(
				createInitialState({
					namespace,
					serverVersion,
					isReadonlyView: isReadonly,
					isSearchIndexesSupported,
					isWritable: instance.isWritable,
					collectionStats: pickStats(),
					isRollingBuildSupported: rollingIndexesService !== undefined,
				}),
				{ ...services, rollingIndexesService, collection, openToast, closeToast, pollers: new Map(), signal },
			);
			const { dispatch } = activation.store;
			// Without a query in the event, the dialog opens on the fields of the index.
			on(localAppRegistry, 'open-create-index-modal', wanted => dispatch(openCreateIndex(wanted?.query)));
			on(localAppRegistry, 'open-create-search-index-modal', () =>
				dispatch({ type: 'gannet-indexes/search-indexes/create-search-index-opened' }),
			);
			on(globalAppRegistry, 'refresh-data', () => dispatch(refetch()));
			on(instance, 'change:isWritable', () =>
				dispatch({ type: 'indexes/is-writable/WRITE_STATE_CHANGED', isWritable: instance.isWritable }),
			);
			// Other statuses are passed over, so the numbers shown stay as they were until the
			// model is ready again.
			on(collection, 'change:status', (_model: unknown, status: string) => {
				if (status !== 'ready') return;
				dispatch({ type: 'gannet-indexes/CollectionStatsFetchedCollection', collection: pickStats() });
			});
			addCleanup(
				protectWork(() => {
					// The state is read at the time of the call, so the answer fits whatever is
					// being edited then. It is false when no dialog holds edits.
					const title = findEditedDialog(activation.store.getState());
					return title !== undefined && describeDialog(title);
				}, workspaces.tabId),
			);
			addCleanup(() => dispatch(stopPolling('regular-indexes')));
			addCleanup(() => dispatch(stopPolling('search-indexes')));
			// The order matters: cleanup must follow the spread to be the deactivate that counts.
			return { ...activation, deactivate: cleanup };
		},
	},
	{
		dataService: dataServiceLocator,
		connectionInfoRef: connectionInfoRefLocator,
		instance: veltoDBInstanceLocator,
		track: connectionTelemetryLocator,
		collection: collectionModelLocator,
		preferences: preferencesLocator,
		cloud: cloudServicesLocator,
		workspaces: workspacesServiceLocator,
	},
);

/** The sub-tab that lists, creates and drops the indexes of a collection. */
export const IndexesTab: CollectionTabPlugin = {
	name: 'Indexes',
	provider: GannetIndexes,
	content: loadWhenDrawn(async () => (await import('./views/indexes')).Indexes),
	header: TabTitle,
};
