import type { DataService } from '@gannet/data-service-types';
import type { CollectionModel, DatabaseModel, VeltoDBInstance } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';
import { useEffect, useRef, useState } from 'react';

export type NamespaceModel = DatabaseModel | CollectionModel;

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
 * the database when there is no such collection, and to null when there is no such database.
 */
export function useNamespaceModel(
	namespace: string,
	{ dataService, instance }: Deployment,
	onFallback?: (database: string | null) => void,
): NamespaceModel | undefined {
	const [found, setFound] = useState(() => ({ namespace, model: findModel(instance, namespace) }));
	// A renamed collection keeps its model, and those who know it by the old name keep it, too.
	const model = found.namespace === namespace ? found.model : findModel(instance, namespace);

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
