/*
 * Holds the state of the rename dialog and carries the rename out. An `open-rename-collection`
 * event gathers the taken names and looks for saved work, then opens the dialog with a request.
 * After the confirmation the thunk calls the data service and either returns to the name step with
 * the error, or closes the dialog and announces the new namespace. The request object also
 * identifies one opening of the dialog, so that a late result can't disturb a later one.
 */
import type { AppRegistry, PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { openToast, untilDialogIsLeft } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { FavoriteQueryStorage, PipelineStorage, QueryStorageAccess } from '@gannet/my-queries-storage/page';

/** The collection that the dialog was opened for */
export interface RenameRequest {
	readonly connectionId: string;
	readonly databaseName: string;
	readonly initialCollectionName: string;
	/** Names that others in the database have */
	readonly takenNames: readonly string[];
	/** A saved pipeline or favourite query is about the collection. */
	readonly areSavedQueriesAndAggregationsImpacted: boolean;
}

interface RenameCollectionState {
	readonly isVisible: boolean;
	/** The name is settled, and the user is asked once more. */
	readonly isConfirming: boolean;
	/** Stays while the dialog fades out. */
	readonly request: RenameRequest;
	/**
	 * Kept as typed; surrounding spaces are removed only when the rename is sent.
	 */
	readonly newName: string;
	readonly isRunning: boolean;
	readonly error: Error | null;
}

type RenameCollectionAction =
	| { type: 'databases-collections/rename-collection/OPEN'; request: RenameRequest }
	| { type: 'databases-collections/rename-collection/CHANGE_NAME'; newName: string }
	| { type: 'databases-collections/rename-collection/CONFIRMATION_REQUIRED' }
	| { type: 'database-collections/rename-collection/CLOSE' }
	| { type: 'database-collections/rename-collection/TOGGLE_IS_RUNNING' }
	| { type: 'database-collections/rename-collection/HANDLE_ERROR'; error: Error };

interface Services {
	connections: Pick<ConnectionsService, 'getDataServiceForConnection'>;
	globalAppRegistry: AppRegistry;
	instancesManager: Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>;
	/**
	 * Without this storage or the next, its part of the search for saved work counts as finding
	 * nothing.
	 */
	queryStorage: QueryStorageAccess<Pick<FavoriteQueryStorage, 'loadAll'>> | undefined;
	pipelineStorage: Pick<PipelineStorage, 'loadAll'> | undefined;
}

type RenameCollectionThunk<Result> = FeatureThunk<Result, RenameCollectionState, Services, RenameCollectionAction>;

/**
 * The state before the first opening, and the base to which each later one returns.
 */
const initial: RenameCollectionState = {
	isVisible: false,
	isConfirming: false,
	request: {
		connectionId: '',
		databaseName: '',
		initialCollectionName: '',
		takenNames: [],
		areSavedQueriesAndAggregationsImpacted: true,
	},
	newName: '',
	isRunning: false,
	error: null,
};

export const renameCollectionStore = createFeatureStore<RenameCollectionState, Services, RenameCollectionAction>(
	(state, action) => {
		switch (action.type) {
			case 'databases-collections/rename-collection/OPEN': {
				const { request } = action;
				// Starting from `initial` drops the error, the confirmation and the running flag
				// of the previous use. The field begins with the present name, which counts as not
				// edited yet.
				return { ...initial, isVisible: true, request, newName: request.initialCollectionName };
			}
			case 'databases-collections/rename-collection/CHANGE_NAME':
				// The error was about the former name, so it goes as soon as the name changes.
				return { ...state, newName: action.newName, error: null };
			case 'databases-collections/rename-collection/CONFIRMATION_REQUIRED':
				return { ...state, isConfirming: true };
			case 'database-collections/rename-collection/CLOSE':
				// The rest stays, so that the dialog keeps its content while it fades out. The
				// next opening resets it.
				return { ...state, isVisible: false };
			case 'database-collections/rename-collection/TOGGLE_IS_RUNNING':
				// Only ever switches on; an error or a new opening switches it off. After a
				// success it stays on, which blocks another submit during the fade.
				return { ...state, isRunning: true, error: null };
			case 'database-collections/rename-collection/HANDLE_ERROR':
				// Leaves the confirmation for the name step. The typed name is kept, to be
				// corrected.
				return { ...state, isConfirming: false, isRunning: false, error: action.error };
			default:
				return state;
		}
	},
);

/** Renames the collection. When the server refuses, the dialog says why and takes another name. */
export const renameCollection =
	(): RenameCollectionThunk<Promise<void>> =>
	async (dispatch, getState, { connections, globalAppRegistry }) => {
		const { request, newName, isRunning } = getState();
		// Nothing is awaited between this check and the dispatch that sets the flag, so a second
		// submit can't slip in between.
		if (isRunning) return;
		const { connectionId, databaseName, initialCollectionName } = request;
		const name = newName.trim();
		// The service takes the full old namespace but the bare new name: "shop.orders" and
		// "sales". The event further down names both in full, "shop.orders" and "shop.sales".
		const from = `${databaseName}.${initialCollectionName}`;
		/** Whoever has closed the dialog meanwhile is done with it, whatever comes of it. */
		const isWanted = () => getState().isVisible && getState().request === request;
		dispatch({ type: 'database-collections/rename-collection/TOGGLE_IS_RUNNING' });
		try {
			await connections.getDataServiceForConnection(connectionId).renameCollection(from, name);
		} catch (error) {
			// If the dialog was closed or opened anew meanwhile, the error is dropped, as it would
			// otherwise appear against another request.
			if (isWanted()) {
				dispatch({ type: 'database-collections/rename-collection/HANDLE_ERROR', error: error as Error });
			}
			// Ends here whether or not the error was shown, so that no success is announced.
			return;
		}
		if (isWanted()) dispatch({ type: 'database-collections/rename-collection/CLOSE' });
		// The event and the message wait until the dialog is out of the way.
		await untilDialogIsLeft();
		// Sent even if the user closed the dialog early, because the collection has its new name
		// all the same and listeners have to follow.
		globalAppRegistry.emit('collection-renamed', { from, to: `${databaseName}.${name}` }, { connectionId });
		openToast('collection-rename-success', {
			title: `Collection renamed to ${name}`,
			variant: 'success',
			timeout: 5000,
		});
	};

/**
 * Connects the store to its services and listens for requests to open the dialog.
 */
export function activateRenameCollection(services: Services, { on, cleanup }: PluginHelpers) {
	const { globalAppRegistry, instancesManager, queryStorage, pipelineStorage } = services;
	const activation = renameCollectionStore.activate(initial, services);

	/** Whether something was saved for the collection. What can't be read counts as nothing. */
	async function hasSavedWork(namespace: string): Promise<boolean> {
		// Each storage catches its own failure, so one that can't be read neither rejects the
		// whole nor hides what the other found. A missing storage yields `undefined`.
		const [pipelines, queries] = await Promise.all([
			pipelineStorage?.loadAll().catch(() => []),
			queryStorage
				?.getStorage()
				.loadAll()
				.catch(() => []),
		]);
		// Compares whole namespaces, so work saved for "shop.orders2" doesn't count for
		// "shop.orders".
		return Boolean(
			pipelines?.some(pipeline => pipeline.namespace === namespace) || queries?.some(({ _ns }) => _ns === namespace),
		);
	}

	on(globalAppRegistry, 'open-rename-collection', async ({ database, collection }, about) => {
		const connectionId = about?.connectionId;
		// Without a connection there is neither an instance to take names from nor a service to
		// rename with.
		if (!connectionId) throw new Error('Cannot rename a namespace without specifying connectionId');
		const instance = instancesManager.getVeltoDBInstanceForConnection(connectionId);
		// A database that the instance doesn't know gives no names, which leaves the check for
		// conflicts to the server.
		const names = instance.databases.get(database)?.collections.map(({ name }) => name) ?? [];
		// The saved work is awaited while the action is being built, so the dialog appears only
		// once the answer is there. The collection's own name is taken out: with "orders" and
		// "sales" present, renaming "orders" leaves just "sales" as taken.
		activation.store.dispatch({
			type: 'databases-collections/rename-collection/OPEN',
			request: {
				connectionId,
				databaseName: database,
				initialCollectionName: collection,
				takenNames: names.filter(name => name !== collection),
				areSavedQueriesAndAggregationsImpacted: await hasSavedWork(`${database}.${collection}`),
			},
		});
	});
	// Comes after the spread, so that `cleanup` is the `deactivate` that counts.
	return { ...activation, deactivate: cleanup };
}
