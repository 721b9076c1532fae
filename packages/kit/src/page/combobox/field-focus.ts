import { useRef } from 'react';
import { comboboxChipClassName } from './combobox-chip';

export type FieldFocus = ReturnType<typeof useFieldFocus>;

/** What can have the focus in a combobox's field: its chips, the input and the clear button, in this order. */
export function useFieldFocus() {
	const chips = useRef<HTMLSpanElement>(null);
	const input = useRef<HTMLInputElement>(null);
	const clearButton = useRef<HTMLElement>(null);
	return {
		chips,
		input,
		clearButton,
		focusInput(caret?: number) {
			input.current?.focus();
			if (caret !== undefined) input.current?.setSelectionRange(caret, caret);
		},
		focusChip: (position: number) => chips.current?.children[position]?.querySelector('button')?.focus(),
		/** Position of the chip that holds an element, or −1. */
		chipAt(target: EventTarget) {
			const chip = (target as Element).closest(`.${comboboxChipClassName}`);
			return chip ? [...(chips.current?.children ?? [])].indexOf(chip) : -1;
		},
	};
}
