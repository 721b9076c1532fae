import { isRetryableWriteCode } from './error-codes';
import {
	VeltoClientClosedError,
	VeltoNetworkError,
	VeltoOperationTimeoutError,
	VeltoServerError,
	VeltoWriteConcernError,
} from './errors';

/**
 * What a write may have done though it has failed: all of it, as no answer came, or a part, as it goes from one document to
 * the next.
 */
export type WriteEffect = 'unsure' | 'part';

/** The error of a write, which says what may have been done all the same. */
export interface FailedWrite extends Error {
	effect?: WriteEffect;
}

const sentences: { readonly [Effect in WriteEffect]: string } = {
	unsure: 'The server may have done it all the same.',
	part: 'A part of it may have been done before.',
};

/** The message of an error and, behind it, what may have been done. */
export const describeFailure = ({ message, effect }: Pick<FailedWrite, 'message' | 'effect'>): string =>
	effect ? `${message.replace(/[^.!?]$/, '$&.')} ${sentences[effect]}` : message;

/**
 * How a write goes: all at once, or step by step, from one document to the next. Expressions are computed for each document:
 * what is wrong with them may show after the first ones have been written.
 */
export type Writing = 'at once' | 'step by step' | 'by expressions';

/** Notes on the error of a write what may have been done. The driver does it by itself, except for commands that its caller has composed. */
export function noteEffect(error: FailedWrite, writing: Writing = 'at once'): void {
	const effect = error.effect ?? getEffect(error, writing);
	if (effect) error.effect = effect;
}

/**
 * For the failure of a second attempt, when the first one got no answer: notes that the first may have succeeded, unless the
 * server has looked whether it has.
 */
export function noteRepetition(error: FailedWrite): void {
	const hasLooked =
		error instanceof VeltoServerError && !isRetryableWriteCode(error.code) && !refusedUnseen.has(Number(error.code));
	if (!hasLooked) error.effect = 'unsure';
}

export function getEffect(error: unknown, writing: Writing): WriteEffect | undefined {
	// Its cause is what was under way when the time was over. If nothing had been sent, there is none.
	if (error instanceof VeltoOperationTimeoutError) return getEffect(error.cause, writing);
	if (error instanceof VeltoNetworkError) return error.hasErrorLabel('PoolRequestedRetry') ? undefined : 'unsure';
	if (error instanceof VeltoClientClosedError || error instanceof VeltoWriteConcernError) return 'unsure';
	const isPart = writing !== 'at once' && error instanceof VeltoServerError && !isRefusal(error, writing);
	return isPart ? 'part' : undefined;
}

/** Whether the server has refused a write before it began with it. */
function isRefusal({ code, message }: VeltoServerError, writing: Writing): boolean {
	// Expressions take patterns, units and types from the documents, and fail at them as at the command.
	const isAboutCommand = writing === 'step by step';
	switch (Number(code)) {
		case 2: // BadValue, which is also said of the values in a document
			return /^unknown |hint provided/.test(message) || (isAboutCommand && /^(Unknown |\$)/.test(message));
		case 9: // FailedToParse
		case 51091: // an invalid regular expression
			return isAboutCommand;
		default:
			return refusals.has(Number(code));
	}
}

/** With these a server refuses any command before it begins with it. */
const refusals: ReadonlySet<number> = new Set([
	13, // Unauthorized
	18, // AuthenticationFailed
	20, // IllegalOperation
	26, // NamespaceNotFound
	40, // ConflictingUpdateOperators
	59, // CommandNotFound
	72, // InvalidOptions
	73, // InvalidNamespace
	115, // CommandNotSupported
	166, // CommandNotSupportedOnView
	168, // InvalidPipelineOperator
	391, // ReauthenticationRequired
	8000, // a limit of the cloud service, such as its space
	10107, // NotWritablePrimary
	13435, // NotPrimaryNoSecondaryOk
	40324, // an unknown stage
	51183, // $merge finds documents by fields without a unique index
	6_371_202, // the server takes only one document at a time
]);

/** With these a server refuses a repeated write before it looks whether it has been done. */
const refusedUnseen: ReadonlySet<number> = new Set([
	13, // Unauthorized
	18, // AuthenticationFailed
	50, // MaxTimeMSExpired
	217, // IncompleteTransactionHistory
	225, // TransactionTooOld
	391, // ReauthenticationRequired
	8000, // a limit of the cloud service, such as its space
	11601, // Interrupted
]);
