import type { Database } from './database/database';
import { ReplicaSet } from './replica-set';
import { Shard } from './shard';
import { Streams } from './streams';

/** What scripts can name beside `db` and what follows it when it changes. */
export const makeDatabaseGlobals = (database: Database): Record<string, unknown> => ({
	rs: new ReplicaSet(database),
	sh: new Shard(database),
	sp: Streams.newInstance(database),
});
