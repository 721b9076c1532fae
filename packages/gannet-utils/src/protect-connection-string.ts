import { redactConnectionString } from '@gannet/connection-string';

/** A connection string as the user's preference lets it be seen. */
export const maybeProtectConnectionString = (protect: boolean, connectionString: string): string =>
	protect ? redactConnectionString(connectionString) : connectionString;
