import type { GlyphName, MenuItemProps, TooltipProps } from '@gannet/kit/page';
import type { ComponentType, CSSProperties, MouseEvent, ReactElement, ReactNode } from 'react';
import { Icon } from '../wrappers/icon';

export type ActionSize = 'xsmall' | 'small' | 'default';

export interface ItemAction<Action extends string = string> {
	action: Action;
	label: string;
	icon?: GlyphName | ReactElement;
	isDisabled?: boolean;
	/** In menus: the looks of the item. */
	variant?: MenuItemProps['variant'];
	/** In menus: shown below the label while the item is disabled. */
	disabledDescription?: string;
	/** On buttons: shown in place of the title. */
	tooltip?: ReactNode;
	tooltipProps?: Partial<TooltipProps>;
	/** Drawn in place of the standard button. */
	expandedAs?: ComponentType<ExpandedActionProps>;
}

export interface ItemSeparator {
	separator: true;
}

export type ItemActions<Action extends string = string> = readonly (ItemAction<Action> | ItemSeparator)[];

/** How the actions of an item look. */
export interface ActionLooks {
	iconSize?: ActionSize;
	iconClassName?: string;
	iconStyle?: CSSProperties;
	/** -1 keeps the buttons out of the tab order. */
	tabIndex?: number;
}

/** What a component gets that draws an action itself. Each element that it gives `onClick` needs a "data-action". */
export interface ExpandedActionProps extends ActionLooks, Omit<ItemAction, 'expandedAs' | 'tooltip' | 'tooltipProps'> {
	onClick: (event: MouseEvent<HTMLElement>) => void;
	/** Told false while the component has something open that has to stay on the screen. */
	setHidable?: (isHidable: boolean) => void;
	'data-testid'?: string;
}

export const isSeparator = (entry: object): entry is ItemSeparator => 'separator' in entry && entry.separator === true;

export const actionTestId = (testId: string | undefined, action: string) => testId && `${testId}-${action}-action`;

/** The click on a button or menu item: rows around it don't hear of it, and `onAction` gets its "data-action". */
export function actionClickHandler<Action extends string>(onAction: (action: Action) => void, closeMenu?: () => void) {
	return (event: MouseEvent<HTMLElement>) => {
		event.stopPropagation();
		const { action, menuitem } = event.currentTarget.dataset;
		if (menuitem) closeMenu?.();
		if (!action) throw new Error('Expected element to have a "data-action" attribute');
		onAction(action as Action);
	};
}

export const actionIcon = (icon: ItemAction['icon'], size?: ActionSize) =>
	typeof icon === 'string' ? <Icon glyph={icon} size={size} role="presentation" /> : icon;

/** A list cut at its separators, without empty groups. */
export function splitBySeparator<Item extends object>(list: readonly (Item | ItemSeparator)[]): Item[][] {
	const groups: Item[][] = [[]];
	for (const item of list) {
		if (isSeparator(item)) groups.push([]);
		else groups.at(-1)?.push(item);
	}
	return groups.filter(group => group.length > 0);
}
