import type { Document, ObjectId } from '@gannet/bson';
import type { VeltoWriteConcernError } from '../errors';
import type { CommandFailedEvent, CommandStartedEvent, CommandSucceededEvent } from './command-events';
import * as names from './event-names';
import type { ServerDescription } from './topology/server-description';
import type { TopologyDescription } from './topology/topology-description';

// What a client tells of its servers and connections. Each event is emitted under its own name.

export class ServerOpeningEvent {
	readonly name = names.SERVER_OPENING;
	constructor(
		readonly topologyId: number,
		readonly address: string,
	) {}
}
export class ServerClosedEvent {
	readonly name = names.SERVER_CLOSED;
	constructor(
		readonly topologyId: number,
		readonly address: string,
	) {}
}
export class ServerDescriptionChangedEvent {
	readonly name = names.SERVER_DESCRIPTION_CHANGED;
	constructor(
		readonly topologyId: number,
		readonly address: string,
		readonly previousDescription: ServerDescription,
		readonly newDescription: ServerDescription,
	) {}
}
export class TopologyOpeningEvent {
	readonly name = names.TOPOLOGY_OPENING;
	constructor(readonly topologyId: number) {}
}
export class TopologyClosedEvent {
	readonly name = names.TOPOLOGY_CLOSED;
	constructor(readonly topologyId: number) {}
}
export class TopologyDescriptionChangedEvent {
	readonly name = names.TOPOLOGY_DESCRIPTION_CHANGED;
	constructor(
		readonly topologyId: number,
		readonly previousDescription: TopologyDescription,
		readonly newDescription: TopologyDescription,
	) {}
}

/** The `connectionId` of a heartbeat is the server's address, as in the topology's `servers`. */
export class ServerHeartbeatStartedEvent {
	readonly name = names.SERVER_HEARTBEAT_STARTED;
	constructor(readonly connectionId: string) {}
}
export class ServerHeartbeatSucceededEvent {
	readonly name = names.SERVER_HEARTBEAT_SUCCEEDED;
	constructor(
		readonly connectionId: string,
		/** In milliseconds. */
		readonly duration: number,
		readonly reply: Document,
	) {}
}
export class ServerHeartbeatFailedEvent {
	readonly name = names.SERVER_HEARTBEAT_FAILED;
	constructor(
		readonly connectionId: string,
		readonly duration: number,
		readonly failure: Error,
	) {}
}

export abstract class ServerSelectionEvent {
	abstract readonly name: string;
	constructor(
		/** The operation that needs the server. */
		readonly operation: string,
		readonly topologyDescription: TopologyDescription,
	) {}
}
export class ServerSelectionStartedEvent extends ServerSelectionEvent {
	readonly name = names.SERVER_SELECTION_STARTED;
}
export class WaitingForSuitableServerEvent extends ServerSelectionEvent {
	readonly name = names.WAITING_FOR_SUITABLE_SERVER;
}
export class ServerSelectionSucceededEvent extends ServerSelectionEvent {
	readonly name = names.SERVER_SELECTION_SUCCEEDED;
	constructor(
		operation: string,
		topologyDescription: TopologyDescription,
		readonly address: string,
	) {
		super(operation, topologyDescription);
	}
}
export class ServerSelectionFailedEvent extends ServerSelectionEvent {
	readonly name = names.SERVER_SELECTION_FAILED;
	constructor(
		operation: string,
		topologyDescription: TopologyDescription,
		readonly failure: Error,
	) {
		super(operation, topologyDescription);
	}
}

