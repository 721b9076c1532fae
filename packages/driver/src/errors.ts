import type { Document } from '@gannet/bson';
import type { VeltoErrorLabel } from './error-codes';

const longestMessage = 4000;

/** Cuts a message: they stand in windows and logs, and a server can send one that fills both. */
export const shorten = (message: unknown): string => {
	const text = String(message ?? '');
	return text.length > longestMessage ? `${text.slice(0, longestMessage)}…` : text;
};

/**
 * Every failure that the driver reports. Callers tell them apart by class or by name, so each class states its name as a
 * text of its own: a minified build would change it.
 */
export class VeltoError extends Error {
	static override readonly name: string = 'VeltoError';
	declare code?: number | string;
	declare codeName?: string;
	declare errmsg?: string;
	declare errInfo?: Document;
	declare errorLabels?: string[];

	constructor(message?: string, options?: ErrorOptions) {
		super(shorten(message), options);
	}

	override get name(): string {
		return (this.constructor as typeof VeltoError).name;
	}

	hasErrorLabel(label: VeltoErrorLabel | (string & {})): boolean {
		return this.errorLabels?.includes(label) ?? false;
	}

	addErrorLabel(label: VeltoErrorLabel): void {
		if (!this.hasErrorLabel(label)) this.errorLabels = [...(this.errorLabels ?? []), label];
	}
}

/** What a server says about a failure, in a reply or in one entry of its write errors. */
export interface ServerErrorRecord {
	message?: string;
	errmsg?: string;
	code?: number;
	codeName?: string;
	errInfo?: Document;
	errorLabels?: string[];
	originalError?: unknown;
}

export class VeltoServerError extends VeltoError {
	static override readonly name: string = 'VeltoServerError';
	declare code?: number;
	declare originalError?: unknown;

	constructor(record: ServerErrorRecord) {
		super(record.message || record.errmsg || 'The server reported an error without a message');
		for (const field of ['code', 'codeName', 'errmsg', 'errInfo', 'errorLabels', 'originalError'] as const) {
			if (record[field] !== undefined) Object.assign(this, { [field]: record[field] });
		}
		if (this.errmsg) this.errmsg = shorten(this.errmsg);
	}
}

/** The write took place, but not with the durability that was asked for. */
export class VeltoWriteConcernError extends VeltoServerError {
	static override readonly name = 'VeltoWriteConcernError';
	/** The whole reply: it tells what was written. */
	readonly result: Document;

	constructor(reply: Document) {
		super({ errorLabels: reply.errorLabels, ...reply.writeConcernError });
		this.result = reply;
	}
}

export interface WriteError {
	/** Position of the failed operation in the caller's list. */
	index: number;
	code: number;
	errmsg: string;
	errInfo?: Document;
	/** The server's entry beside the operation that it refused. */
	err: Document & { op: Document };
}

/** Some operations of a bulk write failed; `result` tells what the others did. */
export class VeltoBulkWriteError<Result = Document> extends VeltoServerError {
	static override readonly name = 'VeltoBulkWriteError';
	readonly result: Result;
	readonly writeErrors: WriteError[];

	constructor(record: ServerErrorRecord, result: Result, writeErrors: WriteError[] = []) {
		super(record);
		this.result = result;
		this.writeErrors = writeErrors;
	}
}

/** Some operations of a client-wide bulk write failed. */
export class VeltoClientBulkWriteError<Result = Document> extends VeltoServerError {
	static override readonly name = 'VeltoClientBulkWriteError';
	writeConcernErrors: Document[] = [];
	/** By the position of the operation in the caller's list. */
	writeErrors = new Map<number, { code: number; message: string }>();
	partialResult?: Result;
}

export class VeltoNetworkError extends VeltoError {
	static override readonly name: string = 'VeltoNetworkError';
}
export class VeltoNetworkTimeoutError extends VeltoNetworkError {
	static override readonly name = 'VeltoNetworkTimeoutError';
}

export class VeltoSystemError extends VeltoError {
	static override readonly name: string = 'VeltoSystemError';
	/** What was known of the deployment when the driver gave up. */
	declare reason?: unknown;
}
export class VeltoServerSelectionError extends VeltoSystemError {
	static override readonly name = 'VeltoServerSelectionError';
}

/** A failure that arose in the driver itself. */
export class VeltoDriverError extends VeltoError {
	static override readonly name: string = 'VeltoDriverError';
}
export class VeltoOperationTimeoutError extends VeltoDriverError {
	static override readonly name = 'VeltoOperationTimeoutError';
}

