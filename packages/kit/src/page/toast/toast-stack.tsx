/*
 * Draws toasts in a corner of the window as a pile, fanned out or expanded to all. Two flags carry
 * the expansion: the wish changes at once and decides which cards are drawn, while the expanded
 * layout follows after cards have finished coming or going. Card heights are measured from the
 * page, kept by id, and turned into offsets that the styles read from variables. Clicks and timers
 * close a toast through the same function, and the timers rest while the pile is hovered or
 * focused.
 */
import isEqual from 'lodash/isEqual';
import { type CSSProperties, type SyntheticEvent, useEffect, useEffectEvent, useRef, useState } from 'react';
import { Transition, TransitionGroup } from 'react-transition-group';
import { keyNames, wrapNativeEvent } from '../foundation/events';
import { useBackdropClick, useDomListener, useMutationWatch } from '../foundation/listener-hooks';
import { useDarkModeTheme } from '../foundation/provider';
import { useDynamicRefs } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { useDebouncedCallback } from '../foundation/timing-hooks';
import { uniqueClassName } from '../foundation/unique-class-name';
import { useStateWithGetter } from '../foundation/value-hooks';
import { Portal } from '../popover/portal';
import { motionDurations } from '../tokens/tokens';
import { InternalToast, type ToastRecord } from './toast';
import {
	cardStates,
	cardVariables,
	collapsingRegionStyle,
	countButtonColors,
	countButtonHeight,
	countButtonStyle,
	expandedRegionStyle,
	expandedScrollContainerStyle,
	fannedOutStyle,
	filledRegionStyle,
	pileStyles,
	portalStyle,
	regionStyle,
	scrollContainerStyle,
	shownCountButtonStyle,
} from './toast-stack-styles';

/** Oldest first. */
export type ToastMap = ReadonlyMap<string, ToastRecord>;

const portalClass = uniqueClassName('toast-portal');
const maxRecent = 3;
const gap = 4;
const settleDelay = 100;
/**
 * Attributes count too, so the style changes of a draw lead to another measurement; an equal
 * result ends that round.
 */
const watched: MutationObserverInit = { childList: true, attributes: true, subtree: true };

/**
 * Draws the toasts as a pile of at most three cards. While the pointer or the focus is on it, the pile fans out and
 * nothing closes by itself; from there a button expands it to all toasts.
 */
