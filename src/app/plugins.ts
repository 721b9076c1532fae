import { WelcomeWorkspace } from '@gannet/gannet-welcome/page';
import type { WorkspaceLoaders } from '@gannet/gannet-workspaces/page';

/** The kinds of workspaces that a tab can show. */
export const workspaces: WorkspaceLoaders = {
	Welcome: async () => WelcomeWorkspace, // every window begins with it
	'My Queries': async () => (await import('@gannet/gannet-saved-aggregations-queries/page')).MyQueriesWorkspace,
	Performance: async () => (await import('@gannet/gannet-serverstats/page')).PerformanceWorkspace,
	Databases: async () => (await import('@gannet/gannet-databases-collections/page')).DatabasesWorkspace,
	Collections: async () => (await import('@gannet/gannet-databases-collections/page')).CollectionsWorkspace,
	Collection: async () => (await import('./collection-workspace')).CollectionWorkspace,
	'Data Modeling': async () => (await import('@gannet/gannet-data-modeling/page')).DataModelingWorkspace,
	Shell: async () => (await import('@gannet/gannet-shell/page')).ShellWorkspace,
};
