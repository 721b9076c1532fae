import type { Document } from '@gannet/document-model';
import { css, DocumentList, Icon, IconButton } from '@gannet/gannet-components/page';
import { useEffect, useRef } from 'react';
import { cancelChanges, cloneDocument } from '../cards/document-callbacks';
import { useDocumentState } from '../cards/use-document-state';
import { useCrudActions } from '../crud-context';

const actionsStyle = css({
	display: 'flex',
	alignItems: 'center',
	height: '100%',
	'&& > button': { flex: 'none', width: 26, height: 26 },
});

/** What can be done with a document. Inside of the documents only their editing makes sense. */
export function TableRowActions({ doc, isNested }: { doc: Document; isNested: boolean }) {
	const { copyToClipboard, openInsertDocumentDialog } = useCrudActions();
	const { editing, deleting } = useDocumentState(doc);
	if (editing || deleting) return null;
	return (
		<div className={actionsStyle}>
			<IconButton aria-label="Edit Document" title="Edit Document" onClick={() => doc.startEditing()}>
				<Icon glyph="Edit" />
			</IconButton>
			{!isNested && (
				<>
					<IconButton
						aria-label="Copy Document"
						title="Copy Document"
						onClick={() => void copyToClipboard(doc).catch(() => {})}
					>
						<Icon glyph="Copy" />
					</IconButton>
					<IconButton
						aria-label="Clone Document"
						title="Clone Document"
						onClick={() => cloneDocument(doc, openInsertDocumentDialog)}
					>
						<Icon glyph="Clone" />
					</IconButton>
					<IconButton aria-label="Delete Document" title="Delete Document" onClick={() => doc.markForDeletion()}>
						<Icon glyph="Trash" />
					</IconButton>
				</>
			)}
		</div>
	);
}

const footerStyle = css({ height: '100%', '& > *': { boxSizing: 'border-box', height: '100%' } });

/** Below a document that is edited or going to be deleted. */
export function TableFooter({ doc, onDecide }: { doc: Document; onDecide: () => void }) {
	const { updateDocument, replaceDocument, removeDocument } = useCrudActions();
	const { editing, deleting } = useDocumentState(doc);
	/** First ends the editing of a cell: a value that is still being typed belongs to what is written. */
	const decide = (action: () => void) => () => {
		onDecide();
		action();
	};
	const footer = useRef<HTMLDivElement>(null);
	useEffect(() => {
		// The buttons keep their keys, which the grid would take.
		const keepKey = (event: KeyboardEvent) => {
			if (['Tab', 'Enter', ' '].includes(event.key)) event.stopPropagation();
		};
		const element = footer.current;
		element?.addEventListener('keydown', keepKey);
		return () => element?.removeEventListener('keydown', keepKey);
	}, []);
	return (
		<div ref={footer} className={footerStyle}>
			<DocumentList.DocumentEditActionsFooter
				doc={doc}
				editing={editing}
				deleting={deleting}
				containsErrors={editing && doc.modifiedEJSONString !== null}
				onUpdate={isForced => decide(() => (isForced ? replaceDocument(doc) : updateDocument(doc)))()}
				onDelete={decide(() => removeDocument(doc))}
				onCancel={decide(() => cancelChanges(doc))}
			/>
		</div>
	);
}
