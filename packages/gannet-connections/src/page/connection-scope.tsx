import type { DataService } from '@gannet/data-service-types';
import { type ConnectionScopedAppRegistry, createServiceLocator, scopeToConnection } from '@gannet/gannet-app-registry';
import { useGlobalAppRegistry } from '@gannet/gannet-app-registry/page';
import { openToast } from '@gannet/gannet-components/page';
import { type TrackFunction, track } from '@gannet/gannet-telemetry';
import { createContext, type ReactNode, useCallback, useContext, useMemo } from 'react';
import { type FindObstacle, guardDataService } from './guarded-data-service';
import { connectionsLocator, useConnectionForId, useConnectionInfoForId, useConnectionInfoRefForId } from './hooks';

const ConnectionIdContext = createContext<string | null>(null);

interface ConnectionInfoProviderProps {
	connectionInfoId: string;
	children?: ReactNode;
}

/** The scope of one connection. Shows its children for as long as that is open. */
export function ConnectionInfoProvider({ connectionInfoId, children }: ConnectionInfoProviderProps) {
	const isConnected = useConnectionForId(connectionInfoId)?.status === 'connected';
	return isConnected && <ConnectionIdContext value={connectionInfoId}>{children}</ConnectionIdContext>;
}

const describeMissingScope = (hook: string) =>
	`Can not access connection info inside a \`${hook}\` hook. Make sure that you are only calling this hook inside connected application scope`;

/** The record of the enclosing connection. */
export function useConnectionInfo() {
	const info = useConnectionInfoForId(useContext(ConnectionIdContext) ?? '');
	if (!info) throw new Error(describeMissingScope('useConnectionInfo'));
	return info;
}

type ConnectionInfoRef = { readonly current: ReturnType<typeof useConnectionInfo> };

/** Reads the record of the enclosing connection when it is asked, and never draws the component again. */
export function useConnectionInfoRef(): ConnectionInfoRef {
	const ref = useConnectionInfoRefForId(useContext(ConnectionIdContext) ?? '');
	if (!ref.current) throw new Error(describeMissingScope('useConnectionInfoRef'));
	return ref as ConnectionInfoRef;
}

/** Records the usage events of a connection's tab, which tell the connection. */
export function useConnectionTelemetry(): TrackFunction {
	const connection = useConnectionInfoRef();
	return useCallback((event, properties) => track(event, properties, connection.current), [connection]);
}

export const connectionTelemetryLocator = createServiceLocator(useConnectionTelemetry, 'connectionTelemetryLocator');

export const connectionInfoRefLocator = createServiceLocator(useConnectionInfoRef, 'connectionInfoRefLocator');

const ObstacleContext = createContext<FindObstacle | null>(null);

/** Keeps what is inside from the server while its function finds an obstacle. */
export const DataServiceObstacleProvider = ObstacleContext.Provider;

/** Hands a plugin the data service of the enclosing connection. */
export const dataServiceLocator = createServiceLocator(function useDataService(): DataService {
	const id = useContext(ConnectionIdContext);
	const findObstacle = useContext(ObstacleContext);
	const { getDataServiceForConnection } = connectionsLocator();
	if (!id) {
		throw new Error(
			'ConnectionInfo for an active connection not available in context. Did you forget to setup ConnectionInfoProvider',
		);
	}
	const dataService = getDataServiceForConnection(id);
	return useMemo(
		() => (findObstacle ? guardDataService(dataService, findObstacle) : dataService),
		[dataService, findObstacle],
	);
}, 'dataServiceLocator');

export const connectionScopedAppRegistryLocator = createServiceLocator(
	function useConnectionScopedAppRegistry(): ConnectionScopedAppRegistry {
		const registry = useGlobalAppRegistry();
		const info = useConnectionInfoRef();
		const findObstacle = useContext(ObstacleContext);
		const scoped = scopeToConnection(registry, () => info.current.id);
		return {
			emit(event, ...args) {
				const obstacle = dialogEvents.has(event) && findObstacle?.();
				if (obstacle) openToast('connection-scope-obstacle', { title: obstacle, variant: 'warning' });
				else scoped.emit(event, ...args);
			},
		};
	},
	'connectionScopedAppRegistryLocator',
);

/** Events whose dialogs belong to the window, and have data services without an obstacle. */
const dialogEvents: ReadonlySet<string> = new Set(['open-export', 'open-import', 'open-create-view']);

/** Names a collection together with its connection. Dialogs that write cover what else tells the two apart. */
export const placeNamespace = (namespace: string, connectionTitle: string): string =>
	`${namespace} on ${connectionTitle}`;

/** The same for the enclosing connection. */
export const PlacedNamespace = ({ namespace }: { namespace: string }) =>
	placeNamespace(namespace, useConnectionInfo().title);
