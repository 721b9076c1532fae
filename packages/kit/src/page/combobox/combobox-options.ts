import kebabCase from 'lodash/kebabCase';
import { Children, type MouseEvent, type ReactElement, type ReactNode } from 'react';
import { isElementOfComponent } from '../foundation/elements';

export interface ComboboxOptionProps {
	/** Without it the name in kebab case. */
	value?: string;
	displayName?: string;
	glyph?: ReactElement;
	disabled?: boolean;
	description?: ReactNode;
	className?: string;
	/** Told once the option is chosen. */
	onClick?: (event: MouseEvent, value: string) => void;
	/** Whatever else is given goes to the drawn row. */
	[attribute: string]: unknown;
}

export interface ComboboxGroupProps {
	label: string;
	className?: string;
	children?: ReactNode;
}

/** Describes a choice; the combobox draws it. */
export function ComboboxOption(_: ComboboxOptionProps): ReactNode {
	throw new Error('`ComboboxOption` must be a child of a `Combobox` instance');
}
ComboboxOption.displayName = 'ComboboxOption';

/** Describes choices that belong together. */
export function ComboboxGroup(_: ComboboxGroupProps): ReactNode {
	throw new Error('`ComboboxGroup` must be a child of a `Combobox` instance');
}
ComboboxGroup.displayName = 'ComboboxGroup';

export interface OptionRecord {
	props: ComboboxOptionProps;
	/** Its place among all options. */
	index: number;
	value: string;
	displayName: string;
	isDisabled: boolean;
}

interface GroupRecord {
	props: ComboboxGroupProps;
	entries: ComboboxEntry[];
}

export type ComboboxEntry = OptionRecord | GroupRecord;

export const isGroup = (entry: ComboboxEntry): entry is GroupRecord => 'entries' in entry;

function readEntries(children: ReactNode): ComboboxEntry[] {
	const entries: ComboboxEntry[] = [];
	Children.forEach(children, child => {
		if (isElementOfComponent(child, 'ComboboxOption')) {
			const { props } = child as ReactElement<ComboboxOptionProps>;
			const displayName = props.displayName ?? props.value ?? '';
			entries.push({
				props,
				index: 0,
				value: props.value ?? kebabCase(displayName),
				displayName,
				isDisabled: props.disabled ?? false,
			});
		} else if (isElementOfComponent(child, 'ComboboxGroup')) {
			const { props } = child as ReactElement<ComboboxGroupProps>;
			entries.push({ props, entries: readEntries(props.children) });
		}
	});
	return entries;
}

const optionsOf = (entries: ComboboxEntry[]): OptionRecord[] =>
	entries.flatMap(entry => (isGroup(entry) ? optionsOf(entry.entries) : entry));

/** The options and groups among the children, and the options of all groups. Anything else is left out. */
export function readOptions(children: ReactNode): { entries: ComboboxEntry[]; options: OptionRecord[] } {
	const entries = readEntries(children);
	const options = optionsOf(entries);
	for (const [index, option] of options.entries()) option.index = index;
	return { entries, options };
}

/** The options that the menu shows: those the owner picked, or else those whose name holds the typed text. */
export function filterOptions(
	options: OptionRecord[],
	text: string,
	selection: string | null | string[],
	picked: string[] = [],
): OptionRecord[] {
	if (picked.length) {
		const values = new Set(picked);
		return options.filter(({ value }) => values.has(value));
	}
	// A text that only names what is selected isn't a search.
	const named = options.find(({ displayName }) => displayName === text)?.value ?? text;
	if (Array.isArray(selection) ? selection.includes(named) : selection === named) return options;
	const wanted = text.toLowerCase();
	return options.filter(({ displayName }) => displayName.toLowerCase().includes(wanted));
}

/** What a user may type for a name: signs before it, as in "$match", can be left out. */
function spellingsOf({ displayName }: OptionRecord): string[] {
	const name = displayName.toLowerCase();
	return [name, name.replace(/^[^\p{L}\p{N}]+(?=[\p{L}\p{N}])/u, '')];
}

/** Whether a text is the whole name of an option. */
export const isWholeName = (text: string, option: OptionRecord): boolean =>
	spellingsOf(option).includes(text.toLowerCase());

/** The option that a typed text means: the one of this name, else one whose name begins with it, else the first one. */
export function findMeant(options: OptionRecord[], text: string): OptionRecord | undefined {
	const start = text.toLowerCase();
	return (
		options.find(({ displayName }) => displayName === text) ??
		options.find(option => isWholeName(text, option)) ??
		options.find(option => spellingsOf(option).some(spelling => spelling.startsWith(start))) ??
		options[0]
	);
}
