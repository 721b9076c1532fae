import type { DataService } from '@gannet/data-service-types';
import type { PluginHelpers } from '@gannet/gannet-app-registry';
import type { CollectionModel, DatabaseModel, LoadStatus } from '@gannet/instance-model';
import throttle from 'lodash/throttle';
import { applyMiddleware, createStore } from 'redux';
import { type ThunkAction, type ThunkDispatch, withExtraArgument } from 'redux-thunk';

export type CollectionRecord = ReturnType<CollectionModel['toJSON']>;

export interface CollectionsState {
	collections: readonly CollectionRecord[];
	collectionsLoadingStatus: { status: LoadStatus; error: string | null };
}

interface CollectionsChanged {
	type: 'gannet-collections/COLLECTIONS_CHANGED';
	status: LoadStatus;
	error: string | null;
	collections: readonly CollectionRecord[];
}

interface Services {
	database: DatabaseModel;
	dataService: DataService;
}

const describeCollections = ({ collectionsStatus, collectionsStatusError, collections }: DatabaseModel) => ({
	status: collectionsStatus,
	error: collectionsStatusError,
	collections: collections.toJSON(),
});

function createCollectionsStore(services: Services) {
	const { collections, ...collectionsLoadingStatus } = describeCollections(services.database);
	const initialState: CollectionsState = { collections, collectionsLoadingStatus };
	return createStore(
		(state: CollectionsState = initialState, action: CollectionsChanged): CollectionsState => {
			if (action.type !== 'gannet-collections/COLLECTIONS_CHANGED') return state;
			const { collections, status, error } = action;
			return { collections, collectionsLoadingStatus: { status, error } };
		},
		applyMiddleware<ThunkDispatch<CollectionsState, Services, CollectionsChanged>>(withExtraArgument(services)),
	);
}

export type CollectionsStore = ReturnType<typeof createCollectionsStore>;

export const refreshCollections =
	(): ThunkAction<void, CollectionsState, Services, CollectionsChanged> =>
	(_dispatch, _getState, { database, dataService }) => {
		// The status of the model tells of a failure.
		database.fetchCollectionsDetails({ dataService, force: true }).catch(() => {});
	};

/** Shows the collections as the database's model has them, at most about three times a second. */
export function activateCollections(services: Services, { on, addCleanup, cleanup }: PluginHelpers) {
	const { database, dataService } = services;
	const store = createCollectionsStore(services);
	const update = throttle(
		() => store.dispatch({ type: 'gannet-collections/COLLECTIONS_CHANGED', ...describeCollections(database) }),
		300,
	);
	addCleanup(update.cancel);
	for (const event of [
		'change:collectionsStatus',
		'change:collections.status',
		'change:collections._id',
		'add:collections',
		'remove:collections',
	]) {
		on(database, event, update);
	}

	const load = () => void database.fetchCollectionsDetails({ dataService }).catch(() => {});
	// A refresh elsewhere may find collections that are new here.
	const loadAdded = throttle(load, 300, { leading: false });
	addCleanup(loadAdded.cancel);
	on(database, 'add:collections', loadAdded);
	load();
	return { store, deactivate: cleanup };
}
