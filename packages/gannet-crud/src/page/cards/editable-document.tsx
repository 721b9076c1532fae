/*
 * Draws a document as a tree of fields that can be edited, deleted, cloned and copied. Clicks
 * change the state of the `Document` itself, `useDocumentState` redraws the card on its events,
 * and just the final writing or removing goes out through the callbacks. The buttons for actions
 * show while the document is neither edited nor marked for deletion; the footer gets both states
 * and ends them.
 */
import type { Document } from '@gannet/document-model';
import { DocumentList, useFocusOnChange } from '@gannet/gannet-components/page';
import { useRef } from 'react';
import { useIsJustUpdated } from '../just-updated';
import {
	cancelChanges,
	cloneDocument,
	type DocumentCallbacks,
	type QueryLink,
	toggleExpanded,
} from './document-callbacks';
import { contentStyle, documentStyle } from './readonly-document';
import { useDocumentState } from './use-document-state';
import { useInsights } from './use-insights';

interface EditableDocumentProps extends DocumentCallbacks, QueryLink {
	doc: Document;
}

/** A document whose fields can be edited in place. */
export function EditableDocument({
	doc,
	copyToClipboard,
	openInsertDocumentDialog,
	removeDocument,
	updateDocument,
	replaceDocument,
	...queryLink
}: EditableDocumentProps) {
	const { expanded, editing, deleting, updating } = useDocumentState(doc);
	const insights = useInsights(doc);
	const isJustUpdated = useIsJustUpdated(doc);
	// Focus goes to the box around the fields when editing starts. Its `tabIndex` of -1 lets code
	// focus it without making it a stop for the Tab key.
	const fields = useRef<HTMLDivElement>(null);
	useFocusOnChange(editing, () => editing && fields.current?.focus({ preventScroll: true }));
	// `inert` locks the fields while an update is on its way. A forced update goes to
	// `replaceDocument`, which writes the whole document, and any other to `updateDocument`.
	return (
		<div className={documentStyle} data-testid="editable-document">
			<div ref={fields} tabIndex={-1} className={contentStyle} inert={updating}>
				<DocumentList.Document
					value={doc}
					editable
					editing={editing}
					onEditStart={() => doc.startEditing()}
					{...queryLink}
				/>
			</div>
			{!editing && !deleting && (
				<DocumentList.DocumentActionsGroup
					onEdit={() => doc.startEditing()}
					onCopy={() => copyToClipboard(doc)}
					onRemove={() => doc.markForDeletion()}
					onClone={() => cloneDocument(doc, openInsertDocumentDialog)}
					onExpand={() => toggleExpanded(doc)}
					expanded={expanded}
					insights={insights}
				/>
			)}
			<DocumentList.DocumentEditActionsFooter
				doc={doc}
				editing={editing}
				deleting={deleting}
				initialStatus={isJustUpdated ? 'UpdateSuccess' : undefined}
				onUpdate={isForced => (isForced ? replaceDocument(doc) : updateDocument(doc))}
				onDelete={() => removeDocument(doc)}
				onCancel={() => cancelChanges(doc)}
			/>
		</div>
	);
}
