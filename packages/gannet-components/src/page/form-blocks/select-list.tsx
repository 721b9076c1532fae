/*
 * Draws a column of check boxes below a header whose box sets them all at once. The choice lives
 * in the owner's `items`: a click hands a new array to `onChange`, and the boxes show whatever the
 * owner passes back. Up to 100 items are drawn directly; longer lists give the same row function
 * to a virtual list.
 */
import { Body, Checkbox, css, cx, palette, spacing, useDarkModeTheme } from '@gannet/kit/page';
import type { ReactNode } from 'react';
import { VirtualList } from '../virtual-list/virtual-list';

const { gray } = palette;

interface SelectItem {
	id: string;
	selected: boolean;
}

/** The fields of an item that hold such a value. */
type KeyOf<Item, Value> = { [Key in keyof Item]: Item[Key] extends Value ? Key : never }[keyof Item];

const listStyle = css({ display: 'flex', flexDirection: 'column' });
const headerStyle = css({
	display: 'flex',
	alignItems: 'center',
	flexShrink: 0,
	padding: `${spacing[100]}px 0`,
	borderBottom: `4px solid ${gray.light2}`,
});
const nameStyle = css({ lineHeight: '16px', fontWeight: 600 });
const itemsStyle = css({ overflow: 'auto' });
/** More of them draw only what is near the view. */
const maxDrawnItems = 100;
/**
 * The virtual list gets a bounded height, without which there would be no view to limit the
 * drawing to. `minHeight: 0` lets the box shrink below 300px when the column around it is shorter.
 */
const longListStyle = css({ flex: '0 1 auto', height: 300, minHeight: 0 });
const itemStyle = css({ padding: `${spacing[100]}px 0` });
const stripeColors = {
	light: css({ backgroundColor: gray.light3 }),
	dark: css({ backgroundColor: gray.dark3 }),
};

/** A list to choose from, with one check box for all. The owner keeps the choice. */
export function SelectList<Item extends SelectItem>({
	items,
	label: { name, displayLabelKey, ariaLabelKey },
	disabled,
	onChange,
	className,
}: {
	items: Item[];
	label: { name: string; displayLabelKey: KeyOf<Item, ReactNode>; ariaLabelKey?: KeyOf<Item, string> };
	disabled?: boolean;
	/**
	 * Receives the whole list in its old order, not just the item that changed.
	 */
	onChange: (items: Item[]) => void;
	className?: string;
}) {
	const { theme } = useDarkModeTheme();
	// `every` is true for an empty array, so without the length check an empty list would show
	// "Select all" as checked.
	const isAll = items.length > 0 && items.every(item => item.selected);
	// With one of three items selected, `isAll` and `isNone` are both false and the header box is
	// indeterminate. For an empty list `isNone` is true, so the box is plainly unchecked.
	const isNone = !items.some(item => item.selected);
	// The changed item is found by identity, not by id, and replaced by a copy; the others stay
	// the same objects. Ids still have to be unique, because they serve as React keys.
	const renderItem = (item: Item, index: number) => (
		<div
			key={item.id}
			data-testid={`select-list-item-${item.id}`}
			className={cx(itemStyle, index % 2 === 0 && stripeColors[theme])}
		>
			<Checkbox
				name={`select-${item.id}`}
				data-testid={`select-${item.id}`}
				label={item[displayLabelKey] as ReactNode}
				aria-label={ariaLabelKey && (item[ariaLabelKey] as string)}
				checked={item.selected}
				disabled={disabled}
				onChange={event =>
					onChange(items.map(other => (other === item ? { ...item, selected: event.target.checked } : other)))
				}
			/>
		</div>
	);
	return (
		<div className={cx(listStyle, className)}>
			<div className={headerStyle}>
				<Checkbox
					data-testid="select-list-all-checkbox"
					aria-label="Select all"
					checked={isAll}
					indeterminate={!isAll && !isNone}
					disabled={disabled}
					onChange={event => onChange(items.map(item => ({ ...item, selected: event.target.checked })))}
				/>
				<Body className={nameStyle}>{name}</Body>
			</div>
			{items.length > maxDrawnItems ? (
				<div className={longListStyle}>
					<VirtualList
						items={items}
						estimateItemInitialHeight={() => 28}
						renderItem={(item, ref, index) => <div ref={ref}>{renderItem(item, index)}</div>}
						overScanCount={5}
					/>
				</div>
			) : (
				<div className={itemsStyle}>{items.map(renderItem)}</div>
			)}
		</div>
	);
}
