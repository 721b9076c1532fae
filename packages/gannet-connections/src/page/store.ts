import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';
import type { ConnectionStorage } from '@gannet/connection-storage';
import type { DataService, InstanceInfo } from '@gannet/data-service-types';
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { ConnectionDescriber, TrackFunction } from '@gannet/gannet-telemetry';
import { Emitter } from '@gannet/gannet-utils';
import type { ConnectFunction } from '@gannet/veltodb-data-service';
import { createEndOfLifeCheck } from './end-of-life';
import type * as notifications from './notifications';
import { type ConnectionsAction, type ConnectionsState, connectionsReducer, getInitialState } from './reducer';

export interface ConnectionsServices {
	logger: Logger;
	preferences: PreferencesAccess;
	connectionStorage: ConnectionStorage;
	globalAppRegistry: AppRegistry;
	track: TrackFunction;
	notifications: typeof notifications;
	connectFn: ConnectFunction;
	/** How the application identifies itself to servers. */
	appName?: string;
	onFailToLoadConnections?(error: Error): void;
	/** What the usage statistics say of a connection besides */
	onExtraConnectionDataRequest?: (info: ConnectionInfo) => ReturnType<ConnectionDescriber['describe']>;
}

export interface ConnectionsEvents {
	/** Comes while the status is still "connecting". */
	connected: [connectionId: string, info: ConnectionInfo, instanceInfo: InstanceInfo];
	/** Comes before the status changes, also for a connection that never was connected. */
	disconnected: [connectionId: string, info: ConnectionInfo | undefined];
}

/** Asked before an open connection is closed. Fulfils with false when the user wants to keep it. */
export type DisconnectGuard = (connectionId: string) => Promise<boolean>;

/** What belongs to connections without being state that anybody draws. */
interface OpenConnections {
	connectionsEvents: Emitter<ConnectionsEvents>;
	disconnectGuards: Set<DisconnectGuard>;
	/** The connects that are under way. */
	inFlightConnects: Map<string, { cancel(): void; ended: Promise<void> }>;
	dataServices: Map<string, DataService>;
	/** What the last connection with these options has left for the next one, such as tokens. */
	updatedSecrets: Map<string, Partial<ConnectionOptions>>;
	isEndOfLifeVersion: ReturnType<typeof createEndOfLifeCheck>;
}

type Extra = ConnectionsServices & OpenConnections;

/** An action that needs time or services. */
export type ConnectionsThunk<Result = void> = FeatureThunk<Result, ConnectionsState, Extra, ConnectionsAction>;
export type ConnectionsStore = FeatureStore<ConnectionsState, Extra, ConnectionsAction>;

export const connectionsStore = createFeatureStore<ConnectionsState, Extra, ConnectionsAction>(connectionsReducer);

/** The connections of one window: those that are saved, and those that exist only here. */
export const activateConnections = (infos: ConnectionInfo[] | undefined, services: ConnectionsServices) =>
	connectionsStore.activate(getInitialState(infos), {
		...services,
		connectionsEvents: new Emitter(),
		disconnectGuards: new Set(),
		inFlightConnects: new Map(),
		dataServices: new Map(),
		updatedSecrets: new Map(),
		isEndOfLifeVersion: createEndOfLifeCheck(services),
	});

/** Tells an event. What goes wrong in a listener is no failure of the connection. */
export const announce =
	<Name extends keyof ConnectionsEvents>(name: Name, ...args: ConnectionsEvents[Name]): ConnectionsThunk =>
	(_dispatch, _getState, { connectionsEvents, logger }) => {
		try {
			connectionsEvents.emit(name, ...args);
		} catch (error) {
			logger.debug(`a listener to "${name}" failed`, error);
		}
	};
