/*
 * Turns the children of a select into data. `Option` and `OptionGroup` merely describe and throw
 * when rendered: `readOptions` walks their elements, follows fragments and groups, and returns the
 * tree for drawing along with a flat list of its options. Both hold the same option objects, so an
 * index written through the flat list is there in the tree as well.
 */
import { Children, Fragment, isValidElement, type ReactElement, type ReactNode } from 'react';
import { isElementOfComponent } from '../foundation/elements';
import { makeOnceLogger } from '../foundation/once-logger';

export interface OptionProps {
	/** Without it the text of the children is the value. */
	value?: string;
	children?: ReactNode;
	glyph?: ReactElement;
	description?: ReactNode;
	/** Whatever else is given goes to the drawn row. */
	[attribute: string]: unknown;
	disabled?: boolean;
	className?: string;
}

export interface OptionGroupProps {
	label?: ReactNode;
	/** Disables every option in it. */
	disabled?: boolean;
	className?: string;
	children?: ReactNode;
}

/** Describes a choice; the select draws it. */
export function Option(_: OptionProps): ReactNode {
	throw new Error('`Option` must be a child of a `Select` instance');
}
Option.displayName = 'Option';

/** Describes choices that belong together. */
export function OptionGroup(_: OptionGroupProps): ReactNode {
	throw new Error('`OptionGroup` must be a child of a `Select` instance');
}
OptionGroup.displayName = 'OptionGroup';

export interface SelectOption {
	props: OptionProps;
	/** Its place among all options; 0 is the entry that deselects. */
	index: number;
	value: string;
	/**
	 * Its own `disabled` or that of a group around it.
	 */
	disabled: boolean;
}

interface SelectGroup {
	props: OptionGroupProps;
	entries: SelectEntry[];
}

export type SelectEntry = SelectOption | SelectGroup;

export const isGroup = (entry: SelectEntry): entry is SelectGroup => 'entries' in entry;

const optionsOf = (entries: SelectEntry[]): SelectOption[] =>
	entries.flatMap(entry => (isGroup(entry) ? optionsOf(entry.entries) : entry));

const logger = makeOnceLogger();
const isShown = (node: ReactNode) => node != null && node !== false && node !== '';

/**
 * An explicit value wins, even an empty one. The children `A{1}` arrive as 'A' and 1 and give
 * 'A1'; no children give an empty string.
 */
function textValue({ value, children }: OptionProps): string {
	if (value !== undefined) return value;
	return Array.isArray(children) ? children.filter(isShown).join('') : String(children ?? '');
}

/**
 * A disabled group passes the flag down, and options in it can't take it back. Fragments are
 * flattened into the current level. Children that show nothing are skipped silently, others are
 * logged and dropped.
 */
function readEntries(children: ReactNode, isDisabled = false): SelectEntry[] {
	const entries: SelectEntry[] = [];
	Children.forEach(children, child => {
		if (!isShown(child)) return;
		if (isElementOfComponent(child, 'Option')) {
			const { props } = child as ReactElement<OptionProps>;
			// The index is filled in by `readOptions`, once the order across groups is known.
			entries.push({ props, value: textValue(props), disabled: isDisabled || Boolean(props.disabled), index: 0 });
		} else if (isElementOfComponent(child, 'OptionGroup')) {
			const { props } = child as ReactElement<OptionGroupProps>;
			entries.push({ props, entries: readEntries(props.children, isDisabled || props.disabled) });
		} else if (isValidElement<{ children?: ReactNode }>(child) && child.type === Fragment) {
			entries.push(...readEntries(child.props.children, isDisabled));
		} else {
			logger.error('`Select` instance received child that is not `Option` or `OptionGroup`.');
		}
	});
	if (entries.some(isGroup) && !entries.every(isGroup)) {
		logger.warn('Palisade Select: Combining grouped and ungrouped Select Options can cause styling issues');
	}
	return entries;
}

/** What the list shows, and in it the options of all groups. */
export function readOptions(children: ReactNode): { entries: SelectEntry[]; options: SelectOption[] } {
	const entries = readEntries(children);
	const options = optionsOf(entries);
	// Starts at 1, as 0 belongs to the deselecting entry. A group of A and B followed by C gets 1,
	// 2 and 3.
	for (const [position, option] of options.entries()) option.index = position + 1;
	return { entries, options };
}
