/*
 * Renders one row of the tree: caret, icon, name, badge, buttons and warnings, or a placeholder
 * while there is no item to name. `NavigationItem` works out the colours and hands named items to
 * `NamedItem`, which asks `item-actions` what to offer and reports a chosen action through
 * `onItemAction`. The click on the row itself is not handled here; the caret alone has its own
 * handler, which keeps its click from going further. Colours travel as CSS variables set on the
 * row, so the static styles can use them for hover and active states.
 */
import { defaultConnectionColorCode, useConnectionColorPalette } from '@gannet/connection-form/page';
import { type ConnectionInfo, isConnectable } from '@gannet/connection-info';
import {
	Badge,
	css,
	cx,
	Icon,
	type ItemAction,
	ItemActionControls,
	ItemActionGroup,
	Placeholder,
	palette,
	spacing,
	Tooltip,
	useContextMenuGroups,
	useDarkMode,
	useHoverState,
} from '@gannet/gannet-components/page';
import compact from 'lodash/compact';
import { type CSSProperties, useCallback } from 'react';
import { getContextMenuGroups, getDefaultAction, getItemActions, type SidebarAction } from './item-actions';
import { NavigationItemIcon } from './navigation-item-icon';
import { getConnectionItem, type NamedTreeItem, type SidebarTreeItem } from './tree-items';
import type { RowState } from './virtual-tree';

/** Pixels */
export const navigationItemHeight = 28;
/**
 * Pixels for each level, and also the room left free in a row that has no caret.
 */
const indent = 18;

const rowStyle = css({
	display: 'flex',
	alignItems: 'center',
	gap: spacing[150],
	height: navigationItemHeight,
	paddingRight: spacing[200],
	color: 'var(--item-color)',
	backgroundColor: 'var(--item-bg-color)',
	'&:hover': { backgroundColor: 'var(--item-bg-color-hover)' },
});
/**
 * The hover rule is repeated with the active colour, because the `&:hover` of `rowStyle` is more
 * specific than a plain background and would win under the mouse.
 */
const activeStyle = css({
	color: 'var(--item-color-active)',
	fontWeight: 'bold',
	'&, &:hover': { backgroundColor: 'var(--item-bg-color-active)' },
});
const pointerStyle = css({ cursor: 'pointer' });
/**
 * Without `minWidth: 0` a flex child doesn't shrink below its text, and a long name would push the
 * buttons out of the row instead of ending in dots.
 */
