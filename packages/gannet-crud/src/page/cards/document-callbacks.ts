import type { Document as PlainDocument } from '@gannet/bson';
import type { Document } from '@gannet/document-model';

/** What the user can do with a document. */
export interface DocumentCallbacks {
	/** May give a promise, so that the user is told how it ended. */
	copyToClipboard: (document: Document) => void | Promise<void>;
	openInsertDocumentDialog: (document: PlainDocument, isClone: true) => void;
	removeDocument: (document: Document) => void;
	/** Writes the changed fields, unless somebody else has changed them meanwhile. */
	updateDocument: (document: Document) => void;
	/** Writes the whole document, whatever it has become meanwhile. */
	replaceDocument: (document: Document) => void;
}

/** The filter of the query bar, to which a value can be added and from which it can be taken. */
export interface QueryLink {
	getQuery?: () => PlainDocument;
	onUpdateQuery?: (field: string, value: unknown) => void;
}

export const cloneDocument = (document: Document, open: DocumentCallbacks['openInsertDocumentDialog']) =>
	open(document.generateObject({ excludeInternalFields: true }), true);

export const toggleExpanded = (document: Document) => (document.expanded ? document.collapse() : document.expand());

/** Ends the deletion or, if there is none, the editing without a trace. Edits that the deletion interrupted go on. */
export function cancelChanges(document: Document): void {
	if (document.markedForDeletion) {
		document.finishDeletion();
		return;
	}
	document.cancel();
	document.finishEditing();
}
