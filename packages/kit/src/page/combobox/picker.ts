import isEqual from 'lodash/isEqual';
import { type ReactNode, useMemo, useState } from 'react';
import { filterOptions, findMeant, isWholeName, type OptionRecord, readOptions } from './combobox-options';
import { type MultipleSelection, type Selection, type SingleSelection, useSelection } from './selection';

export type Picker = ReturnType<typeof usePicker>;

interface PickerOptions {
	inputValue?: string;
	filteredOptions?: string[];
	/** Whether a text counts although it names no option. */
	takesAnyText: boolean;
}

/** What of the options is chosen, searched for and highlighted, and whether the menu shows them. */
export function usePicker(
	children: ReactNode,
	given: SingleSelection | MultipleSelection,
	{ inputValue, filteredOptions, takesAnyText }: PickerOptions,
) {
	const { multiselect = false, value } = given;
	const { entries, options, names } = useMemo(() => {
		const { entries, options } = readOptions(children);
		return { entries, options, names: new Map(options.map(option => [option.value, option.displayName])) };
	}, [children]);
	const nameOf = (selected: Selection) => (typeof selected === 'string' ? (names.get(selected) ?? selected) : '');

	const { selection, applySelection } = useSelection(given, names);
	const chosen = Array.isArray(selection) ? selection.filter(each => names.has(each)) : [];
	const isSelected = (option: OptionRecord) =>
		Array.isArray(selection) ? selection.includes(option.value) : selection === option.value;

	const [isOpen, setIsOpen] = useState(false);
	const [text, setText] = useState(inputValue ?? nameOf(selection));
	/** The option that Enter would choose: null is none, undefined the one that the text means. */
	const [highlight, setHighlight] = useState<string | null | undefined>(null);
	const changeText = (next: string) => {
		if (next === text) return;
		setText(next);
		setHighlight(undefined);
	};

	// A new selection, whoever made it, names itself in the input.
	const [shown, setShown] = useState({ selection, inputValue });
	if (!isEqual(shown, { selection, inputValue })) {
		setShown({ selection, inputValue });
		if (inputValue !== undefined && inputValue !== shown.inputValue) changeText(inputValue);
		else if (!isEqual(shown.selection, selection)) {
			if (!multiselect || !chosen.length) changeText(nameOf(selection));
			if (!multiselect && selection) setIsOpen(false);
		}
	}

	const visible = useMemo(
		() => filterOptions(options, text, selection, filteredOptions),
		[options, text, selection, filteredOptions],
	);
	// An option such as `Field: "name"` only offers to take the text as it is.
	const known = takesAnyText
		? visible.filter(({ displayName, value }) => displayName === text || value !== text)
		: visible;
	const highlighted =
		highlight === undefined ? (findMeant(known, text) ?? visible[0]) : visible.find(({ value }) => value === highlight);
	function moveHighlight(step: 1 | -1) {
		const position = highlighted ? visible.indexOf(highlighted) : -1;
		const next = position + step;
		setHighlight((visible[next < 0 ? visible.length - 1 : next] ?? visible[0])?.value ?? null);
	}

	const take = (taken: string) => {
		if (applySelection(taken)) changeText('');
	};
	function choose(option: OptionRecord) {
		setHighlight(option.value);
		if (multiselect) {
			take(option.value);
			// Leaving the field would take a name again that stayed behind when its value went.
			if (isSelected(option) && isWholeName(text, option)) setText('');
			return;
		}
		setIsOpen(false);
		changeText(nameOf(selection));
		if (option.value !== selection) applySelection(option.value);
	}
	/** Closes the menu and takes nothing. */
	function cancel() {
		setIsOpen(false);
		if (!multiselect) changeText(nameOf(selection));
	}
	/**
	 * A name typed in full counts as chosen, unless the owner holds a single value; any other text was only a search. Tells
	 * whether something was chosen.
	 */
	function close(): boolean {
		if (!isOpen) return false;
		cancel();
		if (!text || (!multiselect && value?.length)) return false;
		const typed =
			visible.find(option => option.displayName === text || option.value === text) ??
			(!takesAnyText && highlighted && isWholeName(text, highlighted) ? highlighted : undefined);
		if (!typed || typed.isDisabled || isSelected(typed)) return false;
		take(typed.value);
		return true;
	}

	return {
		entries,
		options,
		visible,
		nameOf,
		selection,
		applySelection,
		/** The chosen values that have a chip. */
		chosen,
		isSelected,
		text,
		changeText,
		highlighted,
		setHighlight,
		moveHighlight,
		isOpen,
		open: () => setIsOpen(true),
		cancel,
		close,
		choose,
	};
}
