/*
 * Draws a strip of tab titles above their panels, both taken from the children. Tab elements are
 * only read for their props: each gives a title and, when due, a panel, tied together by ids made
 * from one generated id and the tab's position. The selection comes from the owner, as a position
 * or a name, or else from own state, and is turned into a position before drawing. Clicks and
 * arrow keys end in one function that reports the choice in the form the owner uses.
 */
import {
	Children,
	type ComponentPropsWithRef,
	type ElementType,
	type KeyboardEvent,
	type MouseEvent,
	type ReactElement,
	type ReactNode,
	useState,
} from 'react';
import { reportMissingAriaLabel } from '../descendants/report-missing-aria-label';
import { isElementOfComponent, textOfNode } from '../foundation/elements';
import { keyNames } from '../foundation/events';
import { type PolymorphicProps, useHrefAwareTag } from '../foundation/polymorph';
import { PalisadeProvider, type Theme, useDarkModeTheme } from '../foundation/provider';
import { cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { useGeneratedId } from '../foundation/value-hooks';
import { bodyFontSizes } from '../tokens/tokens';
import { bodyFontSizeStyles, useBodyFontSize } from '../typography/typography';
import {
	boldRoomStyle,
	inlineChildrenStyle,
	smallTitleStyle,
	stripStyles,
	tabListStyle,
	titleColors,
	titleContentStyle,
	titleHeights,
	titleStyle,
} from './tab-styles';

const tabListClassName = uniqueClassName('tab-list');
const inlineChildrenClassName = uniqueClassName('tabs-inline_children');
const panelsClassName = uniqueClassName('tab-panels');

export type TabProps = PolymorphicProps<{
	/** The title. Its text is the tab's name. */
	name: ReactNode;
	/** The panel's content; everything else goes to the title. */
	children?: ReactNode;
	disabled?: boolean;
	/** Has no effect; kept off the element. */
	default?: unknown;
}>;

/** Declares one tab of `Tabs`. On its own it is just a block with its content. */
export function Tab({ default: _, name: _name, onClick: _onClick, href: _href, as: _as, ref, ...rest }: TabProps) {
	// The content is among the rest, so a lone tab still shows its children; name, click and link
	// are dropped, as they belong to a title.
	return <div {...(rest as ComponentPropsWithRef<'div'>)} />;
}
Tab.displayName = 'Tab';

/** What the tabs are selected by: their position or their name. Without `selected` they select themselves. */
type Selection =
	| { selected?: undefined; setSelected?: unknown }
	| { selected: number; setSelected?: (index: number) => void }
	| { selected: string; setSelected?: (name: string) => void };

export type TabsProps = Omit<ComponentPropsWithRef<'div'>, 'children'> &
	Selection & {
		children?: ReactNode;
		/** The element of the titles. */
		as?: ElementType;
		size?: 'default' | 'small';
		/** Draws the panels of all enabled tabs and hides the unselected ones. */
		forceRenderAllTabPanels?: boolean;
		/** Drawn at the right end of the strip. */
		inlineChildren?: ReactNode;
		baseFontSize?: number;
		darkMode?: boolean;
		'data-palid'?: string;
	};

const isTab = (child: ReactNode): child is ReactElement<TabProps> => isElementOfComponent(child, 'Tab');

export function Tabs(props: TabsProps) {
	const {
		children,
		selected: givenSelection,
		setSelected,
		as,
		size = 'default',
		forceRenderAllTabPanels = false,
		inlineChildren,
		baseFontSize,
		darkMode,
		'aria-label': ariaLabel,
		'aria-labelledby': ariaLabelledBy,
		...rest
	} = props;
	reportMissingAriaLabel(props, 'Tabs');
	const { theme } = useDarkModeTheme(darkMode);
	const enclosingFontSize = useBodyFontSize(baseFontSize);
	const fontSize = size === 'small' ? bodyFontSizes.Body1 : enclosingFontSize;
	// A given id stays on the outer element through the rest; here it is only the prefix for the
	// ids of strip, titles and panels.
	const id = useGeneratedId({ prefix: rest.id ?? 'tabs' });
	const [ownSelection, setOwnSelection] = useState(0);

	// toArray drops null and booleans and gives every element a key, which titles and panels
	// reuse. It does not open fragments.
	const parts = Children.toArray(children);
	const tabs = parts.filter(isTab);
	const names = tabs.map(tab => textOfNode(tab.props.name));
	// Names that a component draws are left out, since they aren't known here.
	const known = names.filter(name => name !== '');
	// A selection by name finds the first match only, so a second tab of the same name could not
	// be reached. For A, B, A the set holds 2 of 3 names.
	if (new Set(known).size < known.length) console.error('Multiple tabs should not share the same name text.');
	const selection = givenSelection ?? ownSelection;
	// An unknown name gives -1, which matches no position, so no tab counts as selected.
	const selected = typeof selection === 'string' ? names.indexOf(selection) : selection;

	const titleId = (index: number) => `${id}-title-${index}`;
	const panelId = (index: number) => `${id}-panel-${index}`;

	// Positions count tabs only, disabled ones included. With an owner the own state stays
	// untouched, and the selection on screen waits for the owner to pass a new one.
	function select(index: number) {
		if (props.selected === undefined) setOwnSelection(index);
		else if (typeof props.selected === 'number') props.setSelected?.(index);
		else props.setSelected?.(names[index]);
	}

	function moveSelection(event: KeyboardEvent) {
		const isRight = event.key === keyNames.ArrowRight;
		if (event.metaKey || event.ctrlKey || !(isRight || event.key === keyNames.ArrowLeft)) return;
		const enabled = Array.from(tabs.keys()).filter(index => !tabs[index].props.disabled);
		if (enabled.length === 0) return;
		// Adding length - 1 is a step back without a negative remainder. With 0, 2 and 3 enabled
		// and 2 selected, Left gives (1 + 2) % 3 = 0, so tab 0, and Right gives 2, so tab 3; Right
		// from there wraps to tab 0.
		const next = enabled[(enabled.indexOf(selected) + (isRight ? 1 : enabled.length - 1)) % enabled.length];
		select(next);
		// The focus can move before the next draw, since tabIndex -1 only takes a title out of the
		// Tab key's order.
		document.getElementById(titleId(next))?.focus();
	}

	/** Children that are no tabs are drawn among the titles as well as among the panels. */
	const drawParts = (drawTab: (tab: ReactElement<TabProps>, index: number) => ReactNode) => {
		// Counts tabs only and starts anew at each call, so titles and panels agree: tab, divider,
		// tab gives 0 and 1, the same positions as in the list of names.
		let index = 0;
		return parts.map(part => (isTab(part) ? drawTab(part, index++) : part));
	};

	return (
		<PalisadeProvider baseFontSize={fontSize === bodyFontSizes.Body2 ? 16 : 14}>
			<div data-palid="pal-tabs" {...rest}>
				<div id={id} className={stripStyles[theme]}>
					<div
						role="tablist"
						aria-orientation="horizontal"
						aria-label={ariaLabel}
						aria-labelledby={ariaLabelledBy}
						data-palid="pal-tabs-tab_list"
						className={cx(tabListClassName, tabListStyle)}
					>
						{drawParts((tab, index) => (
							<TabTitle
								key={tab.key}
								{...tab.props}
								id={titleId(index)}
								panelId={panelId(index)}
								as={as}
								theme={theme}
								look={cx(bodyFontSizeStyles[fontSize], titleHeights[fontSize])}
								isSmall={size === 'small'}
								isSelected={index === selected}
								onSelect={() => select(index)}
								onMove={moveSelection}
							/>
						))}
					</div>
					{inlineChildren && <div className={cx(inlineChildrenClassName, inlineChildrenStyle)}>{inlineChildren}</div>}
				</div>
				<div data-palid="pal-tabs-tab_panels" className={panelsClassName}>
					{drawParts(({ key, props: tab }, index) => {
						const isSelected = index === selected;
						// Unselected panels are left out unless forced, so their content loses its
						// state on a switch. A disabled tab has no panel even while it is
						// selected.
						if (tab.disabled || !(isSelected || forceRenderAllTabPanels)) return null;
						return (
							<div
								key={key}
								role="tabpanel"
								id={panelId(index)}
								aria-labelledby={titleId(index)}
								data-testid={tab['data-testid'] ? `${tab['data-testid']}-panel` : ''}
								hidden={!isSelected}
							>
								{tab.children}
							</div>
						);
					})}
				</div>
			</div>
		</PalisadeProvider>
	);
}
Tabs.displayName = 'Tabs';

type TabTitleProps = TabProps & {
	panelId: string;
	theme: Theme;
	look: string;
	isSmall: boolean;
	isSelected: boolean;
	onSelect: () => void;
	onMove: (event: KeyboardEvent) => void;
};

function TabTitle({
	name,
	children: _,
	default: _default,
	disabled = false,
	id,
	panelId,
	as,
	theme,
	look,
	isSmall,
	isSelected,
	onSelect,
	onMove,
	onClick,
	onKeyDown,
	className,
	...given
}: TabTitleProps) {
	const { Component, rest } = useHrefAwareTag(as, given, 'button');
	const text = textOfNode(name);
	const colors = titleColors[theme];
	const state = disabled ? 'disabled' : isSelected ? 'selected' : 'unselected';
	// What the tab was given follows the fixed attributes and so can replace them, for instance
	// tabIndex. Click, key and class come after it because they join the given ones instead of
	// losing to them.
	return (
		<Component
			role="tab"
			type={Component === 'button' ? 'button' : undefined}
			id={id}
			name={text}
			data-text={text}
			aria-controls={panelId}
			aria-selected={isSelected && !disabled}
			tabIndex={isSelected ? 0 : -1}
			disabled={disabled}
			{...rest}
			onClick={
				disabled
					? undefined
					: (event: MouseEvent<HTMLElement>) => {
							onClick?.(event);
							onSelect();
						}
			}
			onKeyDown={(event: KeyboardEvent<HTMLElement>) => {
				onKeyDown?.(event);
				onMove(event);
			}}
			className={cx(
				titleStyle,
				look,
				colors.rest,
				isSmall && smallTitleStyle,
				colors[state],
				colors.focused,
				className,
			)}
		>
			<span aria-hidden data-text={text} className={boldRoomStyle} />
			<span className={titleContentStyle}>{name}</span>
		</Component>
	);
}
