/*
 * Opens, cancels and runs an import through thunks of the import store. A start puts an
 * AbortController into the state, and whoever wants to end the import aborts it there. The
 * importer reads and writes, and reports its start and progress through callbacks. Its outcome, or
 * the error it throws, then goes to the log, telemetry, the toasts and the store, and the rest of
 * the application hears of written documents through the global registry.
 */
import { LostCallError, windowEndpoint } from '@gannet/ferrule-ipc';
import { protectWork } from '@gannet/gannet-components/page';
import { isCancelError } from '@gannet/gannet-utils';
import { readOnlyMessage } from '@gannet/veltodb-data-service';
import { keepsCodes, resolveDateOrder } from '../../csv-analysis';
import { getBaseName } from '../../file-name';
import type { FileFormat, ImportOutcome, ImportRequest } from '../../importer';
import { skipCSVAnalyze } from './choose-file';
import type { ImportState, ImportThunk } from './import-store';
import * as toasts from './import-toasts';

/** Opens the dialog, unless an import is still running. */
export const openImport =
	(namespace: string, connectionId: string, origin: string): ImportThunk =>
	(dispatch, getState, { track, connections }) => {
		// The namespace and connection in the state belong to the running import, and
		// leaveCollection compares with them, so an OPEN with others must wait.
		if (getState().status === 'STARTED') {
			dispatch({ type: 'import-export/import/OPEN_IN_PROGRESS_MESSAGE' });
			return;
		}
		track('Import Opened', { origin }, connections.getConnectionById(connectionId)?.info);
		// An analysis that is left from an earlier file must not go on into the new dialog.
		dispatch(skipCSVAnalyze());
		dispatch({ type: 'import-export/import/OPEN', namespace, connectionId });
	};

/** Ends whatever is running: the analysis of a file, and the import itself. */
export const cancelImport = (): ImportThunk => (dispatch, getState) => {
	dispatch(skipCSVAnalyze());
	// Aborting again changes nothing: the signal keeps its first reason. Before a first import
	// there is no controller, and the call is skipped.
	getState().abortController?.abort();
};

/** Ends an import whose collection is gone, as it would go on in one that it makes anew, and warns before one begins. */
export const leaveCollection =
	(connectionId: string, isGone: (namespace: string) => boolean, message: string): ImportThunk =>
	(dispatch, getState) => {
		const { abortController, isOpen, fileName, ...state } = getState();
		if (connectionId !== state.connectionId || !isGone(state.namespace)) return;
		// The reason is an Error with the message, unlike the plain abort of cancelImport, so that
		// startImport can tell a lost collection from a cancelled import.
		abortController?.abort(new Error(message));
		if (isOpen && fileName) {
			dispatch({ type: 'import-export/import/FILE_SELECT_ERROR', error: { name: 'Error', message } });
		}
	};

/**
 * CSV without a chosen delimiter falls back to a comma. For JSON the delimiter is dropped, as it
 * has no meaning there.
 */
function toFormat({ fileType, fileIsMultilineJSON, delimiter = ',' }: ImportState): FileFormat {
	return fileType === 'csv' ? { fileType, delimiter } : { fileType: 'json', isMultiline: fileIsMultilineJSON };
}

