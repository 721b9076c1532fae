import { CommonErrors, VeltoshInvalidInputError, VeltoshRuntimeError } from '@gannet/shell-errors';

export const invalidArgument = (message: string) => new VeltoshInvalidInputError(message, CommonErrors.InvalidArgument);
export const commandFailed = (message: string) => new VeltoshRuntimeError(message, CommonErrors.CommandFailed);

export const hasCodeName = (error: unknown, codeName: string): boolean =>
	(error as { codeName?: unknown } | null)?.codeName === codeName;

/** Gives what a call gives. When the server doesn't know its command, the error says more. */
export async function explainMissingCommand<T>(call: Promise<T>, explanation: string): Promise<T> {
	try {
		return await call;
	} catch (error) {
		if (hasCodeName(error, 'CommandNotFound')) (error as Error).message += explanation;
		throw error;
	}
}
