import { AppRegistryProvider } from '@gannet/gannet-app-registry/page';
import { css } from '@gannet/gannet-components/page';
import { LegacyConnectionsModal, useConnectionsListRef } from '@gannet/gannet-connections/page';
import { GannetFindInPage } from '@gannet/gannet-find-in-page/page';
import { GannetSidebar } from '@gannet/gannet-sidebar/page';
import { WelcomeModal } from '@gannet/gannet-welcome/page';
import { WorkspacesPlugin, WorkspacesProvider, type WorkspaceTabRecord } from '@gannet/gannet-workspaces/page';
import { useState } from 'react';
import { workspaces } from './plugins';
import { type StartNotices, useStartNotices } from './start-notices';
import { getWindowTitle } from './window-title';

interface HomeProps {
	appName: string;
	/** On the first start of all. */
	showWelcomeModal: boolean;
	notices: StartNotices;
}

const homeStyle = css({ height: '100%', overflow: 'hidden' });

export function Home({ appName, showWelcomeModal, notices }: HomeProps) {
	const [isWelcomeModalOpen, setIsWelcomeModalOpen] = useState(showWelcomeModal);
	useStartNotices(notices);
	const { getConnectionById } = useConnectionsListRef();
	const updateTitle = (tab: WorkspaceTabRecord | null) => {
		const connection = tab && 'connectionId' in tab ? getConnectionById(tab.connectionId) : undefined;
		document.title = getWindowTitle({ appName, connectionTitle: connection?.title, tab });
	};
	return (
		<div className={homeStyle} data-testid="home">
			<GannetFindInPage />
			<AppRegistryProvider scopeName="Connections">
				<WorkspacesProvider value={workspaces}>
					<WorkspacesPlugin
						initialWorkspaceTabs={[{ type: 'Welcome' }]}
						openOnEmptyWorkspace={{ type: 'Welcome' }}
						onActiveWorkspaceTabChange={updateTitle}
						renderSidebar={() => <GannetSidebar />}
					/>
				</WorkspacesProvider>
			</AppRegistryProvider>
			<LegacyConnectionsModal />
			<WelcomeModal isOpen={isWelcomeModalOpen} closeModal={() => setIsWelcomeModalOpen(false)} />
		</div>
	);
}
