/*
 * Holds the thunks that carry an export from choosing fields to the finished file. Sampling fields
 * and writing documents each have an AbortController in the store, through which closeExport can
 * end them. The exporter does the reading and writing with the id of a data service, and reports
 * back through onStart and onProgress. A failure before onStart goes to the dialog's state as a
 * file error; a later one goes to the toasts, the log and the telemetry.
 */
import { protectWork } from '@gannet/gannet-components/page';
import { capMaxTimeMSAtPreferenceLimit } from '@gannet/gannet-preferences-model';
import type { ExportFormat } from '../../exporter';
import { getBaseName } from '../../file-name';
import { queryHasProjection } from '../../projection';
import { type ExportState, type ExportThunk, fieldIdFromPath, getExportQuery } from './export-store';
import * as toasts from './export-toasts';

/** Closes the dialog and ends what it has begun. A running export fails: only who stops it is content with a part. */
export const closeExport = (): ExportThunk => (dispatch, getState) => {
	getState().fieldsToExportAbortController?.abort();
	// The reason sets this end apart from stop in runExport, which aborts without one.
	getState().exportAbortController?.abort(new Error('The connection was closed.'));
	dispatch({ type: 'gannet-import-export/export/CloseExport' });
};

export const backToSelectFieldOptions = (): ExportThunk => (dispatch, getState) => {
	// Without this, a sampling that is still running could deliver its fields after the user has
	// gone back.
	getState().fieldsToExportAbortController?.abort();
	dispatch({ type: 'gannet-import-export/export/BackToSelectFieldOptions' });
};

/**
 * Throws for an empty connection id. Both callers call it inside their try block, so the error
 * ends up in the dialog's state like other failures.
 */
function getDataServiceId({ connections }: Parameters<ExportThunk>[2], { connectionId }: ExportState): number {
	if (!connectionId) throw new Error('ConnectionId not provided');
	return connections.getDataServiceForConnection(connectionId).id;
}

/**
 * The host reads the documents, past the place where the window limits the time of all others. The export of a query has no
 * limit: it takes as long as there are documents.
 */
const limitTime = <Options extends { maxTimeMS?: number }>(
	{ preferences }: Parameters<ExportThunk>[2],
	options: Options = {} as Options,
): Options => ({ ...options, maxTimeMS: capMaxTimeMSAtPreferenceLimit(preferences, options.maxTimeMS) });

/** Offers the fields that a sample of the documents has. */
export const selectFieldsToExport = (): ExportThunk<Promise<void>> => async (dispatch, getState, services) => {
	const { log, veltoLogId } = services.logger;
	// A newer sampling replaces the older one, whose signal is then aborted and whose outcome is
	// ignored.
	getState().fieldsToExportAbortController?.abort();
	const abortController = new AbortController();
	dispatch({ type: 'gannet-import-export/export/SelectFieldsToExport' });
	dispatch({
		type: 'gannet-import-export/export/FetchFieldsToExport',
		fieldsToExportAbortController: abortController,
	});
	const { namespace, query } = getState();
	try {
		const dataServiceId = getDataServiceId(services, getState());
		const paths = await services.exporter.gatherFields(dataServiceId, namespace, limitTime(services, query), {
			signal: abortController.signal,
		});
		// Paths may still arrive after an abort. They belong to a sampling that nobody waits for,
		// and would overwrite what a newer one has found.
		if (abortController.signal.aborted) return;
		const fieldsToExport = new Map(paths.map(path => [fieldIdFromPath(path), { path, selected: false }]));
		dispatch({ type: 'gannet-import-export/export/FetchFieldsToExportSuccess', fieldsToExport });
	} catch (error) {
		// An abort can surface as an error, too, and is no failure to report.
		if (abortController.signal.aborted) return;
		const { message } = error as Error;
		log.error(veltoLogId(1_001_000_184), 'Export', 'Failed to gather fields for selecting for export', {
			error: message,
		});
		dispatch({ type: 'gannet-import-export/export/FetchFieldsToExportError', errorMessage: message });
	}
};