export function ToastStack({
	toasts,
	popToast,
	portalClassName,
}: {
	toasts: ToastMap;
	popToast: (id: string) => void;
	portalClassName?: string;
}) {
	const { theme } = useDarkModeTheme();
	const [isHovered, setIsHovered] = useState(false);
	const [wantsExpansion, setWantsExpansion, getWantsExpansion] = useStateWithGetter(false);
	// Follows the wish once all cards have come or gone.
	const [isExpanded, setIsExpanded] = useState(false);
	// State rather than a ref, so that a draw follows once the element exists and the watch below
	// receives it.
	const [region, setRegion] = useState<HTMLElement | null>(null);
	const scrollContainer = useRef<HTMLDivElement>(null);
	const cardRef = useDynamicRefs<HTMLDivElement>();
	const countButton = useRef<HTMLButtonElement>(null);
	/** Had the focus before a toast got it. */
	const cameFrom = useRef<HTMLElement>(null);
	// The page is asked, not the toast's own event, which names nothing for whoever comes backwards past the first control.
	useDomListener('focusout', ({ target }) => {
		// Focus that leaves a toast does not count, so the place to return to stays one outside
		// the region.
		if (!region?.contains(target as Node)) cameFrom.current = target as HTMLElement;
	});

	const newestFirst = Array.from(toasts).reverse();
	// With toasts a to e, oldest first, recent is e, d, c and remaining is 2.
	const recent = newestFirst.slice(0, maxRecent);
	const remaining = newestFirst.length - recent.length;
	const drawn = wantsExpansion ? newestFirst : recent;
	const isFannedOut = isHovered || wantsExpansion;
	const showsCount = isHovered && !wantsExpansion && remaining > 0;

	const [heights, setHeights] = useState<ReadonlyMap<string, number>>(new Map());
	const heightOf = (id: string) => heights.get(id) ?? 0;
	const measure = useDebouncedCallback(() => {
		const measured = new Map(
			newestFirst.map(([id]) => {
				const card = cardRef(id)?.current;
				const content = card?.firstElementChild as HTMLElement | null | undefined;
				// The larger wins: content of 60 and a card of 70 give max(76, 72) = 76. A card
				// that isn't drawn counts as 0.
				return [id, card && content ? Math.max(content.clientHeight + 16, card.clientHeight + 2) : 0];
			}),
		);
		// Keeping the old map when nothing changed spares a draw, and with it an endless turn of
		// drawing, mutation and measuring.
		setHeights(before => (isEqual(before, measured) ? before : measured));
	}, settleDelay);
	useEffect(() => measure(), [measure]);
	useMutationWatch(region, watched, measure, toasts.size > 0);

	/** The room that the cards behind this one take; with -1 that of all cards. */
	const heightBehind = (index: number, all: boolean) =>
		newestFirst.slice(index + 1, all ? undefined : maxRecent).reduce((sum, [id]) => sum + heightOf(id) + gap, 0);
	// Each card brings its gap: heights of 60, 80 and 50 give 64 + 84 + 54 = 202.
	const totalHeight = heightBehind(-1, wantsExpansion);
	const topHeight = heightOf(newestFirst[0]?.[0]);
	const bottomOffset = showsCount ? countButtonHeight + gap : 0;

	const settleEntered = useDebouncedCallback(() => {
		region?.scrollTo({ top: totalHeight });
		if (wantsExpansion) measure();
		// The getter reads the wish as it is when the delay is over, not as it was when the
		// callback was made.
		setIsExpanded(getWantsExpansion());
	}, settleDelay);
	const settleExited = useDebouncedCallback(() => {
		// A card that goes from under the pointer takes the event with it that would have told so.
		setIsHovered(scrollContainer.current?.matches(':hover') ?? false);
		if (wantsExpansion) measure();
		setIsExpanded(getWantsExpansion());
	}, settleDelay);
	const measureFannedOut = () => {
		if (isFannedOut) measure();
	};

	useBackdropClick(
		() => {
			// Both flags drop at once here, while Escape only takes back the wish and lets the
			// cards leave first.
			setWantsExpansion(false);
			setIsExpanded(false);
		},
		scrollContainer,
		{ enabled: isExpanded && toasts.size > 0 },
	);

	function close(id: string, event?: SyntheticEvent<Element>) {
		const card = cardRef(id)?.current;
		const toast = toasts.get(id);
		// A card on its way out can still be clicked after its toast has left the map.
		if (!toast || !card) return;
		// A controlled toast stays until its owner removes it, and onClose is how the owner hears
		// of the wish.
		if (!toast.isControlled) popToast(id);
		toast.onClose?.(event ?? wrapNativeEvent(new Event('timeout'), card));
	}
	// Sees the latest toasts without being a dependency, so a changed toast does not restart the
	// timers.
	const closeByTimer = useEffectEvent((id: string) => close(id));
	useEffect(() => {
		// The cleanup has already stopped the timers, and leaving the pile starts them again with
		// their full time. They also start over when the number of toasts changes: of 5000 ms, the
		// 3000 already waited are forgotten.
		if (isHovered) return;
		const timers = Array.from(toasts).map(([id, { timeout, variant, progress }]) => {
			const isRunning = variant === 'progress' && progress !== 1;
			return timeout && !isRunning ? setTimeout(() => closeByTimer(id), timeout) : undefined;
		});
		return () => {
			for (const timer of timers) clearTimeout(timer);
		};
		// Toasts that change while their number stays go on with the time they have.
	}, [toasts.size, isHovered]);

	// Cards of 202 in total with the count button shown need 28 + 202 + 8 = 238. A pile of three
	// is moved up by 16 px, a single card not at all.
	const regionSize: CSSProperties = isExpanded
		? {}
		: isFannedOut
			? { height: bottomOffset + totalHeight + 8 }
			: // The front card keeps its place while cards are added behind it.
				{ height: topHeight + 8, transform: `translateY(${-8 * (recent.length - 1)}px)` };

	// A card's lift is the room of the older ones below it: for heights of 60, 80 and 50 the
	// newest is lifted by 138 px and the last by 0, each 28 more while the count button shows.
	return (
		<Portal className={cx(portalStyle, portalClass, portalClassName)}>
			<div
				ref={setRegion}
				id="pal-toast-region"
				data-testid="pal-toast-region"
				role="status"
				aria-live="polite"
				aria-relevant="all"
				onFocus={() => setIsHovered(true)}
				onBlur={() => setIsHovered(false)}
				onKeyDown={event => {
					if (!isExpanded || event.key !== keyNames.Escape) return;
					// Only an Escape that collapses the stack is held back from the elements
					// around it.
					event.stopPropagation();
					setWantsExpansion(false);
				}}
				className={cx(
					regionStyle,
					toasts.size > 0 && filledRegionStyle,
					isExpanded && expandedRegionStyle,
					isExpanded && !wantsExpansion && collapsingRegionStyle,
				)}
				style={toasts.size > 0 ? regionSize : undefined}
			>
				{/* biome-ignore lint/a11y/noStaticElementInteractions: the pointer only fans the cards out, as the focus does. */}
				<div
					ref={scrollContainer}
					data-testid="pal-toast-scroll-container"
					onMouseEnter={() => setIsHovered(true)}
					onMouseLeave={() => setIsHovered(false)}
					className={cx(scrollContainerStyle, isExpanded && wantsExpansion && expandedScrollContainerStyle)}
					style={isExpanded ? { height: totalHeight } : undefined}
				>
					<TransitionGroup component={null} enter exit>
						{drawn.map(([id, { className, ...toast }], index) => (
							<Transition
								key={id}
								nodeRef={cardRef(id) as React.RefObject<HTMLDivElement | null>}
								timeout={motionDurations.default}
								onEnter={measureFannedOut}
								onEntered={settleEntered}
								onExit={() => {
									// Removing a focused element would drop the focus to the page,
									// so it is handed back before the card goes.
									if (cardRef(id)?.current?.contains(document.activeElement)) cameFrom.current?.focus();
									measureFannedOut();
								}}
								onExited={settleExited}
							>
								{status => (
									<InternalToast
										{...toast}
										id={id}
										ref={cardRef(id)}
										index={index}
										isHovered={isFannedOut}
										onClose={event => close(id, event)}
										className={cx(
											cardStates[status],
											isFannedOut ? fannedOutStyle : pileStyles[theme][index],
											className,
										)}
										style={
											{
												[cardVariables.index]: index,
												[cardVariables.lift]: `${heightBehind(index, isExpanded) + bottomOffset}px`,
												[cardVariables.maxHeight]: `${isFannedOut ? 2 * heightOf(id) : topHeight}px`,
												...toast.style,
											} as CSSProperties
										}
									/>
								)}
							</Transition>
						))}
					</TransitionGroup>
					{remaining > 0 && (
						<Transition nodeRef={countButton} in={showsCount} timeout={motionDurations.slower}>
							{status => (
								<button
									ref={countButton}
									type="button"
									onClick={() => setWantsExpansion(true)}
									className={cx(
										countButtonStyle,
										countButtonColors[theme],
										(status === 'entering' || status === 'entered') && shownCountButtonStyle,
									)}
								>
									{remaining} more notification{remaining > 1 && 's'}
								</button>
							)}
						</Transition>
					)}
				</div>
			</div>
		</Portal>
	);
}
