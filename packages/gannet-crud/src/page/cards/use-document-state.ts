import type { Document } from '@gannet/document-model';
import { useEffect, useReducer, useState } from 'react';

const events = [
	'Document::Expanded',
	'Document::Collapsed',
	'Document::EditingStarted',
	'Document::EditingFinished',
	'Document::MarkedForDeletion',
	'Document::DeletionFinished',
] as const;
const saveEnds = ['Document::UpdateSuccess', 'Document::UpdateBlocked', 'Document::UpdateError'] as const;

/** In which state the document's card is. The document keeps most of it itself, so it outlives the card. */
export function useDocumentState(doc: Document) {
	const [, redraw] = useReducer((count: number) => count + 1, 0);
	/** What is typed meanwhile wouldn't be saved, and would go with the card. */
	const [saving, setSaving] = useState(false);
	useEffect(() => {
		const start = () => setSaving(true);
		const end = () => setSaving(false);
		doc.on('Document::UpdateStarted', start);
		for (const event of saveEnds) doc.on(event, end);
		return () => {
			doc.removeListener('Document::UpdateStarted', start);
			for (const event of saveEnds) doc.removeListener(event, end);
		};
	}, [doc]);
	useEffect(() => {
		for (const event of events) doc.on(event, redraw);
		return () => {
			for (const event of events) doc.removeListener(event, redraw);
		};
	}, [doc]);
	const deleting = doc.markedForDeletion;
	return { expanded: doc.expanded, deleting, editing: doc.editing && !deleting, saving };
}
