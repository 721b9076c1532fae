import { CommonErrors, VeltoshUnimplementedError } from '@gannet/shell-errors';

/** Refuses what needs objects that the shell doesn't have yet. */
export function notAvailable(feature: string): never {
	throw new VeltoshUnimplementedError(`${feature} are not available in this shell yet`, CommonErrors.NotImplemented);
}
