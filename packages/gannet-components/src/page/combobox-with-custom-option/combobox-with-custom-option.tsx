import { Combobox, type ComboboxProps } from '@gannet/kit/page';
import { type FocusEvent, type ReactElement, useState } from 'react';

interface Option {
	value: string;
}

type CommonProps<T extends Option> = Omit<
	ComboboxProps,
	'children' | 'multiselect' | 'value' | 'initialValue' | 'onChange' | 'onFilter' | 'onBlur' | 'onTextLeft'
> & {
	options: T[];
	/** Draws a `ComboboxOption`; the last argument tells that the value is what the user is typing. */
	renderOption: (option: T | Option, index: number, isCustom: boolean) => ReactElement;
};

type Selection =
	| {
			multiselect?: false;
			value?: string | null;
			initialValue?: string;
			onChange?: (value: string) => void;
	  }
	| {
			multiselect: true;
			value?: string[];
			initialValue?: string[];
			onChange?: (value: string[]) => void;
	  };

type ComboboxWithCustomOptionProps<T extends Option> = CommonProps<T> & Selection;

/** A combobox that takes any text, whether there is an option for it or not. */
export function ComboboxWithCustomOption<T extends Option>({
	options,
	renderOption,
	onChange,
	...rest
}: ComboboxWithCustomOptionProps<T>) {
	const customOf = (values: string | string[] | null | undefined, known: Option[] = options): Option[] =>
		[values ?? []]
			.flat()
			.filter(value => !known.some(option => option.value === value))
			.map(value => ({ value }));
	const [customOptions, setCustomOptions] = useState(() => customOf(rest.value ?? rest.initialValue));
	const [text, setText] = useState('');

	const change = (value: string | string[] | null) => {
		if (!onChange || !value) return;
		const custom = customOf(value);
		if (rest.multiselect || custom.length) setCustomOptions(custom);
		setText('');
		(onChange as (value: string | string[]) => void)(value);
	};
	const keepText = (left: string) => {
		if (!rest.multiselect && left === text) change(text);
	};
	const leave = ({ target }: FocusEvent) => {
		if (target instanceof HTMLInputElement) keepText(target.value);
	};

	const offered = [...options, ...customOptions];
	// The combobox drops a value without an option. The owner may have set another one, or may no longer list this one.
	const all = [...offered, ...customOf(rest.value, offered)];
	const isNew = text !== '' && !all.some(({ value }) => value.includes(text));
	return (
		<Combobox {...(rest as ComboboxProps)} onChange={change} onFilter={setText} onBlur={leave} onTextLeft={keepText}>
			{all.map((option, index) => renderOption(option, index, false))}
			{isNew && renderOption({ value: text }, all.length + 1, true)}
		</Combobox>
	);
}
