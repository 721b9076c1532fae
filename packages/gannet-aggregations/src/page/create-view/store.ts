import type { Document } from '@gannet/bson';
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';

/** What the dialog was opened with. */
interface ViewRequest {
	readonly connectionId: string;
	/** The namespace that the view shows. */
	readonly source: string;
	readonly pipeline: Document[];
	/** The pipeline is that of another view. */
	readonly duplicate: boolean;
}

interface CreateViewState {
	/** Null while the dialog is closed. */
	readonly request: ViewRequest | null;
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

export const closed: CreateViewState = { request: null, name: '', isRunning: false, error: null };

export const createViewStore = createFeatureStore<CreateViewState, Services, CreateViewAction>((state, action) => {
	switch (action.type) {
		case 'aggregations/create-view/Open':
			return { ...closed, request: action.request };
		case 'aggregations/create-view/Close':
			return closed;
		case 'aggregations/create-view/is-running/ToggleIsRunning':
			return { ...state, isRunning: true, error: null };
		case 'aggregations/create-view/name/ChangeName':
			return { ...state, name: action.name };
		case 'aggregations/create-view/error/HandleError':
			return { ...state, isRunning: false, error: action.error };
		default:
			return state;
	}
});

/** Makes the view and shows it in a tab of its own. When the server refuses, the dialog says why. */
export const createView =
	(): CreateViewThunk<Promise<void>> =>
	async (dispatch, getState, { connections, workspaces, globalAppRegistry, track }) => {
		const { request, name, isRunning } = getState();
		if (!request || isRunning) return;
		const { connectionId, source, pipeline } = request;
		dispatch({ type: 'aggregations/create-view/is-running/ToggleIsRunning' });
		const isWanted = () => getState().request === request;
		try {
			await connections.getDataServiceForConnection(connectionId).createView(name, source, pipeline, {});
		} catch (error) {
			if (isWanted()) dispatch({ type: 'aggregations/create-view/error/HandleError', error: error as Error });
			return;
		}
		const namespace = `${new Namespace(source).database}.${name}`;
		track(
			'Aggregation Saved As View',
			{ num_stages: pipeline.length },
			connections.getConnectionById(connectionId)?.info,
		);
		globalAppRegistry.emit('view-created', namespace, { connectionId });
		workspaces.openCollectionWorkspace(connectionId, namespace, { newTab: true });
		if (isWanted()) dispatch({ type: 'aggregations/create-view/Close' });
	};
