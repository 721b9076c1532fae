/** Codes that all packages of the shell use. */
export const CommonErrors = Object.freeze({
	/** An argument of the wrong type, value or form. */
	InvalidArgument: 'COMMON-10001',
	/** An operation that isn't allowed in the current state. */
	InvalidOperation: 'COMMON-10002',
	Deprecated: 'COMMON-10003',
	/** A command to which the server answered `ok: 0`. */
	CommandFailed: 'COMMON-10004',
	/** A fault of the shell itself. */
	UnexpectedInternalError: 'COMMON-90001',
	NotImplemented: 'COMMON-90002',
} as const);

/** Codes of the shell's objects. */
export const ShellApiErrors = Object.freeze({
	NotConnectedToShardedCluster: 'SHAPI-10001',
	NotConnectedToReplicaSet: 'SHAPI-10002',
	NotConnectedToVeltos: 'SHAPI-10003',
	NotConnected: 'SHAPI-10004',
	NotUsingFLE: 'SHAPI-10005',
} as const);

/** The word in front of a code's number: it says which part of the shell the code belongs to. */
export const getScopeFromErrorCode = (code: string | undefined): string | undefined =>
	/^([a-z\d]+)-/i.exec(code ?? '')?.[1];
