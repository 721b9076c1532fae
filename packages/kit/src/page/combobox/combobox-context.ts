import { createContext } from 'react';
import type { ChipTruncationLocation } from '../chip/chip';
import type { ControlSize } from '../tokens/tokens';

export const ComboboxSearchState = { Unset: 'unset', Loading: 'loading', Error: 'error' } as const;
export type ComboboxSearchState = (typeof ComboboxSearchState)[keyof typeof ComboboxSearchState];

/** What chips do that don't fit on a line. */
export const ComboboxOverflow = { ExpandY: 'expand-y', ScrollX: 'scroll-x' } as const;
export type ComboboxOverflow = (typeof ComboboxOverflow)[keyof typeof ComboboxOverflow];

interface ComboboxState {
	multiselect: boolean;
	size: ControlSize;
	/** Some option has a glyph. */
	withIcons: boolean;
	disabled: boolean;
	isOpen: boolean;
	searchState: ComboboxSearchState;
	overflow: ComboboxOverflow;
	chipTruncationLocation?: ChipTruncationLocation;
	chipCharacterLimit?: number;
	/** The typed text. */
	inputValue: string;
}

/** What a combobox tells its menu, options and chips. */
export const ComboboxContext = createContext<ComboboxState>({
	multiselect: false,
	size: 'default',
	withIcons: false,
	disabled: false,
	isOpen: false,
	searchState: ComboboxSearchState.Unset,
	overflow: ComboboxOverflow.ExpandY,
	inputValue: '',
});
