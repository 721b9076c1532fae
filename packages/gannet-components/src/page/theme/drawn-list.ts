import { css, palette } from '@gannet/kit/page';

const { black, gray, white } = palette;

const drawnListStyle = (colorScheme: 'light' | 'dark', color: string, backgroundColor: string) =>
	css({
		colorScheme, // for browsers that can't have the page draw the list
		// The types of styles don't know this value yet.
		'&, &::picker(select)': { appearance: 'base-select' as 'auto' },
		'&::picker(select)': { border: `1px solid ${gray.base}`, overscrollBehavior: 'contain', color, backgroundColor },
	});

/** For a `select`: the page draws its list, since the browser's own one stands elsewhere while the window is zoomed. */
export const drawnListStyles = {
	light: drawnListStyle('light', black, white),
	dark: drawnListStyle('dark', white, black),
};
