/*
 * Shows a document as JSON in a code editor and lets the user change it as text. `useEditedText`
 * holds the text and decides how it is written: `save` puts it into the document through
 * `takeText`, then calls `updateDocument`, or `replaceDocument` if an earlier attempt was blocked.
 * Editing, deleting and updating are states of the `Document`, which `useDocumentState` follows,
 * so the editor and the footer agree on them.
 */
import type { Document } from '@gannet/document-model';
import { css, DocumentList, spacing, useFocusOnChange } from '@gannet/gannet-components/page';
import {
	CodemirrorMultilineEditor,
	type CustomEditorAction,
	createDocumentAutocompleter,
	type EditorHandle,
} from '@gannet/gannet-editor/page';
import { useAutocompleteFields } from '@gannet/gannet-field-store/page';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useIsJustUpdated } from '../just-updated';
import { lacksFieldExpressions } from '../store/find-and-modify';
import { useJSONMistake } from '../use-json-mistake';
import { cancelChanges, cloneDocument, type DocumentCallbacks, toggleExpanded } from './document-callbacks';
import { documentStyle } from './readonly-document';
import { takeText } from './take-text';
import { useDocumentState } from './use-document-state';

interface EditableJsonDocumentProps extends Partial<DocumentCallbacks> {
	doc: Document;
	namespace: string;
	editable?: boolean;
	isTimeSeries?: boolean;
}

const editorStyle = css({
	padding: `${spacing[100]}px 0`,
	// The editor has no ground of its own: that of the card shows.
	'&& > *, && .cm-editor, && .cm-gutters': { backgroundColor: 'transparent' },
});

/** A document as the text of its Extended JSON. */
export function EditableJsonDocument({
	doc,
	namespace,
	editable = false,
	isTimeSeries = false,
	copyToClipboard,
	openInsertDocumentDialog,
	removeDocument,
	updateDocument,
	replaceDocument,
}: EditableJsonDocumentProps) {
	const { expanded, editing, deleting, updating } = useDocumentState(doc);
	const isJustUpdated = useIsJustUpdated(doc);
	// The callbacks may be missing here; `save` then still changes the document but writes
	// nothing.
	const { text, isModified, containsErrors, change, save } = useEditedText(doc, { updateDocument, replaceDocument });
	const editor = useRef<EditorHandle>(null);
	useFocusOnChange(editing, () => editing && editor.current?.focus());
	const fields = useAutocompleteFields(namespace);
	// Built anew when the known fields change, not with each typed letter.
	const completer = useMemo(() => createDocumentAutocompleter(fields.map(({ name }) => name)), [fields]);

	// Tells the first run of the effect from the later ones, in which `expanded` has really
	// changed.
	const isDrawn = useRef(false);
	useEffect(() => {
		// The first time is left out: the editor itself begins folded or unfolded.
		if (isDrawn.current) expanded ? editor.current?.unfoldAll() : editor.current?.foldAll();
		isDrawn.current = true;
	}, [expanded]);

	// Edit, clone and delete depend on this. Copying doesn't: it is offered wherever its callback
	// is given, even for a time series.
	const canEdit = editable && !deleting && !isTimeSeries;
	const actions: CustomEditorAction[] = [];
	if (canEdit) actions.push({ icon: 'Edit', label: 'Edit', action: () => doc.startEditing() });
	if (copyToClipboard) {
		// The editor gets `true` or `false` instead of a rejected promise. `await` also takes a
		// callback that returns nothing, which counts as success unless it throws.
		const copy = async () => {
			try {
				await copyToClipboard(doc);
				return true;
			} catch {
				return false;
			}
		};
		actions.push({ icon: 'Copy', label: 'Copy', action: copy });
	}
	if (canEdit && openInsertDocumentDialog) {
		actions.push({ icon: 'Clone', label: 'Clone', action: () => cloneDocument(doc, openInsertDocumentDialog) });
	}
	if (canEdit) actions.push({ icon: 'Trash', label: 'Delete', action: () => doc.markForDeletion() });

	return (
		<div className={documentStyle} data-testid="editable-json">
			<div className={editorStyle}>
				<CodemirrorMultilineEditor
					ref={editor}
					aria-label="Document"
					language="json"
					text={text}
					onChangeText={change}
					readOnly={!editing || updating}
					showLineNumbers={editing}
					minLines={3}
					copyable={false}
					formattable={false}
					initialJSONFoldAll={!expanded}
					completer={completer}
					expanded={expanded}
					onExpand={editing ? undefined : () => toggleExpanded(doc)}
					customActions={editing ? [] : actions}
				/>
			</div>
			<DocumentList.DocumentEditActionsFooter
				doc={doc}
				alwaysForceUpdate
				editing={editing}
				deleting={deleting}
				initialStatus={isJustUpdated ? 'UpdateSuccess' : undefined}
				modified={editing && isModified}
				containsErrors={editing && containsErrors}
				onUpdate={save}
				onDelete={() => removeDocument?.(doc)}
				onCancel={() => cancelChanges(doc)}
			/>
		</div>
	);
}

