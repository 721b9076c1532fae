import type { DataService } from '@gannet/data-service-types';
import type { PluginHelpers } from '@gannet/gannet-app-registry';
import { type DatabaseModel, fetchEach, type LoadStatus, type VeltoDBInstance } from '@gannet/instance-model';
import throttle from 'lodash/throttle';
import { createStore } from 'redux';

export type DatabaseRecord = ReturnType<DatabaseModel['toJSON']>;

export interface DatabasesState {
	databases: readonly DatabaseRecord[];
	databasesLoadingStatus: { status: LoadStatus; error: string | null };
	instance: { isGenuineVeltoDB: boolean };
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
			return { ...state, instance: { isGenuineVeltoDB: action.isGenuineVeltoDB } };
		default:
			return state;
	}
}

const describeDatabases = ({ databasesStatus, databasesStatusError, databases }: VeltoDBInstance) => ({
	status: databasesStatus,
	error: databasesStatusError,
	databases: databases.toJSON() as DatabaseRecord[],
});

/** Shows the databases as the instance's model has them, at most about three times a second. */
export function activateDatabases(
	{ instance, dataService }: { instance: VeltoDBInstance; dataService: DataService },
	{ on, addCleanup, cleanup }: PluginHelpers,
) {
	const { databases, ...databasesLoadingStatus } = describeDatabases(instance);
	const initialState: DatabasesState = {
		databases,
		databasesLoadingStatus,
		instance: { isGenuineVeltoDB: instance.genuineVeltoDB.isGenuine },
	};
	const store = createStore((state: DatabasesState = initialState, action: DatabasesAction) => reduce(state, action));

	const update = throttle(
		() => store.dispatch({ type: 'databases-workspaces/databases-changed', ...describeDatabases(instance) }),
		300,
	);
	addCleanup(update.cancel);
	for (const event of ['change:databasesStatus', 'change:databases.status', 'add:databases', 'remove:databases']) {
		on(instance, event, update);
	}
	on(instance, 'change:genuineVeltoDB.isGenuine', () =>
		store.dispatch({
			type: 'databases-workspace/instance-changed',
			isGenuineVeltoDB: instance.genuineVeltoDB.isGenuine,
		}),
	);

	const load = async () => {
		await instance.fetchDatabases({ dataService });
		await fetchEach(instance.databases, database => database.fetch({ dataService }));
	};
	load().catch(() => {}); // the status of the model tells of a failure
	return { store, deactivate: cleanup };
}
