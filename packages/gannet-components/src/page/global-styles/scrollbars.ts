import { css, palette } from '@gannet/kit/page';
import { transparentize } from 'polished';
import { useDarkMode } from '../theme/dark-mode';

/** Thin bars for everything inside the element; a thumb shows only where the pointer or the focus is. */
function scrollbars(color: string, opacities: { thumb: number; hovered: number; horizontal: number; track: number }) {
	const shade = (opacity: number) => ({ backgroundColor: transparentize(1 - opacity, color) });
	return css({
		'& *::-webkit-scrollbar': { width: 10, height: 10 },
		'& *::-webkit-scrollbar-corner, & *::-webkit-scrollbar-track': { backgroundColor: 'transparent' },
		'& *::-webkit-scrollbar-thumb': { backgroundColor: 'transparent', borderRadius: 10 },
		'& *:is(:hover, :focus, :active)::-webkit-scrollbar-thumb': shade(opacities.thumb),
		// Chromium paints a bar anew only when the element itself changes, so something without effect does.
		'& *:is(:hover, :focus, :active)': { columnRuleColor: 'transparent' },
		'& *::-webkit-scrollbar-thumb:horizontal': shade(opacities.horizontal),
		'& *:is(:hover, :focus, :active)::-webkit-scrollbar-thumb:hover': shade(opacities.hovered),
		'& *::-webkit-scrollbar-track:hover': shade(opacities.track),
	});
}

const styles = {
	light: scrollbars(palette.black, { thumb: 0.12, hovered: 0.2, horizontal: 0.12, track: 0.04 }),
	dark: scrollbars(palette.white, { thumb: 0.2, hovered: 0.25, horizontal: 0.2, track: 0.1 }),
};

export const getScrollbarStyles = (darkMode: boolean): string => styles[darkMode ? 'dark' : 'light'];

export const useScrollbars = () => ({ className: getScrollbarStyles(useDarkMode()) });