/** The text of a document's card. Until it is saved it lives in the document, since the card goes when it is scrolled away. */
function useEditedText(doc: Document, write: Partial<Pick<DocumentCallbacks, 'updateDocument' | 'replaceDocument'>>) {
	/** The document's own text, then the one that was last sent: the footer tells what became of that. */
	const [savedText, setSavedText] = useState(() => doc.toEJSON());
	// An unsaved text from an earlier card of the same document wins. `savedText` is still the
	// document's own, so `isModified` is true at once when the two differ.
	const [text, setText] = useState(doc.modifiedEJSONString ?? savedText);
	/** Somebody else has changed the document, or the server knows no such update, and the user has been told. */
	const isBlocked = useRef(false);

	useEffect(() => {
		const block = () => {
			isBlocked.current = true;
		};
		// Runs when editing ends, in whatever way. The text is read from the document again,
		// because the one from the first render may be out of date, and setting both states alike
		// makes `isModified` false.
		const reset = () => {
			isBlocked.current = false;
			const original = doc.toEJSON();
			setText(original);
			setSavedText(original);
		};
		// Other errors leave the flag alone, so the next try is an ordinary update again.
		const blockIfRefused = (error: Error) => {
			if (lacksFieldExpressions(error)) block();
		};
		doc.on('Document::UpdateBlocked', block);
		doc.on('Document::UpdateError', blockIfRefused);
		doc.on('Document::EditingFinished', reset);
		return () => {
			doc.removeListener('Document::UpdateBlocked', block);
			doc.removeListener('Document::UpdateError', blockIfRefused);
			doc.removeListener('Document::EditingFinished', reset);
		};
	}, [doc]);

	const isModified = text !== savedText;
	// A text that isn't modified is not checked: `'{}'` stands in for it, which has no mistake.
	return {
		text,
		isModified,
		containsErrors: useJSONMistake(isModified ? text : '{}') !== undefined,
		change(changed: string) {
			// A change that the editor reports outside of editing must not be kept in the document
			// as an unsaved text.
			if (!doc.editing) return;
			// A changed text is a new attempt. After a blocked save, saving the same text again
			// replaces the document; typing one letter first makes it an ordinary update, which
			// can be blocked anew.
			isBlocked.current = false;
			doc.setModifiedEJSONString(changed);
			setText(changed);
		},
		save() {
			// Comes before the text is read, so that a failed attempt too counts as sent:
			// `isModified` stays false until the user types on.
			setSavedText(text);
			try {
				takeText(doc, text);
			} catch (error) {
				// A text that can't be read is reported as an error of the update, and neither
				// callback is called.
				doc.onUpdateError(error as Error);
				return;
			}
			isBlocked.current ? write.replaceDocument?.(doc) : write.updateDocument?.(doc);
		},
	};
}
