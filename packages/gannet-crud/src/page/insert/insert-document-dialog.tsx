/*
 * Shows the insert dialog, in which new documents are written either as JSON text or field by
 * field. The store's `insert` state decides which editor appears: `jsonView` selects the text, and
 * a non-null `doc` the fields. Edits go to the store as text or straight into the `doc` object,
 * and the dialog works out on each render whether inserting is allowed. That one answer governs
 * the button, the shortcut and the view switch. The leading comment of the text lives only in the
 * text editor and never reaches the store.
 */
import { type Document, ElementEvents } from '@gannet/document-model';
import {
	Banner,
	Button,
	css,
	DocumentList,
	FormModal,
	Icon,
	SegmentedControl,
	SegmentedControlOption,
	showErrorDetails,
	spacing,
	useComplaintAfterPause,
} from '@gannet/gannet-components/page';
import { PlacedNamespace } from '@gannet/gannet-connections/page';
import { CodemirrorMultilineEditor, type EditorAnnotation, type EditorHandle } from '@gannet/gannet-editor/page';
import { type KeyboardEvent, useEffect, useId, useMemo, useReducer, useRef, useState } from 'react';
import { useCrudActions, useCrudState } from '../crud-context';
import type { InsertState } from '../store/crud-state';
import { hasUnsavedInsert, insertTitle } from '../store/insert';
import { useJSONMistake } from '../use-json-mistake';
import { InsertCSFLEWarningBanner } from './insert-csfle-warning-banner';

const bodyStyle = css({ display: 'grid', gap: spacing[400], alignContent: 'start', paddingTop: spacing[400] });
const errorStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'space-between', gap: spacing[200] });

/** Where the user writes a new document, or several, as text or field by field. */
export function InsertDocumentDialog({ namespace }: { namespace: string }) {
	const { closeInsertDocumentDialog, insertDocuments, toggleInsertDocument } = useCrudActions();
	const insert = useCrudState(state => state.insert);
	const { isOpen, jsonView, jsonDoc, doc, source, isInserting, csfleState } = insert;
	const editorId = useId();
	// `doc` is changed in place, which React doesn't notice. Without this, `hasErrors` below would
	// keep its old value while the user edits fields.
	useFieldChanges(doc);
	// A hook has to run on every render, so in the field view it gets `{}`, which has no mistake.
	// Empty text does count as one: nothing can be inserted before something is written.
	const mistake = useJSONMistake(doc ? '{}' : (jsonDoc ?? ''));
	const hasErrors = doc ? doc.hasMistakes() : mistake !== undefined;
	const canInsert = !hasErrors && !isInserting;

	/** Ctrl+Enter inserts: from a text that takes Tab and Enter itself, no other key leads to the button. */
	const insertByKey = (event: KeyboardEvent) => {
		// An Enter that confirms an input method's composition is left alone, as is one without
		// Ctrl or Cmd.
		if (event.key !== 'Enter' || event.nativeEvent.isComposing || !(event.ctrlKey || event.metaKey)) return;
		// The key is swallowed even when inserting isn't possible. The handler runs in the capture
		// phase, so the editor inside doesn't get to see it and adds no line.
		event.preventDefault();
		event.stopPropagation();
		if (canInsert) void insertDocuments();
	};
	// The text editor is keyed by the source document: a new source mounts a new editor, with the
	// help comment and the selection set afresh. The list view without a `doc` means several
	// documents, for which a notice takes the editor's place.
	return (
		<FormModal
			open={isOpen}
			isEdited={hasUnsavedInsert(insert)}
			title={insertTitle}
			subtitle={
				<>
					To collection <PlacedNamespace namespace={namespace} />
				</>
			}
			submitButtonText="Insert"
			minBodyHeight={326}
			status={<Status insert={insert} hasErrors={hasErrors} />}
			submitDisabled={!canInsert}
			cancelDisabled={isInserting}
			onSubmit={insertDocuments}
			onCancel={closeInsertDocumentDialog}
			initialFocus=".cm-content"
			data-testid="insert-document-modal"
		>
			<div className={bodyStyle}>
				<SegmentedControl
					label="View"
					aria-controls={editorId}
					size="xsmall"
					value={jsonView ? 'JSON' : 'List'}
					onChange={view => toggleInsertDocument(view as 'JSON' | 'List')}
				>
					<SegmentedControlOption
						value="JSON"
						aria-label="E-JSON View"
						disabled={!canInsert}
						glyph={<Icon glyph="CurlyBraces" />}
					/>
					<SegmentedControlOption
						value="List"
						aria-label="Document list"
						disabled={!canInsert}
						glyph={<Icon glyph="Menu" />}
					/>
				</SegmentedControl>
				<div id={editorId} onKeyDownCapture={insertByKey}>
					{jsonView && <JSONEditor key={source?.uuid} insert={insert} mistake={mistake} />}
					{!jsonView && doc && <FieldsEditor doc={doc} readOnly={isInserting} />}
					{!jsonView && !doc && (
						<Banner variant="warning">
							This view is not supported for multiple documents. To specify data types and use other functionality of
							this view, please insert documents one at a time.
						</Banner>
					)}
				</div>
				<InsertCSFLEWarningBanner csfleState={csfleState} />
			</div>
		</FormModal>
	);
}

