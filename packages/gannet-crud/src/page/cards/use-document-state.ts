/*
 * Redraws a card whenever its document reports one of the listed events, and reads the state
 * straight from the document at each render.
 */
import type { Document } from '@gannet/document-model';
import { useEffect, useReducer } from 'react';

const events = [
	'Document::Expanded',
	'Document::Collapsed',
	'Document::EditingStarted',
	'Document::EditingFinished',
	'Document::MarkedForDeletion',
	'Document::DeletionFinished',
	'Document::UpdateStarted',
	'Document::UpdateSuccess',
	'Document::UpdateBlocked',
	'Document::UpdateError',
] as const;

/** In which state the document's card is. The document keeps that itself, so it outlives the card. */
export function useDocumentState(doc: Document) {
	// The count itself is never read; raising it just forces a render.
	const [, redraw] = useReducer((count: number) => count + 1, 0);
	useEffect(() => {
		for (const event of events) doc.on(event, redraw);
		return () => {
			for (const event of events) doc.removeListener(event, redraw);
		};
	}, [doc]);
	const { expanded, updating, markedForDeletion: deleting } = doc;
	// Deletion hides editing: a document marked while it is edited gives `editing: false`, and
	// `true` again once the mark is gone.
	return { expanded, updating, deleting, editing: doc.editing && !deleting };
}
