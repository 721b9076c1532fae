// The driver tells what it does by events and writes no logs itself. These are for callers that write them.

/** What the events are about. */
export const VeltoLoggableComponent = Object.freeze({
	COMMAND: 'command',
	CONNECTION: 'connection',
	SERVER_SELECTION: 'serverSelection',
	TOPOLOGY: 'topology',
} as const);

/** The most important first. */
export const SeverityLevel = Object.freeze({
	ERROR: 'error',
	WARNING: 'warn',
	INFORMATIONAL: 'info',
	DEBUG: 'debug',
	OFF: 'off',
} as const);

/** How much a library for encryption says: each level includes those before it. */
export const AutoEncryptionLoggerLevel = Object.freeze({ FATAL: 0, ERROR: 1, WARNING: 2, INFO: 3, TRACE: 4 } as const);
