import type { ConnectionInfo } from '@gannet/connection-info';
import { connectionStorageLocator } from '@gannet/connection-storage/page';
import { registerGannetPlugin } from '@gannet/gannet-app-registry/page';
import { createLoggerLocator } from '@gannet/gannet-logging/page';
import { preferencesLocator } from '@gannet/gannet-preferences-model/page';
import { telemetryLocator } from '@gannet/gannet-telemetry';
import { type ReactNode, useState } from 'react';
import { type AutoConnectSource, autoConnect } from './auto-connect';
import { ConnectionEditor } from './connection-editor';
import { createConnectionsService } from './connections-service';
import { closeConnection } from './disconnect';
import { ConnectionsServiceContext } from './hooks';
import * as notifications from './notifications';
import { loadConnections, refreshConnections } from './saved-connections';
import { activateConnections, type ConnectionsServices, connectionsStore } from './store';

interface ConnectionsProps
	extends Pick<
		ConnectionsServices,
		'appName' | 'connectFn' | 'onExtraConnectionDataRequest' | 'onFailToLoadConnections'
	> {
	children?: ReactNode;
	/** Known from the start, in place of those that are saved. */
	preloadStorageConnectionInfos?: ConnectionInfo[];
	/** Finds the connection that the window opens by itself. */
	onAutoconnectInfoRequest?: AutoConnectSource;
	/** Leaves it closed after a reload when the user has closed it. */
	doNotReconnectDisconnectedAutoconnectInfo?: boolean;
}

/** Knows the user's connections, opens and closes them. Stands around everything that needs a connection. */
export const GannetConnections = registerGannetPlugin(
	{
		name: 'GannetConnections',
		component: function Connections({ children }: ConnectionsProps) {
			const store = connectionsStore.useStore();
			const [service] = useState(() => createConnectionsService(store));
			return (
				<ConnectionsServiceContext value={service}>
					{children}
					<ConnectionEditor />
				</ConnectionsServiceContext>
			);
		},
		activate(props: ConnectionsProps, services, { addCleanup, cleanup, signal }) {
			const { store, context } = activateConnections(props.preloadStorageConnectionInfos, {
				...services,
				...props,
				notifications,
			});
			// The first connection opens a moment later: whoever listens to connections has to be there before.
			const start = setTimeout(() => {
				store.dispatch(loadConnections());
				const { onAutoconnectInfoRequest, doNotReconnectDisconnectedAutoconnectInfo } = props;
				if (!onAutoconnectInfoRequest) return;
				store.dispatch(autoConnect(onAutoconnectInfoRequest, doNotReconnectDisconnectedAutoconnectInfo));
			});
			// Each return to the window reads the connections again: others save whole ones, too, and whoever works
			// with an old one would undo what was done there.
			let isRefreshDue = false;
			const refresh = () => {
				isRefreshDue = store.getState().isEditingConnectionInfoModalOpen;
				if (!isRefreshDue) store.dispatch(refreshConnections());
			};
			window.addEventListener('focus', refresh, { signal });
			const stopWatching = store.subscribe(() => isRefreshDue && refresh());
			addCleanup(() => {
				stopWatching();
				clearTimeout(start);
				for (const id of store.getState().connections.ids) store.dispatch(closeConnection(id));
			});
			return { store, context, deactivate: cleanup };
		},
	},
	{
		logger: createLoggerLocator('GANNET-CONNECTIONS'),
		preferences: preferencesLocator,
		connectionStorage: connectionStorageLocator,
		track: telemetryLocator,
	},
);
