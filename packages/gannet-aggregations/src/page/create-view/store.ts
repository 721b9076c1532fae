/*
 * Holds the state of the dialog and does the work of creating a view. Open stores a request,
 * ChangeName the name, and the createView thunk reads both, looks up the definition through
 * defineView and sends it to the server. After a success it reports the new namespace, opens it in
 * a tab and closes the dialog; after a failure it stores the error and leaves the name for another
 * try.
 */
import type { CollectionEvents } from '@gannet/collection-tab-contracts';
import type { DataService } from '@gannet/data-service-types';
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';

/** What the dialog was opened with. */
interface ViewRequest {
	readonly connectionId: string;
	readonly view: CollectionEvents['open-create-view'][0];
}

interface CreateViewState {
	/** Null while the dialog is closed. */
	readonly request: ViewRequest | null;
	/**
	 * Only the name of the view; its database is that of the source.
	 */
	readonly name: string;
	readonly isRunning: boolean;
	readonly error: Error | null;
}

type CreateViewAction =
	| { type: 'aggregations/create-view/Open'; request: ViewRequest }
	| { type: 'aggregations/create-view/Close' | 'aggregations/create-view/is-running/ToggleIsRunning' }
	| { type: 'aggregations/create-view/name/ChangeName'; name: string }
	| { type: 'aggregations/create-view/error/HandleError'; error: Error };

interface Services {
	connections: Pick<ConnectionsService, 'getDataServiceForConnection' | 'getConnectionById'>;
	workspaces: Pick<WorkspacesService, 'openCollectionWorkspace'>;
	globalAppRegistry: Pick<AppRegistry, 'emit'>;
	track: TrackFunction;
}

type CreateViewThunk<Result = void> = FeatureThunk<Result, CreateViewState, Services, CreateViewAction>;

/**
 * Also the base for Open, so each opening begins with an empty name, no error and nothing running.
 */
export const closed: CreateViewState = { request: null, name: '', isRunning: false, error: null };

export const createViewStore = createFeatureStore<CreateViewState, Services, CreateViewAction>((state, action) => {
	switch (action.type) {
		case 'aggregations/create-view/Open':
			return { ...closed, request: action.request };
		case 'aggregations/create-view/Close':
			return closed;
		case 'aggregations/create-view/is-running/ToggleIsRunning':
			// Sets the flag and doesn't flip it. HandleError, Open and Close take it back to
			// false. The error of the last try goes at the same time.
			return { ...state, isRunning: true, error: null };
		case 'aggregations/create-view/name/ChangeName':
			return { ...state, name: action.name };
		case 'aggregations/create-view/error/HandleError':
			return { ...state, isRunning: false, error: action.error };
		default:
			return state;
	}
});

/**
 * What the view consists of. A copy has what the other view has by now. Views don't inherit the collation of what they
 * show, and would find other documents without it.
 */
async function defineView(dataService: DataService, view: ViewRequest['view']) {
	// For a duplicate this is the view to copy, otherwise the collection or view that the pipeline
	// reads from.
	const { database, collection } = new Namespace('duplicateOf' in view ? view.duplicateOf : view.source);
	const info = await dataService.collectionInfo(database, collection);
	// A collation in the request wins; null or undefined gives way to that of the source, which
	// may be missing as well.
	if ('source' in view) return { ...view, collation: view.collation ?? info?.collation };
	// The view may have been dropped, or replaced by a collection, since the dialog was asked for.
	// Neither has a view_on.
	if (!info?.view_on) throw new Error(`There is no view "${view.duplicateOf}" any more.`);
	// view_on has no database in it, so 'orders' in the database shop becomes 'shop.orders'.
	return { source: `${database}.${info.view_on}`, pipeline: info.pipeline ?? [], collation: info.collation };
}

/** Makes the view and shows it in a tab of its own. When the server refuses, the dialog says why. */
export const createView =
	(): CreateViewThunk<Promise<void>> =>
	async (dispatch, getState, { connections, workspaces, globalAppRegistry, track }) => {
		const { request, name, isRunning } = getState();
		// Ignores a second submit while the first is on its way, which would ask for the same view
		// twice.
		if (!request || isRunning) return;
		const { connectionId } = request;
		dispatch({ type: 'aggregations/create-view/is-running/ToggleIsRunning' });
		// Compares the object itself: closing the dialog sets null and reopening it stores another
		// request. A late result must then not close the new dialog or put its error there.
		const isWanted = () => getState().request === request;
		let view: Awaited<ReturnType<typeof defineView>>;
		try {
			const dataService = connections.getDataServiceForConnection(connectionId);
			view = await defineView(dataService, request.view);
			const { source, pipeline, collation } = view;
			await dataService.createView(name, source, pipeline, collation ? { collation } : {});
		} catch (error) {
			if (isWanted()) dispatch({ type: 'aggregations/create-view/error/HandleError', error: error as Error });
			return;
		}
		// A source 'shop.orders' and the name 'first' make 'shop.first'.
		const namespace = `${new Namespace(view.source).database}.${name}`;
		track(
			'Aggregation Saved As View',
			{ num_stages: view.pipeline.length },
			connections.getConnectionById(connectionId)?.info,
		);
		// Happens even if the dialog was closed meanwhile, because the view exists by now; only
		// the Close action below depends on isWanted.
		globalAppRegistry.emit('view-created', namespace, { connectionId });
		workspaces.openCollectionWorkspace(connectionId, namespace, { newTab: true });
		if (isWanted()) dispatch({ type: 'aggregations/create-view/Close' });
	};
