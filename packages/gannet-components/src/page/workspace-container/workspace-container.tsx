/*
 * Draws a column of an optional toolbar and a scrolling body, with a shadow over the top of the
 * body once its content is scrolled. A mark at the start of the content is watched by an
 * IntersectionObserver, whose reports set isTopInView, and that hides or shows the shadow. Content
 * given as a function has to attach the ref it gets, or the shadow stays as initialTopInView has
 * it.
 */
import { css, cx, palette } from '@gannet/kit/page';
import { transparentize } from 'polished';
import { type ComponentPropsWithRef, type ReactNode, type Ref, useCallback, useState } from 'react';
import { useDarkMode } from '../theme/dark-mode';
import { toolbarContainerName } from './toolbar-container';

const { black, gray, white } = palette;

export interface WorkspaceContainerProps extends Omit<ComponentPropsWithRef<'div'>, 'children'> {
	toolbar?: ReactNode | (() => ReactNode);
	toolbarRef?: Ref<HTMLDivElement>;
	scrollableContainerRef?: Ref<HTMLDivElement>;
	/** False when the content starts scrolled down. */
	initialTopInView?: boolean;
	/** Pixels. Where a high toolbar leaves less than this, both scroll together. */
	minBodyHeight?: number;
	/** A function puts the mark of the content's top itself, for example into a list that scrolls on its own. */
	children?: ReactNode | ((topRef: Ref<HTMLDivElement>) => ReactNode);
}

const containerStyle = css({
	display: 'flex',
	flexDirection: 'column',
	width: '100%',
	height: '100%',
	overflow: 'auto',
});
const containerColors = {
	light: css({ backgroundColor: white, color: gray.dark2 }),
	dark: css({ backgroundColor: black, color: white }),
};
const toolbarStyle = css({ flex: 'none', containerName: toolbarContainerName, containerType: 'inline-size' });
/**
 * Holds the absolutely placed shadow and is a stacking context, so that the shadow's zIndex of 1
 * counts only in here, against the 0 of the scroller.
 */
const bodyStyle = css({ position: 'relative', zIndex: 0, flex: '1 1 auto' });
const scrollerStyle = css({ position: 'relative', zIndex: 0, width: '100%', height: '100%', overflow: 'auto' });

/**
 * The inner block is moved up by its own height of 24 pixels, out of the clipped box, so that only
 * the shadow it casts is seen. The pointer reaches the content below.
 */
const shadowStyle = css({
	position: 'absolute',
	inset: '0 0 auto',
	zIndex: 1,
	height: 48,
	overflow: 'hidden',
	pointerEvents: 'none',
	opacity: 0,
	transition: 'opacity 0.1s ease-out',
	'&::before': {
		content: '""',
		display: 'block',
		width: 'calc(100% - 24px)',
		height: 24,
		margin: '0 auto',
		borderRadius: 8,
		transform: 'translateY(-100%)',
	},
});
const shadowColors = {
	light: css({ '&::before': { boxShadow: `0 2px 24px -1px ${transparentize(0.85, black)}` } }),
	dark: css({ '&::before': { boxShadow: `0 2px 24px -1px ${transparentize(0.6, black)}` } }),
};
const shownStyle = css({ opacity: 1 });

/** The frame of a workspace: a toolbar, and content that scrolls away below its shadow. */
export function WorkspaceContainer({
	toolbar,
	toolbarRef,
	scrollableContainerRef,
	initialTopInView = true,
	minBodyHeight = 150,
	children,
	className,
	...rest
}: WorkspaceContainerProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const [isTopInView, setIsTopInView] = useState(initialTopInView);
	// Without dependencies the ref stays the same function, else React would end the observer and
	// start another at every render. The root is the body, so the mark stays in view when toolbar
	// and body scroll together in the outer container.
	const watchTop = useCallback((top: HTMLDivElement | null) => {
		if (!top) return;
		// A batch may hold several changes, of which the last one tells the present state.
		const observer = new IntersectionObserver(entries => setIsTopInView(entries.at(-1)?.isIntersecting ?? true), {
			root: top.closest(`.${bodyStyle}`),
		});
		observer.observe(top);
		return () => observer.disconnect();
	}, []);

	return (
		<div {...rest} className={cx(containerStyle, containerColors[theme], className)}>
			{toolbar && (
				<div ref={toolbarRef} className={toolbarStyle}>
					{typeof toolbar === 'function' ? toolbar() : toolbar}
				</div>
			)}
			<div className={bodyStyle} style={{ minHeight: minBodyHeight }}>
				<div className={cx(shadowStyle, shadowColors[theme], !isTopInView && shownStyle)} />
				<div ref={scrollableContainerRef} className={scrollerStyle}>
					{typeof children === 'function' ? (
						children(watchTop)
					) : (
						<>
							<div ref={watchTop} />
							{children}
						</>
					)}
				</div>
			</div>
		</div>
	);
}
WorkspaceContainer.toolbarContainerQueryName = toolbarContainerName;
