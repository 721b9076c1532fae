import { type ConnectionInfo, getConnectionTitle } from '@gannet/connection-info';
import type { CSFLEMode } from '@gannet/data-service-types';
import type { ConnectionStatus } from '@gannet/gannet-connections/page';
import type { LoadStatus } from '@gannet/instance-model';
import type { SidebarDatabase } from './databases';
import type { SidebarState } from './store';

interface ConnectionFields {
	name: string;
	connectionInfo: ConnectionInfo;
}

interface ClosedConnection extends ConnectionFields {
	connectionStatus: Exclude<ConnectionStatus, 'connected'>;
}

export interface OpenConnection extends ConnectionFields {
	connectionStatus: 'connected';
	/** None of its servers answers. */
	isLost: boolean;
	canWrite: boolean;
	/** The deployment takes writes, but the user has no right to them. */
	lacksRights: boolean;
	/** This edition of the program has a Performance tab. */
	isPerformanceTabAvailable: boolean;
	/** The server has the commands that the Performance tab needs. */
	isPerformanceTabSupported: boolean;
	databases: readonly SidebarDatabase[];
	/** The number of databases, also while a filter leaves some out. */
	databasesLength: number;
	databasesStatus: LoadStatus | undefined;
	/** The lists, or their statistics, are being fetched. */
	isRefreshing: boolean;
	isGenuineVeltoDB: boolean;
	csfleMode: CSFLEMode | undefined;
}

/** A connection with all that the tree shows of it. */
export type SidebarConnection = ClosedConnection | OpenConnection;

export const isOpen = (connection: SidebarConnection): connection is OpenConnection =>
	connection.connectionStatus === 'connected';

/** Whether the list of its databases, or of the collections of one, is being fetched for the first time, or has failed. */
export const hasList = (connection: SidebarConnection, status: 'fetching' | 'error'): boolean =>
	isOpen(connection) &&
	(connection.databasesStatus === status ||
		connection.databases.some(({ collectionsStatus }) => collectionsStatus === status));

export function getSidebarConnections(
	connections: readonly { connectionInfo: ConnectionInfo; connectionStatus: ConnectionStatus }[],
	state: Pick<SidebarState, 'instance' | 'databases' | 'isPerformanceTabSupported'>,
	isPerformanceTabAvailable: boolean,
): SidebarConnection[] {
	return connections.map(({ connectionInfo, connectionStatus }) => {
		const { id } = connectionInfo;
		const name = getConnectionTitle(connectionInfo);
		if (connectionStatus !== 'connected') return { name, connectionInfo, connectionStatus };
		const instance = state.instance[id];
		const databases = state.databases[id] ?? [];
		const isDataLake = instance?.dataLake.isDataLake ?? false;
		return {
			name,
			connectionInfo,
			connectionStatus,
			isLost: instance?.isLost ?? false,
			canWrite: instance?.canWrite ?? false,
			lacksRights: Boolean(instance?.isWritable && instance.writeObstacle),
			isPerformanceTabAvailable,
			// The Performance tab is offered until the server has said that it lacks the commands.
			isPerformanceTabSupported: !isDataLake && state.isPerformanceTabSupported[id] !== false,
			databases,
			databasesLength: databases.length,
			databasesStatus: instance?.databasesStatus,
			isRefreshing: instance?.isRefreshing ?? false,
			isGenuineVeltoDB: instance?.genuineVeltoDB.isGenuine ?? true,
			csfleMode: instance?.csfleMode,
		};
	});
}
