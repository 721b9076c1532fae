/*
 * Turns a key pressed in the field into calls on the picker and on the field's focus. `pressKey`
 * chooses by the key and by the element that has the focus, and leaves the left and right arrows
 * to `moveSideways`. Keys with a modifier, or pressed while an input method composes, keep their
 * usual effect.
 */
import type { KeyboardEvent } from 'react';
import { keyNames } from '../foundation/events';
import type { FieldFocus } from './field-focus';
import type { Picker } from './picker';

/** Walks through chips, input and clear button. */
function moveSideways(event: KeyboardEvent, { text, chosen, setHighlight }: Picker, focus: FieldFocus) {
	const { input, clearButton, focusInput, focusChip, chipAt } = focus;
	setHighlight(null);
	const chip = chipAt(event.target);
	const isOnInput = event.target === input.current;
	const caret = input.current?.selectionEnd;
	if (event.key === keyNames.ArrowRight) {
		// With "man" typed, only a caret at 3 moves on to the button; before that the arrow moves
		// within the text.
		if (isOnInput && caret === text.length) clearButton.current?.focus();
		if (chip < 0) return;
		event.preventDefault();
		if (chip === chosen.length - 1) focusInput(0);
		else focusChip(chip + 1);
	} else if (clearButton.current?.contains(event.target as Node)) {
		event.preventDefault();
		focusInput(text.length);
	} else if (isOnInput && caret === 0) focusChip(chosen.length - 1);
	else if (chip > 0) focusChip(chip - 1);
}

/** Answers a key that is pressed in the field of a combobox. */
export function pressKey(event: KeyboardEvent, picker: Picker, focus: FieldFocus) {
	const { ctrlKey, shiftKey, altKey, metaKey, nativeEvent } = event;
	if (ctrlKey || shiftKey || altKey || metaKey || nativeEvent.isComposing) return;
	const { isOpen, open, highlighted } = picker;
	const isOnInput = event.target === focus.input.current;
	const isOnClearButton = focus.clearButton.current?.contains(event.target as Node);
	switch (event.key) {
		case keyNames.Tab:
			// The menu closes once the focus has gone: what is chosen then may lead it elsewhere.
			break;
		case keyNames.Escape:
			if (!isOpen) return;
			// What lies around the combobox stays open.
			event.stopPropagation();
			picker.cancel();
			picker.setHighlight(undefined);
			break;
		case keyNames.Enter:
			// `preventDefault` would keep the browser from turning Enter into a click on the
			// button.
			if (isOnClearButton) return;
			event.preventDefault();
			if (!isOpen) open();
			else if (isOnInput && highlighted && !highlighted.isDisabled) picker.choose(highlighted);
			break;
		case keyNames.Backspace:
			// Without chips the position is −1, which finds nothing to focus.
			if (isOnInput && focus.input.current?.selectionEnd === 0) focus.focusChip(picker.chosen.length - 1);
			open();
			break;
		case keyNames.ArrowDown:
		case keyNames.ArrowUp:
			event.preventDefault();
			if (!isOpen) return open();
			// The arrows may come from a chip, but only the input announces the highlight.
			focus.focusInput();
			picker.moveHighlight(event.key === keyNames.ArrowDown ? 1 : -1);
			break;
		case keyNames.ArrowLeft:
		case keyNames.ArrowRight:
			moveSideways(event, picker, focus);
			break;
		default:
			if (!isOnClearButton) open();
	}
}
