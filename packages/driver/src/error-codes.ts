import { VeltoError, VeltoNetworkError } from './errors';

/** What may be done about an error, as said by the server or by the driver. */
export const VeltoErrorLabel = Object.freeze({
	RetryableWriteError: 'RetryableWriteError',
	TransientTransactionError: 'TransientTransactionError',
	UnknownTransactionCommitResult: 'UnknownTransactionCommitResult',
	ResumableChangeStreamError: 'ResumableChangeStreamError',
	NoWritesPerformed: 'NoWritesPerformed',
	/** The connection failed before it was ready for commands. */
	HandshakeError: 'HandshakeError',
	/** The pool refused a connection and the operation never reached a server. */
	PoolRequestedRetry: 'PoolRequestedRetry',
} as const);
export type VeltoErrorLabel = (typeof VeltoErrorLabel)[keyof typeof VeltoErrorLabel];

export const VELTODB_ERROR_CODES = Object.freeze({
	HostUnreachable: 6,
	HostNotFound: 7,
	AuthenticationFailed: 18,
	IllegalOperation: 20,
	NamespaceNotFound: 26,
	CursorNotFound: 43,
	MaxTimeMSExpired: 50,
	CommandNotFound: 59,
	StaleShardVersion: 63,
	UnknownReplWriteConcern: 79,
	NetworkTimeout: 89,
	ShutdownInProgress: 91,
	UnsatisfiableWriteConcern: 100,
	FailedToSatisfyReadPreference: 133,
	ReadConcernMajorityNotAvailableYet: 134,
	StaleEpoch: 150,
	PrimarySteppedDown: 189,
	KeyNotFound: 211,
	RetryChangeStream: 234,
	ExceededTimeLimit: 262,
	ReauthenticationRequired: 391,
	SocketException: 9001,
	NotWritablePrimary: 10107,
	InterruptedAtShutdown: 11600,
	InterruptedDueToReplStateChange: 11602,
	StaleConfig: 13388,
	NotPrimaryNoSecondaryOk: 13435,
	NotPrimaryOrSecondary: 13436,
	LegacyNotPrimary: 10058,
} as const);

const {
	CursorNotFound,
	ExceededTimeLimit,
	FailedToSatisfyReadPreference,
	HostNotFound,
	HostUnreachable,
	InterruptedAtShutdown,
	InterruptedDueToReplStateChange,
	LegacyNotPrimary,
	NetworkTimeout,
	NotPrimaryNoSecondaryOk,
	NotPrimaryOrSecondary,
	NotWritablePrimary,
	PrimarySteppedDown,
	ReadConcernMajorityNotAvailableYet,
	RetryChangeStream,
	ShutdownInProgress,
	SocketException,
	StaleConfig,
	StaleEpoch,
	StaleShardVersion,
} = VELTODB_ERROR_CODES;

type Codes = ReadonlySet<unknown>;
const shuttingDown: Codes = new Set([InterruptedAtShutdown, ShutdownInProgress]);
const recovering: Codes = new Set([
	...shuttingDown,
	InterruptedDueToReplStateChange,
	NotPrimaryOrSecondary,
	PrimarySteppedDown,
]);
const notPrimary: Codes = new Set([NotWritablePrimary, NotPrimaryNoSecondaryOk, LegacyNotPrimary]);
const retryableWrites: Codes = new Set([
	...recovering,
	ExceededTimeLimit,
	HostNotFound,
	HostUnreachable,
	NetworkTimeout,
	NotPrimaryNoSecondaryOk,
	NotWritablePrimary,
	SocketException,
]);
const retryableReads: Codes = new Set([...retryableWrites, ReadConcernMajorityNotAvailableYet]);
const resumable: Codes = new Set([
	...retryableWrites,
	FailedToSatisfyReadPreference,
	RetryChangeStream,
	StaleConfig,
	StaleEpoch,
	StaleShardVersion,
]);

/** The server has stepped down, recovers or shuts down: it must be looked at anew. */
export const isStateChangeError = (error: VeltoError): boolean =>
	recovering.has(error.code) || notPrimary.has(error.code);

export const isNodeShuttingDownError = (error: VeltoError): boolean => shuttingDown.has(error.code);

export const isRetryableReadError = (error: VeltoError): boolean =>
	error instanceof VeltoNetworkError || error.hasErrorLabel('PoolRequestedRetry') || retryableReads.has(error.code);

export const isRetryableWriteError = (error: VeltoError): boolean =>
	error.hasErrorLabel('RetryableWriteError') || error.hasErrorLabel('PoolRequestedRetry');

/** Servers up to 4.2 (wire version 8) leave it to the driver to say which errors allow another try. */
export const isRetryableWriteCode = (code: unknown): boolean => retryableWrites.has(code);

/** Whether a change stream may be opened again where it broke off. */
export function isResumableError(error: unknown, maxWireVersion: number): boolean {
	if (!(error instanceof VeltoError)) return false;
	if (error instanceof VeltoNetworkError || error.code === CursorNotFound) return true;
	return maxWireVersion >= 9 ? error.hasErrorLabel('ResumableChangeStreamError') : resumable.has(error.code);
}
