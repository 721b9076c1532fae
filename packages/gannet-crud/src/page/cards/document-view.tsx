import type { Document as PlainDocument } from '@gannet/bson';
import { Document } from '@gannet/document-model';
import { memo } from 'react';
import type { DocumentCallbacks, QueryLink } from './document-callbacks';
import { EditableDocument } from './editable-document';
import { ReadonlyDocument } from './readonly-document';

type Editable = { editable: true; isTimeSeries?: boolean } & DocumentCallbacks;
type Readonly = { editable?: false; isTimeSeries?: boolean } & Partial<DocumentCallbacks>;

export type DocumentViewProps = (Editable | Readonly) & QueryLink & { doc: Document | PlainDocument };

const wrapped = new WeakMap<PlainDocument, Document>();

/** The same object always gets the same `Document`, which knows what the user has expanded. */
function wrap(value: Document | PlainDocument): Document {
	if (value instanceof Document) return value;
	const document = wrapped.get(value) ?? new Document(value);
	wrapped.set(value, document);
	return document;
}

/** One document as a tree of fields, with what the user may do with it. */
export const DocumentView = memo(function DocumentView({ doc, isTimeSeries, ...props }: DocumentViewProps) {
	const document = wrap(doc);
	const { copyToClipboard, openInsertDocumentDialog, getQuery, onUpdateQuery } = props;
	const shared = { doc: document, copyToClipboard, getQuery, onUpdateQuery };
	if (!props.editable) return <ReadonlyDocument {...shared} />;
	// The documents of a time series can only be added.
	if (isTimeSeries) return <ReadonlyDocument {...shared} openInsertDocumentDialog={openInsertDocumentDialog} />;
	const { editable: _editable, ...editableProps } = props;
	return <EditableDocument doc={document} {...editableProps} />;
});
