import { EJSON } from '@gannet/bson';
import { type FileBackend, FileUserData, type UnreadableRecords, z } from '@gannet/gannet-user-data';
import isUndefined from 'lodash/isUndefined';
import omitBy from 'lodash/omitBy';

const queryProperties = {
	filter: z.any().optional(),
	project: z.any().optional(),
	collation: z.any().optional(),
	sort: z.any().optional(),
	skip: z.number().optional(),
	limit: z.number().optional(),
	/** The changes of a bulk update. */
	update: z.any().optional(),
	/** The same as the user has typed it, with the types of its numbers. */
	updateText: z.string().optional(),
	hint: z.any().optional(),
	/** The options as the user has typed them, by their names: `new Date()` is another moment each time. */
	texts: z.record(z.string(), z.string()).optional(),
};

const date = z.coerce.date<Date | string | number>();

const recentQuerySchema = z.object({
	...queryProperties,
	_id: z.guid(),
	_lastExecuted: date,
	/** The namespace. */
	_ns: z.string(),
	/** The servers that it ran on, between commas. */
	_host: z.string().optional(),
});

const favoriteQuerySchema = recentQuerySchema.extend({
	_name: z.string().min(1),
	_dateSaved: date,
	/** When it got its name. */
	_dateModified: date.optional(),
});

export type QueryProperties = z.output<z.ZodObject<typeof queryProperties>>;
export type RecentQuery = z.output<typeof recentQuerySchema>;
export type FavoriteQuery = z.output<typeof favoriteQuerySchema>;

/**
 * The text of a query's file. Values keep their BSON types, except for those of small numbers. A record would put fields
 * named like numbers first: an index whose key is a Map for that reason has a list of pairs there. JSON has no undefined,
 * and without its condition a filter would find every document: servers take null for it, too.
 */
export function printQuery({ hint, ...query }: QueryProperties): string {
	const given = omitBy({ ...query, hint: hint instanceof Map ? [...hint] : hint }, isUndefined);
	return EJSON.stringify(given, (_name, value) => (value === undefined ? null : value), 2);
}

/** Queries in files of their own. */
class QueryStorage<Query extends RecentQuery, Given extends QueryProperties & { _id: string }> {
	readonly #files: FileUserData<z.ZodType<Query, Given>>;

	constructor(schema: z.ZodType<Query, Given>, subdir: string, backend: FileBackend) {
		this.#files = new FileUserData(schema, {
			subdir,
			backend,
			serialize: printQuery,
			deserialize: EJSON.parse,
		});
	}

	/** Those of one namespace or of all, the last executed one first. What can't be read is left out. */
	async loadAll(namespace?: string): Promise<Query[]> {
		const { data } = await this.#files.readAll().catch(() => ({ data: [] }));
		return data
			.filter(({ _ns }) => !namespace || _ns === namespace)
			.sort((a, b) => b._lastExecuted.getTime() - a._lastExecuted.getTime());
	}

	findUnreadable(): Promise<UnreadableRecords> {
		return this.#files.findUnreadable();
	}

	/** Fails when the query isn't stored afterwards. */
	write(query: Given): Promise<unknown> {
		return this.#files.write(query._id, query, { ignoreErrors: false });
	}

	delete(id: string): Promise<boolean> {
		return this.#files.delete(id);
	}

	/** Changes a query, or begins one if these are all of its attributes. Fails when it couldn't be stored. */
	updateAttributes(id: string, attributes: Partial<Given>): Promise<Query> {
		return this.#files.updateAttributes(id, attributes);
	}
}

const createIdentity = () => ({ _id: crypto.randomUUID(), _lastExecuted: new Date() });

const maxRecentQueries = 30;
/** Characters of a recent query's file. All of them are read whenever a collection is opened. */
const maxRecentLength = 100_000;

export class RecentQueryStorage extends QueryStorage<RecentQuery, z.input<typeof recentQuerySchema>> {
	constructor(backend: FileBackend) {
		super(recentQuerySchema, 'RecentQueries', backend);
	}

	/** The oldest query of all namespaces makes room for it, once it is stored. One with a long pasted list isn't kept. */
	async saveQuery(query: Omit<RecentQuery, '_id' | '_lastExecuted'>): Promise<void> {
		if (printQuery(query).length > maxRecentLength) return;
		const stored = await this.loadAll();
		await this.write({ ...query, ...createIdentity() });
		if (stored.length >= maxRecentQueries) await this.delete(stored[stored.length - 1]._id);
	}
}

export class FavoriteQueryStorage extends QueryStorage<FavoriteQuery, z.input<typeof favoriteQuerySchema>> {
	constructor(backend: FileBackend) {
		super(favoriteQuerySchema, 'FavoriteQueries', backend);
	}

	async saveQuery(query: Omit<FavoriteQuery, '_id' | '_lastExecuted' | '_dateSaved'>): Promise<void> {
		await this.write({ ...query, ...createIdentity(), _dateSaved: new Date() });
	}
}
