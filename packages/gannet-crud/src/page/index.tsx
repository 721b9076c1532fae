/*
 * Builds the store behind a collection's documents tab and ties it to the rest of the application.
 * On activation one CrudStore is made from the tab's props and the located services, and the
 * component passes it down through CrudContext. Events then flow one way: registry and model
 * events call the store, which updates its own state. Listeners and guards are registered through
 * `on` and `addCleanup`, so that the returned `cleanup` can undo them. The first read is queued
 * last, after every listener is in place.
 */
import type { CollectionTabProps } from '@gannet/collection-tab-contracts';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import type { CollectionTabPlugin } from '@gannet/gannet-collection/page';
import { describeDialog, openToast, protectWork } from '@gannet/gannet-components/page';
import {
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	connectionTelemetryLocator,
	dataServiceLocator,
} from '@gannet/gannet-connections/page';
import { fieldStoreServiceLocator } from '@gannet/gannet-field-store/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { queryBarServiceLocator } from '@gannet/gannet-query-bar/page';
import { workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { favoriteQueryStorageAccessLocator, recentQueryStorageAccessLocator } from '@gannet/my-queries-storage/page';
import type { ReactNode } from 'react';
import { DocumentsContent } from './content/documents-content';
import { CrudContext } from './crud-context';
import { CrudStore } from './store/crud-store';
import { TabTitle } from './tab-title';

interface ProviderProps extends CollectionTabProps {
	children?: ReactNode;
}

const GannetDocuments = registerGannetPlugin(
	{
		name: 'GannetDocuments',
		component: ({ children, store }: ProviderProps & { store?: CrudStore }) => (
			<CrudContext value={store ?? null}>{children}</CrudContext>
		),
		activate(
			props: ProviderProps,
			{ collection, globalAppRegistry, workspaces, recentQueries, favoriteQueries, ...services },
			{ on, addCleanup, cleanup },
		) {
			// Services that need no change pass straight through `services`. The two query
			// storages are optional: without access they stay undefined, and updates are then not
			// kept. A failed `fetchStats` is dropped, and a successful one returns no value here:
			// its figures arrive through the status listener below.
			const store = new CrudStore(
				props,
				{
					...services,
					collectionModel: collection,
					openToast,
					// The collection's figures are only a help.
					fetchStats: () => collection.fetch({ dataService: services.dataService, force: true }).catch(() => {}),
					recentQueryStorage: recentQueries?.getStorage(),
					favoriteQueryStorage: favoriteQueries?.getStorage(),
				},
				{
					isUpdatePreviewSupported: services.instance.topologyDescription.type !== 'Single',
					collectionStats: collection.toJSON(),
				},
			);

			on(collection, 'change:status', (_model: unknown, status: string) => {
				// Other statuses leave the earlier figures in place, so they don't vanish while
				// new ones are fetched.
				if (status === 'ready') store.setState({ collectionStats: collection.toJSON() });
			});
			on(globalAppRegistry, 'refresh-data', () => store.actions.refreshDocuments());
			// Both the connection and the namespace have to match. With namespace `db.v` and
			// sourceName `db.c`, a write to `db.c` on this connection counts; one to `db.x`, or to
			// `db.c` on another connection, doesn't.
			const isHere = (ns: string | null, { connectionId }: { connectionId: string }) =>
				connectionId === services.connectionInfoRef.current.id && (ns === props.namespace || ns === props.sourceName);
			// The event is passed on whole, not just its namespace: `noteWrite` keeps the object
			// that it emits as `lastWrite`, which marks a write this tab shows already.
			on(globalAppRegistry, 'documents-written', (written, about) => {
				if (isHere(written.ns, about)) store.followWrite(written);
			});
			const followOwnWrite = (ns: string | null, about: { connectionId: string }) => {
				if (isHere(ns, about)) store.followOwnWrite();
			};
			on(globalAppRegistry, 'view-edited', followOwnWrite);
			on(globalAppRegistry, 'agg-pipeline-out-executed', followOwnWrite);
			// This event carries its namespace inside an object, unlike the two above, so it is
			// unpacked first.
			on(globalAppRegistry, 'import-finished', ({ ns }, about) => followOwnWrite(ns, about));
			addCleanup(protectWork(store.describeUnsavedEdits, workspaces.tabId));
			// A second guard, for edits in a dialog. Without an edited dialog the function gives
			// false, so there is nothing to protect.
			addCleanup(
				protectWork(() => {
					const title = store.getEditedDialog();
					return title !== undefined && describeDialog(title);
				}, workspaces.tabId),
			);
			// Only reading ends with the tab. A bulk write that has started goes on, guarded under
			// the connection's id instead of the tab's.
			addCleanup(() => store.stopReading());
			on(services.localAppRegistry, 'favorites-open-bulk-update-favorite', store.actions.openSavedUpdate);
			const { update, updateText } = props.query ?? {};
			// Waits until `activate` has returned the store. One call is enough in either case,
			// because opening a saved update refreshes the documents before its dialog appears.
			queueMicrotask(() =>
				update ? store.actions.openSavedUpdate({ update, updateText }) : store.actions.refreshDocuments(),
			);
			return { store, actions: store.actions, deactivate: cleanup };
		},
	},
	{
		dataService: dataServiceLocator,
		instance: veltoDBInstanceLocator,
		collection: collectionModelLocator,
		preferences: preferencesLocator,
		logger: createLoggerLocator('GANNET-CRUD-UI'),
		track: connectionTelemetryLocator,
		fieldStoreService: fieldStoreServiceLocator,
		connectionInfoRef: connectionInfoRefLocator,
		connectionScopedAppRegistry: connectionScopedAppRegistryLocator,
		queryBar: queryBarServiceLocator,
		workspaces: workspacesServiceLocator,
		recentQueries: recentQueryStorageAccessLocator,
		favoriteQueries: favoriteQueryStorageAccessLocator,
	},
);

/** The sub-tab in which the documents of a collection are found, read and edited. */
export const DocumentsTab: CollectionTabPlugin = {
	name: 'Documents',
	provider: GannetDocuments,
	content: DocumentsContent,
	header: TabTitle,
};
