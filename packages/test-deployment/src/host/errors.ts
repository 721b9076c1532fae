import type { Document } from '@gannet/bson';

const codes = {
	InternalError: 1,
	BadValue: 2,
	FailedToParse: 9,
	UserNotFound: 11,
	Unauthorized: 13,
	TypeMismatch: 14,
	ProtocolError: 17,
	AuthenticationFailed: 18,
	IllegalOperation: 20,
	NamespaceNotFound: 26,
	IndexNotFound: 27,
	PathNotViable: 28,
	ConflictingUpdateOperators: 40,
	CursorNotFound: 43,
	NamespaceExists: 48,
	MaxTimeMSExpired: 50,
	CommandNotFound: 59,
	ImmutableField: 66,
	CannotCreateIndex: 67,
	IndexAlreadyExists: 68,
	InvalidOptions: 72,
	InvalidNamespace: 73,
	NoReplicationEnabled: 76,
	IndexOptionsConflict: 85,
	IndexKeySpecsConflict: 86,
	OperationFailed: 96,
	WriteConflict: 112,
	DocumentValidationFailure: 121,
	CommandNotSupportedOnView: 166,
	InvalidPipelineOperator: 168,
	CannotIndexParallelArrays: 171,
	InvalidIndexSpecificationOption: 197,
	KeyNotFound: 211,
	TransactionTooOld: 225,
	CursorKilled: 237,
	NotImplemented: 238,
	SnapshotTooOld: 239,
	ConversionFailure: 241,
	NoSuchTransaction: 251,
	TransactionCommitted: 256,
	OperationNotSupportedInTransaction: 263,
	NotWritablePrimary: 10107,
	BSONObjectTooLarge: 10334,
	DuplicateKey: 11000,
	InterruptedAtShutdown: 11600,
	Interrupted: 11601,
	NotPrimaryNoSecondaryOk: 13435,
} as const;

const names = new Map<number, string>(Object.entries(codes).map(([name, code]) => [code, name]));

type CodeName = keyof typeof codes;

/** A refusal that the client reads. Failures without a name of their own are known by their number alone. */
export class CommandError extends Error {
	readonly code: number;
	readonly codeName: string;
	/** More fields of the reply or write error: `errInfo`, `errorLabels`, `keyPattern`, … */
	readonly details: Document;

	constructor(code: CodeName | number, message: string, details: Document = {}) {
		super(message);
		this.name = 'CommandError';
		this.code = typeof code === 'number' ? code : codes[code];
		this.codeName = names.get(this.code) ?? `Location${this.code}`;
		this.details = details;
	}
}

/** The client may run the whole transaction again. */
export const transient = { errorLabels: ['TransientTransactionError'] };

export const writeConflict = () =>
	new CommandError('WriteConflict', 'Write conflict: another operation has changed the same document.', transient);
