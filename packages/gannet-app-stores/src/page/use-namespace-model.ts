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

const listEvents = ['add:databases', 'add:collections'];

function findModel(instance: VeltoDBInstance, namespace: string): NamespaceModel | undefined {
	const { database, collection } = new Namespace(namespace);
	const model = instance.databases.get(database);
	return collection ? model?.collections.get(namespace) : model;
}

interface FoundNamespace {
	model?: NamespaceModel;
	/** Why nobody knows whether there is such a namespace. */
	error?: string;
	retry(): void;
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
): FoundNamespace {
	const [error, setError] = useState<string>();
	const [attempt, setAttempt] = useState(0);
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
		const look = () => {
			const model = findModel(instance, namespace);
			if (model && isShown) setFound({ namespace, model });
			return model;
		};
		const find = async () => {
			const { database: name, collection } = new Namespace(namespace);
			await instance.fetchDatabases({ dataService });
			const database = instance.databases.get(name);
			if (collection) await database?.fetchCollections({ dataService });
			if (!look() && latest.current.namespace === namespace) latest.current.onFallback?.(database ? name : null);
		};
		setError(undefined);
		find().catch(({ message }: Error) => {
			if (!isShown || look()) return;
			setError(message);
			// The model is looked for again with each new list, which somebody else may have loaded.
			for (const event of listEvents) instance.on(event, look);
		});
		return () => {
			isShown = false;
			for (const event of listEvents) instance.removeListener(event, look);
		};
	}, [dataService, instance, model, namespace, attempt]);
	return { model, error: model ? undefined : error, retry: () => setAttempt(attempt + 1) };
}
