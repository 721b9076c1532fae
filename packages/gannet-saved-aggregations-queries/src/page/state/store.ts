/*
 * Joins the slices for the list, the opening and the renaming of saved items into one feature
 * store, and sets which services their thunks can use. Each action passes through all three
 * reducers, so a slice may react to an action of another. The store has to be activated with a
 * first state and the services, which thunks then receive as their third argument.
 */
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import type { closeToast, openToast } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { FavoriteQueryStorage, PipelineStorage } from '@gannet/my-queries-storage/page';
import { type EditItemAction, type EditItemState, initialEditItem, reduceEditItem } from './edit-item';
import { initialOpenItem, type OpenItemAction, type OpenItemState, reduceOpenItem } from './open-item';
import { initialSavedItems, reduceSavedItems, type SavedItemsAction, type SavedItemsState } from './saved-items';

export interface MyQueriesState {
	savedItems: SavedItemsState;
	openItem: OpenItemState;
	editItem: EditItemState;
}

export type MyQueriesAction = SavedItemsAction | OpenItemAction | EditItemAction;

/**
 * Narrowed to the methods that are needed, so a test can pass small objects in place of whole
 * services.
 */
interface MyQueriesServices {
	connections: Pick<ConnectionsService, 'getConnectionById' | 'getDataServiceForConnection'>;
	instancesManager: Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>;
	logger: Pick<Logger, 'log' | 'veltoLogId'>;
	track: TrackFunction;
	workspaces: Pick<WorkspacesService, 'openCollectionWorkspace'>;
	openToast: typeof openToast;
	closeToast: typeof closeToast;
	/** Without these there are no such items. */
	pipelineStorage?: PipelineStorage;
	/**
	 * `fetchItems` takes an absent storage for an empty one.
	 */
	queryStorage?: FavoriteQueryStorage;
}

export type MyQueriesThunk<Result = void> = FeatureThunk<Result, MyQueriesState, MyQueriesServices, MyQueriesAction>;

export const initialState: MyQueriesState = {
	savedItems: initialSavedItems,
	openItem: initialOpenItem,
	editItem: initialEditItem,
};

/**
 * The outer object is new after each action, but a slice whose reducer returns its old state keeps
 * its identity.
 */
export const myQueriesStore = createFeatureStore<MyQueriesState, MyQueriesServices, MyQueriesAction>(
	(state, action) => ({
		savedItems: reduceSavedItems(state.savedItems, action),
		openItem: reduceOpenItem(state.openItem, action),
		editItem: reduceEditItem(state.editItem, action),
	}),
);
