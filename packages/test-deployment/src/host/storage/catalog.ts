/*
 * Files collections under their namespaces and reports drops and renames to the change log.
 * Databases aren't stored but derived from the namespaces, so a collection's `namespace` must
 * agree with its key in the map.
 */
import type { ChangeLog } from './change-log';
import type { Collection } from './collection';

/** All collections and views under their namespaces. A database exists as long as it has one. */
export class Catalog extends Map<string, Collection> {
	constructor(readonly changes: ChangeLog) {
		super();
	}

	add(collection: Collection) {
		collection.log = this.changes;
		this.set(collection.namespace, collection);
	}

	/** All that there is at this moment. */
	copies(): Map<string, Collection> {
		return new Map([...this].map(([namespace, collection]) => [namespace, collection.copy()]));
	}

	drop(namespace: string) {
		this.delete(namespace);
		this.changes.add({ kind: 'drop', namespace });
	}

	rename(collection: Collection, to: string) {
		// Removing and logging need the old namespace, so both come before it is overwritten;
		// `add` then files the collection under the new one.
		this.delete(collection.namespace);
		this.changes.add({ kind: 'rename', namespace: collection.namespace, to });
		collection.namespace = to;
		this.add(collection);
	}

	databases(): string[] {
		return [...new Set([...this.keys()].map(databaseOf))].sort();
	}

	collectionsOf(database: string): Collection[] {
		const own = [...this.values()].filter(({ namespace }) => databaseOf(namespace) === database);
		return own.sort((a, b) => (a.namespace < b.namespace ? -1 : 1));
	}
}

/**
 * Splits at the first dot: 'shop.orders.old' is collection 'orders.old' in database 'shop'.
 */
export const databaseOf = (namespace: string) => namespace.split('.', 1)[0] as string;
export const collectionNameOf = (namespace: string) => namespace.slice(namespace.indexOf('.') + 1);
