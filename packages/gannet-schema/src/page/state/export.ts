/*
 * Turns the last analysis into JSON text for the export dialog, a file or the clipboard. Choosing
 * a format starts a formatting run that can be aborted, whose outcome goes through the reducer to
 * the dialog; a download then saves the text from the state. The command "Share Schema as JSON"
 * takes either this way or the older one, which copies straight to the clipboard, depending on a
 * preference and on a remembered choice. Just one formatting run for the dialog counts at a time,
 * and starting another aborts it.
 */
import { downloadFile, writeClipboard } from '@gannet/desktop-runtime/page';
import { Namespace } from '@gannet/veltodb-ns';
import type { SchemaFormat } from '../..';
import type { SchemaAction, SchemaThunk } from './store';

/** What "Share Schema as JSON" does: copy the analysis as it is, or open the export. */
export type LegacyModalChoice = 'legacy' | 'export';

export interface SchemaExportState {
	readonly exportFormat: SchemaFormat;
	/**
	 * Cancelling also leads to "error", with "cancelled" as the message.
	 */
	readonly exportStatus: 'inprogress' | 'complete' | 'error';
	/**
	 * The text of the last format that was completed. It stays while the next one is being made,
	 * so it has to be read together with the status.
	 */
	readonly exportedSchema?: string;
	readonly filename?: string;
	readonly errorMessage?: string;
	readonly isOpen: boolean;
	/** The dialog that introduces the export to those who know the older way. */
	readonly isLegacyModalOpen: boolean;
	/**
	 * Unset until the user chooses in this store; the choice of an earlier session is read from
	 * localStorage.
	 */
	readonly legacyModalChoice?: LegacyModalChoice;
}

const prefix = 'schema-service/schema-export';

export type ExportAction =
	| {
			type: `${typeof prefix}/${'openExportSchema' | 'closeExportSchema' | 'openLegacyModal' | 'closeLegacyModal' | 'cancelExportSchema'}`;
	  }
	| { type: `${typeof prefix}/setLegacyModalChoice`; choice: LegacyModalChoice }
	| { type: `${typeof prefix}/changeExportSchemaFormatStarted`; exportFormat: SchemaFormat }
	| { type: `${typeof prefix}/changeExportSchemaFormatComplete`; exportedSchema: string; filename: string }
	| { type: `${typeof prefix}/changeExportSchemaFormatError`; errorMessage: string };

export const initialExport: SchemaExportState = {
	exportFormat: 'standardJSON',
	exportStatus: 'inprogress',
	isOpen: false,
	isLegacyModalOpen: false,
};

export function reduceExport(state: SchemaExportState, action: SchemaAction): SchemaExportState {
	switch (action.type) {
		case 'schema-service/schema-export/openExportSchema':
			return { ...state, isOpen: true };
		case 'schema-service/schema-export/closeExportSchema':
			return { ...state, isOpen: false };
		case 'schema-service/schema-export/openLegacyModal':
			return { ...state, isLegacyModalOpen: true };
		case 'schema-service/schema-export/closeLegacyModal':
			return { ...state, isLegacyModalOpen: false };
		case 'schema-service/schema-export/setLegacyModalChoice':
			return { ...state, legacyModalChoice: action.choice };
		case 'schema-service/schema-export/changeExportSchemaFormatStarted':
			// The former text, file name and error message are left in place; the status tells
			// that they do not belong to this format.
			return { ...state, exportFormat: action.exportFormat, exportStatus: 'inprogress' };
		case 'schema-service/schema-export/changeExportSchemaFormatComplete': {
			const { exportedSchema, filename } = action;
			return { ...state, exportedSchema, filename, exportStatus: 'complete' };
		}
		case 'schema-service/schema-export/changeExportSchemaFormatError':
			return { ...state, errorMessage: action.errorMessage, exportStatus: 'error' };
		case 'schema-service/schema-export/cancelExportSchema':
			return { ...state, errorMessage: 'cancelled', exportStatus: 'error' };
		default:
			return state;
	}
}

export const changeFormat =
	(format: SchemaFormat): SchemaThunk<Promise<void>> =>
	async (dispatch, _getState, { namespace, logger, track, current }) => {
		const { log, veltoLogId } = logger;
		// Aborted before the new controller takes its place, since afterwards nothing would lead
		// to the older run any more.
		current.formatting?.abort();
		const controller = new AbortController();
		const { signal } = controller;
		current.formatting = controller;
		dispatch({ type: 'schema-service/schema-export/changeExportSchemaFormatStarted', exportFormat: format });
		log.info(veltoLogId(1_001_000_342), 'Schema export formatting', 'Formatting schema', { format });
		try {
			// Thrown inside the try block, so that a missing analysis reaches the dialog in the
			// same way as a failed formatting.
			if (!current.analysis) {
				throw new Error("No schema analysis available. Please analyze the collection's schema before exporting.");
			}
			const exportedSchema = await current.analysis.format(format, signal);
			// The actions do not say which run they come from. Without this check, a late result
			// would overwrite the state of a newer format or of a cancelled export.
			if (signal.aborted) return;
			log.info(veltoLogId(1_001_000_344), 'Schema export formatting complete', 'Formatting schema complete', {
				format,
				exportedSchemaLength: exportedSchema.length,
			});
			const { database, collection } = new Namespace(namespace);
			// For the collection "orders" of the database "shop" in the standard form:
			// schema-shop-orders-standardJSON.json.
			const filename = `schema-${database}-${collection}-${format}.json`;
			dispatch({ type: 'schema-service/schema-export/changeExportSchemaFormatComplete', exportedSchema, filename });
		} catch (error) {
			// Whoever aborted the run has already set the state that should stand, so this is not
			// reported as a failure.
			if (signal.aborted) return;
			const { message: errorMessage, stack } = error as Error;
			log.error(veltoLogId(1_001_000_343), 'Schema export formatting', 'Error formatting schema', { error: stack });
			dispatch({ type: 'schema-service/schema-export/changeExportSchemaFormatError', errorMessage });
			track('Schema Export Failed', { has_schema: false, schema_length: 0, format, stage: 'switching format' });
		}
	};