/** The caller used the driver in a way that it doesn't allow. */
export class VeltoAPIError extends VeltoDriverError {
	static override readonly name: string = 'VeltoAPIError';
}
export class VeltoBatchReExecutionError extends VeltoAPIError {
	static override readonly name = 'VeltoBatchReExecutionError';
}
export class VeltoClientBulkWriteExecutionError extends VeltoAPIError {
	static override readonly name = 'VeltoClientBulkWriteExecutionError';
}
export class VeltoCompatibilityError extends VeltoAPIError {
	static override readonly name = 'VeltoCompatibilityError';
}
export class VeltoCursorExhaustedError extends VeltoAPIError {
	static override readonly name = 'VeltoCursorExhaustedError';
}
export class VeltoCursorInUseError extends VeltoAPIError {
	static override readonly name = 'VeltoCursorInUseError';
}
export class VeltoExpiredSessionError extends VeltoAPIError {
	static override readonly name = 'VeltoExpiredSessionError';
}
export class VeltoInvalidArgumentError extends VeltoAPIError {
	static override readonly name = 'VeltoInvalidArgumentError';
}
export class VeltoMissingCredentialsError extends VeltoAPIError {
	static override readonly name = 'VeltoMissingCredentialsError';
}
export class VeltoMissingDependencyError extends VeltoAPIError {
	static override readonly name = 'VeltoMissingDependencyError';
}
export class VeltoNotConnectedError extends VeltoAPIError {
	static override readonly name = 'VeltoNotConnectedError';
}
export class VeltoTailableCursorError extends VeltoAPIError {
	static override readonly name = 'VeltoTailableCursorError';
}
export class VeltoTopologyClosedError extends VeltoAPIError {
	static override readonly name = 'VeltoTopologyClosedError';
}
export class VeltoTransactionError extends VeltoAPIError {
	static override readonly name = 'VeltoTransactionError';
}

/** Something that the driver relies on didn't hold while it ran. */
export class VeltoRuntimeError extends VeltoDriverError {
	static override readonly name: string = 'VeltoRuntimeError';
}
export class VeltoAWSError extends VeltoRuntimeError {
	static override readonly name = 'VeltoAWSError';
}
export class VeltoChangeStreamError extends VeltoRuntimeError {
	static override readonly name = 'VeltoChangeStreamError';
}
export class VeltoClientClosedError extends VeltoRuntimeError {
	static override readonly name = 'VeltoClientClosedError';
}
export class VeltoDecompressionError extends VeltoRuntimeError {
	static override readonly name = 'VeltoDecompressionError';
}
export class VeltoGridFSChunkError extends VeltoRuntimeError {
	static override readonly name = 'VeltoGridFSChunkError';
}
export class VeltoGridFSStreamError extends VeltoRuntimeError {
	static override readonly name = 'VeltoGridFSStreamError';
}
export class VeltoKerberosError extends VeltoRuntimeError {
	static override readonly name = 'VeltoKerberosError';
}
export class VeltoOIDCError extends VeltoRuntimeError {
	static override readonly name: string = 'VeltoOIDCError';
}
export class VeltoAzureError extends VeltoOIDCError {
	static override readonly name = 'VeltoAzureError';
}
export class VeltoGCPError extends VeltoOIDCError {
	static override readonly name = 'VeltoGCPError';
}
export class VeltoParseError extends VeltoRuntimeError {
	static override readonly name = 'VeltoParseError';
}
export class VeltoStalePrimaryError extends VeltoRuntimeError {
	static override readonly name = 'VeltoStalePrimaryError';
}
export class VeltoUnexpectedServerResponseError extends VeltoRuntimeError {
	static override readonly name = 'VeltoUnexpectedServerResponseError';
}

/** A failure of client-side encryption. */
export class VeltoCryptError extends VeltoError {
	static override readonly name: string = 'VeltoCryptError';
}
export class VeltoCryptInvalidArgumentError extends VeltoCryptError {
	static override readonly name = 'VeltoCryptInvalidArgumentError';
}
export class VeltoCryptKMSRequestNetworkTimeoutError extends VeltoCryptError {
	static override readonly name = 'VeltoCryptKMSRequestNetworkTimeoutError';
}
export class VeltoCryptAzureKMSRequestError extends VeltoCryptError {
	static override readonly name = 'VeltoCryptAzureKMSRequestError';
	declare readonly body?: Document;

	constructor(message: string, body?: Document) {
		super(message);
		if (body) this.body = body;
	}
}
export class VeltoCryptCreateDataKeyError extends VeltoCryptError {
	static override readonly name = 'VeltoCryptCreateDataKeyError';
	readonly encryptedFields: Document;

	constructor(encryptedFields: Document, { cause }: { cause: Error }) {
		super(`Unable to complete creating data keys: ${cause.message}`, { cause });
		this.encryptedFields = encryptedFields;
	}
}
export class VeltoCryptCreateEncryptedCollectionError extends VeltoCryptError {
	static override readonly name = 'VeltoCryptCreateEncryptedCollectionError';
	readonly encryptedFields: Document;

	constructor(encryptedFields: Document, { cause }: { cause: Error }) {
		super(`Unable to create collection: ${cause.message}`, { cause });
		this.encryptedFields = encryptedFields;
	}
}
