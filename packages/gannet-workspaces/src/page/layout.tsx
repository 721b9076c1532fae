import { css, cx, palette, useDarkMode } from '@gannet/gannet-components/page';
import { type ReactNode, useEffect, useRef } from 'react';
import { type CollectionTabInfo, getActiveTab, getNamespaceId } from './reducer';
import { workspacesStore } from './store';
import { WorkspaceTabsPanel } from './tabs-panel';
import type { Workspace, WorkspaceTabRecord } from './workspace';
import { WorkspacesServiceProvider } from './workspaces-service';

export interface WorkspacesLayoutProps {
	/** The last one is shown. */
	initialWorkspaceTabs?: readonly Workspace[];
	openOnEmptyWorkspace?: Workspace;
	/** Called with the active tab at first and whenever it changes. The details of a collection may come later. */
	onActiveWorkspaceTabChange(tab: WorkspaceTabRecord | null, info: CollectionTabInfo | null | undefined): void;
	renderSidebar(): ReactNode;
	/** The dialogs of the window. */
	renderModals?(): ReactNode;
}

const layoutStyle = css({
	display: 'grid',
	// Fits into the smallest window beside a sidebar of the usual width; beside a wider one it can be scrolled to. Whoever
	// zooms in, which the runtime tells by `--scale`, wants the content to make do with less room, though not with less than a drawer takes.
	gridTemplateColumns: 'min-content minmax(max(480px, 725px / var(--scale, 1)), auto)',
	gridTemplateRows: '100%',
	height: '100%',
	minHeight: 0,
	overflow: 'auto hidden',
});
const themes = {
	light: css({ backgroundColor: palette.white, color: palette.gray.dark3 }),
	dark: css({ backgroundColor: palette.black, color: palette.white }),
};
const workspaceStyle = css({ gridColumn: 2, minHeight: 0, overflow: 'hidden' });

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
	const latest = useRef(onActiveWorkspaceTabChange);
	useEffect(() => {
		latest.current = onActiveWorkspaceTabChange;
	});
	useEffect(() => latest.current(activeTab, collectionInfo), [activeTab, collectionInfo]);

	return (
		<WorkspacesServiceProvider>
			<div className={cx(layoutStyle, themes[useDarkMode() ? 'dark' : 'light'])}>
				{renderSidebar()}
				<main className={workspaceStyle}>
					<WorkspaceTabsPanel openOnEmptyWorkspace={openOnEmptyWorkspace} />
				</main>
			</div>
			{renderModals?.()}
		</WorkspacesServiceProvider>
	);
}
