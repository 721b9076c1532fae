/*
 * Makes the collection's tab available as a workspace plugin. Activation creates a store for the
 * one tab, ties it to changes of the collection model and to events in the tab's registry, and
 * starts the first load. Title and content read the same store, which is why the plugin serves as
 * their provider.
 */
import type { TabEvents } from '@gannet/gannet-app-registry';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { collectionModelLocator } from '@gannet/gannet-app-stores/page';
import { dataServiceLocator } from '@gannet/gannet-connections/page';
import {
	type CollectionSubtab,
	type WorkspacePlugin,
	type WorkspaceProps,
	workspacesServiceLocator,
} from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { CollectionTab } from './collection-tab';
import { CollectionTabTitle } from './collection-tab-title';
import { collectionStore, fetchMetadata, selectCollectionSubtab } from './store';

export { type CollectionTabPlugin, CollectionTabsProvider, useHasSubtab } from './collection-tabs';
export { useCanCreateIndex } from './use-can-create-index';

/** What other parts of the tab ask for, and the sub-tab in which the user sees it. */
const subtabsByEvent: { readonly [Event in keyof TabEvents]?: CollectionSubtab } = {
	'open-create-index-modal': 'Indexes',
	'open-create-search-index-modal': 'Indexes',
	'generate-aggregation-from-query': 'Aggregations',
	'favorites-open-bulk-update-favorite': 'Documents',
	'menu-share-schema-json': 'Schema',
};

const CollectionPlugin = registerGannetPlugin(
	{
		name: 'Collection',
		// Draws nothing itself: the plugin is there for its store and listeners, and the tab's
		// parts come in as children.
		component: ({ children }: WorkspaceProps<'Collection'> & { children?: ReactNode }) => children,
		activate(
			{ tabId: workspaceTabId, namespace, editViewName },
			{ collection, dataService, workspaces, localAppRegistry },
			{ on, cleanup },
		) {
			const activation = collectionStore.activate(
				{ workspaceTabId, namespace, editViewName, metadata: null, metadataError: null },
				{ collection, dataService, workspaces },
			);
			const { dispatch, getState } = activation.store;
			// The header names the kind of the collection; that of a view has hints on its pipeline, and leads to where it is edited.
			for (const event of ['change:type', 'change:pipeline', 'change:sourceName'] as const) {
				on(collection, event, () => {
					// Without metadata the change is ignored: either the first load is still under
					// way, or it failed and the user can try again. Afterwards a change loads
					// everything anew, while the old metadata stays on show.
					if (getState().metadata) dispatch(fetchMetadata());
				});
			}
			for (const [event, name] of Object.entries(subtabsByEvent) as [keyof TabEvents, CollectionSubtab][]) {
				// Here the event does no more than bring its sub-tab to the front;
				// `menu-share-schema-json`, for example, selects Schema.
				on(localAppRegistry, event, () => dispatch(selectCollectionSubtab(name)));
			}
			// Not awaited, so the tab can show its progress at once. A failed load doesn't reject
			// but ends up in `metadataError`.
			dispatch(fetchMetadata());
			return { ...activation, deactivate: cleanup };
		},
	},
	{ collection: collectionModelLocator, dataService: dataServiceLocator, workspaces: workspacesServiceLocator },
);

/** The tab of one collection or view. */
export const CollectionWorkspace: WorkspacePlugin<'Collection'> = {
	name: 'Collection',
	provider: CollectionPlugin,
	header: CollectionTabTitle,
	content: CollectionTab,
};
