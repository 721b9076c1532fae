/*
 * Mirrors the databases of an instance model into a store of plain records. Activation copies what
 * the model holds, subscribes to its events and only then starts loading. The results arrive
 * through those events, not through the promise of the load.
 */
import type { DataService } from '@gannet/data-service-types';
import type { PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore } from '@gannet/gannet-app-registry/page';
import {
	type DatabaseModel,
	fetchEach,
	followModel,
	type LoadStatus,
	type VeltoDBInstance,
} from '@gannet/instance-model';

export type DatabaseRecord = ReturnType<DatabaseModel['toJSON']>;

interface DatabasesState {
	databases: readonly DatabaseRecord[];
	databasesLoadingStatus: { status: LoadStatus; error: string | null };
	isGenuineVeltoDB: boolean;
}

type DatabasesAction =
	| {
			type: 'databases-workspaces/databases-changed';
			status: LoadStatus;
			error: string | null;
			databases: readonly DatabaseRecord[];
	  }
	| { type: 'databases-workspace/instance-changed'; isGenuineVeltoDB: boolean };

function reduce(state: DatabasesState, action: DatabasesAction): DatabasesState {
	switch (action.type) {
		case 'databases-workspaces/databases-changed': {
			const { databases, status, error } = action;
			return { ...state, databases, databasesLoadingStatus: { status, error } };
		}
		case 'databases-workspace/instance-changed':
			return { ...state, isGenuineVeltoDB: action.isGenuineVeltoDB };
		default:
			return state;
	}
}

export const databasesStore = createFeatureStore<DatabasesState, undefined, DatabasesAction>(reduce);

/**
 * Converts the models with `toJSON`, so the state holds plain records instead of models that go on
 * changing.
 */
const describeDatabases = ({ databasesStatus, databasesStatusError, databases }: VeltoDBInstance) => ({
	status: databasesStatus,
	error: databasesStatusError,
	databases: databases.toJSON() as DatabaseRecord[],
});

/** Shows the databases as the instance's model has them. */
export function activateDatabases(
	{ instance, dataService }: { instance: VeltoDBInstance; dataService: DataService },
	{ on, addCleanup, signal, cleanup }: PluginHelpers,
) {
	const { databases, ...databasesLoadingStatus } = describeDatabases(instance);
	const { store, context } = databasesStore.activate(
		{ databases, databasesLoadingStatus, isGenuineVeltoDB: instance.genuineVeltoDB.isGenuine },
		undefined,
	);
	// The status of the whole list is passed on at once. Events of single databases are throttled,
	// as loading many of them would otherwise rebuild the full list each time.
	addCleanup(
		followModel(
			instance,
			{
				atOnce: ['change:databasesStatus'],
				throttled: ['change:databases.status', 'add:databases', 'remove:databases'],
			},
			() => store.dispatch({ type: 'databases-workspaces/databases-changed', ...describeDatabases(instance) }),
		),
	);
	// Needs a listener of its own, because the action above doesn't carry this flag.
	on(instance, 'change:genuineVeltoDB.isGenuine', () =>
		store.dispatch({
			type: 'databases-workspace/instance-changed',
			isGenuineVeltoDB: instance.genuineVeltoDB.isGenuine,
		}),
	);

	// The order matters: the first step fills `instance.databases`, over which the second one goes
	// to fetch the details.
	const load = async () => {
		await instance.fetchDatabases({ dataService });
		await fetchEach(instance.databases, database => database.fetch({ dataService }), signal);
	};
	// Not awaited, so the store is returned with whatever the model already knew.
	load().catch(() => {}); // a failure is told by the status of the model
	return { store, context, deactivate: cleanup };
}
