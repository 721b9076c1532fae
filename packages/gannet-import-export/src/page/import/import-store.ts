/*
 * Keeps the state of the import dialog and of the import itself, with the one reducer that changes
 * it. Choosing a file resets the analysis and the last result, and a new delimiter resets the
 * analysis. The user's choices about fields are kept apart from the detected fields and laid over
 * them again whenever a preview arrives. Thunks do the actual work with the services listed here
 * and report through the actions.
 */
import type { AppRegistry } from '@gannet/gannet-app-registry';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { WorkspacesService } from '@gannet/gannet-workspaces/page';
import type { FieldAnalysis } from '../../csv-analysis';
import type { FieldType } from '../../field-types';
import type { ImportError, Importer } from '../../importer';

/** One field of the documents to come. It may be made of several columns. */
export interface ImportField {
	/** The field's path, without positions in lists. */
	path: string;
	isArray: boolean;
	/** Whether it is imported. */
	checked: boolean;
	/**
	 * Starts as 'mixed', becomes the detected type, and gives way to the user's choice.
	 */
	type: FieldType;
	/** What its values look like, once that is known. */
	result?: FieldAnalysis;
}

/**
 * Holds just what the user has touched: after a field is unchecked, a new analysis can still set
 * its type.
 */
type FieldChoice = Partial<Pick<ImportField, 'checked' | 'type'>>;

/**
 * Shared by the import and the analysis. The reducer gives CANCELED to the import alone; a skipped
 * analysis can end as COMPLETED.
 */
type ImportStatus = 'UNSPECIFIED' | 'STARTED' | 'CANCELED' | 'COMPLETED' | 'FAILED';

interface ChosenFile {
	/** The whole path. */
	fileName: string;
	fileType: '' | 'csv' | 'json';
	/** The documents follow each other without a list around them. */
	fileIsMultilineJSON: boolean;
	fileStats?: { size: number; modifiedAt: number };
	/** What stands between the cells of a CSV file. */
	delimiter?: string;
}

export interface ImportState extends ChosenFile {
	isOpen: boolean;
	isInProgressMessageOpen: boolean;
	namespace: string;
	connectionId: string;
	stopOnErrors: boolean;
	ignoreBlanks: boolean;

	/** The header of a CSV file. */
	headers: readonly string[];
	fields: readonly ImportField[];
	/** What the user has changed about the fields, by their paths. It holds for another delimiter, too. */
	choices: ReadonlyMap<string, FieldChoice>;
	/** The first rows, with a text for each field. */
	values: readonly (readonly string[])[];

	status: ImportStatus;
	/**
	 * Present while an import runs; FINISHED and FAILED remove it.
	 */
	abortController?: AbortController;
	/**
	 * Also holds the error of a file that couldn't be inspected.
	 */
	firstErrors: readonly ImportError[];

	/** Belongs to the chosen file and delimiter. */
	analyzeStatus: ImportStatus;
	/**
	 * Doubles as the mark of the current analysis: loadCSVPreview compares it with its own
	 * controller before it reports progress, a result or an error.
	 */
	analyzeAbortController?: AbortController;
	analyzeError?: ImportError;
	analyzeBytesProcessed: number;
	analyzeBytesTotal: number;
}

export const initialImportState: ImportState = {
	isOpen: false,
	isInProgressMessageOpen: false,
	namespace: '',
	connectionId: '',
	fileName: '',
	fileType: '',
	fileIsMultilineJSON: false,
	delimiter: ',',
	stopOnErrors: false,
	ignoreBlanks: true,
	headers: [],
	fields: [],
	choices: new Map(),
	values: [],
	status: 'UNSPECIFIED',
	firstErrors: [],
	analyzeStatus: 'UNSPECIFIED',
	analyzeBytesProcessed: 0,
	analyzeBytesTotal: 0,
};

/**
 * The literal type lets the switch in the reducer narrow the payload. Without a payload, the
 * intersection with unknown leaves just the type.
 */
type Named<Name extends string, Payload = unknown> = { type: `import-export/import/${Name}` } & Payload;

type ImportAction =
	| Named<'OPEN', { namespace: string; connectionId: string }>
	| Named<'CLOSE'>
	| Named<'OPEN_IN_PROGRESS_MESSAGE'>
	| Named<'CLOSE_IN_PROGRESS_MESSAGE'>
	| Named<'FILE_SELECTED', { file: ChosenFile }>
	| Named<'FILE_SELECT_ERROR', { error: ImportError }>
	| Named<'SET_DELIMITER', { delimiter: string }>
	| Named<'SET_STOP_ON_ERRORS', { stopOnErrors: boolean }>
	| Named<'SET_IGNORE_BLANKS', { ignoreBlanks: boolean }>
	| Named<'SET_PREVIEW', Pick<ImportState, 'headers' | 'fields' | 'values'>>
	| Named<'TOGGLE_INCLUDE_FIELD', { path: string; checked: boolean }>
	| Named<'SET_FIELD_TYPE', { path: string; bsonType: FieldType }>
	| Named<'STARTED', { abortController: AbortController }>
	| Named<'FINISHED', { aborted: boolean; firstErrors: readonly ImportError[] }>
	| Named<'FAILED', { error: ImportError }>
	| Named<'ANALYZE_STARTED', { abortController: AbortController; analyzeBytesTotal: number }>
	| Named<'ANALYZE_PROGRESS', { analyzeBytesProcessed: number }>
	| Named<'ANALYZE_FINISHED'>
	| Named<'ANALYZE_FAILED', { error: ImportError }>;

