/*
 * Draws one field or array item as a row: tools, line number, caret, name, value and type. The
 * model's element holds the data, and a hook turns it into the name, value and type to draw, with
 * the callbacks that change them. The row draws either plain text or the editors, depending on
 * whether the document is being edited and the element may be changed. Opening, closing and adding
 * go straight to the model, while the wish to edit and the news of an added element go up to the
 * document, which decides on the focus.
 */
import type { Element } from '@gannet/document-model';
import { type KeyboardEvent, type MouseEvent, memo } from 'react';
import { BSONValue } from '../bson-value/bson-value';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import type { EditorKind } from './editing-focus';
import { type QueryProps, useElementMenu } from './element-menu';
import { KeyEditor, keyWidth } from './key-editor';
import { AddFieldButton, RevertOrRemoveButton } from './row-buttons';
import { elementIndentWidth, minFieldWidth } from './row-layout';
import {
	actionColumnStyle,
	caretCellStyle,
	caretStyle,
	gutterClassName,
	gutterStyle,
	gutterWidth,
	hintStyle,
	indentationStyle,
	keyTextStyle,
	lineNumberClassName,
	lineNumberStyle,
	looks,
	rowToolClassName,
	separatorStyle,
	typeStyle,
	valueStyle,
} from './row-styles';
import { TypeEditor } from './type-editor';
import { useEditableElement } from './use-editable-element';
import { ValueEditor } from './value-editor';

interface EditableElementProps extends QueryProps {
	value: Element;
	/**
	 * Keeps the columns for tools and types in the row even while nobody edits; editingEnabled is
	 * what fills them.
	 */
	editable: boolean;
	editingEnabled: boolean;
	/** Asks to edit the document, beginning with one editor of an element. */
	onEditStart?: (id: string, type: EditorKind) => void;
	/** How many lines the numbers in the gutter may have to count. */
	lineNumberSize: number;
	/**
	 * Called once the new element has its place among the shown ones, so that the document can
	 * note which editor gets the focus.
	 */
	onAddElement: (added: Element) => void;
	extraGutterWidth: number;
}

/** Puts the new element among those that show: a page that is full grows by one. */
function makeRoom({ parent }: Element) {
	// With 25 shown and 25 there, an added field makes 26 of them, and the limit follows to 26. A
	// page that still has room stays as it is.
	if (parent?.elements && parent.elements.size > parent.maxVisibleElementsCount)
		parent.setMaxVisibleElementsCount(parent.maxVisibleElementsCount + 1);
}

/** The blank beside a value belongs to its editor. A double click there would select the text, but what is typed then went nowhere. */
function focusEditor(event: MouseEvent<HTMLElement>) {
	const editor = event.currentTarget.querySelector<HTMLInputElement | HTMLTextAreaElement>('input, textarea');
	// Other mouse buttons keep their meaning, a value without a text editor has nothing to focus,
	// and a click into the editor itself must leave the caret where it was made.
	if (event.button !== 0 || !editor || event.target === editor) return;
	// On mouse down the browser would otherwise move the focus away and begin a selection.
	event.preventDefault();
	if (editor !== document.activeElement) editor.focus();
	// The click was beside the text, so typing goes on at its end.
	editor.setSelectionRange(editor.value.length, editor.value.length);
}

