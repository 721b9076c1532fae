/*
 * Joins two buttons into one control: the main one runs a command, the narrow one beside it opens
 * a menu of others. Whether the menu is open comes from the owner's prop or, without it, from
 * state kept here, and both the menu and the chosen commands change it through one setter that
 * also tells the owner. Named properties go to the menu, to the two buttons or to the element
 * around them; the rest, and the ref, go to the main button.
 */
import {
	Children,
	cloneElement,
	type MouseEvent,
	type ReactElement,
	type ReactNode,
	type SetStateAction,
	useRef,
	useState,
} from 'react';
import { Button, type ButtonProps, buttonContentClassName } from '../button/button';
import { isElementOfComponent } from '../foundation/elements';
import { palette } from '../foundation/palette';
import { definePolymorphic } from '../foundation/polymorph';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { Menu, type MenuProps } from '../menu/menu';
import type { MenuItemProps } from '../menu/menu-item';
import type { ControlSize } from '../tokens/tokens';

const { gray, green, red } = palette;

type SplitButtonVariant = 'default' | 'primary' | 'danger';

interface SplitButtonOwnProps
	extends Pick<ButtonProps, 'size' | 'disabled' | 'darkMode' | 'baseFontSize'>,
		Pick<
			MenuProps,
			| 'maxHeight'
			| 'adjustOnMutation'
			| 'renderDarkMenu'
			| 'renderMode'
			| 'portalClassName'
			| 'portalContainer'
			| 'portalRef'
			| 'scrollContainer'
			| 'popoverZIndex'
		> {
	variant?: SplitButtonVariant;
	/** What the button says, when it has no children. */
	label?: ReactNode;
	/** The further commands. */
	menuItems?: ReactElement<MenuItemProps>[];
	/** With it the owner decides whether the menu is open. */
	open?: boolean;
	/** Told whenever the menu opens or closes. */
	setOpen?: (open: boolean) => void;
	onTriggerClick?: (event: MouseEvent) => void;
	/**
	 * The trigger shows nothing but a glyph, so this is the only name assistive technology has for
	 * it.
	 */
	triggerAriaLabel?: string;
	align?: 'top' | 'bottom';
	justify?: 'start' | 'end';
}

const rootStyle = css({ position: 'relative', display: 'flex' });
const mainStyle = css({ borderTopRightRadius: 0, borderBottomRightRadius: 0, zIndex: 1 });
/** It lies over the main button's border. Only when raised does it show its own ring whole. */
const triggerStyle = css({
	borderTopLeftRadius: 0,
	borderBottomLeftRadius: 0,
	marginLeft: -1,
	'&:hover, &:focus, &:focus-visible': { zIndex: 1 },
	[`.${buttonContentClassName}`]: { padding: 0 },
});
/**
 * The widths are fixed because triggerStyle takes the padding away from the content.
 */
const triggerSizes: Record<ControlSize, string> = {
	xsmall: css({ width: 24 }),
	small: css({ width: 32 }),
	default: css({ width: 32 }),
	large: css({ width: 44 }),
};

/**
 * The divider is set for each of these states, since a rule for the plain state alone could lose
 * to a more specific hover or focus rule.
 */
const everyState = '&, &:hover, &:focus, &:focus-visible, &:active';
/**
 * The trigger overlaps the main button by one pixel; giving both borders the same colour makes
 * them look like a single line.
 */
const look = (divider: string, glyph: string) => ({
	main: css({ [everyState]: { borderRightColor: divider } }),
	trigger: css({ [everyState]: { borderLeftColor: divider } }),
	glyph: css({ color: glyph }),
});
const looks: Record<Theme, Record<SplitButtonVariant, ReturnType<typeof look>>> = {
	light: {
		default: look(gray.base, gray.dark2),
		primary: look(green.light2, green.light2),
		danger: look(red.light2, red.light3),
	},
	dark: {
		default: look(gray.light1, gray.light2),
		primary: look(green.base, green.light2),
		danger: look(red.light2, red.light2),
	},
};

