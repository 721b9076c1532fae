/*
 * Shows a round badge that grows into a label while it is hovered or open, and opens a popover
 * with one hint or several to step through. SignalPopover holds the open state and the chosen
 * index; whatever opens or closes it goes through setOpen, which tells the owner. The signal hooks
 * are told from effects instead, after the render that shows the change. A guide cue around the
 * badge can demonstrate it, by clicking the same button as the user would.
 */
import { css, cx, fontFamilies, PalisadeProvider, palette, useIsInView } from '@gannet/kit/page';
import { useEffect, useRef, useState } from 'react';
import { GuideCue } from '../guide-cue/guide-cue';
import { rafraf } from '../interaction/rafraf';
import { useEffectOnChange } from '../interaction/use-effect-on-change';
import { useHoverState } from '../interaction/use-hover-state';
import { InteractivePopover } from '../interactive-popover/interactive-popover';
import { useSignalHooks } from '../signal-hooks/signal-hooks';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import type { InsightSignal } from './performance-signals';
import { MultiSignalHeader, SignalCard } from './signal-card';

const { blue, white } = palette;

/** Milliseconds that the badge takes to grow. */
const changeDuration = 150;
/**
 * Makes one transition for each property: change('width', 'color') gives "width 150ms linear,
 * color 150ms linear".
 */
const change = (...properties: string[]) => properties.map(name => `${name} ${changeDuration}ms linear`).join(', ');
/**
 * A radius of 9 on 18 pixels makes a circle. The hidden overflow cuts the label off while the
 * badge is still narrow, and the relative position is what the two layers inside are placed by.
 */
const badgeStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	flex: 'none',
	width: 18,
	height: 18,
	margin: 0,
	padding: 0,
	border: 'none',
	borderRadius: 9,
	overflow: 'hidden',
	fontFamily: fontFamilies.default,
	fontSize: 12,
	lineHeight: '14px',
	fontWeight: 'bold',
	cursor: 'pointer',
	transition: change('width', 'border-radius', 'color', 'box-shadow', 'background-color'),
});
const expandedStyle = css({ borderRadius: 5 });

const badgeColors = (color: string, backgroundColor: string, border: string) =>
	css({ color, backgroundColor, boxShadow: `inset 0 0 0 1px ${border}` });
const colors = {
	light: {
		collapsed: badgeColors(blue.dark1, blue.light3, blue.light2),
		expanded: badgeColors(white, blue.light1, blue.dark1),
	},
	dark: {
		collapsed: badgeColors(blue.light2, blue.dark2, blue.dark1),
		expanded: badgeColors(blue.light3, blue.dark1, blue.base),
	},
};

/**
 * Icon and label lie on top of each other and both stay rendered, so that one can fade out while
 * the other fades in.
 */
const layerStyle = css({ position: 'absolute', top: 2, transition: change('opacity') });
const iconStyle = css({ left: 2, height: 14 });
const labelStyle = css({
	display: 'flex',
	alignItems: 'center',
	left: 0,
	width: '100%',
	whiteSpace: 'nowrap',
	textTransform: 'uppercase',
});
const countStyle = css({ justifyContent: 'center' });
const singleStyle = css({ paddingLeft: 2 });
const transparentStyle = css({ opacity: 0 });

const panelStyle = css({ width: 315 });
/**
 * The doubled "&&" gives this rule more weight than a single class, so it wins over the popover's
 * own styles whatever their order. Without a transition the panel vanishes at once.
 */
const outOfViewStyle = css({ '&&': { display: 'none', opacity: 0, transition: 'none' } });
/**
 * With one hint the button sits in the corner of the card, with several in the lower header row.
 */
const closeButtonStyles = { one: css({ top: 18, right: 18 }), several: css({ top: 5, right: 5 }) };

export interface SignalPopoverProps {
	/**
	 * An array needs at least one signal, since the first one is read even while the popover is
	 * closed.
	 */
	signals: InsightSignal | InsightSignal[];
	darkMode?: boolean;
	onPopoverOpenChange?: (open: boolean) => void;
	className?: string;
}