/** A field or an item as a row. It is drawn again when its own element changes, not with the document. */
export const EditableElement = memo(function EditableElement({
	value: element,
	editable,
	editingEnabled: editing,
	onEditStart,
	lineNumberSize,
	onAddElement,
	extraGutterWidth,
	onUpdateQuery,
	getQuery,
}: EditableElementProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const look = looks[theme];
	const { key, value, type, isItem, isGoing, isFixed, revert, remove } = useEditableElement(element, editing);
	const contextMenu = useElementMenu(element, { onUpdateQuery, getQuery });
	// Records and arrays have elements; where there are none, the row gets no caret and doesn't
	// react to a click.
	const { uuid: id, elements, expanded, level } = element;
	const indentation = elementIndentWidth(editable, level, extraGutterWidth);

	const toggle = (event: MouseEvent) => {
		// The caret lies inside the row, and both call this. If its click went on to the row, the
		// element would open and close again at once.
		event.stopPropagation();
		// Asks the element as it is at the click, not as it was when the row was drawn.
		if (element.expanded) element.collapse();
		else element.expand();
	};
	const add = (added: Element | undefined) => {
		// The model may add nothing, and then there is neither room to make nor a focus to move.
		if (!added) return;
		makeRoom(added);
		onAddElement(added);
	};
	const addChild = () => {
		add(element.insertPlaceholder());
		// A closed record would hide its new child, so it is opened as well.
		element.expand();
	};
	// While the document is edited there is no handler, so a double click in a row keeps its usual
	// effect of selecting a word.
	const startEditing = (editor: EditorKind) => (editing ? undefined : () => onEditStart?.(id, editor));
	// A value that can't be typed, such as null, is edited through its type.
	const valueEditor = value.editable ? 'value' : 'type';
	/** Enter on the row does what a double click on its value does. */
	const enter = (event: KeyboardEvent<HTMLElement>) => {
		const { key, target, currentTarget: row } = event;
		// Enter pressed in an input or on a button of the row bubbles up to here too and is left
		// to them.
		if (key !== 'Enter' || target !== row || !editable) return;
		// Without this the same key press would go on into the editor focused below and could add
		// a line there.
		event.preventDefault();
		// The name's editor stands before the value's, so the last one is the value's. If the
		// value has none, the name gets the focus.
		if (editing) Array.from(row.querySelectorAll<HTMLElement>('input, textarea')).at(-1)?.focus();
		else onEditStart?.(id, valueEditor);
	};

	// Removed goes before invalid, since a value that is about to go needs no correction, and
	// invalid is marked only during editing.
	let rowLook = look.plain;
	if (element.isRemoved()) rowLook = look.removed;
	else if (editing && !(key.valid && value.valid)) rowLook = look.invalid;

	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: the caret does the same for the keyboard.
		<div
			ref={contextMenu}
			data-document-element="true"
			data-testid="ferrule-document-element"
			data-field={key.value}
			data-id={id}
			// The arrows lead to the row, where the list of documents knows them, and Enter from its fields.
			tabIndex={-1}
			className={rowLook}
			style={{ minWidth: indentation + minFieldWidth, cursor: elements && 'pointer' }}
			onClick={elements && toggle}
			onKeyDown={enter}
		>
			{editable && (
				<div className={actionColumnStyle}>
					{editing && (
						<div className={rowToolClassName}>
							<RevertOrRemoveButton onRevert={revert} onRemove={remove} />
						</div>
					)}
				</div>
			)}
			{editable && (
				<div className={`${gutterStyle} ${gutterClassName}`} style={editing ? gutterWidth(lineNumberSize) : undefined}>
					{editing && (
						<>
							<div className={`${lineNumberStyle} ${lineNumberClassName}`} />
							<div className={rowToolClassName}>
								<AddFieldButton
									isItem={isItem}
									type={type.value}
									keyName={key.value}
									onAddFieldToElement={elements && !isFixed ? addChild : undefined}
									onAddFieldAfterElement={
										element.isParentEditable() ? () => add(element.insertSiblingPlaceholder()) : undefined
									}
								/>
							</div>
						</>
					)}
				</div>
			)}
			<div className={indentationStyle} style={{ width: indentation }} />
			<div className={caretCellStyle}>
				{elements && (
					<button
						type="button"
						aria-pressed={expanded}
						aria-label={expanded ? 'Collapse field items' : 'Expand field items'}
						aria-description={key.value}
						className={caretStyle}
						onClick={toggle}
					>
						<Icon glyph={expanded ? 'CaretDown' : 'CaretRight'} size="xsmall" role="presentation" />
					</button>
				)}
			</div>
			<div
				data-testid="ferrule-document-element-key"
				className={element.isInternalField() ? look.internalKey : look.key}
			>
				{key.editable && editing && !isGoing ? (
					<KeyEditor
						id={id}
						value={key.value}
						valid={key.valid}
						validationMessage={key.validationMessage}
						onChange={key.change}
					/>
				) : (
					<div
						{...(key.editable && {
							'data-testid': 'ferrule-document-clickable-key',
							style: { width: keyWidth(key.value) },
							onDoubleClick: startEditing('key'),
						})}
						className={keyTextStyle}
					>
						{key.value}
					</div>
				)}
			</div>
			<div role="presentation" className={separatorStyle}>
				:&nbsp;
			</div>
			{value.decrypted && (
				<span data-testid="ferrule-document-element-decrypted-icon" title="Encrypted Field">
					<Icon glyph="Key" size="small" />
				</span>
			)}
			{/* biome-ignore lint/a11y/noStaticElementInteractions: the keyboard leads to the editor itself */}
			<div data-testid="ferrule-document-element-value" className={valueStyle} onMouseDown={focusEditor}>
				{value.editable && editing && !isGoing ? (
					<ValueEditor
						id={id}
						name={key.value}
						type={type.value}
						value={value.value}
						valid={value.valid}
						validationMessage={value.validationMessage}
						onChange={value.change}
						onFocus={value.startEdit}
						onBlur={value.completeEdit}
					/>
				) : (
					// biome-ignore lint/a11y/noStaticElementInteractions: documents have a button to edit them as well.
					<div
						data-testid={value.editable || (editable && !editing) ? 'ferrule-document-clickable-value' : undefined}
						onDoubleClick={startEditing(valueEditor)}
					>
						<BSONValue type={type.value} value={value.originalValue} />
						{editing && value.isTooLong && (
							<div className={hintStyle}>Too long to be edited here; the JSON view can do it.</div>
						)}
					</div>
				)}
			</div>
			{editable && (
				<div data-testid="ferrule-document-element-type" className={typeStyle}>
					{editing && (
						<TypeEditor id={id} name={key.value} type={type.value} disabled={isFixed} onChange={type.change} />
					)}
				</div>
			)}
		</div>
	);
});
