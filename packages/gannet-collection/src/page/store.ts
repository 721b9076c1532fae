import type { DataService } from '@gannet/data-service-types';
import type { CollectionSubtab, WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata, CollectionModel } from '@gannet/instance-model';
import { applyMiddleware, createStore } from 'redux';
import { type ThunkAction, type ThunkDispatch, withExtraArgument } from 'redux-thunk';

export interface CollectionState {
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

type CollectionThunk<Result = void> = ThunkAction<Result, CollectionState, Services, CollectionAction>;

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

export function createCollectionStore(
	tab: Pick<CollectionState, 'workspaceTabId' | 'namespace' | 'editViewName'>,
	services: Services,
) {
	const initialState: CollectionState = { ...tab, metadata: null, metadataError: null };
	return createStore(
		(state: CollectionState = initialState, action: CollectionAction) => reduce(state, action),
		applyMiddleware<ThunkDispatch<CollectionState, Services, CollectionAction>, CollectionState>(
			withExtraArgument(services),
		),
	);
}

export type CollectionStore = ReturnType<typeof createCollectionStore>;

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
