/*
 * Draws the strip of tabs and, below it, the panel of the active one, all from the state of
 * `workspacesStore`. State flows down: each tab record becomes an entry that can render its
 * header, and the record with the active id fills the panel. Events of the strip go back to the
 * store as dispatched actions, so the order and selection of tabs are not kept here. Header and
 * content stand in error boundaries of their own, and both get their components from the plugin of
 * the tab's type, drawing nothing until its code has loaded.
 */
import {
	css,
	cx,
	DrawerAnchor,
	ErrorBoundary,
	GannetMark,
	getTabTitleId,
	palette,
	spacing,
	useDarkMode,
	useFocusOnChange,
	WorkspaceTab,
	WorkspaceTabs,
} from '@gannet/gannet-components/page';
import { useConnectionInfoForId } from '@gannet/gannet-connections/page';
import { useLogger } from '@gannet/gannet-logging/page';
import { Namespace } from '@gannet/veltodb-ns';
import { memo, type ReactNode, useMemo, useRef } from 'react';
import { isLost, LostCollectionBanner } from './lost-collection';
import { getNamespaceId, type WorkspacesState } from './reducer';
import { closeAllOtherTabs, closeTab, workspacesStore } from './store';
import { getWorkspaceProps, TabInteractionTracker, TabScope } from './tab-scope';
import {
	findDistinctions,
	getConnectionId,
	type Workspace,
	type WorkspaceTabRecord,
	type WorkspaceType,
} from './workspace';
import { useWorkspaceComponents, type WorkspaceTabHeaderProps } from './workspace-plugins';

/**
 * The `minmax(0, …)` tracks may shrink below the size of what is in them. With a plain `1fr`, long
 * content would stretch the panel instead of scrolling inside it.
 */
const panelStyle = css({
	display: 'grid',
	gridTemplateRows: 'auto minmax(0, 1fr)',
	gridTemplateColumns: 'minmax(0, 1fr)',
	height: '100%',
});
const contentStyle = css({ minHeight: 0, overflow: 'auto', outline: 'none' });
/**
 * Added to `contentStyle` when the collection is lost: the banner takes the height it needs and
 * the content gets the rest.
 */
const withBannerStyle = css({
	display: 'grid',
	gridTemplateRows: 'auto minmax(0, 1fr)',
	gridTemplateColumns: 'minmax(0, 1fr)',
});
const emptyStyle = css({ display: 'grid', placeItems: 'center', opacity: 0.05 });
const markColors = { light: css({ color: palette.black }), dark: css({ color: palette.white }) };

interface WorkspaceTabsPanelProps {
	/** What the strip's button opens when there is no tab to copy. */
	openOnEmptyWorkspace?: Workspace;
}

/** The strip of tabs, and below it the active one. */
export function WorkspaceTabsPanel({ openOnEmptyWorkspace = { type: 'My Queries' } }: WorkspaceTabsPanelProps) {
	const dispatch = workspacesStore.useDispatch();
	const tabs = workspacesStore.useSelector(state => state.tabs);
	const activeTabId = workspacesStore.useSelector(state => state.activeTabId);
	const collectionInfo = workspacesStore.useSelector(state => state.collectionInfo);
	const databaseInfo = workspacesStore.useSelector(state => state.databaseInfo);
	// Is -1 when no tab has the active id, as in an empty strip. `tabs[-1]` is then undefined,
	// which leads to the placeholder below.
	const activeIndex = tabs.findIndex(({ id }) => id === activeTabId);
	const activeTab = tabs[activeIndex];

	// Depends on the whole list, since a header may change with its neighbours: a second
	// `shop.orders` from another connection makes the first one show its origin too.
	const entries = useMemo(
		() =>
			tabs.map(tab => ({
				id: tab.id,
				// The fallback gets the strip's props as well, so a tab whose header fails keeps
				// its handlers for selecting and closing.
				renderTab: (props: WorkspaceTabHeaderProps) => (
					<TabPart
						part="header"
						type={tab.type}
						fallback={<WorkspaceTab {...props} type={tab.type} title={tab.type} iconGlyph="Warning" />}
					>
						<TabHeader
							tab={tab}
							distinctions={findDistinctions(tab, tabs)}
							{...props}
							isNonExistent={isNonExistent(tab, { collectionInfo, databaseInfo })}
						/>
					</TabPart>
				),
			})),
		[tabs, collectionInfo, databaseInfo],
	);

	// Another tab means another element here, because the panel is keyed by the tab's id. Without
	// an active tab it is null, hence the optional call below.
	const content = useRef<HTMLDivElement>(null);
	// What had the focus went with the tab before, and the next key would begin at the top of the window.
	useFocusOnChange(activeTabId, () => content.current?.focus());

	return (
		<div className={panelStyle} data-testid="workspace-tabs-container">
			<WorkspaceTabs
				aria-label="Workspace Tabs"
				tabs={entries}
				selectedTabIndex={activeIndex}
				onSelectTab={atIndex => dispatch({ type: 'gannet-workspaces/SelectTab', atIndex })}
				onSelectNextTab={() => dispatch({ type: 'gannet-workspaces/SelectNextTab' })}
				onSelectPrevTab={() => dispatch({ type: 'gannet-workspaces/SelectPreviousTab' })}
				onMoveTab={(fromIndex, toIndex) => dispatch({ type: 'gannet-workspaces/MoveTab', fromIndex, toIndex })}
				onCreateNewTab={() =>
					dispatch({ type: 'gannet-workspaces/OpenTabFromCurrentActive', defaultTab: openOnEmptyWorkspace })
				}
				onDuplicateTab={atIndex => dispatch({ type: 'gannet-workspaces/DuplicateTab', atIndex })}
				onCloseTab={index => dispatch(closeTab(index))}
				onCloseAllOtherTabs={index => dispatch(closeAllOtherTabs(index))}
			/>
			<DrawerAnchor>
				{activeTab ? (
					<div
						key={activeTab.id}
						ref={content}
						id={activeTab.id}
						role="tabpanel"
						aria-labelledby={getTabTitleId(activeTab.id)}
						tabIndex={-1}
						className={cx(contentStyle, isLost(activeTab) && withBannerStyle)}
					>
						{isLost(activeTab) && <LostCollectionBanner {...activeTab} />}
						<TabPart part="content" type={activeTab.type}>
							<TabContent tab={activeTab} />
						</TabPart>
					</div>
				) : (
					<EmptyWorkspacePlaceholder />
				)}
			</DrawerAnchor>
		</div>
	);
}

