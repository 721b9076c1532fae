/*
 * Draws a row for each item, with buttons that only report the row's index. It holds no items of
 * its own: the list changes when the owner answers a callback with new `items`. Whether a row gets
 * a button is decided anew at every render.
 */
import { css, cx, spacing } from '@gannet/kit/page';
import type { Key, ReactNode } from 'react';
import { useKeptFocus } from '../interaction/use-kept-focus';
import { Icon } from '../wrappers/icon';
import { IconButton } from '../wrappers/links';

interface ListEditorProps<T> {
	items: readonly T[];
	renderItem: (item: T, index: number) => ReactNode;
	/** Asks for an item after the one with this index. */
	onAddItem: (index: number) => void;
	/**
	 * Gets the index of the row itself, which is valid for the `items` of that render.
	 */
	onRemoveItem: (index: number) => void;
	/** Leaves out the row's button. */
	disableAddButton?: (item: T, index: number, items: readonly T[]) => boolean;
	/**
	 * Not asked when there is a single item, as its row has no such button anyway.
	 */
	disableRemoveButton?: (item: T, index: number, items: readonly T[]) => boolean;
	/**
	 * The same for every row; `itemTestId` tells the rows apart.
	 */
	addButtonTestId?: string;
	removeButtonTestId?: string;
	itemTestId?: (index: number) => string;
	/**
	 * Without it rows are keyed by index, and what a row holds by itself, such as the text of an
	 * uncontrolled input, stays with the position: after the first of two items is removed, the
	 * second is drawn in the first one's row.
	 */
	itemKey?: (item: T) => Key;
	className?: string;
}

const listStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[200] });
const rowStyle = css({ display: 'flex', alignItems: 'center', gap: spacing[100] });
/**
 * Takes the free width, which pushes the buttons to the end of the row.
 */
const itemStyle = css({ flexGrow: 1 });

/** Rows that the user adds and removes; the last one stays. */
export function ListEditor<T>({
	items,
	renderItem,
	onAddItem,
	onRemoveItem,
	disableAddButton,
	disableRemoveButton,
	addButtonTestId,
	removeButtonTestId,
	itemTestId,
	itemKey,
	className,
}: ListEditorProps<T>) {
	return (
		<div {...useKeptFocus({ hasRows: true })} className={cx(listStyle, className)}>
			{items.map((item, index) => (
				<div key={itemKey ? itemKey(item) : index} data-testid={itemTestId?.(index)} className={rowStyle}>
					<div className={itemStyle}>{renderItem(item, index)}</div>
					{!disableAddButton?.(item, index, items) && (
						<IconButton aria-label="Add" type="button" data-testid={addButtonTestId} onClick={() => onAddItem(index)}>
							<Icon glyph="Plus" />
						</IconButton>
					)}
					{items.length > 1 && !disableRemoveButton?.(item, index, items) && (
						<IconButton
							aria-label="Remove"
							type="button"
							data-testid={removeButtonTestId}
							onClick={() => onRemoveItem(index)}
						>
							<Icon glyph="Minus" />
						</IconButton>
					)}
				</div>
			))}
		</div>
	);
}
