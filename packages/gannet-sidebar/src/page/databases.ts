import type { CollectionModel, LoadStatus, VeltoDBInstance } from '@gannet/instance-model';
import { shallowEqual } from 'react-redux';

export interface SidebarCollection extends Pick<CollectionModel, 'name' | 'type' | 'sourceName'> {
	/** The namespace. */
	_id: string;
	/** Known from the user's privileges only. */
	isNonExistent: boolean;
}

export interface SidebarDatabase {
	name: string;
	collectionsStatus: LoadStatus;
	/** Known before the collections are. */
	collectionsLength: number;
	isNonExistent: boolean;
	collections: readonly SidebarCollection[];
}

/**
 * Gives a function that copies the databases of a deployment. Whatever is as it was is the same record or list again, so
 * that nobody draws it anew: statistics change all the time, and the tree shows none.
 */
export function createDatabasesReader(instance: VeltoDBInstance): () => readonly SidebarDatabase[] {
	const copies = new WeakMap<object, object>();
	const keep = <Copy extends object>(model: object, copy: Copy): Copy => {
		const before = copies.get(model) as Copy | undefined;
		if (before && shallowEqual(before, copy)) return before;
		copies.set(model, copy);
		return copy;
	};
	return () => {
		const databases = instance.databases.map(database => {
			const { name, collectionsStatus, collectionsLength, is_non_existent, collections: models } = database;
			const collections = models.map(model => {
				const { _id, name, type, sourceName, is_non_existent } = model;
				return keep(model, { _id, name, type, sourceName, isNonExistent: Boolean(is_non_existent) });
			});
			const isNonExistent = Boolean(is_non_existent);
			return keep(database, {
				name,
				collectionsStatus,
				collectionsLength,
				isNonExistent,
				collections: keep(models, collections),
			});
		});
		return keep(instance, databases);
	};
}
