import type { DataService } from '@gannet/data-service-types';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { CollectionSubtab, WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata, CollectionModel } from '@gannet/instance-model';

interface CollectionState {
	workspaceTabId: string;
	namespace: string;
	editViewName?: string;
	/** Null until it is loaded. */
	metadata: CollectionMetadata | null;
	/** Why it couldn't be loaded. */
	metadataError: string | null;
}

type CollectionAction =
	| { type: 'gannet-collection/CollectionMetadataFetched'; metadata: CollectionMetadata }
	| { type: 'gannet-collection/CollectionMetadataFailed'; message: string };

interface Services {
	collection: CollectionModel;
	dataService: DataService;
	workspaces: Pick<WorkspacesService, 'openCollectionWorkspaceSubtab'>;
}

type CollectionThunk<Result = void> = FeatureThunk<Result, CollectionState, Services, CollectionAction>;

function reduce(state: CollectionState, action: CollectionAction): CollectionState {
	switch (action.type) {
		case 'gannet-collection/CollectionMetadataFetched':
			return { ...state, metadata: action.metadata, metadataError: null };
		case 'gannet-collection/CollectionMetadataFailed':
			return { ...state, metadataError: action.message };
		default:
			return state;
	}
}

export const collectionStore = createFeatureStore<CollectionState, Services, CollectionAction>(reduce);

export const selectCollectionSubtab =
	(name: CollectionSubtab): CollectionThunk =>
	(_dispatch, getState, { workspaces }) =>
		workspaces.openCollectionWorkspaceSubtab(getState().workspaceTabId, name);

export const fetchMetadata =
	(): CollectionThunk<Promise<void>> =>
	async (dispatch, _getState, { collection, dataService }) => {
		try {
			const metadata = await collection.fetchMetadata({ dataService });
			dispatch({ type: 'gannet-collection/CollectionMetadataFetched', metadata });
		} catch (error) {
			dispatch({ type: 'gannet-collection/CollectionMetadataFailed', message: (error as Error).message });
		}
	};
