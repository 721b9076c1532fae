import { ShellApiErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { Database } from './database/database';

const refuse = (): never => {
	throw new VeltoshInvalidInputError('No connected database', ShellApiErrors.NotConnected);
};

const noConnection = new Proxy({}, { get: refuse });

/** Stands for the current database in a shell without a connection: whatever is asked of it fails. */
export const noConnectionDatabase = new Proxy({} as Database, {
	get: (_, name) => (name === '_velto' ? noConnection : refuse()),
});
