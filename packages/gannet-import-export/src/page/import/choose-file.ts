/*
 * Inspects a chosen file and, for CSV, prepares the fields, types and first rows that the dialog
 * shows. A new file or delimiter first aborts the running analysis, then resets the state, then
 * starts loadCSVPreview. The AbortController in the state has two roles: its signal ends the
 * reading, and its identity tells a load whether it is still the current one. Failures of the
 * importer go into the state instead of being thrown to the caller.
 */
import { generalizeFieldPath } from '../../field-path';
import type { CSVFormat, CSVPreview } from '../../importer';
import type { ImportField, ImportState, ImportThunk } from './import-store';

/** Finds out what a file holds, and looks through it when it is a CSV file. */
export const selectImportFileName =
	(fileName: string): ImportThunk<Promise<void>> =>
	async (dispatch, _getState, { importer, logger: { log, veltoLogId } }) => {
		try {
			const { format, ...fileStats } = await importer.inspectFile(fileName);
			if (!format) throw new Error('Cannot determine the file type');
			const isCSV = format.fileType === 'csv';
			// Has to come before FILE_SELECTED, which removes the controller from the state.
			// Afterwards the old analysis could no longer be reached and would read on.
			dispatch(skipCSVAnalyze());
			dispatch({
				type: 'import-export/import/FILE_SELECTED',
				file: {
					fileName,
					fileStats,
					fileType: format.fileType,
					fileIsMultilineJSON: !isCSV && format.isMultiline,
					delimiter: isCSV ? format.delimiter : undefined,
				},
			});
		} catch (error) {
			const { message } = error as Error;
			log.info(veltoLogId(1_001_000_189), 'Import', 'Import select file error', { fileName, error: message });
			const failure = { name: 'Error', message: `Error: ${message}` };
			dispatch({ type: 'import-export/import/FILE_SELECT_ERROR', error: failure });
			return;
		}
		await dispatch(loadCSVPreview());
	};

export const setDelimiter =
	(delimiter: string): ImportThunk<Promise<void>> =>
	async dispatch => {
		dispatch(skipCSVAnalyze());
		dispatch({ type: 'import-export/import/SET_DELIMITER', delimiter });
		await dispatch(loadCSVPreview());
	};

/** Ends the analysis. What it has found until then counts. */
export const skipCSVAnalyze = (): ImportThunk => (_dispatch, getState) => getState().analyzeAbortController?.abort();

/** Lists the fields of a CSV file with its first rows, then reads all of it to find out the types. */
const loadCSVPreview =
	(): ImportThunk<Promise<void>> =>
	async (dispatch, getState, { importer, logger: { log, veltoLogId } }) => {
		const { fileName, fileType, delimiter = ',', fileStats } = getState();
		if (fileType !== 'csv') return;
		const abortController = new AbortController();
		dispatch({
			type: 'import-export/import/ANALYZE_STARTED',
			abortController,
			analyzeBytesTotal: fileStats?.size ?? 0,
		});
		/** Nobody wants to know any more when there is another file, delimiter or dialog. */
		const isCurrent = () => getState().analyzeAbortController === abortController;
		const format: CSVFormat = { delimiter };

		// Names the phase that is running, so the one catch block logs the id and message that fit
		// it.
		let step = { id: 1_001_000_097, message: 'Failed to load preview docs' };
		try {
			const preview = await importer.listCSVFields(fileName, format);
			step = { id: 1_001_000_180, message: 'Failed to analyze CSV fields' };
			const { fields: analyses } = await importer.analyzeCSVFields(fileName, format, {
				signal: abortController.signal,
				onProgress(analyzeBytesProcessed) {
					if (isCurrent()) dispatch({ type: 'import-export/import/ANALYZE_PROGRESS', analyzeBytesProcessed });
				},
			});
			// Skipping leaves the controller in the state, so a partial analysis passes here.
			// Another file or delimiter replaces or removes it, and the result is dropped.
			if (!isCurrent()) return;
			const { fields, values } = arrangePreview(preview);
			const typed = fields.map(field => {
				// A field without an analysis keeps the type 'mixed' from arrangePreview.
				const result = analyses.get(field.path);
				return result ? { ...field, type: result.detected, result } : field;
			});
			// The preview comes first, because ANALYZE_FINISHED makes the dialog show the table.
			dispatch({ type: 'import-export/import/SET_PREVIEW', headers: preview.headers, fields: typed, values });
			dispatch({ type: 'import-export/import/ANALYZE_FINISHED' });
		} catch (error) {
			if (!isCurrent()) return;
			const { name, message } = error as Error;
			log.error(veltoLogId(step.id), 'Import', step.message, { error: message });
			dispatch({ type: 'import-export/import/ANALYZE_FAILED', error: { name, message } });
		}
	};

/** Columns that only differ in their positions are one field. */
function arrangePreview({ headers, rows }: CSVPreview): Pick<ImportState, 'values'> & { fields: ImportField[] } {
	const columnsByPath = new Map<string, number[]>();
	for (const [index, header] of headers.entries()) {
		const path = generalizeFieldPath(header);
		columnsByPath.set(path, [...(columnsByPath.get(path) ?? []), index]);
	}
	// The map keeps the order of insertion, so a field stands where its first column stood.
	const fields = [...columnsByPath.keys()].map(
		(path): ImportField => ({ path, isArray: path.endsWith('[]'), checked: true, type: 'mixed' }),
	);
	const showCells = (row: readonly string[], { path, isArray }: ImportField) => {
		const columns = columnsByPath.get(path) ?? [];
		// A row may be shorter than the header; its missing cells count as empty.
		const cells = columns.map(index => row[index] ?? '');
		// A single column is shown as it is, even for a list. Of several, the empty cells are left
		// out: "a", "" and "b" become a JSON list of "a" and "b" for a list, and "a, b" otherwise.
		if (cells.length === 1) return cells[0] as string;
		const filled = cells.filter(Boolean);
		return isArray ? JSON.stringify(filled, null, 2) : filled.join(', ');
	};
	return { fields, values: rows.map(row => fields.map(field => showCells(row, field))) };
}
