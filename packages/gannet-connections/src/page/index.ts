export type { AutoConnectSource } from './auto-connect';
export { loadConnectionEditor } from './connection-editor';
export {
	ConnectionInfoProvider,
	connectionInfoRefLocator,
	connectionScopedAppRegistryLocator,
	connectionTelemetryLocator,
	DataServiceObstacleProvider,
	dataServiceLocator,
	PlacedNamespace,
	placeNamespace,
	useConnectionInfo,
	useConnectionInfoRef,
	useConnectionTelemetry,
} from './connection-scope';
export { ConnectionTabThemeProvider } from './connection-tab-theme';
export type { ConnectionItem, ConnectionStatus } from './connections-list';
export type { ConnectionActions, ConnectionsService, TitledConnectionItem } from './connections-service';
export {
	connectionsLocator,
	useActiveConnections,
	useConnectionActions,
	useConnectionForId,
	useConnectionIds,
	useConnectionInfoForId,
	useConnectionInfoRefForId,
	useConnectionIsConnectableCheck,
	useConnectionSupports,
	useConnectionsColorList,
	useConnectionsList,
	useConnectionsListLoadingStatus,
	useConnectionsListRef,
	useConnectionsWithStatus,
} from './hooks';
export { LegacyConnectionsModal } from './legacy-connections-modal';
export { GannetConnections } from './plugin';
export type { ConnectionsEvents } from './store';
