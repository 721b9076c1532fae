/*
 * Draws the documents of the page as a virtual list of cards, either as trees of fields or as JSON
 * texts. Both views take the documents and the actions from the tab's store, and hand the same
 * list ref to the card list around and the virtual list inside. Each document is wrapped in a card
 * that carries its name, its context menu and, for the first one, the mark of the list's top. In
 * the list of trees a document with begun text is drawn as text nevertheless.
 */
import type { Document } from '@gannet/document-model';
import {
	css,
	KeylineCard,
	spacing,
	useContextMenuGroups,
	useMergeRefs,
	VirtualList,
	type VirtualListRef,
} from '@gannet/gannet-components/page';
import { useQueryBarService } from '@gannet/gannet-query-bar/page';
import { type ReactNode, type Ref, useCallback, useRef } from 'react';
import {
	cancelChanges,
	cloneDocument,
	type DocumentCallbacks,
	type QueryLink,
	toggleExpanded,
} from '../cards/document-callbacks';
import { DocumentView } from '../cards/document-view';
import { EditableJsonDocument } from '../cards/editable-json-document';
import { useDocumentState } from '../cards/use-document-state';
import { useCrudActions, useCrudState } from '../crud-context';
import { getIdText } from '../store/document-id';
import { CardList, cardMark } from './card-list';
import { InTurn } from './in-turn';
import { useScrollTop } from './use-scroll-top';

export interface DocumentsProps {
	namespace: string;
	isEditable: boolean;
	isTimeSeries: boolean;
	/** For the mark of the list's top. */
	topRef: Ref<HTMLDivElement>;
}

/**
 * A guess in pixels until the card is drawn. Fields count up to 25, and a document with more gets
 * 24 on top: 10 fields give 34 + 170 = 204, and 40 fields give 34 + 425 + 24 = 483.
 */
const estimateTreeHeight = ({ elements: { size } }: Document) => 34 + 17 * Math.min(25, size) + (size > 25 ? 24 : 0);
/**
 * Here the number of fields isn't capped: 40 of them give 42 + 640 = 682. The same height is kept
 * free for a large text that waits for its turn.
 */
const estimateTextHeight = ({ elements: { size } }: Document) => 42 + 16 * size;

/** In bytes. Several texts of this length can't be drawn at once without holding up the page. */
const largeDocument = 200_000;

// A field that Tab leads to isn't to lie below the bar of its document.
const listStyle = css({ padding: `0 ${spacing[400]}px`, scrollPaddingBottom: 48 });

function useDocumentCallbacks(): DocumentCallbacks {
	const { copyToClipboard, openInsertDocumentDialog, removeDocument, updateDocument, replaceDocument } =
		useCrudActions();
	return { copyToClipboard, openInsertDocumentDialog, removeDocument, updateDocument, replaceDocument };
}

/** The page's documents as trees of fields. */
export function VirtualizedDocumentListView(props: DocumentsProps) {
	const callbacks = useDocumentCallbacks();
	const docs = useCrudState(state => state.docs);
	const list = useRef<VirtualListRef>(null);
	const { getCurrentQuery, changeQuery } = useQueryBarService();
	// The filter is read when a tree asks for it, not when the list is drawn, so what is typed in
	// the query bar needn't draw the documents again.
	const getFilter = useCallback(() => getCurrentQuery().filter, [getCurrentQuery]);
	const updateQuery = useCallback(
		(field: string, value: unknown) => changeQuery('toggleDistinctValue', { field, value }),
		[changeQuery],
	);
	return (
		<CardList list={list} count={docs.length}>
			<VirtualList
				listRef={list}
				aria-label="Documents"
				items={docs}
				getItemKey={getIdText}
				estimateItemInitialHeight={estimateTreeHeight}
				rowGap={8}
				listOuterContainerClassName={listStyle}
				dataTestId="document-list"
				itemDataTestId="document-list-item"
				{...useScrollTop('list')}
				renderItem={(doc, ref, index) => (
					<DocumentCard {...props} doc={doc} ref={ref} index={index}>
						<TreeOrText
							key={doc.uuid}
							doc={doc}
							namespace={props.namespace}
							editable={props.isEditable}
							isTimeSeries={props.isTimeSeries}
							getQuery={getFilter}
							onUpdateQuery={updateQuery}
							{...callbacks}
						/>
					</DocumentCard>
				)}
			/>
		</CardList>
	);
}

