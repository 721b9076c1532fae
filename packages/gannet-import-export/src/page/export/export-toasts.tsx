/*
 * Shows the course of an export in a single toast. The start, progress, end and failure functions
 * all open it under the same id, and the running ones carry a stop action that calls back to
 * whoever started the export.
 */
import { windowEndpoint } from '@gannet/ferrule-ipc';
import { closeToast, openToast, ToastBody } from '@gannet/gannet-components/page';
import type { ExportPhase } from '../../exporter';
import { countOf } from '../../file-name';

/** Each toast takes the place of the one before. */
const toastId = 'export-toast';

/**
 * It can't be dismissed, because the stop action would go with it.
 */
const showRunning = (title: string, statusMessage: string, onStop: () => void) =>
	openToast(toastId, {
		title,
		description: <ToastBody statusMessage={statusMessage} actionText="stop" actionHandler={onStop} />,
		variant: 'progress',
		dismissible: false,
	});

/** Shows the toast in front of all others, even if an older one had its place. */
export function showStart(namespace: string, onStop: () => void) {
	closeToast(toastId);
	showRunning(`Exporting "${namespace}"…`, 'Starting…', onStop);
}

export const showProgress = (
	namespace: string,
	fileName: string,
	count: number,
	phase: ExportPhase,
	onStop: () => void,
) =>
	showRunning(
		`Exporting "${namespace}" to ${fileName}…`,
		phase === 'DOWNLOAD'
			? `Processing documents before exporting, ${countOf(count, 'document')} processed.`
			: `${countOf(count, 'document')} written.`,
		onStop,
	);

/**
 * An abort before the first document leaves out the description, and with it the "show file"
 * action. A completed export of 0 documents still has both.
 */
export function showEnd(filePath: string, docsWritten: number, aborted: boolean) {
	const showFile = () => windowEndpoint?.send('show-file', filePath);
	const message = `${countOf(docsWritten, 'document')} written.`;
	openToast(toastId, {
		title: aborted ? 'Export aborted.' : 'Export completed.',
		description: (docsWritten > 0 || !aborted) && (
			<ToastBody statusMessage={message} actionText="show file" actionHandler={showFile} />
		),
		variant: aborted ? 'warning' : 'success',
	});
}

export const showFailure = (message: string) =>
	openToast(toastId, {
		title: 'Failed to export with the following error:',
		description: message,
		variant: 'warning',
	});
