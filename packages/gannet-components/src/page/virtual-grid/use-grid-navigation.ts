import { type FocusEvent, type KeyboardEvent, type MouseEvent, type RefObject, useEffect, useState } from 'react';

const indexAttribute = 'data-vlist-item-idx';
const pageRows = 3;

function getItemIndex(cell: Element): number {
	const index = cell.getAttribute(indexAttribute);
	if (index === null) throw new Error('Trying to get vgrid item index from an non-item element');
	return Number(index);
}

interface GridNavigation {
	grid: RefObject<HTMLElement | null>;
	itemsCount: number;
	rowCount: number;
	colCount: number;
	/** Begins at the first cell again when the focus comes back. */
	resetActiveItemOnBlur: boolean;
}

/**
 * Makes a grid a single stop of the Tab key, inside which other keys move from cell to cell. Gives the properties of
 * the grid's element and the index of the cell that has the focus or last had it, −1 while the focus is elsewhere.
 */
export function useGridNavigation({ grid, itemsCount, rowCount, colCount, resetActiveItemOnBlur }: GridNavigation) {
	const [isInside, setIsInside] = useState(false);
	const [activeItem, setActiveItem] = useState(0);
	// The active item may have gone since.
	const current = Math.min(activeItem, itemsCount - 1);
	const tabbableItem = isInside ? current : -1;

	useEffect(() => {
		const cell = grid.current?.querySelector<HTMLElement>(`[${indexAttribute}="${tabbableItem}"]`);
		// A control in the cell keeps the focus that it was given.
		if (!cell || cell.contains(document.activeElement)) return;
		cell.focus({ preventScroll: true });
		cell.scrollIntoView({ block: 'nearest' });
		// Also for another number of items: the one with the focus may have gone, with another in its place.
	}, [grid, tabbableItem, itemsCount]);

	function moveTo(key: string, withCtrl: boolean): number | undefined {
		const row = Math.floor(current / colCount);
		const rowStart = row * colCount;
		switch (key) {
			case 'ArrowUp':
				return current - (rowCount === 1 ? 1 : colCount);
			case 'ArrowDown':
				return current + (rowCount === 1 ? 1 : colCount);
			case 'ArrowLeft':
				return current - 1;
			case 'ArrowRight':
				return current + 1;
			case 'Home':
				return withCtrl ? 0 : rowStart;
			case 'End':
				return withCtrl ? itemsCount - 1 : rowStart + colCount - 1;
			case 'PageUp':
				return current - colCount * Math.min(row, pageRows);
			case 'PageDown':
				return current + colCount * Math.min(rowCount - 1 - row, pageRows);
		}
	}

	const gridProps = {
		tabIndex: isInside ? -1 : 0,
		onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
			const cell = target.closest(`[${indexAttribute}]`);
			if (cell) setActiveItem(getItemIndex(cell));
			if (cell || target === currentTarget) setIsInside(true);
		},
		onBlur({ relatedTarget, currentTarget }: FocusEvent<HTMLElement>) {
			if (currentTarget.contains(relatedTarget)) return;
			setIsInside(false);
			if (resetActiveItemOnBlur) setActiveItem(0);
		},
		onMouseDown(event: MouseEvent<HTMLElement>) {
			if ((event.target as Element).closest(`[${indexAttribute}]`)) return;
			event.preventDefault();
			if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
		},
		onKeyDown(event: KeyboardEvent<HTMLElement>) {
			if (!(event.target as Element).hasAttribute(indexAttribute)) return;
			const next = moveTo(event.key, event.ctrlKey);
			if (next === undefined) return;
			event.stopPropagation();
			if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') event.preventDefault();
			if (next >= 0 && next < itemsCount) setActiveItem(next);
		},
	};
	return { gridProps, tabbableItem };
}