interface TreeOrTextProps extends DocumentCallbacks, QueryLink {
	doc: Document;
	namespace: string;
	editable: boolean;
	isTimeSeries: boolean;
}

/** What the user began to write as text goes on as text, since it may be no document yet. */
function TreeOrText({ namespace, ...props }: TreeOrTextProps) {
	// A document that is being edited or deleted has to draw itself anew when that changes, though
	// the list around it stays as it is.
	const { editing, deleting } = useDocumentState(props.doc);
	// What is being edited stays so in read-only mode: it mustn't pass for what is stored.
	const editable = props.editable || editing || deleting;
	// The comparison is with null because an empty text is begun text as well, and has to stay in
	// the text editor.
	if (props.doc.modifiedEJSONString === null) return <DocumentView {...props} editable={editable} />;
	// The links to the query bar belong to the tree alone, and are taken out before the rest goes
	// to the text.
	const { getQuery, onUpdateQuery, ...textProps } = props;
	return <EditableJsonDocument namespace={namespace} {...textProps} />;
}

/** The page's documents as texts. */
export function VirtualizedDocumentJsonView(props: DocumentsProps) {
	const callbacks = useDocumentCallbacks();
	const docs = useCrudState(state => state.docs);
	const list = useRef<VirtualListRef>(null);
	return (
		<CardList list={list} count={docs.length}>
			<VirtualList
				listRef={list}
				aria-label="Documents"
				items={docs}
				getItemKey={getIdText}
				estimateItemInitialHeight={estimateTextHeight}
				rowGap={8}
				overScanCount={1}
				listOuterContainerClassName={listStyle}
				dataTestId="document-json"
				itemDataTestId="document-json-item"
				{...useScrollTop('json')}
				renderItem={(doc, ref, index) => (
					<DocumentCard {...props} doc={doc} ref={ref} index={index}>
						<InTurn key={doc.uuid} isLarge={(doc.size ?? 0) > largeDocument} height={estimateTextHeight(doc)}>
							<EditableJsonDocument
								doc={doc}
								namespace={props.namespace}
								editable={props.isEditable}
								isTimeSeries={props.isTimeSeries}
								{...callbacks}
							/>
						</InTurn>
					</DocumentCard>
				)}
			/>
		</CardList>
	);
}

interface DocumentCardProps extends Omit<DocumentsProps, 'namespace'> {
	doc: Document;
	index: number;
	ref: Ref<HTMLDivElement>;
	children: ReactNode;
}

/** The border around a document, with its context menu. */
function DocumentCard({ doc, index, topRef, ref, children, ...access }: DocumentCardProps) {
	// The list and the context menu both need the card's element, so their refs are merged into
	// one below.
	const menuRef = useDocumentItemContextMenu(doc, access);
	return (
		<KeylineCard
			ref={useMergeRefs([ref, menuRef])}
			{...cardMark(index)}
			role="group"
			aria-label={`Document ${doc.getStringId() ?? index + 1}`}
		>
			{index === 0 && <div ref={topRef} />}
			{children}
		</KeylineCard>
	);
}

function useDocumentItemContextMenu(
	doc: Document,
	{ isEditable, isTimeSeries }: Pick<DocumentsProps, 'isEditable' | 'isTimeSeries'>,
) {
	const { copyToClipboard, openInsertDocumentDialog } = useCrudActions();
	// Documents of a time series can be cloned where writing is possible, but neither edited nor
	// deleted. That is why "Clone document..." asks for isEditable and the other two for this.
	const canChange = isEditable && !isTimeSeries;
	return useContextMenuGroups(() => {
		const edit = doc.editing
			? { label: 'Cancel editing', onAction: () => cancelChanges(doc) }
			: { label: 'Edit document', onAction: () => doc.startEditing() };
		const clone = { label: 'Clone document...', onAction: () => cloneDocument(doc, openInsertDocumentDialog) };
		// A document that is marked for deletion leaves the first group empty: editing can't begin
		// before the mark is taken back. A copy that fails is passed over here, so that no
		// rejected promise is left without a handler.
		return [
			canChange && !doc.markedForDeletion ? [edit] : [],
			[
				{ label: doc.expanded ? 'Collapse all fields' : 'Expand all fields', onAction: () => toggleExpanded(doc) },
				{ label: 'Copy document', onAction: () => copyToClipboard(doc).catch(() => {}) },
				...(isEditable ? [clone] : []),
				...(canChange ? [{ label: 'Delete document', onAction: () => doc.markForDeletion() }] : []),
			],
		];
	}, [doc, isEditable, canChange]);
}