/** The dialog always opens on the standard form. */
export const openExport = (): SchemaThunk => dispatch => {
	// Not awaited, so the dialog can open and show the loader while the text is made. Errors in
	// formatting end up in the state.
	void dispatch(changeFormat('standardJSON'));
	dispatch({ type: 'schema-service/schema-export/openExportSchema' });
};

/**
 * Aborting tells the run to stay silent, so the status set here is not replaced by its result.
 */
export const cancelExport =
	(): SchemaThunk =>
	(dispatch, _getState, { current }) => {
		current.formatting?.abort();
		dispatch({ type: 'schema-service/schema-export/cancelExportSchema' });
	};

/**
 * Leaves the status as it is, even "inprogress", because opening the dialog starts a new
 * formatting run.
 */
export const closeExport =
	(): SchemaThunk =>
	(dispatch, _getState, { current }) => {
		current.formatting?.abort();
		dispatch({ type: 'schema-service/schema-export/closeExportSchema' });
	};

export const reportExport =
	(source: 'schema_tab' | 'app_menu', format: SchemaFormat): SchemaThunk =>
	(_dispatch, getState, { track, current }) => {
		const { schema } = getState().schemaAnalysis;
		// The former analysis is still in `current` while a new one runs or after it has failed.
		// Its metadata count only if there is a schema in the state; otherwise the depth is 0 and
		// geo_data is false.
		const { schema_depth = 0, geo_data = false } = (schema && current.analysis?.metadata) ?? {};
		track('Schema Exported', {
			has_schema: schema !== null,
			format,
			source,
			schema_width: schema?.fields.length ?? 0,
			schema_depth,
			geo_data,
		});
	};

/** Saves what the dialog shows as a file. */
export const downloadSchema =
	(): SchemaThunk =>
	(dispatch, getState, { track }) => {
		const { exportedSchema, exportFormat: format, filename = 'export.json' } = getState().schemaExport;
		// Without a text, or with an empty one, there is nothing to save, and the dialog stays
		// open.
		if (!exportedSchema) return;
		try {
			downloadFile(filename, new Blob([exportedSchema], { type: 'application/json' }));
		} catch (error) {
			const failure = { has_schema: true, schema_length: exportedSchema.length, format };
			track('Schema Export Failed', { ...failure, stage: 'download button clicked' });
			// Counted as a failure and passed on; the dialog stays open and no export is reported.
			throw error;
		}
		dispatch(reportExport('schema_tab', format));
		dispatch(closeExport());
	};

/** Copies the analysis as it is. */
export const shareLegacySchema =
	(): SchemaThunk<Promise<void>> =>
	async (dispatch, getState, { namespace, openToast, current }) => {
		// The schema in the state is asked for as well as the analysis, since `current.analysis`
		// may still be the one before a failed or running analysis.
		const hasSchema = getState().schemaAnalysis.schema !== null;
		dispatch(reportExport('app_menu', 'legacyJSON'));
		dispatch({ type: 'schema-service/schema-export/closeLegacyModal' });
		if (!hasSchema || !current.analysis) {
			openToast('share-schema', {
				variant: 'warning',
				title: 'Analyze Schema First',
				description: 'Please analyze the schema in the schema tab before sharing the schema.',
			});
			return;
		}
		try {
			// No abort signal is given, so closing the export dialog or changing its format does
			// not stop the copying.
			await writeClipboard(await current.analysis.format('legacyJSON'));
			openToast('share-schema', {
				variant: 'success',
				title: 'Schema Copied',
				description: `The schema definition of ${namespace} has been copied to your clipboard in JSON format.`,
				timeout: 5000,
			});
		} catch (error) {
			openToast('share-schema', {
				variant: 'warning',
				title: 'The schema could not be copied',
				description: (error as Error).message,
			});
		}
	};

const choiceKey = 'schemaExportLegacyModalChoice';

/**
 * Kept twice: localStorage carries the choice over to later sessions, and the state makes it known
 * to the page at once.
 */
export const rememberChoice =
	(choice: LegacyModalChoice): SchemaThunk =>
	dispatch => {
		localStorage.setItem(choiceKey, choice);
		dispatch({ type: 'schema-service/schema-export/setLegacyModalChoice', choice });
	};

/** Answers "Share Schema as JSON" of the menu. */
export const shareSchema =
	(): SchemaThunk =>
	(dispatch, getState, { preferences }) => {
		// Null if nobody has chosen yet, which leads to the dialog that asks.
		const choice = getState().schemaExport.legacyModalChoice ?? localStorage.getItem(choiceKey);
		// Without the export preference the older way is taken whatever the choice was, even if
		// "export" is remembered.
		if (!preferences.getPreferences().enableExportSchema || choice === 'legacy') void dispatch(shareLegacySchema());
		else if (choice === 'export') dispatch(openExport());
		else dispatch({ type: 'schema-service/schema-export/openLegacyModal' });
	};
