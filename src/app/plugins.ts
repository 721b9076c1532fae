import type { AnyWorkspacePlugin, WorkspacePlugin, WorkspaceType } from '@gannet/gannet-workspaces/page';
import { type ComponentType, lazy } from 'react';

/** A workspace whose code is loaded with its first tab. */
function lazyWorkspace<Type extends WorkspaceType>(
	name: Type,
	load: () => Promise<WorkspacePlugin<Type>>,
): WorkspacePlugin<Type> {
	const part = (key: 'provider' | 'header' | 'content') =>
		lazy(async () => ({ default: (await load())[key] as ComponentType<object> }));
	return { name, provider: part('provider'), header: part('header'), content: part('content') };
}

/** The kinds of workspaces that a tab can show. */
export const workspaces = [
	lazyWorkspace('Welcome', async () => (await import('@gannet/gannet-welcome/page')).WelcomeWorkspace),
	lazyWorkspace(
		'Databases',
		async () => (await import('@gannet/gannet-databases-collections/page')).DatabasesWorkspace,
	),
	lazyWorkspace(
		'Collections',
		async () => (await import('@gannet/gannet-databases-collections/page')).CollectionsWorkspace,
	),
	lazyWorkspace('Collection', async () => (await import('@gannet/gannet-collection/page')).CollectionWorkspace),
] as AnyWorkspacePlugin[];
