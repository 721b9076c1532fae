/*
 * Declares two workspace tabs, one for the databases of a connection and one for the collections
 * of a database. Each pairs a provider, whose activation passes services and helpers on to a store
 * module, with a header and a content view that come from a view module. The name is given twice
 * in each declaration, to the workspace and to the plugin.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { databaseModelLocator, veltoDBInstanceLocator } from '@gannet/gannet-app-stores/page';
import { dataServiceLocator } from '@gannet/gannet-connections/page';
import type { WorkspacePlugin } from '@gannet/gannet-workspaces/page';
import type { ReactNode } from 'react';
import { activateCollections } from './collections-store';
import { CollectionsTabTitle, CollectionsView } from './collections-view';
import { activateDatabases } from './databases-store';
import { DatabasesTabTitle, DatabasesView } from './databases-view';

/** The tab with the databases of a connection. */
export const DatabasesWorkspace: WorkspacePlugin<'Databases'> = {
	name: 'Databases',
	provider: registerGannetPlugin(
		{
			name: 'Databases',
			// Adds no markup of its own, so the tab's header and content decide all that is seen.
			component: ({ children }: { children?: ReactNode }) => children,
			activate: (_props, services, helpers) => activateDatabases(services, helpers),
		},
		{ instance: veltoDBInstanceLocator, dataService: dataServiceLocator },
	),
	header: DatabasesTabTitle,
	content: DatabasesView,
};

/** The tab with the collections of a database. */
export const CollectionsWorkspace: WorkspacePlugin<'Collections'> = {
	name: 'Collections',
	provider: registerGannetPlugin(
		{
			name: 'Collections',
			component: ({ children }: { children?: ReactNode }) => children,
			// Works from one database model, where the databases tab takes the whole instance.
			activate: (_props, services, helpers) => activateCollections(services, helpers),
		},
		{ database: databaseModelLocator, dataService: dataServiceLocator },
	),
	header: CollectionsTabTitle,
	content: CollectionsView,
};
