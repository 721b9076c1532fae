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

/** Errors of writes say it beside their message. */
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

/** Notes on the error of a write what may have been done. The driver does so itself, but for commands of the caller's own. */
export function noteEffect(error: FailedWrite, isStepwise = false): void {
	const effect = getEffect(error, isStepwise);
	if (effect) error.effect = effect;
}

function getEffect(error: unknown, isStepwise: boolean): WriteEffect | undefined {
	// Where the time was over before anything was sent, there is no cause.
	if (error instanceof VeltoOperationTimeoutError) return getEffect(error.cause, isStepwise);
	if (error instanceof VeltoNetworkError) return error.hasErrorLabel('PoolRequestedRetry') ? undefined : 'unsure';
	if (error instanceof VeltoClientClosedError || error instanceof VeltoWriteConcernError) return 'unsure';
	const isPart = isStepwise && error instanceof VeltoServerError && !refusals.has(error.code);
	return isPart ? 'part' : undefined;
}

/** With these a server refuses a command before it begins with it. */
const refusals: ReadonlySet<unknown> = new Set([
	9, // FailedToParse
	13, // Unauthorized
	20, // IllegalOperation
	26, // NamespaceNotFound
	40, // ConflictingUpdateOperators
	59, // CommandNotFound
	72, // InvalidOptions
	73, // InvalidNamespace
	115, // CommandNotSupported
	166, // CommandNotSupportedOnView
	168, // InvalidPipelineOperator
	10107, // NotWritablePrimary
	13435, // NotPrimaryNoSecondaryOk
	40324, // an unknown stage
]);
