/*
 * Draws a vertical toolbar in which one button at a time can be reached with the Tab key.
 * `Toolbar` keeps the index of that button and whether the focus should follow it, and hands both
 * down through a context. Each `ToolbarIconButton` registers as a descendant, learns its own index
 * and compares it with the shared one. An arrow key changes the state in `Toolbar`; the button
 * that thereby becomes the tab stop then focuses itself in an effect. A click reports its index
 * back through `handleClick`.
 */
import {
	type ComponentPropsWithRef,
	createContext,
	type KeyboardEvent,
	type MouseEvent,
	type MouseEventHandler,
	type ReactNode,
	useContext,
	useEffect,
	useMemo,
	useState,
} from 'react';
import { makeDescendantsContext, useDescendantsRegistry, useRegisteredDescendant } from '../descendants/descendants';
import { textOfNode } from '../foundation/elements';
import { keyNames } from '../foundation/events';
import { palette } from '../foundation/palette';
import { PalisadeProvider, type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { useGeneratedId } from '../foundation/value-hooks';
import { VisuallyHidden } from '../foundation/visually-hidden';
import type { GlyphName } from '../icon/glyphs';
import { Icon } from '../icon/icon';
import { IconButton, type IconButtonProps } from '../icon-button/icon-button';
import { borderRadii, colorTokens, focusRingShadows } from '../tokens/tokens';
import { Tooltip } from '../tooltip/tooltip';

const { green } = palette;

/** Pixels. */
export const toolbarWidth = 48;
/** By which the layouts around a toolbar place it. */
export const toolbarClassName = uniqueClassName('pal-toolbar');

/**
 * `Toolbar` and its buttons have to use this same object, as it is what joins a registered button
 * to its registry.
 */
const ToolbarDescendantsContext = makeDescendantsContext('ToolbarDescendantsContext');

interface ToolbarState {
	/** The one button that the Tab key reaches. */
	focusedIndex?: number;
	/** The keyboard moves the focus; a click only moves the tab stop. */
	shouldFocus: boolean;
	/**
	 * Start of the ids on the buttons and their tooltips: `pal-toolbar` and index 0 give
	 * `pal-toolbar-icon_button-0`.
	 */
	palId: string;
	handleClick: (event: MouseEvent<HTMLElement>, index: number, onClick?: MouseEventHandler<HTMLElement>) => void;
}

/**
 * The default leaves out `focusedIndex`, by which a button notices that no `Toolbar` is around it.
 */
const ToolbarContext = createContext<ToolbarState>({ shouldFocus: false, palId: 'pal-toolbar', handleClick() {} });

const toolbarStyle = css({
	display: 'flex',
	flexDirection: 'column',
	alignItems: 'center',
	boxSizing: 'border-box',
	width: toolbarWidth,
	height: '100%',
	border: '1px solid',
});
const toolbarLook = (theme: Theme) =>
	css({
		backgroundColor: colorTokens[theme].background.primary.default,
		borderColor: colorTokens[theme].border.secondary.default,
		// The button with the focus lies above its neighbours, which would hide the ring.
		'&:has(:focus-visible)': { zIndex: 1, boxShadow: focusRingShadows[theme].default },
	});
/**
 * Both looks are made once as the module loads; rendering only picks one by theme.
 */
const toolbarLooks = { light: toolbarLook('light'), dark: toolbarLook('dark') };

export interface ToolbarProps extends ComponentPropsWithRef<'div'> {
	darkMode?: boolean;
	'data-palid'?: string;
}

/** A column of `ToolbarIconButton`s with a single tab stop, which the arrow keys move. */
export function Toolbar({
	darkMode: ownDarkMode,
	'data-palid': palId = 'pal-toolbar',
	className,
	children,
	...rest
}: ToolbarProps) {
	// The resolved mode goes into the provider below, from which the buttons read their theme
	// without a property of their own.
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const { descendants, getDescendants, Provider } = useDescendantsRegistry(ToolbarDescendantsContext);
	// Kept as chosen and limited only when read: choice 3 with two buttons left gives 1, and with
	// no buttons gives 0.
	const [chosenIndex, setFocusedIndex] = useState(0);
	// Buttons may go: the Tab key still has to reach one.
	const focusedIndex = Math.max(0, Math.min(chosenIndex, descendants.length - 1));
	// False at first, so that a toolbar doesn't take the focus when it appears. React's blur event
	// bubbles, so a move from button to button also resets this; the next arrow key sets it again.
	const [shouldFocus, setShouldFocus] = useState(false);
	// Kept between renders, so that the buttons aren't drawn anew through the context unless one
	// of these three values changes.
	const context = useMemo<ToolbarState>(
		() => ({
			focusedIndex,
			shouldFocus,
			palId,
			// The caller's handler runs before the tab stop moves. `shouldFocus` stays as it is,
			// since the click itself deals with the focus.
			handleClick(event, index, onClick) {
				onClick?.(event);
				setFocusedIndex(index);
			},
		}),
		[focusedIndex, shouldFocus, palId],
	);
	// Attached for the capture phase, so it runs before key handlers on the buttons, and stopping
	// the event keeps arrow keys from them. Preventing the default keeps the page from scrolling.
	// Other keys pass untouched.
	const pressKey = (event: KeyboardEvent) => {
		if (event.key !== keyNames.ArrowDown && event.key !== keyNames.ArrowUp) return;
		event.stopPropagation();
		event.preventDefault();
		const { length } = getDescendants();
		// React applies both updates in one render, so the new tab stop sees `shouldFocus` already
		// true when its effect runs.
		setShouldFocus(true);
		// Wraps at both ends. With four buttons, down from 3 gives 4 % 4 = 0 and up from 0 gives 3
		// % 4 = 3; subtracting 1 instead would leave -1, as the remainder keeps the sign.
		setFocusedIndex((focusedIndex + (event.key === keyNames.ArrowDown ? 1 : length - 1)) % length);
	};
	return (
		<PalisadeProvider darkMode={darkMode}>
			<ToolbarContext value={context}>
				<Provider>
					<div
						{...rest}
						role="toolbar"
						aria-orientation="vertical"
						data-palid={palId}
						data-testid={palId}
						className={cx(toolbarClassName, toolbarStyle, toolbarLooks[theme], className)}
						onKeyDownCapture={pressKey}
						onBlur={() => setShouldFocus(false)}
						onMouseDown={() => setShouldFocus(false)}
					>
						{children}
					</div>
				</Provider>
			</ToolbarContext>
		</PalisadeProvider>
	);
}
Toolbar.displayName = 'Toolbar';

const buttonRowStyle = css({ display: 'flex', alignItems: 'center', justifyContent: 'center', height: 48 });
const buttonStyle = css({ '&, &::before': { borderRadius: borderRadii[150] } });
const activeStyles = {
	light: css({ backgroundColor: green.light3, color: green.dark2 }),
	dark: css({ backgroundColor: green.dark3, color: green.light1 }),
};

export interface ToolbarIconButtonProps extends Omit<IconButtonProps, 'label'> {
	/** Explains the button in its tooltip, and names it. */
	label: ReactNode;
	glyph: GlyphName;
}

export function ToolbarIconButton({
	className,
	onClick,
	label,
	glyph,
	disabled = false,
	active = false,
	'aria-label': ariaLabel,
	ref: forwardedRef,
	...rest
}: ToolbarIconButtonProps) {
	const { theme } = useDarkModeTheme();
	const { focusedIndex, shouldFocus, palId, handleClick } = useContext(ToolbarContext);
	const { ref, index } = useRegisteredDescendant(ToolbarDescendantsContext, forwardedRef);
	const isTabStop = index === focusedIndex;
	// Only the context's default has no index, since `Toolbar` always gives a number. The mistake
	// is logged and rendering goes on.
	if (focusedIndex === undefined) {
		console.error('ToolbarIconButton should only be used inside the Toolbar component.');
	}
	if (!glyph) {
		console.error(
			'A glpyh is required for ToolbarIconButton. Please provide a valid glyph. The list of available glyphs can be found in the PAL Icon README',
		);
	}
	// Has to wait for the commit, when the element is there with its new `tabIndex`. Both
	// conditions count: a click moves the tab stop without calling `focus` here.
	useEffect(() => {
		if (isTabStop && shouldFocus) ref.current?.focus();
	}, [isTabStop, shouldFocus, ref]);

	// What a component in the label will show isn't known yet: then the drawn label itself is the name.
	const text = ariaLabel || textOfNode(label);
	// Generated even if `text` makes it needless, because a hook may not be called conditionally.
	const nameId = useGeneratedId({ prefix: 'toolbar-button' });
	const buttonId = `${palId}-icon_button-${index}`;
	const tooltipId = `${palId}-icon_button-tooltip-${index}`;
	// The trigger is the row around the button, so the tooltip adds its handlers and bubble there;
	// the button's focus reaches them because React's focus events bubble. A disabled button that
	// is active keeps `data-active` but not the active colours.
	return (
		<Tooltip
			data-palid={tooltipId}
			data-testid={tooltipId}
			align="left"
			justify="middle"
			trigger={
				<div className={buttonRowStyle}>
					<IconButton
						{...rest}
						ref={ref}
						{...(text ? { 'aria-label': text } : { 'aria-labelledby': nameId })}
						active={active}
						data-active={active}
						disabled={disabled}
						tabIndex={isTabStop ? 0 : -1}
						data-palid={buttonId}
						data-testid={buttonId}
						className={cx(buttonStyle, active && !disabled && activeStyles[theme], className)}
						onClick={event => handleClick(event, index, onClick)}
					>
						{glyph && <Icon glyph={glyph} role="presentation" />}
						{!text && <VisuallyHidden id={nameId}>{label}</VisuallyHidden>}
					</IconButton>
				</div>
			}
		>
			{label}
		</Tooltip>
	);
}
ToolbarIconButton.displayName = 'ToolbarIconButton';
