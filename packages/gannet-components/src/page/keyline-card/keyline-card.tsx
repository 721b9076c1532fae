/*
 * Draws a bordered box in the colours of the theme, which can also look and be announced as a
 * button. The caller's props are merged last: handlers are chained and class names joined, while
 * any other prop, such as `role` or `tabIndex`, replaces the card's own.
 */
import { css, cx, palette } from '@gannet/kit/page';
import { transparentize } from 'polished';
import type { ComponentPropsWithRef } from 'react';
import { mergeProps } from 'react-aria';
import { useFocusRing } from '../interaction/focus-ring';
import { useDarkMode } from '../theme/dark-mode';

const { black, gray, white } = palette;

interface KeylineCardProps extends ComponentPropsWithRef<'div'> {
	contentStyle?: 'clickable';
}

const cardStyle = css({
	border: `1px solid ${gray.light2}`,
	borderRadius: 8,
	transition: 'border 150ms ease-in-out, box-shadow 150ms ease-in-out',
	'&:focus': { outline: 'none' },
	'&:focus-visible': { outline: `2px solid ${palette.blue.light1}` },
});
/**
 * The dark border colour replaces the one in `cardStyle`, so these classes are joined after it.
 */
const cardColors = {
	light: css({ backgroundColor: white }),
	dark: css({ backgroundColor: black, borderColor: gray.dark2 }),
};
/**
 * `transparentize` takes its amount away from the opacity: 0.7 leaves an opaque colour at 0.3.
 */
const clickableStyles = {
	light: css({
		cursor: 'pointer',
		boxShadow: `0 4px 10px -4px ${transparentize(0.7, black)}`,
		'&:hover': { borderColor: gray.light2, boxShadow: `0 4px 20px -4px ${transparentize(0.8, black)}` },
		'&:active': { boxShadow: 'none' },
	}),
	dark: css({
		cursor: 'pointer',
		boxShadow: `0 4px 20px -4px ${black}`,
		'&:hover': { boxShadow: `0 4px 20px -4px ${transparentize(0.3, black)}` },
	}),
};

export function KeylineCard({ contentStyle, ...rest }: KeylineCardProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// Called before the early return, because hooks must run in the same order even if
	// `contentStyle` changes between renders.
	const focusRing = useFocusRing();
	const card = { className: cx(cardStyle, cardColors[theme]) };
	if (contentStyle !== 'clickable') return <div {...mergeProps(card, rest)} />;
	const clickable = {
		role: 'button',
		tabIndex: 0,
		className: cx(card.className, focusRing.className, clickableStyles[theme]),
	};
	return <div {...mergeProps(clickable, rest)} />;
}