/**
 * Undefined means unknown: the tab has no namespace, or the store has no entry for it. Collections
 * are looked up in `collectionInfo`, the other tabs with a namespace in `databaseInfo`, under a
 * key that includes the connection.
 */
function isNonExistent(
	tab: WorkspaceTabRecord,
	{ collectionInfo, databaseInfo }: Pick<WorkspacesState, 'collectionInfo' | 'databaseInfo'>,
) {
	if (!('namespace' in tab)) return undefined;
	const infos = tab.type === 'Collection' ? collectionInfo : databaseInfo;
	return infos[getNamespaceId(tab.connectionId, tab.namespace)]?.isNonExistent;
}

/**
 * The keys are the values that `part` of `TabPart` accepts, so a new part needs its log id and
 * message here.
 */
const failures = {
	header: { id: 1_001_000_360, message: 'Rendering workspace tab header failed' },
	content: { id: 1_001_000_277, message: 'Rendering workspace tab content failed' },
};

interface TabPartProps {
	part: keyof typeof failures;
	/**
	 * Names the part in the log and in the boundary's own message, such as "Performance can't be
	 * shown."
	 */
	type: WorkspaceType;
	/** Stands in place of a part that has failed. */
	fallback?: ReactNode;
	children: ReactNode;
}

/** Keeps a failure inside the part of the tab in which it happens. */
function TabPart({ part, type, fallback, children }: TabPartProps) {
	const { log, veltoLogId } = useLogger('GANNET-WORKSPACES');
	const { id, message } = failures[part];
	return (
		<ErrorBoundary
			displayName={type}
			fallback={fallback}
			onError={(error, errorInfo) =>
				log.error(veltoLogId(id), 'Workspace', message, { name: type, error: error.message, errorInfo })
			}
		>
			{children}
		</ErrorBoundary>
	);
}

interface TabHeaderProps extends WorkspaceTabHeaderProps {
	tab: WorkspaceTabRecord;
	/**
	 * Worked out by the panel, because it takes the whole list of tabs to know them.
	 */
	distinctions: ReturnType<typeof findDistinctions>;
}

function TabHeader({ tab, distinctions: { byDatabase, byConnection }, ...props }: TabHeaderProps) {
	// Throws while rendering when the code can't be loaded. It has to be called below `TabPart`,
	// as a boundary catches only what its descendants throw.
	const components = useWorkspaceComponents(tab.type);
	const connection = useConnectionInfoForId(getConnectionId(tab) ?? '')?.title;
	if (!components) return null;
	const database = 'namespace' in tab && new Namespace(tab.namespace).database;
	// With both distinctions, `shop.orders` on a connection titled `one` gives "shop, one"; with
	// the connection alone, "one". Missing parts are filtered out, and an empty result becomes
	// undefined.
	const origin = [byDatabase && database, byConnection && connection].filter(Boolean).join(', ');
	const { provider, header: Header } = components;
	return (
		<TabScope tab={tab} provider={provider}>
			<Header {...getWorkspaceProps(tab)} {...props} origin={origin || undefined} />
		</TabScope>
	);
}

/** Is drawn anew for its own tab alone, not for each change of the strip. */
const TabContent = memo(function TabContent({ tab }: { tab: WorkspaceTabRecord }) {
	const dispatch = workspacesStore.useDispatch();
	// As in the header, a failed load is thrown here and caught by the boundary around this
	// component.
	const components = useWorkspaceComponents(tab.type);
	if (!components) return null;
	const { provider, content: Content } = components;
	return (
		<TabScope
			tab={tab}
			provider={provider}
			onNamespaceFallback={fallbackNamespace => {
				// Narrows the type as well: a tab without a namespace has nothing to fall back
				// from.
				if (!('namespace' in tab)) return;
				dispatch({ type: 'gannet-workspace/OpenFallbackWorkspace', toReplace: tab, fallbackNamespace });
			}}
		>
			<TabInteractionTracker>
				<Content {...getWorkspaceProps(tab)} />
			</TabInteractionTracker>
		</TabScope>
	);
});

function EmptyWorkspacePlaceholder() {
	return (
		<div className={cx(emptyStyle, markColors[useDarkMode() ? 'dark' : 'light'])}>
			<GannetMark height={spacing[7] * 2} />
		</div>
	);
}
