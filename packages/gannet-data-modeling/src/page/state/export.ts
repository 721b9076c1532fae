/*
 * Writes the open diagram as a file in the chosen format and offers it for download.
 * `exportDiagram` puts an abort controller into a ref that it shares with `closeExport`, so
 * closing the modal ends a running export. The writers load their code when they are first needed.
 */
import { buildModelFromEdits } from '@gannet/data-model-log';
import { downloadFile } from '@gannet/desktop-runtime/page';
import { isCancelError, raceWithAbort } from '@gannet/gannet-utils';
import { getDiagramEdges, getDiagramNodes } from '../canvas/records';
import type { ExportFormat } from './actions';
import type { DiagramState } from './diagram-reducer';
import type { DataModelingThunk } from './store';

/** What is saved, and under which name. */
const writers: Record<ExportFormat, (diagram: DiagramState) => Promise<{ name: string; content: Blob }>> = {
	async diagram({ name, edits }) {
		const { writeDiagramFile } = await import('../../diagram-file');
		// Only the current edits go into the file; undone ones are left out.
		const text = writeDiagramFile({ name, edits: edits.current });
		return { name: `${name}.vdm`, content: new Blob([text], { type: 'application/json' }) };
	},
	async json({ name, edits }) {
		const { writeModelJson } = await import('../../diagram-file');
		// This format holds the replayed model, not the edits that led to it.
		const text = writeModelJson(buildModelFromEdits(edits.current));
		return { name: `${name}.json`, content: new Blob([text], { type: 'application/json' }) };
	},
	async png(diagram) {
		const { captureDiagram } = await import('../canvas/capture-diagram');
		// A copy without the selection keeps it out of the picture and leaves the state as it is.
		const unselected = { ...diagram, selectedItems: null };
		return {
			name: `${diagram.name}.png`,
			content: await captureDiagram(getDiagramNodes(unselected), getDiagramEdges(unselected)),
		};
	},
};

export const openExport =
	(): DataModelingThunk =>
	(dispatch, _getState, { track }) => {
		track('Screen', { name: 'export_diagram_modal' });
		dispatch({ type: 'data-modeling/export-diagram/MODAL_OPENED' });
	};

export const closeExport =
	(): DataModelingThunk =>
	(dispatch, _getState, { cancelExportControllerRef }) => {
		// The ref is null while nothing is being exported, and then there is nothing to abort.
		cancelExportControllerRef.current?.abort();
		dispatch({ type: 'data-modeling/export-diagram/MODAL_CLOSED' });
	};

const failureId = 'export-diagram-error';

export const exportDiagram =
	(): DataModelingThunk<Promise<void>> =>
	async (dispatch, getState, { cancelExportControllerRef, openToast, closeToast, track }) => {
		const {
			diagram,
			exportDiagram: { isExporting, exportFormat },
		} = getState();
		if (!diagram || isExporting || !exportFormat) return;
		closeToast(failureId);
		dispatch({ type: 'data-modeling/export-diagram/EXPORT_STARTED' });
		const controller = new AbortController();
		cancelExportControllerRef.current = controller;
		try {
			// The writer doesn't get the signal. An abort ends the waiting, and a result that
			// still arrives is dropped before the download.
			const { name, content } = await raceWithAbort(writers[exportFormat](diagram), controller.signal);
			downloadFile(name, content);
			track('Data Modeling Diagram Exported', { format: exportFormat });
		} catch (error) {
			// Cancelling is no failure, so no toast. The `finally` block still runs and ends the
			// export in the state.
			if (isCancelError(error)) return;
			openToast(failureId, {
				variant: 'warning',
				title: 'Export failed',
				description: `An error occurred while exporting the diagram: ${(error as Error).message}`,
			});
		} finally {
			cancelExportControllerRef.current = null;
			dispatch({ type: 'data-modeling/export-diagram/EXPORT_COMPLETED' });
		}
	};
