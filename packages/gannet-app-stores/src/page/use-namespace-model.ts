import type { DataService } from '@gannet/data-service-types';
import type { CollectionModel, DatabaseModel, VeltoDBInstance } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { useEffect, useRef, useState } from 'react';

export type NamespaceModel = DatabaseModel | CollectionModel;

export interface NamespaceMemory {
	model?: NamespaceModel;
}

interface Deployment {
	dataService: DataService;
	instance: VeltoDBInstance;
}

function findModel(instance: VeltoDBInstance, namespace: string): NamespaceModel | undefined {
	const { database, collection } = new Namespace(namespace);
	const model = instance.databases.get(database);
	return collection ? model?.collections.get(namespace) : model;
}

/**
 * Gives the model of a database or collection, and loads the lists that lead to it when they aren't there. Falls back to
 * the database when there is no such collection, and to null when there is no such database. One that was shown before is
 * remembered by whoever may show it again: by then the lists may have lost it.
 */
export function useNamespaceModel(
	namespace: string,
	{ dataService, instance }: Deployment,
	onFallback?: (database: string | null) => void,
	memory?: NamespaceMemory,
): NamespaceModel | undefined {
	const [found, setFound] = useState(() => ({ namespace, model: findModel(instance, namespace) ?? memory?.model }));
	// A renamed collection keeps its model, and those who know it by the old name keep it, too.
	const model = found.namespace === namespace ? found.model : findModel(instance, namespace);

	useEffect(() => {
		if (memory && model) memory.model = model;
	}, [memory, model]);

	const latest = useRef({ namespace, onFallback });
	useEffect(() => {
		latest.current = { namespace, onFallback };
	});

	useEffect(() => {
		if (model) return;
		let isShown = true;
		const find = async () => {
			const { database: name, collection } = new Namespace(namespace);
			await instance.fetchDatabases({ dataService }).catch(() => {});
			const database = instance.databases.get(name);
			if (collection) await database?.fetchCollections({ dataService }).catch(() => {});
			const model = findModel(instance, namespace);
			if (model) {
				if (isShown) setFound({ namespace, model });
			} else if (latest.current.namespace === namespace) {
				latest.current.onFallback?.(database ? name : null);
			}
		};
		find();
		return () => {
			isShown = false;
		};
	}, [dataService, instance, model, namespace]);
	return model;
}
