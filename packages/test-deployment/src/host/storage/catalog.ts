import type { Collection } from './collection';

/** All collections and views under their namespaces. A database exists as long as it has one. */
export type Catalog = Map<string, Collection>;

export const databaseOf = (namespace: string) => namespace.slice(0, namespace.indexOf('.'));
export const collectionNameOf = (namespace: string) => namespace.slice(namespace.indexOf('.') + 1);

export const collectionsOf = (catalog: Catalog, database: string) =>
	[...catalog.values()]
		.filter(({ namespace }) => databaseOf(namespace) === database)
		.sort((a, b) => (a.namespace < b.namespace ? -1 : 1));
