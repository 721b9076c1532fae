/*
 * Draws the popover under a search input: a bordered panel with a scrolling listbox and, beneath
 * it, an optional footer. The outer component keeps `open` and `ref` for the popover and hands
 * everything else to the list; `refEl` serves both, as the popover's anchor and as what the list
 * measures for its width and its room. The list then shows one of three things: the loading note,
 * the results, or the note that there are none.
 */
import { transparentize } from 'polished';
import { type ComponentPropsWithoutRef, type ReactNode, type Ref, type RefObject, useRef, useState } from 'react';
import { useScrollIntoContainer, useVerticalRoom } from '../foundation/layout-hooks';
import { palette } from '../foundation/palette';
import { type Theme, useDarkModeTheme } from '../foundation/provider';
import { css, cx, keyframes } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { InputOption } from '../input-option/input-option';
import { Popover } from '../popover/popover';
import { colorTokens } from '../tokens/tokens';

const { blue, gray } = palette;

const panelStyle = css({
	boxSizing: 'border-box',
	padding: '12px 0',
	border: '1px solid',
	borderRadius: 12,
	boxShadow: `0 4px 7px ${transparentize(0.75, '#000000')}`,
});
const panelLook = (theme: Theme) =>
	css({
		backgroundColor: colorTokens[theme].background.primary.default,
		borderColor: colorTokens[theme].border.secondary.default,
	});
/**
 * Both looks are made once, when the module loads, so a render only picks one by theme.
 */
const panelLooks = { light: panelLook('light'), dark: panelLook('dark') };
const listStyle = css({
	position: 'relative',
	margin: 0,
	padding: 0,
	borderRadius: 'inherit',
	overflowY: 'auto',
	scrollBehavior: 'smooth',
});

const noteStyle = css({ display: 'flex', alignItems: 'center', gap: 8, paddingBlock: 4 });
const emptyStyle = css({ fontStyle: 'italic', fontWeight: 300 });
const emptyColors = { light: css({ color: gray.dark1 }), dark: css({ color: gray.light1 }) };
/**
 * A full turn ends where it began, so the endless linear repetition shows no jump.
 */
const turn = keyframes({ to: { transform: 'rotate(360deg)' } });
const spinnerStyle = css({ animation: `${turn} 1.5s linear infinite` });
const spinnerColors = { light: blue.base, dark: blue.light1 };

interface ResultListProps extends ComponentPropsWithoutRef<'ul'> {
	/** The mapped results. */
	children: ReactNode[];
	/** Stands below the results, and stays there while they scroll. */
	footerSlot?: ReactNode;
	/** What the menu stands under, and is as wide as. */
	refEl: RefObject<HTMLElement | null>;
	highlighted: RefObject<HTMLElement | null>;
	/**
	 * Wins over the results: while it is true neither the children nor the footer are drawn, even
	 * if there are some.
	 */
	isLoading: boolean;
}

/** Mounted only while the menu is open, which is when there is something to measure and to scroll. */
function ResultList({
	children,
	footerSlot,
	refEl,
	highlighted,
	isLoading,
	className,
	style,
	...rest
}: ResultListProps) {
	const { theme } = useDarkModeTheme();
	// The initializer runs once per mount, so the width is the one `refEl` has at that moment and
	// doesn't follow later resizing. While the ref is null, no width is set.
	const [width] = useState(() => refEl.current?.clientWidth);
	// Caps the list's height together with 256: a room of 180 gives 180, a room of 400 gives 256.
	// Undefined sets no limit.
	const room = useVerticalRoom(refEl);
	const list = useRef<HTMLUListElement>(null);
	useScrollIntoContainer(highlighted, list, 12);
	return (
		<div className={cx(panelStyle, panelLooks[theme])} style={{ width, minWidth: width }}>
			<ul
				{...rest}
				ref={list}
				// biome-ignore lint/a11y/noNoninteractiveElementToInteractiveRole: its options are list elements
				role="listbox"
				aria-label="Results"
				aria-live="polite"
				aria-relevant="additions removals"
				aria-busy={isLoading}
				className={cx(listStyle, className)}
				style={{ ...style, maxHeight: room === undefined ? undefined : Math.min(256, room) }}
			>
				{isLoading ? (
					<InputOption
						isInteractive={false}
						aria-label="Loading results"
						data-testid="pal-search-input-loading-option"
						className={noteStyle}
					>
						<Icon glyph="Refresh" role="presentation" fill={spinnerColors[theme]} className={spinnerStyle} />
						Loading results
					</InputOption>
				) : children.length ? (
					children
				) : (
					<InputOption
						isInteractive={false}
						aria-label="No results found"
						className={cx(noteStyle, emptyStyle, emptyColors[theme])}
					>
						No results found
					</InputOption>
				)}
			</ul>
			{!isLoading && footerSlot}
		</div>
	);
}

/** The results under a search input. Further properties go to their list. */
export function SearchResultsMenu({
	open,
	ref,
	...list
}: ResultListProps & { open: boolean; ref: Ref<HTMLDivElement> }) {
	// Preventing the default of a mousedown keeps the focus where it is but doesn't suppress the
	// click, so results can still be chosen with the mouse.
	return (
		<Popover
			ref={ref}
			active={open}
			align="bottom"
			justify="start"
			spacing={8}
			refEl={list.refEl}
			renderMode="top-layer"
			dismissMode="manual"
			data-testid="pal-search-input-popover"
			// The focus stays in the input, which has the keys.
			onMouseDown={event => event.preventDefault()}
		>
			<ResultList {...list} />
		</Popover>
	);
}
