import { createContext } from 'react';
import { type DescendantEntry, makeDescendantsContext } from '../descendants/descendants';
import type { Theme } from '../foundation/provider';
import type { Direction } from './menu-highlight';

export interface MenuState {
	theme: Theme;
	darkMode: boolean;
	/** The keyboard's position. */
	highlight?: DescendantEntry;
	setHighlight: (idOrIndex: string | number) => void;
	moveHighlight: (direction: Direction) => void;
	renderDarkMenu: boolean;
}

/** What a menu tells its rows. */
export const MenuStateContext = createContext<MenuState>({
	theme: 'light',
	darkMode: false,
	setHighlight() {},
	moveHighlight() {},
	renderDarkMenu: false,
});

export const MenuDescendantsContext = makeDescendantsContext('MenuDescendantsContext');

/** How deep the rows below stand, and whether the title above them has a glyph. */
export const SubMenuContext = createContext({ depth: 0, hasIcon: false });
