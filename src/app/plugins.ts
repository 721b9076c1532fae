import type { WorkspaceLoaders } from '@gannet/gannet-workspaces/page';

/** The kinds of workspaces that a tab can show. */
export const workspaces: WorkspaceLoaders = {
	Welcome: async () => (await import('@gannet/gannet-welcome/page')).WelcomeWorkspace,
	Databases: async () => (await import('@gannet/gannet-databases-collections/page')).DatabasesWorkspace,
	Collections: async () => (await import('@gannet/gannet-databases-collections/page')).CollectionsWorkspace,
	Collection: async () => (await import('@gannet/gannet-collection/page')).CollectionWorkspace,
};
