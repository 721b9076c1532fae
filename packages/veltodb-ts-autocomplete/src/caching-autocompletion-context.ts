/*
 * Wraps a context so that its asynchronous questions are answered from memory until their time is
 * up. The current database and connection are passed through uncached, since a switch must be
 * noticed at once.
 */
import type { AutocompletionContext } from '@gannet/shell-api';

/** In seconds. */
interface CacheOptions {
	databaseCollectionsTTL?: number;
	collectionSchemaTTL?: number;
}

const defaultTTL = 180;

/** Keeps what was asked of a deployment for a while: each question costs it a request, and some of them an analysis. */
export function cacheAutocompletionContext(
	context: AutocompletionContext & { cacheOptions?: CacheOptions },
	now = () => performance.now(),
): AutocompletionContext {
	const { databaseCollectionsTTL = defaultTTL, collectionSchemaTTL = defaultTTL } = context.cacheOptions ?? {};
	const cache = new Map<string, { value: unknown; end: number }>();

	async function keep<T>(key: string[], ttl: number, ask: () => Promise<T>): Promise<T> {
		// JSON keeps the parts apart: `['a', 'b,c']` and `['a,b', 'c']` get different keys, which
		// a plain join with commas wouldn't give them.
		const name = JSON.stringify(key);
		const known = cache.get(name);
		if (known && known.end > now()) return known.value as T;
		// If this fails, nothing is stored and the next call asks again.
		const value = await ask();
		// Time runs from the arrival of the answer. `now` counts milliseconds, so 180 seconds end
		// 180000 later.
		cache.set(name, { value, end: now() + ttl * 1000 });
		return value;
	}

	return {
		currentDatabaseAndConnection: () => context.currentDatabaseAndConnection(),
		databasesForConnection: id =>
			keep(['databases', id], databaseCollectionsTTL, () => context.databasesForConnection(id)),
		collectionsForDatabase: (...place) =>
			keep(['collections', ...place], databaseCollectionsTTL, () => context.collectionsForDatabase(...place)),
		schemaInformationForCollection: (...place) =>
			keep(['schema', ...place], collectionSchemaTTL, () => context.schemaInformationForCollection(...place)),
	};
}
