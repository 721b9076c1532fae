import { Body, Checkbox, css, cx, palette, spacing, useDarkModeTheme } from '@gannet/kit/page';
import type { ReactNode } from 'react';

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
	onChange: (items: Item[]) => void;
	className?: string;
}) {
	const { theme } = useDarkModeTheme();
	const isAll = items.every(item => item.selected);
	const isNone = !items.some(item => item.selected);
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
			<div className={itemsStyle}>
				{items.map((item, index) => (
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
				))}
			</div>
		</div>
	);
}
