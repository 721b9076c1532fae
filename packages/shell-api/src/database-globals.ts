import type { Database } from './database/database';

/** What scripts can name beside `db` and what follows it when it changes. */
export const makeDatabaseGlobals = (_database: Database): Record<string, unknown> => ({});
