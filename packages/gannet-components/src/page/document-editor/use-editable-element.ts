import { createElementEditors, type Element, ElementEvents } from '@gannet/document-model';
import type { Subscribable } from '@gannet/gannet-utils';
import { useCallback, useEffect, useLayoutEffect, useMemo, useReducer, useSyncExternalStore } from 'react';

const eventNames = Object.values(ElementEvents);

/** Draws the row again when its own element changes. It hears of everything inside the element as well. */
function useElementChanges(element: Element) {
	const [, update] = useReducer((count: number) => count + 1, 0);
	useLayoutEffect(() => {
		const follow = (changed: Element, parent?: unknown) => {
			if (changed === element || parent === element) update();
		};
		for (const name of eventNames) element.on(name, follow);
		return () => {
			for (const name of eventNames) element.removeListener(name, follow);
		};
	}, [element]);
}

const neighbourEvents = [ElementEvents.Added, ElementEvents.Edited, ElementEvents.Removed, ElementEvents.Reverted];

/**
 * Draws the row again when its neighbours have changed what it shows: its position in a list, or whether it has a name
 * for itself. With the parent, too, it can be removed no more.
 */
function useNeighbours(element: Element, editing: boolean) {
	const subscribe = useCallback(
		(onChange: () => void) => {
			const parent: Subscribable | undefined = editing ? element.parent : undefined;
			for (const name of neighbourEvents) parent?.on(name, onChange);
			return () => {
				for (const name of neighbourEvents) parent?.removeListener(name, onChange);
			};
		},
		[element, editing],
	);
	useSyncExternalStore(subscribe, () => {
		if (!editing) return '';
		return `${element.currentKey} ${element.isGoing()} ${element.nameMistake}`;
	});
}

function createEditor(element: Element) {
	const editors = createElementEditors(element);
	return editors[element.currentType as keyof typeof editors] ?? editors.Standard;
}

/** What stands between the input for a value and the element; it lives as long as the value's type stays the same. */
function useValueEditor(element: Element) {
	const type = element.currentType;
	const editor = useMemo(() => createEditor(element), [element, type]);
	useEffect(
		() => () => {
			// The editing ends with its input, which isn't left before it leaves the page: what was typed would stay a text.
			if (editor.editing && element.currentType === editor.type) editor.complete();
		},
		[editor, element],
	);
	return editor;
}

/** In characters. An input with a longer text holds up the page, for seconds at each key. */
const maxInputLength = 100_000;

/** Whether the text is too long to be edited in a row. One that grows while it is typed stays in its input. */
const useIsTooLong = (element: Element) =>
	useMemo(
		() => typeof element.currentValue === 'string' && element.currentValue.length > maxInputLength,
		[element, element.currentType],
	);

/** All that a row shows and does, read from the element anew each time the row is drawn. */
export function useEditableElement(element: Element, editing: boolean) {
	useElementChanges(element);
	useNeighbours(element, editing);
	const editor = useValueEditor(element);
	const isTooLong = useIsTooLong(element);
	const { currentKey, currentType, elements, parent } = element;
	const nameMistake = editing ? element.nameMistake : undefined;
	const isItem = parent?.currentType === 'Array';
	/** What is typed into a field that is going to be removed would be lost. */
	const isGoing = element.isGoing();
	/** The document's id and the fields of the encryption stay what they are, with all inside them. */
	const isFixed = isGoing || element.isNotActionable() || !element.isParentEditable();
	return {
		key: {
			value: String(currentKey),
			editable: element.isKeyEditable() && !isItem,
			valid: nameMistake === undefined,
			validationMessage: nameMistake,
			change: (text: string) => element.rename(text),
		},
		value: {
			value: editor.value(),
			isTooLong,
			originalValue: currentType === 'Array' && elements ? { length: elements.size } : element.currentValue,
			editable:
				element.isValueEditable() && !isGoing && !isTooLong && currentType !== 'Object' && currentType !== 'Array',
			decrypted: element.isValueDecrypted(),
			valid: element.isCurrentTypeValid(),
			validationMessage: element.invalidTypeMessage,
			change: (text: string) => editor.edit(text),
			startEdit: () => editor.start(),
			completeEdit: () => editor.complete(),
		},
		type: {
			value: currentType,
			change(name: string) {
				element.changeType(name);
				if (name === 'Array' || name === 'Object') element.expand();
			},
		},
		isItem,
		isGoing,
		isFixed,
		revert: element.isRevertable() ? () => element.revert() : undefined,
		remove: isFixed ? undefined : () => element.remove(),
	};
}
