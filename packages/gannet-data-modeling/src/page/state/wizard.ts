/*
 * Carries out the steps of the new diagram dialog that need a connection, and finally starts the
 * analysis. Each thunk first dispatches its confirmation, which puts the dialog in a waiting step,
 * then fetches and dispatches the answer. The user can cancel or choose anew during a fetch, so
 * after each wait the state is read again and an outdated result is dropped.
 */
import { Namespace } from '@gannet/veltodb-ns';
import { analyzeCollections } from './analysis';
import type { DataModelingThunk } from './store';
import type { GenerateDiagramWizardState } from './wizard-reducer';

/** Whether the dialog still waits in this step, for what is chosen there. */
const isWaiting = (
	wizard: GenerateDiagramWizardState,
	step: GenerateDiagramWizardState['step'],
	connectionId: string,
	database: string | null,
) =>
	wizard.inProgress &&
	wizard.step === step &&
	wizard.selectedConnectionId === connectionId &&
	wizard.selectedDatabase === database;

/**
 * A thunk only to get at the logger among the services. Dispatching it changes no state.
 */
const logFailure =
	(logId: number, message: string, error: unknown): DataModelingThunk =>
	(_dispatch, _getState, { logger: { log, veltoLogId } }) =>
		log.error(veltoLogId(logId), 'DataModeling', message, { err: error });

export const confirmConnection =
	(): DataModelingThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instanceManager }) => {
		dispatch({ type: 'data-modeling/generate-diagram-wizard/CONFIRM_SELECT_CONNECTION' });
		// The database is remembered too, as one from an earlier round may still be set at this
		// point. Comparing with null instead would take this attempt for an abandoned one.
		const { selectedConnectionId: id, selectedDatabase } = getState().generateDiagramWizard;
		const connection = id && connections.getConnectionById(id);
		if (!id || !connection) return;
		// Reads the state at each call. If the user cancels while connecting, the step is
		// `SELECT_CONNECTION` and the id null, so this gives false.
		const isStill = (step: GenerateDiagramWizardState['step']) =>
			isWaiting(getState().generateDiagramWizard, step, id, selectedDatabase);
		try {
			await connections.connect(connection.info);
			// Looked up again after `connect`, since its return alone isn't taken as success. A
			// connection that has disappeared gives an undefined status and counts as failed.
			const { status, error } = connections.getConnectionById(id) ?? {};
			if (status !== 'connected') throw error ?? new Error('The connection was not opened');
		} catch (error) {
			dispatch(logFailure(1_001_000_348, 'Failed to select connection', error));
			// The failure is logged in any case, but it closes the dialog only if that still waits
			// for this connection.
			if (isStill('CONNECTING')) dispatch({ type: 'data-modeling/generate-diagram-wizard/CONNECTION_FAILED' });
			return;
		}
		if (!isStill('CONNECTING')) return;
		dispatch({ type: 'data-modeling/generate-diagram-wizard/CONNECTION_CONNECTED' });
		// Separate from the first `try`, because a failure here leaves the dialog open at the
		// database step instead of closing it.
		try {
			const instance = instanceManager.getVeltoDBInstanceForConnection(id);
			// The databases are listed anew: others may have created what is wanted here.
			await instance.fetchDatabases({ dataService: connections.getDataServiceForConnection(id), force: true });
			if (!isStill('LOADING_DATABASES')) return;
			dispatch({
				type: 'data-modeling/generate-diagram-wizard/DATABASES_FETCHED',
				connectionId: id,
				databases: instance.databases.map(({ name }) => name).filter(name => !new Namespace(name).specialish),
			});
		} catch (error) {
			dispatch(logFailure(1_001_000_351, 'Failed to list databases', error));
			if (!isStill('LOADING_DATABASES')) return;
			dispatch({ type: 'data-modeling/generate-diagram-wizard/DATABASES_FETCH_FAILED', error: error as Error });
		}
	};

export const confirmDatabase =
	(): DataModelingThunk<Promise<void>> =>
	async (dispatch, getState, { connections, instanceManager }) => {
		dispatch({ type: 'data-modeling/generate-diagram-wizard/CONFIRM_SELECT_DATABASE' });
		const { selectedConnectionId: id, selectedDatabase: database } = getState().generateDiagramWizard;
		if (!id || !database) return;
		const isStillWaiting = () => isWaiting(getState().generateDiagramWizard, 'LOADING_COLLECTIONS', id, database);
		try {
			const dataService = connections.getDataServiceForConnection(id);
			const model = instanceManager.getVeltoDBInstanceForConnection(id).databases.get(database);
			// The database may have been dropped since it was listed. Throwing leads to the
			// `catch` below, so the dialog shows this like a failed fetch.
			if (!model) throw new Error(`The database ${database} no longer exists`);
			await model.fetchCollections({ dataService, force: true });
			if (!isStillWaiting()) return;
			// The check needs the full namespace: for `orders` in `shop` it looks at
			// `shop.orders`, while the state gets just `orders`.
			dispatch({
				type: 'data-modeling/generate-diagram-wizard/COLLECTIONS_FETCHED',
				connectionId: id,
				database,
				collections: model.collections
					.map(({ name }) => name)
					.filter(name => !new Namespace(`${database}.${name}`).specialish),
			});
		} catch (error) {
			dispatch(logFailure(1_001_000_349, 'Failed to select database', error));
			if (!isStillWaiting()) return;
			dispatch({ type: 'data-modeling/generate-diagram-wizard/COLLECTIONS_FETCH_FAILED', error: error as Error });
		}
	};

export const confirmCollections = (): DataModelingThunk => (dispatch, getState) => {
	const {
		diagramName: name,
		selectedConnectionId: connectionId,
		selectedDatabase: database,
		selectedCollections: collections,
	} = getState().generateDiagramWizard;
	// An empty selection passes, as `[]` is truthy. Only a missing list stops here.
	if (!connectionId || !database || !collections) return;
	dispatch({ type: 'data-modeling/generate-diagram-wizard/CONFIRM_SELECTED_COLLECTIONS' });
	// The dialog is closed by now, and nobody waits for the analysis: its progress reaches the
	// page through the store.
	void dispatch(analyzeCollections({ name, connectionId, database, collections }));
};
