/*
 * Tells the user in toasts how an import starts, runs, stops, fails or ends. The running states go
 * through showRunning; showFailure and showOutcome put the final toast under the same id, so it
 * replaces the last progress. Both get their extra sentences from getRemarks, which leaves out
 * whatever doesn't apply. Advice on documents that may slow queries has an id of its own, and so
 * stands beside the outcome instead of being replaced by it.
 */
import { LostCallError } from '@gannet/ferrule-ipc';
import { closeToast, css, Link, openToast, showErrorDetails, ToastBody } from '@gannet/gannet-components/page';
import { countOf, getBaseName } from '../../file-name';
import type { ImportError, ImportOutcome, ImportProgress } from '../../importer';

/** Each toast takes the place of the one before. */
const toastId = 'import-toast';
const reviewToastId = 'import-toast-bloated-document';

/**
 * Without `onStop` the stop action has no handler, which is what showStopping relies on; without
 * `progress` the toast states no share.
 */
function showRunning(fileName: string, statusMessage: string, onStop?: () => void, progress?: number) {
	openToast(toastId, {
		title: `Importing ${getBaseName(fileName)}…`,
		description: <ToastBody statusMessage={statusMessage} actionText="stop" actionHandler={onStop} />,
		variant: 'progress',
		progress,
		dismissible: false,
	});
}

/** Shows the toast in front of all others, even if an older one had its place. */
export function showStart(fileName: string, onStop: () => void) {
	closeToast(toastId);
	showRunning(fileName, 'Starting…', onStop);
}

export const showStopping = (fileName: string) => showRunning(fileName, 'Stopping…');

export function showProgress(
	fileName: string,
	size: number,
	{ bytesProcessed, docsWritten, errorCount }: ImportProgress,
	onStop: () => void,
) {
	// Brings its own leading space, so that a run without errors ends in no stray blank: 1
	// document and 2 errors give "1 document written. 2 errors."
	const errors = errorCount ? ` ${countOf(errorCount, 'error')}.` : '';
	const message = `${countOf(docsWritten, 'document')} written.${errors}`;
	// An empty file gets no share at all, as 0 / 0 would be NaN; 100 of 200 bytes give 0.5.
	showRunning(fileName, message, onStop, size ? bytesProcessed / size : undefined);
}

/** What the server says of a document that it refuses. */
type DetailedError = Error & { writeErrors?: { errInfo?: unknown }[] };

/**
 * What the user may not expect of an import, a line each. One that ended early tells what it has written: who imports the
 * file again would have it twice.
 */
const getRemarks = (
	{
		docsWritten = 0,
		docsUnconfirmed = 0,
		rowsWithSurplus = 0,
		documentsWithRepeatedNames = 0,
		documentsWithLostDigits = 0,
		documentsWithHalfCharacters = 0,
		mayBeCutOff = false,
		hasChanged = false,
		wasDropped = false,
		error,
	}: Partial<ImportOutcome>,
	endedEarly: boolean,
): string[] =>
	[
		endedEarly && docsWritten > 0 && `${countOf(docsWritten, 'document')} written.`,
		docsUnconfirmed > 0 &&
			`${countOf(docsUnconfirmed, docsWritten ? 'further document' : 'document')} may have been stored: the server hasn't confirmed it.`,
		error instanceof LostCallError && `${docsWritten ? 'Further documents' : 'Documents'} may have been stored.`,
		rowsWithSurplus > 0 &&
			`${countOf(rowsWithSurplus, 'row')} had more cells than the header, and lost what was in them.`,
		documentsWithRepeatedNames > 0 &&
			`${countOf(documentsWithRepeatedNames, 'document')} had several fields with one name, and kept only the last of them.`,
		documentsWithLostDigits > 0 &&
			`${countOf(documentsWithLostDigits, 'document')} had values with more digits than can be stored, which lost the last ones.`,
		documentsWithHalfCharacters > 0 &&
			`${countOf(documentsWithHalfCharacters, 'document')} had texts with only half of a character, which became "\ufffd".`,
		mayBeCutOff && !endedEarly && 'The file may have been cut off: its last row is not complete.',
		hasChanged && 'The file has changed since it was chosen: some of its values may be missing or of a wrong type.',
		wasDropped && 'The collection was dropped meanwhile: what had been written before is missing.',
	].filter(remark => remark !== false);

/**
 * `outcome` may lack any of its members, for which getRemarks then takes 0 or false. A failure
 * counts as ended early whatever `aborted` says, so that the documents already written are told.
 */
