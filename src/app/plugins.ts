import { WelcomeWorkspace } from '@gannet/gannet-welcome/page';
import type { WorkspaceLoaders } from '@gannet/gannet-workspaces/page';

/** The kinds of workspaces that a tab can show, in the order in which their code is loaded once the window stands. */
export const workspaces: WorkspaceLoaders = {
	Welcome: async () => WelcomeWorkspace, // every window begins with it
	Databases: async () => (await import('@gannet/gannet-databases-collections/page')).DatabasesWorkspace,
	Collections: async () => (await import('@gannet/gannet-databases-collections/page')).CollectionsWorkspace,
	Collection: async () => (await import('./collection-workspace')).CollectionWorkspace,
	'My Queries': async () => (await import('@gannet/gannet-saved-aggregations-queries/page')).MyQueriesWorkspace,
	Shell: async () => (await import('@gannet/gannet-shell/page')).ShellWorkspace,
	Performance: async () => (await import('@gannet/gannet-serverstats/page')).PerformanceWorkspace,
	'Data Modeling': async () => (await import('@gannet/gannet-data-modeling/page')).DataModelingWorkspace,
};
