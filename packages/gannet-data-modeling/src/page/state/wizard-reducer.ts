/*
 * Keeps what has been entered in the dialog for a new diagram and decides which step it shows. The
 * way forward is name, connection, database, collections, with a waiting step wherever something
 * has to be fetched. `inProgress` tells whether the dialog is open, apart from `step`, so it can
 * close and come back where it was. Answers to fetches carry what they were asked for, and are
 * dropped when the choice has changed since.
 */
import type { DataModelingAction } from './actions';

export interface GenerateDiagramWizardState {
	readonly inProgress: boolean;
	readonly step:
		| 'ENTER_NAME'
		| 'SELECT_CONNECTION'
		| 'CONNECTING'
		| 'LOADING_DATABASES'
		| 'SELECT_DATABASE'
		| 'LOADING_COLLECTIONS'
		| 'SELECT_COLLECTIONS';
	readonly diagramName: string;
	readonly selectedConnectionId: string | null;
	readonly error: Error | null;
	/**
	 * Null until a list has been fetched, which differs from an empty list: that one means nothing
	 * was found to offer.
	 */
	readonly connectionDatabases: readonly string[] | null;
	readonly selectedDatabase: string | null;
	readonly databaseCollections: readonly string[] | null;
	readonly selectedCollections: readonly string[] | null;
}

export const initialWizard: GenerateDiagramWizardState = {
	inProgress: false,
	step: 'ENTER_NAME',
	diagramName: '',
	selectedConnectionId: null,
	error: null,
	connectionDatabases: null,
	selectedDatabase: null,
	databaseCollections: null,
	selectedCollections: null,
};

export function reduceWizard(
	state: GenerateDiagramWizardState,
	action: DataModelingAction,
): GenerateDiagramWizardState {
	switch (action.type) {
		case 'data-modeling/generate-diagram-wizard/CREATE_NEW_DIAGRAM':
			// A new diagram starts from the initial values, so nothing chosen for an earlier one
			// remains.
			return { ...initialWizard, inProgress: true };
		case 'data-modeling/generate-diagram-wizard/CHANGE_NAME':
			return { ...state, diagramName: action.name };
		case 'data-modeling/generate-diagram-wizard/CONFIRM_NAME':
			return { ...state, step: 'SELECT_CONNECTION' };
		case 'data-modeling/generate-diagram-wizard/CANCEL_CONFIRM_NAME':
			return { ...state, step: 'ENTER_NAME', error: null };
		case 'data-modeling/generate-diagram-wizard/SELECT_CONNECTION':
			return { ...state, selectedConnectionId: action.id, error: null };
		case 'data-modeling/generate-diagram-wizard/CONFIRM_SELECT_CONNECTION':
			return { ...state, step: 'CONNECTING', error: null };
		case 'data-modeling/generate-diagram-wizard/CONNECTION_CONNECTED':
			return { ...state, step: 'LOADING_DATABASES' };
		case 'data-modeling/generate-diagram-wizard/DATABASES_FETCHED':
			// With connection `b` selected, a late list for `a` returns the same state object, and
			// nothing changes.
			if (action.connectionId !== state.selectedConnectionId) return state;
			// The database chosen before is cleared, since the new list may not have it.
			return { ...state, step: 'SELECT_DATABASE', connectionDatabases: action.databases, selectedDatabase: null };
		case 'data-modeling/generate-diagram-wizard/DATABASES_FETCH_FAILED':
		case 'data-modeling/generate-diagram-wizard/COLLECTIONS_FETCH_FAILED':
			// Both failures lead to the database step, where `error` can be shown. The lists
			// fetched earlier are kept.
			return { ...state, step: 'SELECT_DATABASE', error: action.error };
		case 'data-modeling/generate-diagram-wizard/CANCEL_SELECTED_CONNECTION':
			// `selectedDatabase` isn't cleared here but when the next list of databases arrives.
			return { ...state, step: 'SELECT_CONNECTION', selectedConnectionId: null, error: null };
		case 'data-modeling/generate-diagram-wizard/SELECT_DATABASE':
			return { ...state, selectedDatabase: action.database };
		case 'data-modeling/generate-diagram-wizard/CONFIRM_SELECT_DATABASE':
			return { ...state, step: 'LOADING_COLLECTIONS', error: null };
		case 'data-modeling/generate-diagram-wizard/COLLECTIONS_FETCHED': {
			const { connectionId, database, collections } = action;
			if (connectionId !== state.selectedConnectionId || database !== state.selectedDatabase) return state;
			// All collections are selected at first: with three fetched, `selectedCollections` has
			// the same three.
			return {
				...state,
				step: 'SELECT_COLLECTIONS',
				databaseCollections: collections,
				selectedCollections: collections,
			};
		}
		case 'data-modeling/generate-diagram-wizard/CANCEL_SELECTED_DATABASE':
			return { ...state, step: 'SELECT_DATABASE', selectedDatabase: null };
		case 'data-modeling/generate-diagram-wizard/SELECT_COLLECTIONS':
			return { ...state, selectedCollections: action.collections };
		case 'data-modeling/generate-diagram-wizard/CHANGE_SELECTED_COLLECTIONS':
			// Opens the dialog again without changing `step`, so after a confirmed selection it
			// shows the collections with the choices as they were.
			return { ...state, inProgress: true };
		case 'data-modeling/generate-diagram-wizard/CONNECTION_FAILED':
		case 'data-modeling/generate-diagram-wizard/CONFIRM_SELECTED_COLLECTIONS':
		case 'data-modeling/generate-diagram-wizard/CANCEL_CREATE_NEW_DIAGRAM':
			// Only closes the dialog. The entries stay until `CREATE_NEW_DIAGRAM` resets them.
			return { ...state, inProgress: false };
		default:
			return state;
	}
}