/** Imports the chosen file. The dialog closes, and toasts tell how far it is and how it ends. */
export const startImport =
	(): ImportThunk<Promise<void>> =>
	async (dispatch, getState, { importer, connections, workspaces, globalAppRegistry, logger, track, preferences }) => {
		const { log, veltoLogId } = logger;
		// Read once, so that the import and its reports keep to the choices made at the start,
		// whatever changes in the store meanwhile.
		const state = getState();
		const { namespace: ns, connectionId, fileName, fileStats, fields, stopOnErrors } = state;
		const start = Date.now();
		const format = toFormat(state);
		const ignoreEmptyStrings = format.fileType === 'csv' && state.ignoreBlanks;
		// Looked up now, as the connection may be gone by the time the end is reported.
		const connectionInfo = connections.getConnectionById(connectionId)?.info;
		const abortController = new AbortController();
		const { signal } = abortController;
		const stop = () => dispatch(cancelImport());
		const { size = 0, modifiedAt = 0 } = fileStats ?? {};
		let errorLogFilePath = '';
		// The last count that the importer reported. It is needed when the call throws, as there
		// is no outcome to take it from.
		let docsWritten = 0;

		function logStart(path: string) {
			errorLogFilePath = path;
			const excluded = fields.filter(({ checked }) => !checked).map(({ path }) => path);
			log.info(veltoLogId(1_001_000_080), 'Import', 'Start reading from source file', {
				ns,
				fileName,
				...format,
				fileSize: size,
				ignoreBlanks: ignoreEmptyStrings,
				stopOnErrors,
				errorLogFilePath,
				exclude: excluded,
				transform: fields.map(({ path, type }) => [path, type]),
			});
		}

		// Takes part of an outcome because a thrown error comes with no more than the count of
		// written documents. An import that was aborted without an error counts as a success that
		// has "aborted" set.
		function reportEnd(outcome: Partial<ImportOutcome>) {
			const { docsWritten, error } = outcome;
			track(
				'Import Completed',
				{
					duration: Date.now() - start,
					file_type: format.fileType,
					number_of_docs: docsWritten,
					...(format.fileType === 'csv' && { ...format, ignore_empty_strings: ignoreEmptyStrings }),
					all_fields: fields.every(({ checked }) => checked),
					stop_on_error_selected: stopOnErrors,
					success: !error,
					aborted: signal.aborted,
				},
				connectionInfo,
			);
			if (!error) {
				const { docsProcessed } = outcome;
				log.info(veltoLogId(1_001_000_082), 'Import', 'Import completed', { ns, docsWritten, docsProcessed });
				return;
			}
			const { name, message } = error;
			const details = { ns, errorLogFilePath, docsWritten, error: message };
			log.error(veltoLogId(1_001_000_081), 'Import', 'Import failed', details);
			toasts.showFailure(error, outcome);
			dispatch({ type: 'import-export/import/FAILED', error: { name, message } });
		}

		// The finally below releases this, whether the importer returns or throws.
		const release = protectWork(() => `the import of "${getBaseName(fileName)}"`, connectionId);
		// Comes before the toast, whose stop button works through the controller that this puts
		// into the state.
		dispatch({ type: 'import-export/import/STARTED', abortController });
		toasts.showStart(fileName, stop);
		// Listens to the signal rather than to the button, so that a disconnect or a dropped
		// collection shows the same toast.
		signal.addEventListener('abort', () => toasts.showStopping(fileName), { once: true });
		let outcome: ImportOutcome;
		try {
			// Thrown inside the try, so that these refusals are reported like a failed import and
			// the protection is released.
			if (!connectionId) throw new Error('ConnectionId not provided');
			// Read-only mode is asked about again: the dialog may have been open when the user chose it.
			if (preferences.getPreferences().readOnly) throw new Error(readOnlyMessage);
			// Only checked fields get an entry in fieldTypes. The two sets below are drawn from
			// all analysed fields, checked or not.
			const request: ImportRequest = {
				dataServiceId: connections.getDataServiceForConnection(connectionId).id,
				ns,
				fileName,
				modifiedAt,
				format,
				stopOnErrors,
				ignoreEmptyStrings,
				headers: state.headers,
				fieldTypes: new Map(fields.filter(({ checked }) => checked).map(({ path, type }) => [path, type])),
				dayFirstFields: new Set(
					fields.filter(({ result }) => result && resolveDateOrder(result) === 'dayFirst').map(({ path }) => path),
				),
				codeFields: new Set(fields.filter(({ result }) => result && keepsCodes(result)).map(({ path }) => path)),
			};
			outcome = await importer.importFile(request, {
				signal,
				onStart: logStart,
				onProgress(progress) {
					docsWritten = progress.docsWritten;
					// After an abort the count still goes on, but progress that comes late must
					// not replace the toast about stopping.
					if (!signal.aborted) toasts.showProgress(fileName, size, progress, stop);
				},
			});
		} catch (error) {
			reportEnd({ error: error as Error, docsWritten });
			// The answer was lost, not necessarily the work: documents may have been written
			// beyond the last count, so others should look again.
			if (error instanceof LostCallError) tellOthers();
			return;
		} finally {
			release();
		}
		reportEnd(outcome);
		// Comes before the return for errors, as an import that failed halfway may have written
		// documents too.
		if (outcome.docsWritten || outcome.docsUnconfirmed) tellOthers();
		if (outcome.error) return;

		const { aborted, firstErrors, errorCount } = outcome;
		// If the collection was dropped, the reason is the Error from leaveCollection and loss is
		// its message, such as "shop.orders was dropped." For a cancel it stays undefined.
		const loss = aborted && !isCancelError(signal.reason) ? (signal.reason as Error).message : undefined;
		toasts.showOutcome(outcome, loss, {
			// The log can be viewed only if onStart gave a path for it.
			reviewDocuments: () => workspaces.openCollectionWorkspace(connectionId, ns, { newTab: true }),
			viewLog: errorLogFilePath
				? () => {
						track('Import Error Log Opened', { errorCount }, connectionInfo);
						windowEndpoint?.send('open-log-file', errorLogFilePath);
					}
				: undefined,
		});
		dispatch({ type: 'import-export/import/FINISHED', aborted, firstErrors });
		// Unlike the news of written documents, this is held back once the connection has ended.
		if (isConnected()) globalAppRegistry.emit('import-finished', { ns }, { connectionId });

		/** Also when a disconnect has ended the import: other connections to the same servers show the collection. */
		function tellOthers() {
			globalAppRegistry.emit('documents-written', { ns }, { connectionId });
		}

		function isConnected() {
			try {
				// The lookup may throw for a connection that is gone, which counts as not
				// connected.
				return connections.getDataServiceForConnection(connectionId).isConnected();
			} catch {
				return false;
			}
		}
	};
