import { useState } from 'react';
import type { SelectOption } from './select-options';

/** Of several options with one value the last counts; a disabled one can't be selected by its value. */
const findByValue = (options: SelectOption[], value?: string): SelectOption | undefined =>
	options.findLast(option => option.value === value && !option.disabled);

/** Looks an option up again among new ones, the closest likeness first. */
function findAgain(options: SelectOption[], { props, value }: SelectOption): SelectOption | undefined {
	return (
		options.find(option => option.props === props) ??
		options.find(option => option.props.children === props.children && option.props.value === props.value) ??
		options.find(option => option.props.value === value) ??
		options.find(option => option.value === value)
	);
}

/** The chosen option, and what to call when the user chooses. */
export function useSelection(options: SelectOption[], value?: string, defaultValue?: string) {
	const [kept, setKept] = useState(() => findByValue(options, defaultValue));
	if (value !== undefined) return { selected: findByValue(options, value), keep() {} };
	const selected = kept && (findAgain(options, kept) ?? findByValue(options, defaultValue));
	// The option is gone, and so is the memory of it.
	if (kept && (!selected || selected.value !== kept.value)) setKept(selected);
	return { selected, keep: setKept };
}

/** The next enabled entry, round both ends. */
export function step(
	rows: SelectOption[],
	current: SelectOption | undefined,
	isForward: boolean,
): SelectOption | undefined {
	const enabled = rows.filter(row => !row.disabled);
	const position = current ? enabled.indexOf(current) : -1;
	if (isForward) return enabled[(position + 1) % enabled.length];
	return enabled.at(position === -1 ? -1 : position - 1);
}
