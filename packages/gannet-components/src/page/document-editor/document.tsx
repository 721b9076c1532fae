import { type Document as DocumentModel, type Element, ElementEvents } from '@gannet/document-model';
import { css } from '@gannet/kit/page';
import { useCallback, useEffect, useLayoutEffect, useReducer, useRef } from 'react';
import { EditableElement } from './editable-element';
import { type EditingFocus, EditingFocusContext, type EditorKind } from './editing-focus';
import type { QueryProps } from './element-menu';
import { codeText, toggleIndentWidth } from './row-layout';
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

const documentStyle = css(codeText, { position: 'relative', counterReset: 'line-number' });

/** Draws the document again when fields of its own come, go or are shown. Rows follow their elements themselves. */
function useFieldChanges(document: DocumentModel) {
	const [, update] = useReducer((count: number) => count + 1, 0);
	useLayoutEffect(() => {
		const follow = (_: Element, parent: unknown) => {
			if (parent === document) update();
		};
		document.on('Document::VisibleElementsChanged', update);
		document.on(ElementEvents.Added, follow);
		document.on(ElementEvents.Removed, follow);
		return () => {
			document.removeListener('Document::VisibleElementsChanged', update);
			document.removeListener(ElementEvents.Added, follow);
			document.removeListener(ElementEvents.Removed, follow);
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
	useFieldChanges(document);
	const focus = useRef<EditingFocus>(null);
	useEffect(() => {
		if (!editing) focus.current = null;
	}, [editing]);

	const startEditing = (id: string, type: EditorKind) => {
		focus.current = { id, type };
		onEditStart?.();
	};
	const focusAdded = useCallback((added: Element) => {
		focus.current = { id: added.uuid, type: added.parent?.currentType === 'Array' ? 'value' : 'key' };
	}, []);

	const visibleElements = document.getVisibleElements();
	return (
		<>
			<div data-testid="ferrule-document" data-id={document.uuid} className={documentStyle}>
				<EditingFocusContext value={focus}>
					{visibleElements.map(element => (
						<EditableElement
							key={element.uuid}
							value={element}
							editable={editable}
							editingEnabled={editing}
							onEditStart={editable ? startEditing : undefined}
							lineNumberSize={visibleElements.length}
							onAddElement={focusAdded}
							extraGutterWidth={extraGutterWidth}
							onUpdateQuery={onUpdateQuery}
							getQuery={getQuery}
						/>
					))}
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
