import { useCanWriteTo } from '@gannet/gannet-app-stores/page';
import {
	css,
	cx,
	defaultSidebarWidth,
	Icon,
	leastSidebarWidth,
	palette,
	spacing,
	useDarkMode,
} from '@gannet/gannet-components/page';
import { type ReactNode, useEffect, useRef } from 'react';
import { type CollectionTabInfo, getActiveTab, getNamespaceId } from './reducer';
import { workspacesStore } from './store';
import { WorkspaceTabsPanel } from './tabs-panel';
import { getConnectionId, type Workspace, type WorkspaceTabRecord } from './workspace';
import { WorkspacesServiceProvider } from './workspaces-service';

export interface WorkspacesLayoutProps {
	/** The last one is shown. */
	initialWorkspaceTabs?: readonly Workspace[];
	openOnEmptyWorkspace?: Workspace;
	/**
	 * Called with the active tab at first and whenever it changes, and with whether the user may write to its deployment.
	 * The details of a collection may come later.
	 */
	onActiveWorkspaceTabChange(
		tab: WorkspaceTabRecord | null,
		info: CollectionTabInfo | null | undefined,
		canWrite: boolean,
	): void;
	renderSidebar(): ReactNode;
	/** The dialogs of the window. */
	renderModals?(): ReactNode;
}

/** Pixels that a drawer takes: the content needs them, however far the user has zoomed in. */
const leastContentWidth = 480;

const layoutStyle = css({
	display: 'grid',
	// Fits into the smallest window beside a sidebar of the usual width; beside a wider one it can be scrolled to. In the
	// smaller window of somebody who has zoomed in, the content makes do with less.
	gridTemplateColumns: `min-content minmax(clamp(${leastContentWidth}px, 100vw - ${defaultSidebarWidth}px, 725px), auto)`,
	gridTemplateRows: '100%',
	height: '100%',
	minHeight: 0,
	overflow: 'auto hidden',
});
const themes = {
	light: css({ backgroundColor: palette.white, color: palette.gray.dark3 }),
	dark: css({ backgroundColor: palette.black, color: palette.white }),
};
/** Whatever lies on top of something else in the tabs lies below the open sidebar. */
const workspaceStyle = css({
	gridColumn: 2,
	minHeight: 0,
	overflow: 'hidden',
	isolation: 'isolate',
	'--drawer-room': `${leastContentWidth}px`,
});

const upTo = (width: number) => `@media (max-width: ${width - 1}px)`;
const whenNarrow = upTo(leastContentWidth + defaultSidebarWidth);
const whenFolded = upTo(leastContentWidth + leastSidebarWidth);
/** Where there is too little room beside the content, only the sidebar's edge shows until the pointer or the keyboard is there. */
const sidebarStyle = css({
	minHeight: 0,
	[whenNarrow]: { '& > :last-child': { maxWidth: `calc(100vw - ${leastContentWidth}px)` } },
	[whenFolded]: {
		position: 'relative',
		zIndex: 1,
		width: spacing[800],
		'& > :last-child': { position: 'absolute', inset: '0 auto 0 0', maxWidth: 'none' },
		'&:not(:hover, :has(:focus-visible)) > :last-child': { opacity: 0, pointerEvents: 'none' },
	},
});
const edgeStyle = css({
	display: 'none',
	padding: `${spacing[400]}px ${spacing[200]}px`,
	[whenFolded]: { display: 'block' },
});

export function WorkspacesLayout({
	openOnEmptyWorkspace,
	onActiveWorkspaceTabChange,
	renderSidebar,
	renderModals,
}: WorkspacesLayoutProps) {
	const activeTab = workspacesStore.useSelector(getActiveTab);
	const collectionInfo = workspacesStore.useSelector(state => {
		const tab = getActiveTab(state);
		return tab?.type === 'Collection' ? state.collectionInfo[getNamespaceId(tab.connectionId, tab.namespace)] : null;
	});
	const canWrite = useCanWriteTo(activeTab ? getConnectionId(activeTab) : undefined);
	const latest = useRef(onActiveWorkspaceTabChange);
	useEffect(() => {
		latest.current = onActiveWorkspaceTabChange;
	});
	useEffect(() => latest.current(activeTab, collectionInfo, canWrite), [activeTab, collectionInfo, canWrite]);

	return (
		<WorkspacesServiceProvider>
			<div className={cx(layoutStyle, themes[useDarkMode() ? 'dark' : 'light'])}>
				<div className={sidebarStyle}>
					<div className={edgeStyle}>
						<Icon glyph="ChevronRight" role="presentation" />
					</div>
					{renderSidebar()}
				</div>
				<main className={workspaceStyle}>
					<WorkspaceTabsPanel openOnEmptyWorkspace={openOnEmptyWorkspace} />
				</main>
			</div>
			{renderModals?.()}
		</WorkspacesServiceProvider>
	);
}
