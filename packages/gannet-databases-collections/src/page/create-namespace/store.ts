/*
 * Keeps the state of the create dialog and carries out the creation. Events on the global app
 * registry open the dialog with a `request` that records the connection and what its server can
 * do. The fields then change the form, and `createNamespace` turns it into options, makes the
 * collection, announces it and opens its tab. The `request` object also stands for one opening of
 * the dialog: a creation still under way compares it by reference to learn whether its dialog is
 * still the one on screen.
 */
import type { Document } from '@gannet/bson';
import { connectionSupports } from '@gannet/connection-info';
import type { AppRegistry, PluginHelpers } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { untilDialogIsLeft } from '@gannet/gannet-components/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import { Namespace } from '@gannet/veltodb-ns';
import {
	buildCollectionOptions,
	type CollectionForm,
	createCollectionForm,
	prepareEncryptionOptions,
} from './collection-form';

/** What the dialog was opened for. */
interface CreateRequest {
	readonly connectionId: string;
	/** Null to create a database with its first collection. */
	readonly databaseName: string | null;
	readonly serverVersion: string;
	readonly currentTopologyType: string;
	/** Kinds such as "aws", or names such as "aws:sales". */
	readonly configuredKMSProviders: readonly string[];
}

interface CreateNamespaceState {
	readonly isVisible: boolean;
	/** Stays while the dialog fades out. */
	readonly request: CreateRequest;
	readonly form: CollectionForm;
	readonly isRunning: boolean;
	readonly error: Error | null;
}

type CreateNamespaceAction =
	| { type: 'databases-collections/create-collection/Open'; request: CreateRequest }
	| { type: 'databases-collections/create-collection/Close' | 'databases-collections/error/ClearError' }
	| { type: 'databases-collections/create-collection/ChangeForm'; changes: Partial<CollectionForm> }
	| { type: 'databases-collections/is-running/ToggleIsRunning' }
	| { type: 'databases-collections/error/HandleError'; error: Error };

interface Services {
	connections: Pick<ConnectionsService, 'getDataServiceForConnection' | 'getConnectionById'>;
	globalAppRegistry: AppRegistry;
	instancesManager: Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>;
	logger: Pick<Logger, 'debug'>;
	track: TrackFunction;
	workspaces: Pick<WorkspacesService, 'openCollectionWorkspace'>;
}

type CreateNamespaceThunk<Result> = FeatureThunk<Result, CreateNamespaceState, Services, CreateNamespaceAction>;

/**
 * Stands only until the first opening, which replaces `request` and form.
 */
const initial: CreateNamespaceState = {
	isVisible: false,
	request: {
		connectionId: '',
		databaseName: null,
		serverVersion: '',
		currentTopologyType: '',
		configuredKMSProviders: [],
	},
	form: createCollectionForm([]),
	isRunning: false,
	error: null,
};

export const createNamespaceStore = createFeatureStore<CreateNamespaceState, Services, CreateNamespaceAction>(
	(state, action) => {
		switch (action.type) {
			case 'databases-collections/create-collection/Open': {
				const { request } = action;
				// If the dialog is already on screen, what the user typed is kept and only the
				// request is exchanged; otherwise the form starts afresh. `isRunning` has to be
				// reset here, because a creation begun for an earlier request no longer reports
				// its end to this state.
				const form = state.isVisible ? state.form : createCollectionForm(request.configuredKMSProviders);
				return { isVisible: true, request, form, isRunning: false, error: null };
			}
			case 'databases-collections/create-collection/Close':
				// `isRunning` stays as it is, so after a success no second submission gets through
				// while the dialog disappears.
				return { ...state, isVisible: false };
			case 'databases-collections/create-collection/ChangeForm':
				return { ...state, form: { ...state.form, ...action.changes } };
			case 'databases-collections/is-running/ToggleIsRunning':
				// Sets the flag and doesn't flip it. A failure or the next opening takes it back.
				return { ...state, isRunning: true, error: null };
			case 'databases-collections/error/HandleError':
				return { ...state, isRunning: false, error: action.error };
			case 'databases-collections/error/ClearError':
				return { ...state, error: null };
			default:
				return state;
		}
	},
);