const nameStyle = css({ flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' });
/**
 * Takes the controls out of the layout, so the name gets their width, but leaves them in the page
 * where they can hold the focus.
 */
const unseenStyle = css({ position: 'absolute', right: 0, opacity: 0, pointerEvents: 'none' });
const menuStyle = css({ width: 240 });

/**
 * Level 1 with a caret starts at `spacing[400]`. Level 3 without one gets 18 for the caret it
 * lacks and 2 × 18 for its depth, so 54 pixels more.
 */
const getIndentation = (level: number, hasCaret: boolean): CSSProperties => ({
	paddingLeft: spacing[400] + (hasCaret ? 0 : indent) + indent * (level - 1),
});

/**
 * Sets just the variables that differ for this row; those left out keep the value they have in the
 * surrounding elements.
 */
function useRowColors(item: SidebarTreeItem): CSSProperties {
	const theme = useDarkMode() ? 'dark' : 'light';
	const { connectionColorToHex, connectionColorToHexActive } = useConnectionColorPalette();
	const { connectionInfo, connectionStatus } = getConnectionItem(item).connection;
	const code = connectionInfo.favorite?.color;
	// The default colour counts as none here, so such a row keeps the backgrounds of the sidebar.
	const color = code === defaultConnectionColorCode ? undefined : connectionColorToHex(code);
	const activeColor = connectionColorToHexActive(code);
	const grey = palette.gray[theme === 'dark' ? 'light1' : 'dark1'];
	// A connection that can't be connected to greys out all its rows, a missing namespace just its
	// own. These stay grey when active, whereas rows that are merely not connected take the usual
	// active colour.
	const isMissing = !isConnectable(connectionInfo) || ('isNonExistent' in item && item.isNonExistent);
	return {
		...(color && {
			'--item-bg-color': color,
			'--item-bg-color-hover': activeColor,
			'--item-bg-color-active': activeColor,
		}),
		...((isMissing || connectionStatus !== 'connected') && { '--item-color': grey }),
		...(isMissing && { '--item-color-active': grey }),
	} as CSSProperties;
}

export type OnItemAction = (item: NamedTreeItem, action: SidebarAction, entrypoint?: 'context-menu') => void;
export type OnItemExpand = (item: NamedTreeItem, expand: boolean) => void;

interface NavigationItemProps extends RowState {
	item: SidebarTreeItem;
	onItemAction: OnItemAction;
	onItemExpand: OnItemExpand;
}

/** One row of the tree. */
export function NavigationItem({ item, ...props }: NavigationItemProps) {
	// Called before the placeholder is told apart, as a hook has to run on every render.
	const colors = useRowColors(item);
	if (item.type !== 'placeholder') return <NamedItem {...props} item={item} style={colors} />;
	return (
		<div className={rowStyle} style={{ ...colors, ...getIndentation(item.level, false) }}>
			<Placeholder />
		</div>
	);
}

function NamedItem({
	item,
	style,
	isActive,
	isFocused,
	isTabbable,
	onItemAction,
	onItemExpand,
}: NavigationItemProps & { item: NamedTreeItem; style: CSSProperties }) {
	const [hover, isHovered] = useHoverState();
	// The menu is built from the same `item` that the actions are reported with. The third
	// argument tells the handler that the choice came from a right click.
	const contextMenu = useContextMenuGroups(
		() =>
			getContextMenuGroups(item).map(group =>
				group.map(({ action, label }) => ({ label, onAction: () => onItemAction(item, action, 'context-menu') })),
			),
		[item, onItemAction],
	);
	// The key for the menu comes to the row around, which has the focus.
	const menuRef = useCallback(
		(element: HTMLElement | null) => contextMenu(element?.closest<HTMLElement>('[role=treeitem]') ?? element),
		[contextMenu],
	);
	// Focus counts as well as hover, so that the buttons can be reached with the keyboard.
	const areControlsShown = isActive || isHovered || isFocused;
	// Used for the actions and the warnings alike. Outside the tabbable row the buttons are taken
	// out of the Tab order, so Tab doesn't stop at each row in turn.
	const controls = {
		iconSize: 'xsmall',
		tabIndex: isTabbable ? undefined : -1,
		onAction: (action: SidebarAction) => onItemAction(item, action),
	} as const;
	return (
		<div
			{...hover}
			ref={menuRef}
			className={cx(rowStyle, isActive && activeStyle, getDefaultAction(item) && pointerStyle)}
			style={{ ...style, ...getIndentation(item.level, item.isExpandable) }}
		>
			{item.isExpandable && <Caret item={item} onItemExpand={onItemExpand} />}
			<NavigationItemIcon item={item} />
			<span className={nameStyle} title={item.name}>
				{item.name}
			</span>
			{item.type === 'connection' && <ClusterStateBadge info={item.connection.connectionInfo} />}
			<div className={cx(!areControlsShown && unseenStyle)}>
				<ItemActionControls
					{...controls}
					{...getItemActions(item)}
					// In the row that Tab leads to they stay in the page: dialogs give them the focus back.
					isVisible={areControlsShown || isTabbable}
					menuClassName={menuStyle}
					data-testid="sidebar-navigation-item-actions"
				/>
			</div>
			<ItemActionGroup {...controls} actions={getWarnings(item)} />
		</div>
	);
}

const caretStyle = css({ display: 'inline-flex', width: 12, transition: 'transform 0.16s linear' });
const openCaretStyle = css({ transform: 'rotate(90deg)' });

/**
 * Has no role or name of its own, as the row takes care of the keyboard.
 */
function Caret({ item, onItemExpand }: { item: NamedTreeItem; onItemExpand: OnItemExpand }) {
	const { isExpanded } = item;
	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: for the mouse alone, the row answers the arrow keys.
		// biome-ignore lint/a11y/useKeyWithClickEvents: for the mouse alone, the row answers the arrow keys.
		<span
			className={cx(caretStyle, isExpanded && openCaretStyle)}
			data-testid="sidebar-navigation-item-caret"
			onClick={event => {
				// With `undefined` the item can't be opened or closed at present, and the click
				// goes on to the row as if its name had been hit.
				if (isExpanded === undefined) return;
				// Otherwise the row would get the click too and open its tab.
				event.stopPropagation();
				onItemExpand(item, !isExpanded);
			}}
		>
			<Icon glyph="CaretRight" size={14} role="presentation" />
		</span>
	);
}

/** What is always to be seen of an open connection */
function getWarnings(item: NamedTreeItem): ItemAction<SidebarAction>[] {
	// The two fields read next belong to an open connection, and this check gives TypeScript the
	// proof.
	if (item.type !== 'connection' || item.connection.connectionStatus !== 'connected') return [];
	const { isGenuineVeltoDB, csfleMode } = item.connection;
	return compact([
		!isGenuineVeltoDB && {
			action: 'open-non-genuine-veltodb-modal',
			label: 'Non-Genuine VeltoDB',
			tooltip: 'Non-Genuine VeltoDB detected',
			icon: <Icon glyph="Warning" size="xsmall" role="presentation" fill={palette.yellow.dark2} />,
		},
		csfleMode &&
			csfleMode !== 'unavailable' && {
				action: 'open-csfle-modal',
				label: 'In-Use Encryption',
				tooltip: 'Configure In-Use Encryption',
				icon: csfleMode === 'enabled' ? 'Lock' : 'Unlock',
			},
	]);
}

const badges = {
	PAUSED: { text: 'PAUSED', variant: 'lightgray', tooltip: 'Unpause your cluster to connect to it' },
	CREATING: { text: 'CREATING', variant: 'blue', tooltip: undefined },
	DELETING: { text: 'TERMINATING', variant: 'lightgray', tooltip: undefined },
	DELETED: { text: 'TERMINATED', variant: 'red', tooltip: undefined },
} as const;

function ClusterStateBadge({ info }: { info: ConnectionInfo }) {
	// The cast permits a lookup with a state that has no badge, or with `undefined`; both give no
	// entry and end at the check below.
	const state = badges[info.skyloftMetadata?.clusterState as keyof typeof badges];
	if (!state) return null;
	const badge = <Badge variant={state.variant}>{state.text}</Badge>;
	return state.tooltip ? <Tooltip trigger={badge}>{state.tooltip}</Tooltip> : badge;
}
