/*
 * Defines the My Queries tab as a workspace plugin. On activation the located services go to the
 * store that the list works with, together with the functions for toasts. Beside that, both
 * storages are searched for files that can't be read, of which the user is told.
 */
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { veltoDBInstancesManagerLocator } from '@gannet/gannet-app-stores/page';
import { closeToast, openToast, tellOfUnreadable, WorkspaceTab } from '@gannet/gannet-components/page';
import { connectionsLocator } from '@gannet/gannet-connections/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { type WorkspacePlugin, workspacesServiceLocator } from '@gannet/gannet-workspaces/page';
import { favoriteQueryStorageAccessLocator, pipelineStorageLocator } from '@gannet/my-queries-storage/page';
import type { ReactNode } from 'react';
import { initialState, myQueriesStore } from './state/store';
import { MyQueriesList } from './views/my-queries-list';

/** The tab with the saved queries and pipelines of all connections. */
export const MyQueriesWorkspace: WorkspacePlugin<'My Queries'> = {
	name: 'My Queries',
	provider: registerGannetPlugin(
		{
			name: 'My Queries',
			component: ({ children }: { children?: ReactNode }) => children,
			// The access to the favorite queries is taken out of the services, as the store gets
			// the storage itself, under the name `queryStorage`.
			activate(_props, { favoriteQueryStorageAccess, ...services }, { cleanup }) {
				const { pipelineStorage } = services;
				const queryStorage = favoriteQueryStorageAccess?.getStorage();
				// Not awaited, here and below: the tab opens without waiting for the search.
				// Either storage may be missing, and is then skipped.
				if (pipelineStorage) void tellOfUnreadable(['pipeline', 'pipelines'], () => pipelineStorage.findUnreadable());
				if (queryStorage) void tellOfUnreadable(['query', 'queries'], () => queryStorage.findUnreadable());
				// `deactivate` has to follow the spread, so that `cleanup` is what runs at the
				// end.
				return {
					...myQueriesStore.activate(initialState, { ...services, openToast, closeToast, queryStorage }),
					deactivate: cleanup,
				};
			},
		},
		{
			connections: connectionsLocator,
			instancesManager: veltoDBInstancesManagerLocator,
			logger: createLoggerLocator('GANNET-MY-QUERIES-UI'),
			track: telemetryLocator,
			workspaces: workspacesServiceLocator,
			pipelineStorage: pipelineStorageLocator,
			favoriteQueryStorageAccess: favoriteQueryStorageAccessLocator,
		},
	),
	header: props => <WorkspaceTab {...props} type="My Queries" title="My Queries" iconGlyph="CurlyBraces" />,
	content: MyQueriesList,
};