/** Nothing of an analysis holds for another file or delimiter. */
const withoutAnalysis = {
	headers: [],
	fields: [],
	values: [],
	analyzeStatus: 'UNSPECIFIED',
	analyzeAbortController: undefined,
	analyzeError: undefined,
} satisfies Partial<ImportState>;

function reduceImport(state: ImportState, action: ImportAction): ImportState {
	// Records the choice and applies it to the field at once. Earlier choices for the same field
	// are merged: after the type 'date', unchecking gives { type: 'date', checked: false }. The
	// map is copied, since the old state must stay as it was.
	const choose = (path: string, choice: FieldChoice) => ({
		...state,
		choices: new Map(state.choices).set(path, { ...state.choices.get(path), ...choice }),
		fields: state.fields.map(field => (field.path === path ? { ...field, ...choice } : field)),
	});
	switch (action.type) {
		// Starts from the initial state, so neither file, choices nor options of an earlier dialog
		// carry over.
		case 'import-export/import/OPEN': {
			const { namespace, connectionId } = action;
			return { ...initialImportState, namespace, connectionId, isOpen: true };
		}
		case 'import-export/import/CLOSE':
			return { ...state, isOpen: false };
		case 'import-export/import/OPEN_IN_PROGRESS_MESSAGE':
			return { ...state, isInProgressMessageOpen: true };
		case 'import-export/import/CLOSE_IN_PROGRESS_MESSAGE':
			return { ...state, isInProgressMessageOpen: false };
		// The choices go, because the same path may mean something else in another file. The
		// checkboxes of the options stay as they are.
		case 'import-export/import/FILE_SELECTED':
			return {
				...state,
				...withoutAnalysis,
				...action.file,
				choices: new Map(),
				status: 'UNSPECIFIED',
				firstErrors: [],
			};
		case 'import-export/import/FILE_SELECT_ERROR':
			// The file chosen before, if there is one, stays in place.
			return { ...state, firstErrors: [action.error] };
		case 'import-export/import/SET_DELIMITER':
			return { ...state, ...withoutAnalysis, delimiter: action.delimiter };
		case 'import-export/import/SET_STOP_ON_ERRORS':
			return { ...state, stopOnErrors: action.stopOnErrors };
		case 'import-export/import/SET_IGNORE_BLANKS':
			return { ...state, ignoreBlanks: action.ignoreBlanks };
		case 'import-export/import/SET_PREVIEW': {
			const { headers, values } = action;
			// The choice is spread last and wins: a field detected as 'mixed' that the user has
			// set to 'date' stays 'date'. Choices whose path isn't among the new fields wait in
			// the map.
			const fields = action.fields.map(field => ({ ...field, ...state.choices.get(field.path) }));
			return { ...state, headers, fields, values };
		}
		case 'import-export/import/TOGGLE_INCLUDE_FIELD':
			return choose(action.path, { checked: action.checked });
		case 'import-export/import/SET_FIELD_TYPE':
			// Whoever sets a type wants the field, so it is checked as well.
			return choose(action.path, { type: action.bsonType, checked: true });
		case 'import-export/import/STARTED': {
			const { abortController } = action;
			return { ...state, isOpen: false, status: 'STARTED', firstErrors: [], abortController };
		}
		case 'import-export/import/FINISHED': {
			const { aborted, firstErrors } = action;
			return { ...state, status: aborted ? 'CANCELED' : 'COMPLETED', firstErrors, abortController: undefined };
		}
		case 'import-export/import/FAILED':
			return { ...state, status: 'FAILED', firstErrors: [action.error], abortController: undefined };
		case 'import-export/import/ANALYZE_STARTED': {
			const { abortController: analyzeAbortController, analyzeBytesTotal } = action;
			const progress = { analyzeBytesProcessed: 0, analyzeBytesTotal };
			// The order matters: spread later, withoutAnalysis would reset the status and drop the
			// new controller.
			return { ...state, ...withoutAnalysis, ...progress, analyzeStatus: 'STARTED', analyzeAbortController };
		}
		case 'import-export/import/ANALYZE_PROGRESS':
			return { ...state, analyzeBytesProcessed: action.analyzeBytesProcessed };
		case 'import-export/import/ANALYZE_FINISHED':
			return { ...state, analyzeStatus: 'COMPLETED', analyzeAbortController: undefined };
		case 'import-export/import/ANALYZE_FAILED':
			return { ...state, analyzeStatus: 'FAILED', analyzeAbortController: undefined, analyzeError: action.error };
		default:
			return state;
	}
}

/**
 * The Pick types name the methods that thunks may call, so a thunk that needs another one has to
 * have it added here.
 */
interface ImportServices {
	importer: Importer;
	connections: Pick<ConnectionsService, 'getDataServiceForConnection' | 'getConnectionById'>;
	workspaces: Pick<WorkspacesService, 'openCollectionWorkspace'>;
	globalAppRegistry: Pick<AppRegistry, 'emit'>;
	logger: Logger;
	track: TrackFunction;
	preferences: Pick<PreferencesAccess, 'getPreferences'>;
}

export type ImportThunk<Result = void> = FeatureThunk<Result, ImportState, ImportServices, ImportAction>;

export const importStore = createFeatureStore<ImportState, ImportServices, ImportAction>(reduceImport);
