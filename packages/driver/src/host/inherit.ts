import type { Document } from '@gannet/bson';
import { ReadPreference, type ReadPreferenceLike } from '../read-preference';
import { type BSONOptions, pluckBSONSerializeOptions } from './bson-options';
import { ReadConcern, type ReadConcernLike, WriteConcern, type WriteConcernLike } from './concerns';
import type { ClientSession } from './session';

/** What a database or collection is made with: what its calls go by unless they say otherwise. */
export interface DbOptions extends BSONOptions {
	readPreference?: ReadPreferenceLike;
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
	timeoutMS?: number;
}

/** The same in the form in which operations need it. */
export interface Inherited extends BSONOptions {
	readPreference?: ReadPreference;
	readConcern?: ReadConcern;
	writeConcern?: WriteConcern;
	timeoutMS?: number;
}

export const inheritable = (options: DbOptions): Inherited => ({
	...pluckBSONSerializeOptions(options),
	readPreference: ReadPreference.from(options.readPreference),
	readConcern: ReadConcern.from(options.readConcern),
	writeConcern: WriteConcern.from(options.writeConcern),
	timeoutMS: options.timeoutMS,
});

/** The options of a call over the inherited ones; an option given as undefined counts as not given. */
export function inherit<Options extends object>(inherited: Inherited, options?: Options): Options {
	// assigned and not spread, as in the other steps of every operation: a spread object that gets further fields costs
	// a hundred times as much
	const merged: Document = Object.assign({}, inherited);
	const { session } = (options ?? {}) as { session?: ClientSession };
	if (session?.inTransaction()) {
		// a transaction has been given its own when it began
		delete merged.readConcern;
		delete merged.writeConcern;
		merged.readPreference = session.transaction.readPreference;
		merged.transaction = session.transaction;
	}
	for (const name in options) if (options[name] !== undefined) merged[name] = options[name];
	return merged as Options;
}