/** A command, and beside it a menu of further ones. What isn't listed among its properties is the main button's. */
export const SplitButton = definePolymorphic<SplitButtonOwnProps>((props, ref) => {
	const {
		variant = 'default',
		size = 'default',
		disabled = false,
		darkMode: ownDarkMode,
		baseFontSize,
		label,
		menuItems = [],
		open: ownOpen,
		setOpen: tellOpen,
		onTriggerClick,
		triggerAriaLabel = 'More options',
		align = 'bottom',
		justify = 'end',
		maxHeight,
		adjustOnMutation,
		renderDarkMenu,
		renderMode,
		portalClassName,
		portalContainer,
		portalRef,
		scrollContainer,
		popoverZIndex,
		className,
		'data-testid': testId = 'pal-split_button',
		onClick,
		children = label,
		...rest
	} = props;
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const container = useRef<HTMLDivElement>(null);
	const [keptOpen, setKeptOpen] = useState(false);
	// An owner's false counts and keeps the menu shut; only a missing value falls back to the kept
	// state.
	const open = ownOpen ?? keptOpen;
	// An updater function is worked out here from the open of this render, because the owner has
	// to be told a plain boolean. The kept state is set even when an owner decides, but has no
	// effect as long as the prop is given.
	const setOpen = (next: SetStateAction<boolean>) => {
		const isOpen = typeof next === 'function' ? next(open) : next;
		setKeptOpen(isOpen);
		tellOpen?.(isOpen);
	};
	/** A command that was chosen needs no menu any longer. */
	const closingAfter = (command?: (event: MouseEvent<HTMLElement>) => void) => (event: MouseEvent<HTMLElement>) => {
		// The command runs before the closing is reported, an order the owner can observe. With
		// the menu shut nothing is reported at all.
		command?.(event);
		if (open) setOpen(false);
	};

	// Spread after rest in the main button, so both halves agree on these whatever else the caller
	// passes.
	const both = { variant, size, disabled, darkMode, baseFontSize };
	// A disabled control gets no divider or glyph colours from here and keeps those of Button and
	// Icon.
	const colors = disabled ? undefined : looks[theme][variant];
	// The menu gets the whole control as its reference element, not just the trigger. The
	// trigger's onClick merely passes the event on; opening is left to Menu. Each MenuItem is
	// cloned with a handler that runs its own command and then closes the menu, while other
	// entries stay as they are and don't close it from here.
	return (
		<div ref={container} data-palid="pal-split_button" data-testid={testId} className={cx(rootStyle, className)}>
			<Button
				{...rest}
				{...both}
				ref={ref}
				data-palid="pal-split_button-button"
				data-testid="pal-split_button-button"
				className={cx(mainStyle, colors?.main)}
				onClick={closingAfter(onClick)}
			>
				{children}
			</Button>
			<Menu
				trigger={
					<Button
						{...both}
						aria-label={triggerAriaLabel}
						data-palid="pal-split_button-trigger"
						data-testid="pal-split_button-trigger"
						className={cx(triggerStyle, triggerSizes[size], colors?.trigger)}
						leftGlyph={<Icon glyph="CaretDown" role="presentation" className={colors?.glyph} />}
						onClick={onTriggerClick}
					/>
				}
				refEl={container}
				open={open}
				setOpen={setOpen}
				outsideClick="swallow"
				align={align}
				justify={justify}
				maxHeight={maxHeight}
				adjustOnMutation={adjustOnMutation}
				renderDarkMenu={renderDarkMenu}
				renderMode={renderMode}
				portalClassName={portalClassName}
				portalContainer={portalContainer}
				portalRef={portalRef}
				scrollContainer={scrollContainer}
				popoverZIndex={popoverZIndex}
				darkMode={darkMode}
				data-palid="pal-split_button-menu"
				data-testid="pal-split_button-menu"
			>
				{Children.map(menuItems, item =>
					isElementOfComponent(item, 'MenuItem')
						? cloneElement(item, { onClick: closingAfter(item.props.onClick) })
						: item,
				)}
			</Menu>
		</div>
	);
}, 'SplitButton');
