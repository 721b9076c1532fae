import type { DataService } from '@gannet/data-service-types';
import type { PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import { type CollectionModel, type DatabaseModel, followModel, type LoadStatus } from '@gannet/instance-model';
import throttle from 'lodash/throttle';

export type CollectionRecord = ReturnType<CollectionModel['toJSON']>;

interface CollectionsState {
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

function reduce(state: CollectionsState, action: CollectionsChanged): CollectionsState {
	if (action.type !== 'gannet-collections/COLLECTIONS_CHANGED') return state;
	const { collections, status, error } = action;
	return { collections, collectionsLoadingStatus: { status, error } };
}

export const collectionsStore = createFeatureStore<CollectionsState, Services, CollectionsChanged>(reduce);

const describeCollections = ({ collectionsStatus, collectionsStatusError, collections }: DatabaseModel) => ({
	status: collectionsStatus,
	error: collectionsStatusError,
	collections: collections.toJSON(),
});

export const refreshCollections =
	(): FeatureThunk<void, CollectionsState, Services, CollectionsChanged> =>
	(_dispatch, _getState, { database, dataService }) => {
		// The status of the model tells of a failure.
		database.fetchCollectionsDetails({ dataService, force: true }).catch(() => {});
	};

/** Shows the collections as the database's model has them. */
export function activateCollections(services: Services, { on, addCleanup, cleanup }: PluginHelpers) {
	const { database, dataService } = services;
	const { collections, ...collectionsLoadingStatus } = describeCollections(database);
	const { store, context } = collectionsStore.activate({ collections, collectionsLoadingStatus }, services);
	addCleanup(
		followModel(
			database,
			{
				atOnce: ['change:collectionsStatus'],
				throttled: ['change:collections.status', 'change:collections._id', 'add:collections', 'remove:collections'],
			},
			() => store.dispatch({ type: 'gannet-collections/COLLECTIONS_CHANGED', ...describeCollections(database) }),
		),
	);

	const load = () => void database.fetchCollectionsDetails({ dataService }).catch(() => {});
	// A refresh elsewhere may find collections that are new here.
	const loadAdded = throttle(load, 300, { leading: false });
	addCleanup(loadAdded.cancel);
	on(database, 'add:collections', loadAdded);
	load();
	return { store, context, deactivate: cleanup };
}
