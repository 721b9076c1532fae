import { css, palette } from '@gannet/kit/page';
import { transparentize } from 'polished';
import { useDarkMode } from '../theme/dark-mode';

/** The element itself and everything inside. */
const all = (selector: string) => `&${selector}, & *${selector}`;
const active = ':is(:hover, :focus, :active)';

/** Thin bars for an element and everything inside it; a thumb shows only where the pointer or the focus is. */
function scrollbars(color: string, opacities: { thumb: number; hovered: number; horizontal: number; track: number }) {
	const shade = (opacity: number) => ({ backgroundColor: transparentize(1 - opacity, color) });
	return css({
		[all('::-webkit-scrollbar')]: { width: 10, height: 10 },
		[all('::-webkit-scrollbar-corner')]: { backgroundColor: 'transparent' },
		[all('::-webkit-scrollbar-track')]: { backgroundColor: 'transparent' },
		[all('::-webkit-scrollbar-thumb')]: { backgroundColor: 'transparent', borderRadius: 10 },
		[all(`${active}::-webkit-scrollbar-thumb`)]: shade(opacities.thumb),
		// Chromium paints a bar anew only when the element itself changes, so something without effect does.
		[all(active)]: { columnRuleColor: 'transparent' },
		[all('::-webkit-scrollbar-thumb:horizontal')]: shade(opacities.horizontal),
		[all(`${active}::-webkit-scrollbar-thumb:hover`)]: shade(opacities.hovered),
		[all('::-webkit-scrollbar-track:hover')]: shade(opacities.track),
	});
}

const styles = {
	light: scrollbars(palette.black, { thumb: 0.12, hovered: 0.2, horizontal: 0.12, track: 0.04 }),
	dark: scrollbars(palette.white, { thumb: 0.2, hovered: 0.25, horizontal: 0.2, track: 0.1 }),
};

export const getScrollbarStyles = (darkMode: boolean): string => styles[darkMode ? 'dark' : 'light'];

export const useScrollbars = () => ({ className: getScrollbarStyles(useDarkMode()) });
