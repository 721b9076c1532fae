/*
 * Draws the home screen of a window: sidebar and tabs, the dialogs, and a welcome at the very
 * first start. When Home mounts, its effects show the notices of this start, begin to forward the
 * menu and load further code in idle time. What the menu sends goes through the global registry,
 * where the lazily loaded dialogs hear it. The active tab has two effects outside the work area:
 * the main process is told to show or hide the collection submenu, and the document's title
 * follows the tab.
 */
import { windowEndpoint } from '@gannet/ferrule-ipc';
import { AppRegistryProvider, useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { css } from '@gannet/gannet-components/page';
import { LegacyConnectionsModal, loadConnectionEditor, useConnectionInfoForId } from '@gannet/gannet-connections/page';
import { GannetFindInPage } from '@gannet/gannet-find-in-page/page';
import { GannetGenerativeAI } from '@gannet/gannet-generative-ai/page';
import { usePreferencesAccess } from '@gannet/gannet-preferences-model/page';
import { GannetSidebar } from '@gannet/gannet-sidebar/page';
import { WelcomeModal } from '@gannet/gannet-welcome/page';
import {
	loadWorkspace,
	useActiveWorkspace,
	WorkspacesPlugin,
	WorkspacesProvider,
} from '@gannet/gannet-workspaces/page';
import { useEffect, useState } from 'react';
import { forwardMenu } from './forward-menu';
import { workspaces } from './plugins';
import { type StartNotices, useStartNotices } from './start-notices';
import { WindowDialogs } from './window-dialogs';
import { getWindowTitle } from './window-title';

interface HomeProps {
	appName: string;
	/** True when the program has never been started before. */
	showWelcomeModal: boolean;
	notices: StartNotices;
}

const homeStyle = css({ height: '100%', overflow: 'hidden' });

export function Home({ appName, showWelcomeModal, notices }: HomeProps) {
	// The prop gives only the first state. Later changes of it have no effect, and closeModal
	// alone closes the dialog.
	const [isWelcomeModalOpen, setIsWelcomeModalOpen] = useState(showWelcomeModal);
	const registry = useGlobalAppRegistry();
	const preferences = usePreferencesAccess();
	useStartNotices(notices);
	// An effect may return nothing but a cleanup function, so void drops the promise.
	useEffect(() => void loadInIdleTime(), []);
	// React runs the effects of children before those of their parent, so dialogs mounted in the
	// same pass already listen when the menu's events begin to arrive. The function that
	// forwardMenu returns serves as the cleanup.
	useEffect(forwardMenu, []);
	return (
		<div className={homeStyle} data-testid="home">
			<GannetFindInPage />
			<WorkArea appName={appName} />
			<LegacyConnectionsModal />
			<GannetGenerativeAI />
			<WelcomeModal
				isOpen={isWelcomeModalOpen}
				closeModal={opensSettings => {
					setIsWelcomeModalOpen(false);
					// Whoever goes to the settings answers there what the program may do with the network.
					if (opensSettings) registry.emit('open-gannet-settings', 'privacy');
					else void preferences.ensureDefaultConfigurableUserPreferences();
				}}
			/>
		</div>
	);
}

/** Loads while the window has nothing else to do what the first clicks lead to, so that none has to wait for it. */
async function loadInIdleTime() {
	const waitUntilIdle = () => new Promise(resolve => requestIdleCallback(resolve));
	// The mark is set at the first idle moment and before any loading, so it doesn't include the
	// time that the loading takes.
	await waitUntilIdle();
	performance.mark('usable');
	await loadConnectionEditor();
	for (const loader of Object.values(workspaces)) {
		// Waiting anew before each loader spreads the work: one workspace is loaded at a time, in
		// the order of the keys.
		await waitUntilIdle();
		await loadWorkspace(loader);
	}
}

/** The same elements at each call, so that another tab doesn't draw them anew */
const sidebar = <GannetSidebar />;
const dialogs = <WindowDialogs />;

/** Sidebar and tabs */
const WorkArea = ({ appName }: { appName: string }) => (
	<AppRegistryProvider scopeName="Connections">
		<WorkspacesProvider value={workspaces}>
			<WorkspacesPlugin
				initialWorkspaceTabs={[{ type: 'Welcome' }]}
				onActiveWorkspaceTabChange={(tab, info, canWrite) => {
					// A missing info counts as writable, so canWrite decides alone then. With
					// canWrite true and isReadonly true the submenu is still read-only.
					if (tab?.type === 'Collection')
						windowEndpoint?.call('window:show-collection-submenu', {
							isReadOnly: !canWrite || info?.isReadonly === true,
						});
					else windowEndpoint?.call('window:hide-collection-submenu');
				}}
				renderSidebar={() => sidebar}
				renderModals={() => (
					<>
						{dialogs}
						<WindowTitle appName={appName} />
					</>
				)}
			/>
		</WorkspacesProvider>
	</AppRegistryProvider>
);

function WindowTitle({ appName }: { appName: string }) {
	const tab = useActiveWorkspace();
	// A hook can't be skipped, so the lookup also runs for tabs without a connection.
	const connectionTitle = useConnectionInfoForId(tab && 'connectionId' in tab ? tab.connectionId : '')?.title;
	useEffect(() => {
		document.title = getWindowTitle({ appName, connectionTitle, tab });
	}, [appName, connectionTitle, tab]);
	return null;
}
