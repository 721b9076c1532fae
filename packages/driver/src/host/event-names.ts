/**
 * Names events as string constants and gathers them into frozen lists. The classes in `events.ts`
 * take their `name` from these constants, and the literal types of those names become the keys of
 * `VeltoClientEvents`, so changing a value changes what listeners must subscribe to. The combined
 * lists spread the smaller ones, so each group has to be declared before the lists that use it.
 */
export const ERROR = 'error';
export const TIMEOUT = 'timeout';
export const CLOSE = 'close';
export const OPEN = 'open';
export const CONNECT = 'connect';
/**
 * Not interchangeable with `CLOSE`: 'closed' and 'close' are different strings, and a listener for
 * one never hears the other.
 */
export const CLOSED = 'closed';
export const ENDED = 'ended';
export const MESSAGE = 'message';
export const PINNED = 'pinned';
export const UNPINNED = 'unpinned';
export const DESCRIPTION_RECEIVED = 'descriptionReceived';
export const SERVER_OPENING = 'serverOpening';
export const SERVER_CLOSED = 'serverClosed';
export const SERVER_DESCRIPTION_CHANGED = 'serverDescriptionChanged';
export const TOPOLOGY_OPENING = 'topologyOpening';
export const TOPOLOGY_CLOSED = 'topologyClosed';
export const TOPOLOGY_DESCRIPTION_CHANGED = 'topologyDescriptionChanged';
export const SERVER_SELECTION_STARTED = 'serverSelectionStarted';
export const SERVER_SELECTION_FAILED = 'serverSelectionFailed';
export const SERVER_SELECTION_SUCCEEDED = 'serverSelectionSucceeded';
export const WAITING_FOR_SUITABLE_SERVER = 'waitingForSuitableServer';
export const CONNECTION_POOL_CREATED = 'connectionPoolCreated';
export const CONNECTION_POOL_CLOSED = 'connectionPoolClosed';
export const CONNECTION_POOL_CLEARED = 'connectionPoolCleared';
export const CONNECTION_POOL_READY = 'connectionPoolReady';
export const CONNECTION_CREATED = 'connectionCreated';
export const CONNECTION_READY = 'connectionReady';
export const CONNECTION_CLOSED = 'connectionClosed';
export const CONNECTION_CHECK_OUT_STARTED = 'connectionCheckOutStarted';
export const CONNECTION_CHECK_OUT_FAILED = 'connectionCheckOutFailed';
export const CONNECTION_CHECKED_OUT = 'connectionCheckedOut';
export const CONNECTION_CHECKED_IN = 'connectionCheckedIn';
export const CLUSTER_TIME_RECEIVED = 'clusterTimeReceived';
export const COMMAND_STARTED = 'commandStarted';
export const COMMAND_SUCCEEDED = 'commandSucceeded';
export const COMMAND_FAILED = 'commandFailed';
export const WRITE_UNCONFIRMED = 'writeUnconfirmed';
export const SERVER_HEARTBEAT_STARTED = 'serverHeartbeatStarted';
export const SERVER_HEARTBEAT_SUCCEEDED = 'serverHeartbeatSucceeded';
export const SERVER_HEARTBEAT_FAILED = 'serverHeartbeatFailed';
export const RESPONSE = 'response';
export const MORE = 'more';
export const INIT = 'init';
export const CHANGE = 'change';
export const END = 'end';
export const RESUME_TOKEN_CHANGED = 'resumeTokenChanged';

/**
 * `as const` keeps the literal types of the names, where a plain array would widen them to
 * `string`; the freeze stops changes at run time.
 */
export const HEARTBEAT_EVENTS = Object.freeze([
	SERVER_HEARTBEAT_STARTED,
	SERVER_HEARTBEAT_SUCCEEDED,
	SERVER_HEARTBEAT_FAILED,
] as const);

/**
 * Each name here belongs to a subclass of `ConnectionPoolMonitoringEvent`, so its event carries
 * the server's address.
 */
export const CMAP_EVENTS = Object.freeze([
	CONNECTION_POOL_CREATED,
	CONNECTION_POOL_READY,
	CONNECTION_POOL_CLEARED,
	CONNECTION_POOL_CLOSED,
	CONNECTION_CREATED,
	CONNECTION_READY,
	CONNECTION_CLOSED,
	CONNECTION_CHECK_OUT_STARTED,
	CONNECTION_CHECK_OUT_FAILED,
	CONNECTION_CHECKED_OUT,
	CONNECTION_CHECKED_IN,
] as const);

export const APM_EVENTS = Object.freeze([COMMAND_STARTED, COMMAND_SUCCEEDED, COMMAND_FAILED] as const);

/**
 * The last three have no event class in `events.ts`; `VeltoClientEvents` types `close` as coming
 * without arguments.
 */
export const TOPOLOGY_EVENTS = Object.freeze([
	SERVER_OPENING,
	SERVER_CLOSED,
	SERVER_DESCRIPTION_CHANGED,
	TOPOLOGY_OPENING,
	TOPOLOGY_CLOSED,
	TOPOLOGY_DESCRIPTION_CHANGED,
	SERVER_SELECTION_STARTED,
	SERVER_SELECTION_FAILED,
	SERVER_SELECTION_SUCCEEDED,
	WAITING_FOR_SUITABLE_SERVER,
	ERROR,
	TIMEOUT,
	CLOSE,
] as const);

/**
 * Holds 3 + 3 + 11 = 17 names without repeats. A name added to one of these groups turns up here
 * and in `VELTO_CLIENT_EVENTS` by itself.
 */
export const SERVER_RELAY_EVENTS = Object.freeze([...HEARTBEAT_EVENTS, ...APM_EVENTS, ...CMAP_EVENTS] as const);

/**
 * None of these four is in `VELTO_CLIENT_EVENTS`.
 */
export const LOCAL_SERVER_EVENTS = Object.freeze([CONNECT, DESCRIPTION_RECEIVED, CLOSED, ENDED] as const);

/** All that a client emits. */
export const VELTO_CLIENT_EVENTS = Object.freeze([
	...CMAP_EVENTS,
	...APM_EVENTS,
	...TOPOLOGY_EVENTS,
	...HEARTBEAT_EVENTS,
] as const);
