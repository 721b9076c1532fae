/*
 * Draws a document as a tree of fields that can be expanded, copied and cloned but not edited.
 * Copying and cloning are offered if their callbacks are given; otherwise the actions group gets
 * `undefined` in place of a handler. The styles exported here are shared with the editable cards.
 */
import type { Document } from '@gannet/document-model';
import { css, DocumentList, spacing } from '@gannet/gannet-components/page';
import { cloneDocument, type DocumentCallbacks, type QueryLink, toggleExpanded } from './document-callbacks';
import { useDocumentState } from './use-document-state';
import { useInsights } from './use-insights';

interface ReadonlyDocumentProps
	extends Partial<Pick<DocumentCallbacks, 'copyToClipboard' | 'openInsertDocumentDialog'>>,
		QueryLink {
	doc: Document;
}

/**
 * `position: relative` makes the card the frame for whatever is placed absolutely inside it.
 */
export const documentStyle = css({ position: 'relative', borderRadius: 'inherit' });
/** A deeply nested document scrolls inside its border. */
export const contentStyle = css({ padding: `${spacing[400]}px 0`, overflowX: 'auto' });

/** A document to look at and to copy. */
export function ReadonlyDocument({
	doc,
	copyToClipboard,
	openInsertDocumentDialog,
	...queryLink
}: ReadonlyDocumentProps) {
	// Needed for more than the value: it subscribes to the document's events, without which
	// `toggleExpanded` wouldn't redraw the card.
	const { expanded } = useDocumentState(doc);
	const insights = useInsights(doc);
	return (
		<div className={documentStyle} data-testid="readonly-document">
			<div className={contentStyle}>
				<DocumentList.Document value={doc} extraGutterWidth={36} {...queryLink} />
			</div>
			<DocumentList.DocumentActionsGroup
				onCopy={copyToClipboard && (() => copyToClipboard(doc))}
				onClone={openInsertDocumentDialog && (() => cloneDocument(doc, openInsertDocumentDialog))}
				onExpand={() => toggleExpanded(doc)}
				expanded={expanded}
				insights={insights}
			/>
		</div>
	);
}
