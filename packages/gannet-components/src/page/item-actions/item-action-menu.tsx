/*
 * Puts actions into a menu behind an ellipsis button, and provides the menu items on their own for
 * other menu buttons. A click on an item first closes the menu, then reports the action. While the
 * menu is open, the component around is told not to hide it, since the pointer usually leaves the
 * row on its way to an item.
 */
import { cx, Menu, MenuItem, type MenuProps, MenuSeparator } from '@gannet/kit/page';
import { useEffect, useState } from 'react';
import { ActionButton } from './action-button';
import {
	type ActionSize,
	actionClickHandler,
	actionIcon,
	actionTestId,
	type ItemActions,
	isSeparator,
} from './actions';
import { actionRowStyle, type ItemActionGroupProps } from './item-action-group';

interface ActionMenuItemsProps<Action extends string> {
	actions: ItemActions<Action>;
	onAction: (action: Action) => void;
	closeMenu: () => void;
	/**
	 * Left out, no item is marked, as no action equals undefined.
	 */
	activeAction?: Action;
	iconSize?: ActionSize;
	testId?: string;
}

/** The actions as items of a menu. */
export function ActionMenuItems<Action extends string>({
	actions,
	onAction,
	closeMenu,
	activeAction,
	iconSize,
	testId,
}: ActionMenuItemsProps<Action>) {
	// Items carry "data-menuitem" besides "data-action"; the handler closes the menu only for
	// elements that have it.
	const onClick = actionClickHandler(onAction, closeMenu);
	return actions.map((entry, index) => {
		if (isSeparator(entry)) return <MenuSeparator key={String(index)} />;
		// A tooltip or a component of the action's own is not used here: in a menu each action is
		// a plain item. The description appears only while the item is disabled.
		const { action, label, icon, variant, isDisabled, disabledDescription } = entry;
		return (
			<MenuItem
				key={action}
				data-testid={actionTestId(testId, action)}
				data-action={action}
				data-menuitem
				glyph={actionIcon(icon, iconSize)}
				variant={variant}
				active={action === activeAction}
				disabled={isDisabled}
				description={isDisabled && disabledDescription}
				onClick={onClick}
			>
				{label}
			</MenuItem>
		);
	});
}

export interface ItemActionMenuProps<Action extends string> extends ItemActionGroupProps<Action> {
	menuClassName?: string;
	renderMode?: MenuProps['renderMode'];
}

/** A button with a menu of all actions. */
export function ItemActionMenu<Action extends string>({
	actions,
	onAction,
	isVisible = true,
	setHidable,
	className,
	menuClassName,
	renderMode,
	'data-testid': testId,
	...looks
}: ItemActionMenuProps<Action>) {
	const [isOpen, setIsOpen] = useState(false);
	// The cleanup runs on closing and also on unmounting, so the component around is not left
	// unable to hide. `setHidable` should keep its identity: a new function on each render would
	// report true and then false again every time while the menu is open.
	useEffect(() => {
		if (!isOpen) return;
		setHidable?.(false);
		return () => setHidable?.(true);
	}, [isOpen, setHidable]);

	// An empty list draws no button. Two actions with `collapseAfter` 2, for example, leave
	// nothing over for the menu.
	if (!isOpen && !(isVisible && actions.length > 0)) return null;
	return (
		<div className={cx(actionRowStyle, className)}>
			<Menu
				open={isOpen}
				setOpen={setIsOpen}
				renderMode={renderMode}
				className={menuClassName}
				maxHeight={Number.POSITIVE_INFINITY}
				trigger={
					<ActionButton
						{...looks}
						icon="Ellipsis"
						label="Show actions"
						title="Show actions"
						data-testid={testId && `${testId}-show-actions`}
						onClick={event => event.stopPropagation()}
					/>
				}
			>
				<ActionMenuItems
					actions={actions}
					onAction={onAction}
					closeMenu={() => setIsOpen(false)}
					iconSize={looks.iconSize}
					testId={testId}
				/>
			</Menu>
		</div>
	);
}
