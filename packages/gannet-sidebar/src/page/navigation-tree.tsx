/*
 * Turns connections and preferences into the flat list of items that `VirtualTree` shows, and
 * gives it the means to draw and activate them. Items are recomputed when the connections, the
 * open branches or a preference change. Actions reach the parent in two ways: from the controls
 * inside a row through `act`, and from the row itself through `onDefaultAction`.
 */
import { usePreference } from '@gannet/gannet-preferences-model/page';
import { useWorkspacePlugins, type WorkspaceTabRecord } from '@gannet/gannet-workspaces/page';
import { useCallback, useLayoutEffect, useMemo, useRef } from 'react';
import type { SidebarConnection } from './connections';
import { getDefaultAction } from './item-actions';
import { NavigationItem, navigationItemHeight, type OnItemAction, type OnItemExpand } from './navigation-item';
import { type ExpandedMap, getTreeItems, type SidebarTreeItem } from './tree-items';
import { type RowState, VirtualTree } from './virtual-tree';

interface NavigationTreeProps {
	connections: readonly SidebarConnection[];
	expanded: ExpandedMap;
	activeWorkspace: WorkspaceTabRecord | null;
	newConnectionId: string | undefined;
	onItemAction: OnItemAction;
	onItemExpand: OnItemExpand;
}

/**
 * Builds the id of the row for the open tab: connection `a` with namespace `shop.orders` gives
 * `a.shop.orders`, and its list of databases gives `a`. Other tabs, such as a shell, mark no row.
 */
function getActiveItemId(workspace: WorkspaceTabRecord | null): string | undefined {
	if (workspace?.type === 'Databases') return workspace.connectionId;
	if (workspace?.type !== 'Collections' && workspace?.type !== 'Collection') return undefined;
	return `${workspace.connectionId}.${workspace.namespace}`;
}

/** The connections of the window with their databases and collections. */
export function NavigationTree({
	connections,
	expanded,
	activeWorkspace,
	newConnectionId,
	onItemAction,
	onItemExpand,
}: NavigationTreeProps) {
	const { hasWorkspacePlugin } = useWorkspacePlugins();
	const isShellEnabled = usePreference('enableShell') && hasWorkspacePlugin('Shell');
	const canCreateConnections = usePreference('enableCreatingNewConnections');
	const items = useMemo(
		() => getTreeItems(connections, { expanded, isShellEnabled, canCreateConnections }),
		[connections, expanded, isShellEnabled, canCreateConnections],
	);

	// Rows are drawn anew only for what they show.
	const latest = useRef({ onItemAction, onItemExpand });
	// Has no dependencies on purpose: it runs after each render, before the browser paints, so
	// `act` and `expand` keep their identity and still call the newest handlers.
	useLayoutEffect(() => {
		latest.current = { onItemAction, onItemExpand };
	});
	const act = useCallback<OnItemAction>((...args) => latest.current.onItemAction(...args), []);
	const expand = useCallback<OnItemExpand>((...args) => latest.current.onItemExpand(...args), []);
	const renderItem = useCallback(
		(item: SidebarTreeItem, state: RowState) => (
			<NavigationItem {...state} item={item} onItemAction={act} onItemExpand={expand} />
		),
		[act, expand],
	);

	return (
		<VirtualTree
			aria-label="Databases and Collections"
			items={items}
			activeItemId={getActiveItemId(activeWorkspace)}
			newItemId={newConnectionId}
			itemHeight={navigationItemHeight}
			renderItem={renderItem}
			onDefaultAction={(item, event) => {
				// The modifier asks for a new tab. Without a default action, as on a closed
				// connection, nothing is reported.
				const action = getDefaultAction(item, event.metaKey || event.ctrlKey);
				if (action) onItemAction(item, action);
			}}
			onItemExpand={onItemExpand}
		/>
	);
}
