/*
 * Draws a panel that can be resized at its right edge. The handle reports a new width, the state
 * keeps it while the panel is mounted, and the panel draws it held between its limits. Colours are
 * custom properties that depend on the theme, so the base style itself needs no variants.
 */
import { css, cx, palette } from '@gannet/kit/page';
import clamp from 'lodash/clamp';
import { type ComponentPropsWithRef, useState } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { ResizeDirection, ResizeHandle } from './resize-handle';

const { black, gray, green, white } = palette;

/** Pixels. */
export const defaultSidebarWidth = 300;
export const leastSidebarWidth = 210;
/**
 * Gives way to `minWidth` where that is larger.
 */
const largestWidth = 600;

export interface ResizableSidebarProps extends ComponentPropsWithRef<'div'> {
	/**
	 * Read at the first render only; a later change doesn't move the edge.
	 */
	initialWidth?: number;
	minWidth?: number;
	/** Marks the active item in grey instead of green. */
	useNewTheme?: boolean;
}

/**
 * The relative position makes the panel the frame for the handle, which is placed absolutely on
 * its right edge.
 */
const sidebarStyle = css({
	position: 'relative',
	display: 'flex',
	flexDirection: 'column',
	height: '100%',
	margin: 0,
	padding: 0,
	color: 'var(--color)',
	backgroundColor: 'var(--bg-color)',
});

/** The colours that items of the sidebar draw themselves in. */
const colors = {
	light: css({
		'--color': gray.dark3,
		'--bg-color': gray.light3,
		'--title-color': white,
		'--title-color-hover': gray.dark3,
		'--title-bg-color': green.dark2,
		'--icon-color': gray.dark3,
		'--item-color': gray.dark3,
		'--item-color-active': green.dark2,
		'--item-bg-color': gray.light3,
		'--item-bg-color-hover': gray.light2,
		'--item-bg-color-active': green.light3,
	}),
	dark: css({
		'--color': white,
		'--bg-color': gray.dark4,
		'--title-color': gray.dark3,
		'--title-color-hover': white,
		'--title-bg-color': green.light1,
		'--icon-color': white,
		'--item-color': white,
		'--item-color-active': green.base,
		'--item-bg-color': gray.dark4,
		'--item-bg-color-hover': gray.dark2,
		'--item-bg-color-active': black,
	}),
};
/**
 * Holds only the two colours that differ for the active item, so it is added to the set above and
 * can't stand in for it.
 */
const newColors = {
	light: css({ '--item-color-active': gray.dark3, '--item-bg-color-active': gray.light2 }),
	dark: css({ '--item-color-active': white, '--item-bg-color-active': gray.dark2 }),
};

/** The panel at the left of the window; the user settles how wide it is. */
export function ResizableSidebar({
	initialWidth = defaultSidebarWidth,
	minWidth = leastSidebarWidth,
	useNewTheme = false,
	className,
	style,
	children,
	...rest
}: ResizableSidebarProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// May lie outside the limits, as with an initial 100. It is clamped below for drawing and by
	// the handle when a drag begins, so the drag starts from the 210 that the user sees.
	const [width, setWidth] = useState(initialWidth);
	// Keeps the limits in order: a `minWidth` of 700 gives 700 and not 600, and the panel then has
	// just that one width.
	const maxWidth = Math.max(minWidth, largestWidth);
	// The caller's style is spread first, so it can't override the width that the handle controls.
	// Without `flex: 'none'` a flex container could stretch or shrink the panel away from that
	// width.
	return (
		<div
			{...rest}
			className={cx(sidebarStyle, colors[theme], useNewTheme && newColors[theme], className)}
			style={{ ...style, minWidth, width: clamp(width, minWidth, maxWidth), flex: 'none' }}
		>
			{children}
			<ResizeHandle
				direction={ResizeDirection.RIGHT}
				value={width}
				minValue={minWidth}
				maxValue={maxWidth}
				onChange={setWidth}
				title="sidebar"
			/>
		</div>
	);
}
