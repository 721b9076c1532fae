/*
 * Turns theme and row states into class names. menuLook reduces the theme and renderDarkMenu to
 * one of three looks, and that look is the key to the panel, line, toggle and row styles. Row
 * classes are built once from the colour table when the module loads; rowLook then merely picks
 * those whose states apply. They are layered from rest to disabled, so a state names just the
 * colours it changes.
 */
import { transparentize } from 'polished';
import { palette } from '../foundation/palette';
import { css } from '../foundation/style-instance';
import {
	inputOptionDescriptionClassName,
	inputOptionGlyphClassName,
	inputOptionTitleClassName,
} from '../input-option/input-option';
import type { MenuState } from './menu-context';

const { black, blue, gray, green, red, white } = palette;

/** In the light theme a menu is dark as well, unless it is told otherwise. */
type Look = 'light' | 'darkInLight' | 'dark';

/**
 * The flag counts in the light theme alone: light with true gives 'darkInLight', light with false
 * gives 'light', and the dark theme gives 'dark' with either.
 */
export const menuLook = ({ theme, renderDarkMenu }: Pick<MenuState, 'theme' | 'renderDarkMenu'>): Look =>
	theme === 'light' && renderDarkMenu ? 'darkInLight' : theme;

/**
 * transparentize takes 0.85 off the opacity, so an opaque black is left at 0.15.
 */
export const panelStyles: Record<Look, string> = {
	light: css({
		backgroundColor: white,
		borderColor: gray.light2,
		boxShadow: `0 2px 4px 1px ${transparentize(0.85, black)}`,
	}),
	darkInLight: css({ backgroundColor: black, borderColor: gray.base }),
	dark: css({ backgroundColor: gray.dark3, borderColor: gray.dark2 }),
};

export const lineColors: Record<Look, string> = { light: gray.light2, darkInLight: gray.dark2, dark: gray.dark2 };

/**
 * Without a halo the spread adds nothing, and hovering changes the text colour alone.
 */
const toggleStyle = (rest: string, hover: string, halo?: string) =>
	css({
		color: rest,
		'&:hover': { color: hover, ...(halo && { '&::before': { backgroundColor: halo } }) },
	});
/** The button that expands a submenu. */
export const toggleStyles: Record<Look, string> = {
	light: toggleStyle(gray.dark1, gray.dark2),
	darkInLight: toggleStyle(gray.light1, gray.light2, gray.dark2),
	dark: toggleStyle(gray.light1, gray.light2, gray.dark2),
};

/**
 * A colour left out produces no rule, so that of an earlier state shows through. A light row that
 * is both highlighted and destructive gets a red title but keeps the blue background and bar,
 * until the pointer turns the background red.
 */
interface Colors {
	background?: string;
	title?: string;
	glyph?: string;
	description?: string;
	/** The bar at the left edge, shown when it has a colour. */
	wedge?: string;
}

/**
 * The order is the precedence: rowLook keeps it when it filters, so disabled overrides the colours
 * that it shares with the states before it. Moving an entry changes which state wins.
 */
const states = ['rest', 'active', 'highlighted', 'destructive', 'disabled'] as const;
type State = (typeof states)[number];

/** `hover` is for rows at rest; a destructive row has its own. The other states keep their colours under the pointer. */
const colors: Record<Look, Record<State | 'hover' | 'destructiveHover', Colors>> = {
	light: {
		rest: { background: white, title: black, glyph: gray.dark1 },
		hover: { background: gray.light2, title: black, glyph: black },
		active: { background: green.light3, title: green.dark2, glyph: green.dark1, wedge: green.dark1 },
		highlighted: { background: blue.light3, title: blue.dark1, glyph: blue.dark1, wedge: blue.base },
		destructive: { title: red.base, glyph: red.base },
		destructiveHover: { background: red.light3 },
		disabled: { background: white, title: gray.base, glyph: gray.base },
	},
	darkInLight: {
		rest: { background: black, title: gray.light2, glyph: gray.light1, description: gray.light1 },
		hover: { background: gray.dark2, title: gray.light2, glyph: gray.light3, description: gray.light2 },
		active: { background: black, title: green.base, glyph: green.base, wedge: green.base },
		highlighted: {
			background: blue.dark3,
			title: blue.light3,
			glyph: blue.light3,
			description: blue.light3,
			wedge: blue.base,
		},
		destructive: { title: red.light1, glyph: red.light1 },
		destructiveHover: { background: red.dark3 },
		disabled: { background: black, title: gray.dark1, glyph: gray.dark1, description: gray.dark1 },
	},
	dark: {
		rest: { background: gray.dark3, title: gray.light2, glyph: gray.light1 },
		hover: { background: gray.dark2, title: gray.light2, glyph: gray.light3 },
		active: { background: green.dark3, title: green.base, glyph: green.base, wedge: green.base },
		highlighted: { background: blue.dark3, title: blue.light3, glyph: blue.light3, wedge: blue.light1 },
		destructive: { title: red.light1, glyph: red.light1 },
		destructiveHover: { background: red.dark3 },
		disabled: { background: gray.dark3, title: gray.dark1, glyph: gray.dark1 },
	},
};

/**
 * The title colour is set on the row and again on the title's own class. A bar needs both its
 * colour and the full scale.
 */
const paint = ({ background, title, glyph, description, wedge }: Colors) => ({
	...(background && { backgroundColor: background }),
	...(title && { color: title, [`.${inputOptionTitleClassName}`]: { color: title } }),
	...(glyph && { [`.${inputOptionGlyphClassName}`]: { color: glyph } }),
	...(description && { [`.${inputOptionDescriptionClassName}`]: { color: description } }),
	...(wedge && { '&::before': { backgroundColor: wedge, transform: 'translateY(-50%) scale(1, 1)' } }),
});

const rowStyles = (look: Look): Record<State, string> => {
	const { rest, hover, active, highlighted, destructive, destructiveHover, disabled } = colors[look];
	// Rest has a :hover rule, which is more specific than a plain class. The later states must
	// name :hover too, or the resting hover colours would replace theirs under the pointer.
	const always = '&, &:hover, &:focus-visible';
	// In destructive the separate :hover rule has to come last: it is as specific as the one in
	// the shared selector, so order decides.
	return {
		rest: css({ ...paint(rest), '&:hover': paint(hover) }),
		active: css({ [always]: paint(active) }),
		highlighted: css({ [always]: paint(highlighted) }),
		destructive: css({ [always]: paint(destructive), '&:hover': paint(destructiveHover) }),
		disabled: css({ [always]: paint(disabled) }),
	};
};
/**
 * Runs as the module loads and reads the colour table, so it must stay below it.
 */
const styles = { light: rowStyles('light'), darkInLight: rowStyles('darkInLight'), dark: rowStyles('dark') };

/** The classes of a row in these states; a later state wins. */
export const rowLook = (look: Look, isIn: Partial<Record<State, boolean>>): string[] =>
	states.filter(state => state === 'rest' || isIn[state]).map(state => styles[look][state]);
