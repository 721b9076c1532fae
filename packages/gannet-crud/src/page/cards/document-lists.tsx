/*
 * Lays out the found documents as an ordered list of cards, either as trees of fields or as JSON
 * texts. Both views put the list into `CardList`, mark each card with its index through
 * `cardMark`, and pass the callbacks on untouched to the component that draws the document.
 */
import type { Document as PlainDocument } from '@gannet/bson';
import type { Document } from '@gannet/document-model';
import { css, cx, KeylineCard, spacing } from '@gannet/gannet-components/page';
import { CardList, cardMark } from '../content/card-list';
import type { DocumentCallbacks } from './document-callbacks';
import { DocumentView, type DocumentViewProps } from './document-view';
import { EditableJsonDocument } from './editable-json-document';

interface ListProps<Doc> extends Partial<DocumentCallbacks> {
	docs: readonly Doc[];
	/**
	 * In `DocumentListView` this needs all the callbacks to be given as well: the cast to
	 * `DocumentViewProps` hides a lacking one from the compiler, and `EditableDocument` calls them
	 * unchecked.
	 */
	isEditable?: boolean;
	isTimeSeries?: boolean;
	className?: string;
}

const listStyle = css({
	display: 'grid',
	// A wide document scrolls inside its border.
	gridTemplateColumns: 'minmax(0, 1fr)',
	gap: spacing[200],
	margin: 0,
	padding: 0,
	listStyle: 'none',
});

/** All documents as trees of fields. */
export function DocumentListView({ docs, isEditable, className, ...rest }: ListProps<Document | PlainDocument>) {
	return (
		<CardList count={docs.length}>
			<ol className={cx(listStyle, className)}>
				{docs.map((doc, index) => (
					<li key={index}>
						<KeylineCard {...cardMark(index)} role="group" aria-label={`Document ${index + 1}`}>
							<DocumentView {...({ ...rest, doc, editable: isEditable } as DocumentViewProps)} />
						</KeylineCard>
					</li>
				))}
			</ol>
		</CardList>
	);
}

/** All documents as texts. */
export function DocumentJsonView({
	docs,
	namespace,
	isEditable,
	className,
	...rest
}: ListProps<Document> & { namespace: string }) {
	// The key is the document's `uuid`, so the editor's state, with a text not yet saved, stays
	// with its document when the list changes.
	return (
		<CardList count={docs.length}>
			<ol className={cx(listStyle, className)}>
				{docs.map((doc, index) => (
					<li key={doc.uuid}>
						<KeylineCard {...cardMark(index)} role="group" aria-label={`Document ${index + 1}`}>
							<EditableJsonDocument doc={doc} namespace={namespace} editable={isEditable} {...rest} />
						</KeylineCard>
					</li>
				))}
			</ol>
		</CardList>
	);
}