/**
 * Ends with a line break, so that the document starts on a line of its own. It is 43 characters
 * long, which shifts every position in the text by as much.
 */
const help = '/** \n* Paste one or more documents here\n*/\n';
/** What isn't part of the document. A comment further down makes the text invalid: nothing that is written there gets lost. */
const leadingComments = /^(\s*\/\*[\s\S]*?\*\/)*\s*/;

/** The text may begin with a comment. What follows is selected, so that it gives way to what the user pastes. */
function JSONEditor({ insert, mistake }: { insert: InsertState; mistake: ReturnType<typeof useJSONMistake> }) {
	const { jsonDoc, isClone, isInserting } = insert;
	const text = jsonDoc ?? '';
	const { updateJsonDoc } = useCrudActions();
	// Kept beside the stored text because the user may change or delete it. The editor shows the
	// two joined, so they have to be split at the same place on every change.
	const [comment, setComment] = useState(help);
	const editor = useRef<EditorHandle>(null);
	const complaint = useComplaintAfterPause(mistake?.message, text);
	const position = mistake?.position;
	const annotations = useMemo<EditorAnnotation[]>(() => {
		// Some parser messages name no position; then nothing is marked in the text.
		if (!complaint || position === undefined) return [];
		// Positions count from the start of the JSON, the editor's from the start of the comment.
		// With a comment of 43 characters and a text of 10, position 4 marks 47 to 48. Position 10
		// is the text's end, where there is no character to mark, so the last one is taken: 52 to
		// 53. The lower bound matters when comment and text are both empty, which would give -1.
		const from = Math.max(0, comment.length + position - (position < text.length ? 0 : 1));
		return [{ from, to: from + 1, severity: 'error', message: complaint }];
	}, [complaint, position, comment, text]);
	return (
		<CodemirrorMultilineEditor
			ref={editor}
			data-testid="insert-document-json-editor"
			aria-label="Documents"
			language="json"
			text={comment + text}
			readOnly={isInserting}
			annotations={annotations}
			onChangeText={changed => {
				// The pattern also matches nothing at all, so text without a comment gives an
				// empty string. White space before the document goes with the comment.
				const [comment = ''] = leadingComments.exec(changed) ?? [];
				setComment(comment);
				updateJsonDoc(changed.slice(comment.length));
			}}
			onLoad={({ state, dispatch }) => {
				// The example is selected, so that typing replaces it. A copy is there to be changed.
				const head = isClone ? comment.length + 1 : state.doc.length;
				// After a comment of 43 characters a copy gets a bare cursor at 44, behind the
				// text's first character. Otherwise a text of 12 characters is selected from 43 to
				// 55, and the comment stays out of the selection.
				dispatch({ selection: { anchor: isClone ? head : comment.length, head } });
			}}
			// The dialog gives the focus to the element, which would put the cursor at the text's start.
			onFocus={() => editor.current?.focus()}
			minLines={18}
			initialJSONFoldAll={false}
		/>
	);
}

function FieldsEditor({ doc, readOnly }: { doc: Document; readOnly: boolean }) {
	// `inert` keeps clicks and focus away from the whole list, so the fields can't change while
	// they are being inserted.
	return (
		<div inert={readOnly}>
			<DocumentList.Document value={doc} editable editing />
		</div>
	);
}

function Status({ insert: { isInserting, error, jsonDoc }, hasErrors }: { insert: InsertState; hasErrors: boolean }) {
	const notice = hasErrors ? 'Insert not permitted while document contains errors.' : undefined;
	const complaint = useComplaintAfterPause(notice, jsonDoc ?? '');
	// The order sets what wins: a mistake in the document hides the progress notice, and both hide
	// the error of an earlier attempt.
	if (complaint) return <Banner variant="danger">{complaint}</Banner>;
	if (isInserting) return <Banner variant="info">Inserting Document</Banner>;
	if (!error) return null;
	return (
		<Banner variant="danger">
			<div className={errorStyle}>
				{error.message}
				{error.info !== undefined && (
					<Button size="xsmall" onClick={() => showErrorDetails({ details: error.info, closeAction: 'back' })}>
						VIEW ERROR DETAILS
					</Button>
				)}
			</div>
		</Banner>
	);
}

/** Draws the dialog again when the document may have got mistakes or lost them. */
function useFieldChanges(doc: Document | null) {
	// The number itself is not used; a new one merely makes React render again.
	const [, redraw] = useReducer((count: number) => count + 1, 0);
	useEffect(() => {
		// While the user writes text there is no document to listen to.
		if (!doc) return;
		const names = Object.values(ElementEvents);
		for (const name of names) doc.on(name, redraw);
		// Runs when another document takes this one's place and when the dialog goes away.
		// `redraw` stays the same function between renders, so the listeners that were added are
		// the ones removed.
		return () => {
			for (const name of names) doc.removeListener(name, redraw);
		};
	}, [doc]);
}
