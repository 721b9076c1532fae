import { cx } from '@gannet/kit/page';
import { useState } from 'react';
import { actionRowStyle, ItemActionGroup } from './item-action-group';
import { ItemActionMenu, type ItemActionMenuProps } from './item-action-menu';

export interface ItemActionControlsProps<Action extends string>
	extends Omit<ItemActionMenuProps<Action>, 'setHidable'> {
	/** So many actions are buttons, all others are in the menu. */
	collapseAfter?: number;
	/** Without `collapseAfter`: from so many actions on, all are in the menu. */
	collapseToMenuThreshold?: number;
}

/** The actions of an item as buttons, as a menu or as both. */
export function ItemActionControls<Action extends string>({
	isVisible = true,
	className,
	menuClassName,
	renderMode,
	collapseAfter = 0,
	collapseToMenuThreshold = 2,
	...others
}: ItemActionControlsProps<Action>) {
	// An open menu stays, also while the pointer that made the controls visible is elsewhere.
	const [isHidable, setHidable] = useState(true);
	const { actions } = others;
	if (actions.length === 0 || (isHidable && !isVisible)) return null;
	const group = { ...others, setHidable, className: cx('item-action-controls', className) };
	const menu = { ...group, menuClassName, renderMode };
	if (collapseAfter > 0) {
		return (
			<div className={actionRowStyle}>
				<ItemActionGroup {...group} actions={actions.slice(0, collapseAfter)} />
				<ItemActionMenu {...menu} actions={actions.slice(collapseAfter)} />
			</div>
		);
	}
	return actions.length >= collapseToMenuThreshold ? <ItemActionMenu {...menu} /> : <ItemActionGroup {...group} />;
}
