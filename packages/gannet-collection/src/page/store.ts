/*
 * Holds the state of one collection's tab and the two things that can be asked of it.
 * `fetchMetadata` reports a request, loads, and reports either the result or a message, which the
 * reducer turns into state; the first load, later reloads and retries all take this path.
 * Selecting a sub-tab leaves the state alone and goes to the workspaces service.
 */
import type { CollectionInfo, DataService } from '@gannet/data-service-types';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { CollectionSubtab, WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { CollectionMetadata, CollectionModel } from '@gannet/instance-model';
import { Namespace } from '@gannet/veltodb-ns';

interface CollectionState {
	readonly workspaceTabId: string;
	readonly namespace: string;
	readonly editViewName?: string;
	/** Of that name, as the server has it now. */
	readonly editedView?: CollectionInfo;
	/** Null until it is loaded. */
	readonly metadata: CollectionMetadata | null;
	/** Why it couldn't be loaded. */
	readonly metadataError: string | null;
}

type CollectionAction =
	| { type: 'gannet-collection/CollectionMetadataFetched'; metadata: CollectionMetadata; editedView?: CollectionInfo }
	| { type: 'gannet-collection/CollectionMetadataRequested' }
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
			// Metadata and edited view are set in one step, so the tab doesn't show the source
			// with the pipeline of an earlier load.
			return { ...state, metadata: action.metadata, editedView: action.editedView, metadataError: null };
		case 'gannet-collection/CollectionMetadataRequested':
			// The metadata stays, so that a reload doesn't replace a tab already shown by the
			// loading state. A failure leaves it in place too.
			return { ...state, metadataError: null };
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
	async (dispatch, getState, { collection, dataService }) => {
		const { editViewName } = getState();
		dispatch({ type: 'gannet-collection/CollectionMetadataRequested' });
		try {
			// Both have to succeed: if the edited view is gone, the load fails even though its
			// source could be read. Without `editViewName` the second entry is just `undefined`,
			// which also clears `editedView` in the state.
			const [metadata, editedView] = await Promise.all([
				collection.fetchMetadata({ dataService }),
				editViewName ? readView(dataService, editViewName) : undefined,
			]);
			dispatch({ type: 'gannet-collection/CollectionMetadataFetched', metadata, editedView });
		} catch (error) {
			dispatch({ type: 'gannet-collection/CollectionMetadataFailed', message: (error as Error).message });
		}
	};

async function readView(dataService: DataService, name: string): Promise<CollectionInfo> {
	const { database, collection } = new Namespace(name);
	const view = await dataService.collectionInfo(database, collection);
	// Rejects the `Promise.all` in `fetchMetadata`, so this text becomes `metadataError`. It names
	// the view in full, such as "shop.paid", because the tab itself bears the name of the source.
	if (!view) throw new Error(`There is no view "${name}" any more.`);
	return view;
}