export abstract class ConnectionPoolMonitoringEvent {
	abstract readonly name: string;
	constructor(
		/** The server's. */
		readonly address: string,
	) {}
}
export class ConnectionPoolCreatedEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_POOL_CREATED;
}
export class ConnectionPoolReadyEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_POOL_READY;
}
export class ConnectionPoolClearedEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_POOL_CLEARED;
	constructor(
		address: string,
		/** Set when only the connections to one service behind a load balancer are meant. */
		readonly serviceId?: ObjectId,
	) {
		super(address);
	}
}
export class ConnectionPoolClosedEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_POOL_CLOSED;
}
export class ConnectionCheckOutStartedEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_CHECK_OUT_STARTED;
}
export class ConnectionCheckOutFailedEvent extends ConnectionPoolMonitoringEvent {
	readonly name = names.CONNECTION_CHECK_OUT_FAILED;
	constructor(
		address: string,
		readonly reason: 'poolClosed' | 'timeout' | 'connectionError',
		readonly error?: Error,
	) {
		super(address);
	}
}

abstract class ConnectionEvent extends ConnectionPoolMonitoringEvent {
	constructor(
		address: string,
		readonly connectionId: number,
	) {
		super(address);
	}
}
export class ConnectionCreatedEvent extends ConnectionEvent {
	readonly name = names.CONNECTION_CREATED;
}
export class ConnectionReadyEvent extends ConnectionEvent {
	readonly name = names.CONNECTION_READY;
}
export class ConnectionCheckedOutEvent extends ConnectionEvent {
	readonly name = names.CONNECTION_CHECKED_OUT;
}
export class ConnectionCheckedInEvent extends ConnectionEvent {
	readonly name = names.CONNECTION_CHECKED_IN;
}
export class ConnectionClosedEvent extends ConnectionEvent {
	readonly name = names.CONNECTION_CLOSED;
	constructor(
		address: string,
		connectionId: number,
		readonly reason: 'idle' | 'stale' | 'poolClosed' | 'error',
	) {
		super(address, connectionId);
	}
}

/** What DNS says of the hosts behind a name. A client asks only when it connects, so whoever asks more often makes this event. */
export class SrvPollingEvent {
	constructor(readonly srvRecords: { name: string; port: number }[]) {}

	/** Each host with its port, once. */
	hostnames(): Set<string> {
		return new Set(this.srvRecords.map(({ name, port }) => `${name.toLowerCase()}:${port}`));
	}
}

/**
 * A write has been done, but not as many servers have confirmed it as should. Whoever listens gets this event in place of an
 * error, and the write ends like any other.
 */
export class WriteUnconfirmedEvent {
	readonly name = names.WRITE_UNCONFIRMED;
	constructor(readonly error: VeltoWriteConcernError) {}
}

type ClientEvent =
	| ServerOpeningEvent
	| ServerClosedEvent
	| ServerDescriptionChangedEvent
	| TopologyOpeningEvent
	| TopologyClosedEvent
	| TopologyDescriptionChangedEvent
	| ServerHeartbeatStartedEvent
	| ServerHeartbeatSucceededEvent
	| ServerHeartbeatFailedEvent
	| ServerSelectionStartedEvent
	| WaitingForSuitableServerEvent
	| ServerSelectionSucceededEvent
	| ServerSelectionFailedEvent
	| ConnectionPoolCreatedEvent
	| ConnectionPoolReadyEvent
	| ConnectionPoolClearedEvent
	| ConnectionPoolClosedEvent
	| ConnectionCheckOutStartedEvent
	| ConnectionCheckOutFailedEvent
	| ConnectionCreatedEvent
	| ConnectionReadyEvent
	| ConnectionCheckedOutEvent
	| ConnectionCheckedInEvent
	| ConnectionClosedEvent
	| CommandStartedEvent
	| CommandSucceededEvent
	| CommandFailedEvent
	| WriteUnconfirmedEvent;

export type VeltoClientEvents = { [E in ClientEvent as E['name']]: [event: E] } & { close: [] };

/** Tells the client's listeners of an event, which is only made when there are any. Gives whether there are. */
export type Emit = <Name extends ClientEvent['name']>(name: Name, event: () => VeltoClientEvents[Name][0]) => boolean;