export function showFailure(error: DetailedError, outcome: Partial<ImportOutcome>) {
	// Only the first write error is looked at. Where it has no details, the button below isn't
	// drawn.
	const details = error.writeErrors?.[0]?.errInfo;
	const showDetails = () => {
		showErrorDetails({ details, closeAction: 'close' });
		closeToast(toastId);
	};
	openToast(toastId, {
		title: 'Failed to import with the following error:',
		description: (
			<>
				{error.message}&nbsp;
				{details !== undefined && (
					<Link as="button" hideExternalIcon data-testid="import-error-details-button" onClick={showDetails}>
						View error details
					</Link>
				)}
				{getRemarks(outcome, true).map(line => (
					<div key={line}>{line}</div>
				))}
			</>
		),
		variant: 'warning',
	});
}

interface Actions {
	/** Shows the collection in a new tab. */
	reviewDocuments(): void;
	/** Exists when there is a log. */
	viewLog?(): void;
}

/** `loss` tells what has become of the collection, where the import was aborted because of that. */
export function showOutcome(outcome: ImportOutcome, loss: string | undefined, { reviewDocuments, viewLog }: Actions) {
	const { aborted, docsWritten, docsProcessed, firstErrors } = outcome;
	const remarks = getRemarks(outcome, aborted);
	// getRemarks returns a new array each time, so it can be changed here. The loss goes first
	// because it explains why the import ended, ahead of the number of documents written.
	if (loss) {
		remarks.unshift(loss);
		remarks.push('The last batch may have made the collection anew.');
	}
	if (!aborted) showReview(outcome, reviewDocuments);
	// Listed errors are looked at before `aborted`: an import that was aborted after errors still
	// shows them, only with another title.
	if (firstErrors.length) {
		const title = aborted
			? 'Import aborted with the following errors:'
			: `Import completed ${docsWritten}/${docsProcessed} with errors:`;
		// One remark a line, which needs the white space kept by messageStyle. The toasts without
		// errors have plain strings as descriptions, and join their remarks with blanks instead.
		const message = <span className={messageStyle}>{[summarize(firstErrors), ...remarks].join('\n')}</span>;
		const description = <ToastBody statusMessage={message} actionText="view log" actionHandler={viewLog} />;
		openToast(toastId, { title, description, variant: 'warning' });
	} else if (aborted) {
		openToast(toastId, { title: 'Import aborted.', description: remarks.join(' '), variant: 'warning' });
	} else {
		const description = [`${countOf(docsWritten, 'document')} imported.`, ...remarks].join(' ');
		// A single remark is enough to turn a completed import into a warning.
		const variant = remarks.length ? 'warning' : 'success';
		openToast(toastId, { title: 'Import completed.', description, variant });
	}
}

const messageStyle = css({ whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' });
const reviewStyle = css({ fontWeight: 'bold' });

/** Tells of documents that will make queries slow. */
function showReview({ biggestDocSize, hasUnboundArray }: ImportOutcome, reviewDocuments: () => void) {
	const show = (title: string, text: string) =>
		openToast(reviewToastId, {
			title,
			description: (
				<>
					{text}
					<br />
					<Link as="button" hideExternalIcon className={reviewStyle} onClick={reviewDocuments}>
						Review Documents
					</Link>
				</>
			),
			variant: 'note',
		});
	// One hint at most is shown, and arrays go first: a document that is both too big and has such
	// an array is told only as the latter. A size of exactly 10,000,000 gives no hint.
	if (hasUnboundArray) {
		show(
			'Large array detected',
			'Some of the imported documents contained unbounded arrays that may degrade efficiency',
		);
	} else if (biggestDocSize > 10_000_000) {
		show('Possibly bloated documents', 'The imported documents might exceed a reasonable size for performance.');
	}
}

/**
 * Counts the joined messages and the line break between them, but neither the ellipsis nor the
 * closing sentence.
 */
const maxSummaryLength = 180;

/**
 * Cuts the first two messages as one text: of two with 100 characters each, the first stays whole,
 * the line break takes one, and 79 are left of the second.
 */
function summarize(errors: readonly ImportError[]): string {
	const text = errors
		.slice(0, 2)
		.map(({ message }) => message)
		.join('\n');
	const shown = text.length > maxSummaryLength ? `${text.slice(0, maxSummaryLength)}…` : text;
	// Appears from the third error on. It is added after the cut, so long messages can't push it
	// out.
	return errors.length > 2 ? `${shown}\nMore errors occurred, open the error log to view.` : shown;
}
