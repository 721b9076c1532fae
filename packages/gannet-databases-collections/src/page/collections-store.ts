/*
 * Mirrors the collections of one database model into a store for the page. Data flows one way:
 * fetches change the model, the model's events trigger a new description of it, and the reducer
 * puts that into the state. Neither the refresh nor the loading on activation dispatches a result
 * itself.
 */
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

/**
 * Carries a full description of the model rather than a difference, so a skipped event loses
 * nothing once a later one arrives.
 */
interface CollectionsAction {
	type: 'gannet-collections/COLLECTIONS_CHANGED';
	status: LoadStatus;
	error: string | null;
	collections: readonly CollectionRecord[];
}

interface Services {
	database: DatabaseModel;
	dataService: DataService;
	/** Aborted with the tab. */
	signal: AbortSignal;
}

function reduce(state: CollectionsState, action: CollectionsAction): CollectionsState {
	switch (action.type) {
		case 'gannet-collections/COLLECTIONS_CHANGED': {
			const { collections, status, error } = action;
			// Status and error are replaced together, so an old error doesn't outlive the status
			// it came with.
			return { ...state, collections, collectionsLoadingStatus: { status, error } };
		}
		default:
			return state;
	}
}

export const collectionsStore = createFeatureStore<CollectionsState, Services, CollectionsAction>(reduce);

/**
 * Used for the first state and for each update, which keeps the two in the same form. `toJSON`
 * turns the collection models into records for the store.
 */
const describeCollections = ({ collectionsStatus, collectionsStatusError, collections }: DatabaseModel) => ({
	status: collectionsStatus,
	error: collectionsStatusError,
	collections: collections.toJSON(),
});

/**
 * Unlike the load on activation, this passes `force`, as the user asks for fresh details.
 */
export const refreshCollections =
	(): FeatureThunk<void, CollectionsState, Services, CollectionsAction> =>
	(_dispatch, _getState, { database, dataService, signal }) => {
		// A failure is told by the status of the model.
		database.fetchCollectionsDetails({ dataService, signal, force: true }).catch(() => {});
	};

/** Shows the collections as the database's model has them. */
export function activateCollections(
	{ database, dataService }: Pick<Services, 'database' | 'dataService'>,
	{ on, addCleanup, signal, cleanup }: PluginHelpers,
) {
	// The model may already hold collections, so the store starts with these instead of an empty
	// list.
	const { collections, ...collectionsLoadingStatus } = describeCollections(database);
	const { store, context } = collectionsStore.activate(
		{ collections, collectionsLoadingStatus },
		{ database, dataService, signal },
	);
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

	// Rejections are swallowed here too, which also covers a fetch that rejects because the tab's
	// signal was aborted.
	const load = () => void database.fetchCollectionsDetails({ dataService, signal }).catch(() => {});
	// A refresh elsewhere may find collections that are new here.
	const loadAdded = throttle(load, 300, { leading: false });
	// A call may still be waiting when the tab closes, and would otherwise start a fetch up to 300
	// ms later.
	addCleanup(loadAdded.cancel);
	// Adding many collections fires one event for each. With no leading call, 50 events within 100
	// ms lead to a single load, 300 ms after the first.
	on(database, 'add:collections', loadAdded);
	// Comes last, so that the listeners are in place for whatever the fetch changes in the model.
	load();
	return { store, context, deactivate: cleanup };
}
