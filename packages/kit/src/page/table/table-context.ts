/*
 * Two contexts carry state down the table: settings for the whole table, and the state of one row
 * for its cells. Both have defaults, so rows and cells also render without a provider.
 */
import { createContext } from 'react';
import type { TableVirtualizer } from './use-palisade-table';

export interface TableSettings {
	shouldAlternateRowColor: boolean;
	darkMode: boolean;
	shouldTruncate: boolean;
	verticalAlignment: 'top' | 'middle' | 'bottom' | 'baseline';
	isSelectable: boolean;
	virtual?: TableVirtualizer;
}

export const TableOptionsContext = createContext<TableSettings>({
	shouldAlternateRowColor: false,
	darkMode: false,
	shouldTruncate: true,
	verticalAlignment: 'top',
	isSelectable: false,
});

interface RowState {
	disabled: boolean;
	isExpandable: boolean;
	isExpanded: boolean;
	depth: number;
	toggleExpanded: () => void;
}

export const defaultRowState: RowState = {
	disabled: false,
	isExpandable: false,
	isExpanded: false,
	depth: 0,
	// Does nothing, so cells of plain rows can call it without a check.
	toggleExpanded() {},
};

/** What a row tells its cells. */
export const RowStateContext = createContext(defaultRowState);
