import type { ConnectionInfo } from '@gannet/connection-info';
import { ConnectionStorageProvider } from '@gannet/connection-storage/page';
import type { FakeDataService } from '@gannet/data-service-types';
import { type Connection, connect, createChannelPair } from '@gannet/ferrule-ipc';
import { AppRegistryProvider, HostProvider } from '@gannet/gannet-app-registry/page';
import { GannetInstanceStore } from '@gannet/gannet-app-stores/page';
import { GannetComponentsProvider } from '@gannet/gannet-components/page';
import { GannetConnections } from '@gannet/gannet-connections/page';
import { FieldStore } from '@gannet/gannet-field-store/page';
import { type AllPreferences, ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { PreferencesProvider } from '@gannet/gannet-preferences-model/page';
import {
	type AnyWorkspacePlugin,
	type Workspace,
	type WorkspaceLoaders,
	WorkspacesPlugin,
	WorkspacesProvider,
} from '@gannet/gannet-workspaces/page';
import { type ReactNode, useState } from 'react';
import { CollectionWorkspace } from '.';
import { type CollectionTabs, CollectionTabsProvider } from './collection-tabs';

export interface TestWindowProps {
	/** The kinds of tabs that the window has; that of a collection unless given. */
	workspaces?: readonly AnyWorkspacePlugin[];
	/** What the tab of a collection consists of. */
	collectionTabs?: Partial<CollectionTabs>;
	/** Offers what the tabs want of the window's host: `page => serve(page, name, service)`. */
	serveHost?: (page: Connection) => void;
	/** Stands around all tabs, for the services that they need. */
	services?: (tabs: ReactNode) => ReactNode;
	/** Open at the start, on the connection "a"; the last one is shown. */
	tabs: readonly Workspace[];
	dataService: FakeDataService;
	connection?: Partial<ConnectionInfo>;
	preferences?: Partial<AllPreferences>;
	sidebar?: ReactNode;
	/** The dialogs of the window. */
	modals?: ReactNode;
}

/** Real tabs that are connected to a fake deployment, for tests and benchmarks. */
export function TestWindow({
	workspaces = [CollectionWorkspace as AnyWorkspacePlugin],
	collectionTabs = {},
	serveHost,
	services = tabs => tabs,
	tabs,
	dataService,
	connection,
	preferences,
	sidebar,
	modals,
}: TestWindowProps) {
	const [host] = useState(() => serveHost && createHost(serveHost));
	const info = { id: 'a', connectionOptions: { connectionString: dataService.connectionString }, ...connection };
	const loaders: WorkspaceLoaders = Object.fromEntries(workspaces.map(plugin => [plugin.name, async () => plugin]));
	const content = (
		<div style={{ height: 800 }}>
			<WorkspacesProvider value={loaders}>
				<WorkspacesPlugin
					initialWorkspaceTabs={tabs}
					onActiveWorkspaceTabChange={() => {}}
					renderSidebar={() => sidebar}
					renderModals={() => modals}
				/>
			</WorkspacesProvider>
		</div>
	);
	return (
		<PreferencesProvider value={new ReadOnlyPreferenceAccess(preferences)}>
			<GannetComponentsProvider>
				<AppRegistryProvider>
					<ConnectionStorageProvider
						value={
							{
								loadAll: async () => [info],
								findUnreadable: async () => ({ count: 0 }),
								load: async () => info,
								save: async () => {},
							} as never
						}
					>
						<GannetConnections connectFn={async () => dataService} onAutoconnectInfoRequest={async () => info}>
							<GannetInstanceStore>
								<FieldStore>
									<HostProvider value={host ?? null}>
										<CollectionTabsProvider value={collectionTabs}>{services(content)}</CollectionTabsProvider>
									</HostProvider>
								</FieldStore>
							</GannetInstanceStore>
						</GannetConnections>
					</ConnectionStorageProvider>
				</AppRegistryProvider>
			</GannetComponentsProvider>
		</PreferencesProvider>
	);
}

/** A host in the page itself. Gives the page's connection to it. */
function createHost(serveHost: (page: Connection) => void): Connection {
	const { ends } = createChannelPair();
	serveHost(connect(ends[0]));
	return connect(ends[1]);
}
