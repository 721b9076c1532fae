/*
 * Works out how far the editing, updating or deletion of a document has got. Events of the model,
 * and the caller through `updateStatus`, set a stored progress. While that is "Initial", the
 * status is derived at each render from `editing`, the document and `deleting`, in this order. A
 * success falls back to "Initial" after two seconds, a failed or blocked update at the next change
 * to an element.
 */
import type { Document } from '@gannet/document-model';
import type { Subscribable } from '@gannet/gannet-utils';
import { useEffect, useState } from 'react';

export type DocumentEditStatus =
	| 'Initial'
	| 'Editing'
	| 'Modified'
	| 'ContainsErrors'
	| 'UpdateStart'
	| 'UpdateBlocked'
	| 'UpdateError'
	| 'UpdateSuccess'
	| 'Deleting'
	| 'DeleteStart'
	| 'DeleteError'
	| 'DeleteSuccess';

interface Progress {
	/** What became of the last update or deletion; "Initial" while there is nothing to tell of one. */
	status: DocumentEditStatus;
	error?: { message: string; details?: unknown };
}

/** Milliseconds that a success is shown. */
const successDuration = 2000;

/**
 * Mistakes go before modifications: a document with both must not be offered for an update.
 */
function statusOfEditing(document: Document): DocumentEditStatus {
	if (document.hasMistakes()) return 'ContainsErrors';
	return document.isModified() ? 'Modified' : 'Editing';
}

/** Where the editing or the deletion of a document has got to. */
export function useDocumentEditStatus(
	document: Document,
	editing: boolean,
	deleting: boolean,
	initialStatus: DocumentEditStatus = 'Initial',
) {
	// An update that already runs began before this hook could listen, so it is read from the
	// document and goes before `initialStatus`. Both count at the first render only.
	const [{ status, error }, setProgress] = useState<Progress>({
		status: document.updating ? 'UpdateStart' : initialStatus,
	});
	// Replaces the whole progress, so the error of an earlier failure goes with it.
	const updateStatus = (status: DocumentEditStatus) => setProgress({ status });

	useEffect(() => {
		const fail = (status: DocumentEditStatus) => (error: Error, details: unknown) =>
			setProgress({ status, error: { message: error.message, details } });
		/** A change answers an update that failed. One that still runs goes on. */
		const followChange = () =>
			setProgress(progress =>
				progress.status === 'UpdateError' || progress.status === 'UpdateBlocked'
					? { status: 'Initial' }
					: { ...progress },
			);
		// Changes to elements must draw again even if the progress stays the same, or
		// `statusOfEditing` wouldn't be asked anew. React skips an identical state, which is why
		// `followChange` gives a copy.
		const listeners = {
			'Element::Added': followChange,
			'Element::Edited': followChange,
			'Element::Removed': followChange,
			'Element::Reverted': followChange,
			'Element::Invalid': followChange,
			'Element::Valid': followChange,
			'Document::UpdateStarted': () => updateStatus('UpdateStart'),
			'Document::UpdateBlocked': () => updateStatus('UpdateBlocked'),
			'Document::UpdateSuccess': () => updateStatus('UpdateSuccess'),
			'Document::UpdateError': fail('UpdateError'),
			'Document::RemoveStarted': () => updateStatus('DeleteStart'),
			'Document::RemoveSuccess': () => updateStatus('DeleteSuccess'),
			'Document::RemoveError': fail('DeleteError'),
			// A success stays in sight, though it ends the editing.
			'Document::EditingFinished': () =>
				setProgress(progress => (progress.status === 'UpdateSuccess' ? progress : { status: 'Initial' })),
		};
		const source: Subscribable = document;
		for (const [name, listener] of Object.entries(listeners)) source.on(name, listener);
		return () => {
			for (const [name, listener] of Object.entries(listeners)) source.removeListener(name, listener);
		};
	}, [document]);

	// A new status clears the timer, so an update begun within the two seconds isn't reset by the
	// success before it.
	useEffect(() => {
		if (status !== 'UpdateSuccess' && status !== 'DeleteSuccess') return;
		const timer = setTimeout(() => setProgress({ status: 'Initial' }), successDuration);
		return () => clearTimeout(timer);
	}, [status]);

	const currentStatus = () => {
		// A stored status wins over `editing`: a success is still shown after the editing has
		// ended, and an error while it goes on.
		if (status !== 'Initial') return status;
		if (editing) return statusOfEditing(document);
		return deleting ? 'Deleting' : 'Initial';
	};
	return { status: currentStatus(), error, updateStatus };
}