/** A badge that opens hints at what could be done better. */
export function SignalPopover({ signals, darkMode, onPopoverOpenChange, className }: SignalPopoverProps) {
	const isDark = useDarkMode(darkMode);
	const hooks = useSignalHooks();
	const list = Array.isArray(signals) ? signals : [signals];
	const [chosenIndex, setIndex] = useState(0);
	// The list may get shorter while a later hint is chosen: index 2 in a list of two becomes 1.
	const index = Math.min(chosenIndex, list.length - 1);
	const signal = list[index];
	const [isOpen, setIsOpen] = useState(false);
	const [hoverProps, isHovered, setIsHovered] = useHoverState();
	const badge = useRef<HTMLButtonElement>(null);

	const setOpen = (open: boolean) => {
		// The effect below asks for closing even if nothing is open. Without this check the owner
		// would be told of a close that never happened.
		if (open === isOpen) return;
		setIsOpen(open);
		// Reset at opening and not at closing, so that the close is still reported for the hint
		// that was shown last. Both states change in one render, and only the first hint is
		// reported as opened.
		if (open) setIndex(0);
		onPopoverOpenChange?.(open);
	};
	const isInView = useIsInView(badge);
	useEffect(() => {
		// The popover would otherwise stay open without the badge it belongs to.
		if (!isInView) setOpen(false);
	}, [isInView]);

	// Lasts as long as the component, and adding to it causes no render.
	const reported = useRef(new Set<string>());
	// Runs after every render, because the list may be a new array each time. The set sees to it
	// that an id is told once, and that one added later is still told.
	useEffect(() => {
		for (const { id } of list) {
			if (reported.current.has(id)) continue;
			reported.current.add(id);
			hooks.onSignalMount(id);
		}
	});
	// Skips the first render, so a badge that starts closed reports no close. The id is among the
	// dependencies, so stepping to another hint counts as opening that one.
	useEffectOnChange(() => {
		if (isOpen) hooks.onSignalOpen(signal.id);
		else hooks.onSignalClose(signal.id);
	}, [signal.id, isOpen]);

	/** Grows the badge before the eyes of the user, then opens it. */
	const demonstrate = () => {
		setIsHovered(true);
		// Waits until the badge has grown, then two frames more. The click goes through the
		// button's own handler; if the badge is gone by then, the ref is null and nothing is
		// clicked. The hover can end afterwards, since an open popover keeps the badge wide.
		setTimeout(
			() =>
				rafraf(() => {
					badge.current?.click();
					setIsHovered(false);
				}),
			changeDuration,
		);
	};

	const hasSeveral = list.length > 1;
	const isExpanded = isHovered || isOpen;
	// Serves as the accessible name and as the measure of the width: "3 insights" has 10
	// characters, which gives 4px + 10ch. A single hint needs 8ch for the space and "insight", and
	// 18px for the bulb.
	const count = `${list.length} insights`;
	// Capitals take a little more room than digits.
	const width = hasSeveral ? `calc(4px + ${count.length}ch)` : 'calc(18px + 8ch)';
	const look = colors[isDark ? 'dark' : 'light'][isExpanded ? 'expanded' : 'collapsed'];
	return (
		<PalisadeProvider darkMode={isDark}>
			<GuideCue
				cueId="insights"
				title="Introducing insights"
				description="Across Gannet, you may now see icons like this to clue you in on potential areas of improvement for your data."
				buttonText="See insights in action"
				onPrimaryButtonClick={demonstrate}
				trigger={cue => (
					<InteractivePopover
						open={isOpen}
						setOpen={setOpen}
						spacing={8}
						className={cx(!isInView && outOfViewStyle)}
						containerClassName={panelStyle}
						closeButtonClassName={closeButtonStyles[hasSeveral ? 'several' : 'one']}
						trigger={({ children, onClick, ref }) => (
							<button
								{...hoverProps}
								type="button"
								ref={element => {
									// Three parties need the same element: the view check and the
									// demonstration here, the cue, and the popover. Each also gets
									// the null when the button goes away.
									badge.current = element;
									cue.ref(element);
									ref(element);
								}}
								aria-label={hasSeveral ? count : 'Insight'}
								aria-expanded={isOpen}
								data-testid="insight-badge-button"
								className={cx(badgeStyle, isExpanded && expandedStyle, look, className)}
								style={isExpanded ? { width } : undefined}
								onClick={event => {
									// Keeps the click from what the badge lies in, such as a row
									// that reacts to clicks itself. The popover's handler has to
									// be called by hand, as this one takes its place.
									event.stopPropagation();
									onClick(event);
								}}
							>
								<span
									data-testid="insight-badge-icon"
									className={cx(layerStyle, iconStyle, isExpanded && transparentStyle)}
								>
									<Icon glyph="Bulb" size="small" role="presentation" />
								</span>
								<span
									data-testid="insight-badge-text"
									className={cx(
										layerStyle,
										labelStyle,
										hasSeveral ? countStyle : singleStyle,
										!isExpanded && transparentStyle,
									)}
								>
									{hasSeveral ? (
										<>{list.length}&nbsp;insights</>
									) : (
										<>
											<Icon glyph="Bulb" size="small" role="presentation" />
											&nbsp;insight
										</>
									)}
								</span>
								{children}
							</button>
						)}
					>
						{/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the pointer's events to itself. */}
						<div onMouseDown={event => event.stopPropagation()}>
							{hasSeveral && <MultiSignalHeader currentIndex={index} total={list.length} onIndexChange={setIndex} />}
							<SignalCard {...signal} hasMultiSignals={hasSeveral} />
						</div>
					</InteractivePopover>
				)}
			/>
		</PalisadeProvider>
	);
}
