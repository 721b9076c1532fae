import type { Document } from '@gannet/bson';
import type { Db, OperationOptions } from '@gannet/driver/host';

/** Any member of a replica set may answer, unless the user wants it otherwise. */
export const runCommand = (db: Db, command: Document, options?: OperationOptions): Promise<Document> =>
	db.command(command, { readPreference: db.readPreference ?? 'primaryPreferred', ...options });
