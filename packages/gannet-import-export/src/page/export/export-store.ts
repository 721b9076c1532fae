/*
 * Holds the state of the export dialog and of the running export, changed only through the
 * reducer. OpenExport resets everything to the given target and picks the first step; later
 * actions move between steps, load and tick fields, and mark the start and end of a run. The
 * reducer does no work of its own: thunks of type ExportThunk get the services and dispatch the
 * results. getExportQuery turns the finished state into the query that is exported.
 */
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import type { Logger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { ExportAggregation, Exporter, ExportQuery } from '../../exporter';
import { projectionFromPaths, queryHasProjection } from '../../projection';

/**
 * The path is a list of names, not dotted text, so a field called "a.b" stays distinct from b
 * inside a.
 */
export interface FieldToExport {
	path: readonly string[];
	selected: boolean;
}

type FieldOption = 'all-fields' | 'select-fields';

/**
 * What is to be exported. OpenExport brings it in whole, and it is spread into the state, so its
 * keys must not clash with those of ExportState.
 */
interface ExportTarget {
	connectionId: string;
	/** The database's name and the collection's, joined by a dot. */
	namespace: string;
	/** Absent for a whole collection. */
	query?: ExportQuery;
	exportFullCollection?: boolean;
	aggregation?: ExportAggregation;
}

/**
 * The dialog's visibility and the run are separate: isOpen can be false while status is
 * 'in-progress'.
 */
export interface ExportState extends ExportTarget {
	isOpen: boolean;
	isInProgressMessageOpen: boolean;
	/** The step of the dialog, or that an export is running. */
	status?: 'select-field-options' | 'select-fields-to-export' | 'ready-to-export' | 'in-progress';
	/** How many fields the user has added since the dialog was opened. */
	fieldsAddedCount: number;
	/**
	 * Stays until the fields are asked for again or the dialog is opened anew.
	 */
	errorLoadingFieldsToExport?: string;
	/** Under their ids, in the order of the table. */
	fieldsToExport: ReadonlyMap<string, FieldToExport>;
	/** Exists while the fields are being looked for. */
	fieldsToExportAbortController?: AbortController;
	selectedFieldOption: FieldOption;
	exportAbortController?: AbortController;
	exportFileError?: string;
}

/**
 * Spread into the state at each opening, so a field with a default must be listed here to be
 * reset. Optional fields that are absent here vanish by the same spread.
 */
export const initialExportState: ExportState = {
	isOpen: false,
	isInProgressMessageOpen: false,
	connectionId: '',
	namespace: '',
	fieldsAddedCount: 0,
	fieldsToExport: new Map(),
	selectedFieldOption: 'all-fields',
};

/**
 * Puts the common prefix before each action name. The default payload, unknown, adds nothing to an
 * intersection, so actions without data need only a name.
 */
type Named<Name extends string, Payload = unknown> = { type: `gannet-import-export/export/${Name}` } & Payload;

export type ExportAction =
	| Named<'OpenExport', { target: ExportTarget }>
	| Named<'CloseExport'>
	| Named<'CloseInProgressMessage'>
	| Named<'BackToSelectFieldOptions'>
	| Named<'BackToSelectFieldsToExport'>
	| Named<'ReadyToExport', { selectedFieldOption?: 'all-fields' }>
	| Named<'ToggleFieldToExport', { fieldId: string }>
	| Named<'AddFieldToExport', { path: readonly string[] }>
	| Named<'ToggleExportAllSelectedFields'>
	| Named<'SelectFieldsToExport'>
	| Named<'FetchFieldsToExport', { fieldsToExportAbortController: AbortController }>
	| Named<'FetchFieldsToExportSuccess', { fieldsToExport: ReadonlyMap<string, FieldToExport> }>
	| Named<'FetchFieldsToExportError', { errorMessage: string }>
	| Named<'RunExport', { exportAbortController: AbortController }>
	| Named<'ExportFileError', { errorMessage: string }>
	| Named<'RunExportError'>
	| Named<'RunExportSuccess'>;

/**
 * JSON keeps the borders between names: ["a.b"] and ["a","b"] give different ids, while joining
 * with dots would make both "a.b" and let one overwrite the other.
 */
export const fieldIdFromPath = (path: readonly string[]): string => JSON.stringify(path);

/** A query that names its fields already needs no question for them. */
const getFirstStep = ({ aggregation, exportFullCollection, query }: ExportTarget) =>
	aggregation || exportFullCollection || !query || queryHasProjection(query)
		? 'ready-to-export'
		: 'select-field-options';

function reduce(state: ExportState, action: ExportAction): ExportState {
	switch (action.type) {
		case 'gannet-import-export/export/OpenExport':
			// The state of the running export must survive, above all its abort controller, so a
			// second request shows only the notice and its target is dropped.
			if (state.status === 'in-progress') return { ...state, isInProgressMessageOpen: true };
			// The order matters: defaults first, then the target over them. Ticked fields and
			// errors from an earlier dialog don't carry over.
			return { ...initialExportState, ...action.target, isOpen: true, status: getFirstStep(action.target) };
		case 'gannet-import-export/export/CloseExport':
			// Everything else is left as it is, since a run may still depend on it. The cleaning
			// up happens at the next OpenExport.
			return { ...state, isOpen: false };
		case 'gannet-import-export/export/CloseInProgressMessage':
			return { ...state, isInProgressMessageOpen: false };
		case 'gannet-import-export/export/BackToSelectFieldOptions':
			// Clearing the controller also ends the loading display. The fields found so far stay
			// in the map.
			return { ...state, status: 'select-field-options', fieldsToExportAbortController: undefined };
		case 'gannet-import-export/export/BackToSelectFieldsToExport':
			return { ...state, status: 'select-fields-to-export' };
		case 'gannet-import-export/export/ReadyToExport': {
			// Coming from the table, the action names no option and the store's 'select-fields'
			// remains. Only the first step passes 'all-fields'.
			const { selectedFieldOption = state.selectedFieldOption } = action;
			return { ...state, status: 'ready-to-export', selectedFieldOption };
		}
		case 'gannet-import-export/export/ToggleFieldToExport': {
			const field = state.fieldsToExport.get(action.fieldId);
			// An unknown id returns the same object, so subscribers see no change.
			if (!field) return state;
			const toggled = { ...field, selected: !field.selected };
			// The map is copied because selectors compare by identity. Setting a key that exists
			// keeps its position, so the row doesn't jump.
			return { ...state, fieldsToExport: new Map(state.fieldsToExport).set(action.fieldId, toggled) };
		}
		case 'gannet-import-export/export/AddFieldToExport': {
			const { path } = action;
			// A new path goes to the end of the table, already ticked. A path that is there
			// already keeps its place and becomes ticked, with no second row.
			const fieldsToExport = new Map(state.fieldsToExport).set(fieldIdFromPath(path), { path, selected: true });
			return { ...state, fieldsToExport, fieldsAddedCount: state.fieldsAddedCount + 1 };
		}
		case 'gannet-import-export/export/ToggleExportAllSelectedFields': {
			const fields = [...state.fieldsToExport];
			// One unticked field is enough to tick them all; only when all are ticked are they
			// cleared. With ticks on 2 of 3 fields, the first toggle gives 3 and the second 0.
			const selected = !fields.every(([, field]) => field.selected);
			return { ...state, fieldsToExport: new Map(fields.map(([id, field]) => [id, { ...field, selected }])) };
		}
		case 'gannet-import-export/export/SelectFieldsToExport': {
			// The old error goes now, so that a retry doesn't show it beside the new attempt. The
			// const assertion keeps 'select-fields' a literal type.
			const selection = { selectedFieldOption: 'select-fields', errorLoadingFieldsToExport: undefined } as const;
			return { ...state, ...selection, status: 'select-fields-to-export' };
		}
		case 'gannet-import-export/export/FetchFieldsToExport':
			return { ...state, fieldsToExportAbortController: action.fieldsToExportAbortController };
		case 'gannet-import-export/export/FetchFieldsToExportSuccess':
			return { ...state, fieldsToExport: action.fieldsToExport, fieldsToExportAbortController: undefined };
		case 'gannet-import-export/export/FetchFieldsToExportError':
			return {
				...state,
				errorLoadingFieldsToExport: action.errorMessage,
				fieldsToExportAbortController: undefined,
			};
		case 'gannet-import-export/export/RunExport': {
			// Closes the modal and records the controller by which the run can be stopped, in one
			// change, so that no state exists with a run but no way to abort it.
			const { exportAbortController } = action;
			return { ...state, isOpen: false, status: 'in-progress', exportAbortController, exportFileError: undefined };
		}
		case 'gannet-import-export/export/ExportFileError':
			return { ...state, exportFileError: action.errorMessage };
		// Both ends free the status, and from then on OpenExport opens a new dialog instead of the
		// notice.
		case 'gannet-import-export/export/RunExportError':
		case 'gannet-import-export/export/RunExportSuccess':
			return { ...state, status: undefined, exportAbortController: undefined };
		default:
			return state;
	}
}

interface ExportServices {
	exporter: Exporter;
	connections: Pick<ConnectionsService, 'getDataServiceForConnection' | 'getConnectionById'>;
	preferences: PreferencesAccess;
	logger: Logger;
	track: TrackFunction;
}

export type ExportThunk<Result = void> = FeatureThunk<Result, ExportState, ExportServices, ExportAction>;

export const exportStore = createFeatureStore<ExportState, ExportServices, ExportAction>(reduce);

/**
 * False for an empty map too, which keeps Next disabled until a field is ticked.
 */
export const hasSelectedFields = ({ fieldsToExport }: ExportState): boolean =>
	[...fieldsToExport.values()].some(({ selected }) => selected);

/** The query that is run, and shown before: with the fields that the user has selected. */
export function getExportQuery({
	query = {},
	exportFullCollection,
	aggregation,
	selectedFieldOption,
	fieldsToExport,
}: ExportState): ExportQuery {
	// The query is of no use in these cases: a whole collection has no filter, and a pipeline is
	// passed on separately.
	if (exportFullCollection || aggregation) return { filter: {} };
	if (selectedFieldOption === 'all-fields') return query;
	const selected = [...fieldsToExport.values()].filter(field => field.selected);
	// The projection comes last and so replaces one in the query. With size and a.b ticked but not
	// _id, it is { size: 1, a: { b: 1 }, _id: 0 }.
	return { ...query, projection: projectionFromPaths(selected.map(({ path }) => path)) };
}
