import { type Document as DocumentModel, type Element, ElementEvents } from '@gannet/document-model';
import type { Subscribable } from '@gannet/gannet-utils';
import { css } from '@gannet/kit/page';
import { type ReactNode, useCallback, useEffect, useLayoutEffect, useReducer, useRef } from 'react';
import { EditableElement } from './editable-element';
import { type EditingFocus, EditingFocusContext, type EditorKind } from './editing-focus';
import type { QueryProps } from './element-menu';
import { codeText, rowHeight, toggleIndentWidth } from './row-layout';
import { getRowParts, type RowBlock } from './row-parts';
import { editedBlockStyle } from './row-styles';
import { VisibleFieldsToggle } from './visible-fields-toggle';

interface DocumentProps extends QueryProps {
	value: DocumentModel;
	/** The document can be edited: there is room for what that needs, and a double click asks for it. */
	editable?: boolean;
	editing?: boolean;
	onEditStart?: () => void;
	/** Pixels more before each row. */
	extraGutterWidth?: number;
}

const documentStyle = css(codeText, { position: 'relative' });

/** Draws the document again when rows come or go anywhere in it. Each row follows its own element. */
function useRowChanges(document: DocumentModel) {
	const [, update] = useReducer((count: number) => count + 1, 0);
	useLayoutEffect(() => {
		// An open record or list that has become something else has other rows, or none.
		const followEdit = (element: Element) => {
			if (element.expanded) update();
		};
		const listeners = {
			'Document::VisibleElementsChanged': update,
			[ElementEvents.VisibleElementsChanged]: update,
			[ElementEvents.Added]: update,
			[ElementEvents.Removed]: update,
			[ElementEvents.Edited]: followEdit,
			[ElementEvents.Reverted]: followEdit,
		};
		const source: Subscribable = document;
		for (const [name, listener] of Object.entries(listeners)) source.on(name, listener);
		return () => {
			for (const [name, listener] of Object.entries(listeners)) source.removeListener(name, listener);
		};
	}, [document]);
}

/** A document as a tree of rows, which can be edited in place. Whoever shows it starts and ends the editing. */
export function Document({
	value: document,
	editable = false,
	editing = false,
	onEditStart,
	extraGutterWidth = 0,
	onUpdateQuery,
	getQuery,
}: DocumentProps) {
	useRowChanges(document);
	const focus = useRef<EditingFocus>(null);
	useEffect(() => {
		if (!editing) focus.current = null;
	}, [editing]);

	const askForEditing = useRef(onEditStart);
	useLayoutEffect(() => {
		askForEditing.current = onEditStart;
	});
	const startEditing = useCallback((id: string, type: EditorKind) => {
		focus.current = { id, type };
		askForEditing.current?.();
	}, []);
	const focusAdded = useCallback((added: Element) => {
		focus.current = { id: added.uuid, type: added.parent?.currentType === 'Array' ? 'value' : 'key' };
	}, []);

	const lineNumberSize = document.getVisibleElements().length;
	return (
		<>
			<div data-testid="ferrule-document" data-id={document.uuid} className={documentStyle}>
				<EditingFocusContext value={focus}>
					{getRowParts(document).map(part =>
						'parent' in part ? (
							<ElementEnd
								key={part.key}
								element={part.parent}
								editable={editable}
								editing={editing}
								extraGutterWidth={extraGutterWidth}
							/>
						) : (
							<Block key={part.key} block={part} editing={editing}>
								{part.elements.map(element => (
									<EditableElement
										key={element.uuid}
										value={element}
										editable={editable}
										editingEnabled={editing}
										onEditStart={editable ? startEditing : undefined}
										lineNumberSize={lineNumberSize}
										onAddElement={focusAdded}
										extraGutterWidth={extraGutterWidth}
										onUpdateQuery={onUpdateQuery}
										getQuery={getQuery}
									/>
								))}
							</Block>
						),
					)}
				</EditingFocusContext>
			</div>
			<VisibleFieldsToggle
				showHideButton={!editing}
				currentSize={document.maxVisibleElementsCount}
				totalSize={document.elements.size}
				step={editing ? 100 : 1000}
				onSizeChange={size => document.setMaxVisibleElementsCount(size)}
				style={{ paddingLeft: toggleIndentWidth(editable, 0, false, extraGutterWidth) }}
			/>
		</>
	);
}

/** While it isn't laid out, a block doesn't count the lines before it. */
const Block = ({ block, editing, children }: { block: RowBlock; editing: boolean; children: ReactNode }) => (
	<div
		className={editing ? editedBlockStyle : undefined}
		style={editing ? { containIntrinsicHeight: `auto ${block.elements.length * rowHeight}px` } : undefined}
	>
		<div style={{ counterReset: `line-number ${block.firstLine - 1}` }}>{children}</div>
	</div>
);

interface ElementEndProps {
	element: Element;
	editable: boolean;
	editing: boolean;
	extraGutterWidth: number;
}

/** Below the members of an open element the user can ask for more of them. */
const ElementEnd = ({ element, editable, editing, extraGutterWidth }: ElementEndProps) => (
	<VisibleFieldsToggle
		parentFieldName={String(element.currentKey)}
		showHideButton={!editing}
		currentSize={element.maxVisibleElementsCount}
		totalSize={element.elements?.size ?? 0}
		step={editing ? 25 : 1000}
		onSizeChange={size => element.setMaxVisibleElementsCount(size)}
		style={{ paddingLeft: toggleIndentWidth(editable, element.level, true, extraGutterWidth) }}
	/>
);