/** Writes the documents into the file. The dialog closes when that can be written. */
export const runExport =
	(filePath: string, format: ExportFormat): ExportThunk<Promise<void>> =>
	async (dispatch, getState, services) => {
		const { logger, exporter, track, connections } = services;
		const { log, veltoLogId } = logger;
		// One snapshot serves the whole run, so the log and the telemetry describe the export as
		// it was started, even if the dialog changes meanwhile.
		const state = getState();
		const { namespace, aggregation } = state;
		const start = Date.now();
		const query = getExportQuery(state);
		const abortController = new AbortController();
		const stop = () => abortController.abort();
		let isStarted = false;
		const fileName = getBaseName(filePath);
		// The callback gives false until onStart, and the description afterwards. The finally
		// block releases it on each way out, also when the start fails.
		const release = protectWork(() => isStarted && `the export to "${fileName}"`, state.connectionId);

		function reportStart() {
			isStarted = true;
			const { exportFullCollection, selectedFieldOption, fieldsToExport } = state;
			log.info(veltoLogId(1_001_000_185), 'Export', 'Start export', {
				namespace,
				filePath,
				...format,
				exportFullCollection,
				fieldsToExport: [...fieldsToExport.values()],
				aggregation,
				query,
				selectedFieldOption,
			});
			// Read afresh rather than from the snapshot, as a sampling may have begun since. Its
			// fields come too late for this export.
			getState().fieldsToExportAbortController?.abort();
			dispatch({ type: 'gannet-import-export/export/RunExport', exportAbortController: abortController });
			toasts.showStart(namespace, stop);
		}
		// An export that returns normally after a stop counts as a success with stopped set to
		// true, and docsWritten tells how far it came. After a failure the number is undefined.
		const reportEnd = (success: boolean, docsWritten?: number) =>
			track(
				'Export Completed',
				{
					...describe(state, format),
					number_of_docs: docsWritten,
					success,
					stopped: abortController.signal.aborted,
					duration: Date.now() - start,
				},
				connections.getConnectionById(state.connectionId)?.info,
			);

		try {
			const { docsWritten, aborted } = await exporter.exportDocuments(
				{
					dataServiceId: getDataServiceId(services, state),
					ns: namespace,
					query,
					filePath,
					format,
					aggregation: aggregation && { ...aggregation, options: limitTime(services, aggregation.options) },
				},
				{
					signal: abortController.signal,
					onStart: reportStart,
					onProgress: (count, phase) => toasts.showProgress(namespace, fileName, count, phase, stop),
				},
			);
			log.info(veltoLogId(1_001_000_186), 'Export', 'Finished export', { namespace, docsWritten, filePath });
			reportEnd(true, docsWritten);
			toasts.showEnd(filePath, docsWritten, aborted);
			dispatch({ type: 'gannet-import-export/export/RunExportSuccess' });
		} catch (error) {
			const message = (error as Error).message || 'Error creating output file.';
			// Before the start the error belongs to the dialog, and no completion is tracked,
			// since no start was logged either.
			if (!isStarted) {
				dispatch({ type: 'gannet-import-export/export/ExportFileError', errorMessage: message });
				return;
			}
			log.error(veltoLogId(1_001_000_187), 'Export', 'Export failed', { namespace, error: message });
			reportEnd(false);
			toasts.showFailure(message);
			dispatch({ type: 'gannet-import-export/export/RunExportError' });
		} finally {
			release();
		}
	};

/**
 * Projection and field option are given for the export of a query alone; undefined marks what
 * doesn't apply. With 5 known fields of which 3 are selected, field_count is 3 and
 * fields_not_selected_count is 2.
 */
function describe(state: ExportState, format: ExportFormat): Record<string, unknown> {
	const { aggregation, exportFullCollection, query, selectedFieldOption, fieldsToExport, fieldsAddedCount } = state;
	const isQuery = !aggregation && !exportFullCollection;
	const selectedCount = [...fieldsToExport.values()].filter(({ selected }) => selected).length;
	return {
		type: aggregation ? 'aggregation' : 'query',
		all_docs: exportFullCollection,
		has_projection: isQuery && query ? queryHasProjection(query) : undefined,
		field_option: isQuery && !queryHasProjection(query) ? selectedFieldOption : undefined,
		file_type: format.fileType,
		json_format: format.fileType === 'json' ? format.jsonFormatVariant : undefined,
		...(selectedFieldOption === 'select-fields' && {
			field_count: selectedCount,
			fields_added_count: fieldsAddedCount,
			fields_not_selected_count: fieldsToExport.size - selectedCount,
		}),
	};
}
