import { isValidCollectionName } from '../helpers/arguments';

/**
 * Gives an object the members that it lacks: a database its collections, and a collection those whose names begin with its
 * own and a dot. Members come first, so a collection "stats" isn't found this way.
 */
export function withCollections<T extends object>(object: T, find: (name: string) => unknown): T {
	return new Proxy(object, {
		get(target, name) {
			if (name in target) return Reflect.get(target, name);
			if (typeof name === 'symbol' || name.startsWith('_') || !isValidCollectionName(name)) return undefined;
			return find(name);
		},
	});
}