/** Creates what the form describes and shows it in a tab of its own. A failure is told in the dialog. */
export const createNamespace =
	(): CreateNamespaceThunk<Promise<void>> =>
	async (dispatch, getState, { connections, globalAppRegistry, logger, track, workspaces }) => {
		// Taken once, at submission: edits made while the server is working don't change what is
		// created.
		const { request, form, isRunning } = getState();
		if (isRunning) return;
		const { connectionId, databaseName } = request;
		/** Whoever has closed the dialog meanwhile wants to hear no more of it. */
		const isWanted = () => getState().isVisible && getState().request === request;
		const database = databaseName ?? form.databaseName.trim();
		const namespace = `${database}.${form.collectionName.trim()}`;

		// Has to come before the first await, or a second submission could pass the check above.
		dispatch({ type: 'databases-collections/is-running/ToggleIsRunning' });
		let options: Document;
		try {
			// Comes before the encryption because it throws on malformed seconds, and by then no
			// data key should have been created.
			options = buildCollectionOptions(form);
			// The first dot separates database and collection: "a.b" with "c" would give "a.b.c",
			// which reads as the collection "b.c" in the database "a".
			if (database.includes('.')) throw new Error('Database names may not contain a "."');
			const dataService = connections.getDataServiceForConnection(connectionId);
			const encryption = await prepareEncryptionOptions(dataService, form);
			await dataService.createCollection(namespace, { ...options, ...encryption });
		} catch (error) {
			logger.debug('create collection failed', error);
			if (isWanted()) dispatch({ type: 'databases-collections/error/HandleError', error: error as Error });
			return;
		}

		const info = connections.getConnectionById(connectionId)?.info;
		// Mostly read from the options and not from the form, so a section that was filled in and
		// then unchecked counts as unused.
		const flags = {
			has_collation: Boolean(options.collation),
			is_timeseries: Boolean(options.timeseries),
			is_clustered: Boolean(options.clusteredIndex),
			is_fle2: form.isFLE2 && form.encryptedFields.trim() !== '',
			expires: Boolean(options.expireAfterSeconds),
		};
		track(databaseName === null ? 'Database Created' : 'Collection Created', flags, info);
		// Sent even if the dialog was closed meanwhile, since the collection exists by now. Only
		// the steps after the next check depend on the dialog.
		globalAppRegistry.emit('collection-created', namespace, { connectionId });
		if (!isWanted()) return;
		dispatch({ type: 'databases-collections/create-collection/Close' });
		await untilDialogIsLeft();
		// A connection without `info` counts as one without global writes. The subtab is then
		// undefined, which leaves the choice to the workspace.
		const hasGlobalWrites = info && connectionSupports(info, 'globalWrites') && !new Namespace(namespace).isSpecial();
		workspaces.openCollectionWorkspace(connectionId, namespace, {
			newTab: true,
			initialSubtab: hasGlobalWrites ? 'GlobalWrites' : undefined,
		});
	};

export function activateCreateNamespace(services: Services, { on, cleanup }: PluginHelpers) {
	const { connections, globalAppRegistry, instancesManager, track } = services;
	const activation = createNamespaceStore.activate(initial, services);

	// Makes a new request object on each call, which `createNamespace` relies on to tell one
	// opening from the next. A missing connection id throws before the instance is looked up or
	// anything is tracked.
	function open(connectionId: string | undefined, databaseName: string | null) {
		const kind = databaseName === null ? 'database' : 'collection';
		if (!connectionId) throw new Error(`Cannot create a ${kind} without specifying a connection id`);
		const { build, topologyDescription } = instancesManager.getVeltoDBInstanceForConnection(connectionId);
		track('Screen', { name: `create_${kind}_modal` });
		activation.store.dispatch({
			type: 'databases-collections/create-collection/Open',
			request: {
				connectionId,
				databaseName,
				serverVersion: build.version,
				currentTopologyType: topologyDescription.type,
				configuredKMSProviders: connections.getDataServiceForConnection(connectionId).configuredKMSProviders(),
			},
		});
	}
	on(globalAppRegistry, 'open-create-database', about => open(about?.connectionId, null));
	// Takes only the database from the namespace; a collection name in it would be ignored.
	on(globalAppRegistry, 'open-create-collection', ({ database }, about) => open(about?.connectionId, database));
	return { ...activation, deactivate: cleanup };
}
