/*
 * Places a layer beside a reference element and runs its opening and closing. `Popover` resolves
 * the settings, drives a `Transition` and wraps the outcome in a `Portal` if the render mode asks
 * for one; `Panel` does the positioning with Floating UI. Both work on the same element: `Panel`
 * hands it to the positioning, while `Popover` shows it in the top layer and forces its first
 * layout. A hidden span marks the spot in the tree from which the reference is found when no
 * `refEl` is given.
 */
import { autoUpdate, flip, offset, shift, useFloating } from '@floating-ui/react';
import omit from 'lodash/omit';
import {
	type ComponentPropsWithRef,
	type ReactNode,
	type RefObject,
	type SyntheticEvent,
	useEffect,
	useLayoutEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { Transition, type TransitionStatus } from 'react-transition-group';
import { makeOnceLogger } from '../foundation/once-logger';
import {
	DismissMode,
	type PopoverSettings,
	RenderMode,
	usePopoverDefaults,
	usePopoverOpenState,
} from '../foundation/popover-context';
import { useMigrationSettings, usePortalContainers } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { uniqueClassName } from '../foundation/unique-class-name';
import { motionDurations, spacing as spacings } from '../tokens/tokens';
import { Align, animationOrigin, Justify, placementOf, type Side, splitPlacement } from './placement';
import { Portal } from './portal';

/** The reference element's box in pixels, in the frame of the document or of the scroll container's content. */
export type ReferencePosition = Record<'top' | 'bottom' | 'left' | 'right' | 'height' | 'width', number>;

/**
 * What children get if they are a function. The side is the one in use after any flip, and never a
 * centre: `center-horizontal` is reported as `right`, `center-vertical` as `bottom`.
 */
interface PlacementInfo {
	align: Side;
	justify: Justify;
	referenceElPos: ReferencePosition;
}

export interface PopoverProps
	extends PopoverSettings,
		Omit<ComponentPropsWithRef<'div'>, 'children' | 'onToggle' | keyof PopoverSettings> {
	active?: boolean;
	align?: Align;
	justify?: Justify;
	/** What the popover stands next to; without it, the element that contains the popover. */
	refEl?: RefObject<Element | null>;
	/** Has no effect: an open popover follows every change of the page. */
	adjustOnMutation?: boolean;
	children?: ReactNode | ((placement: PlacementInfo) => ReactNode);
}

const logger = makeOnceLogger();
const contentClassName = uniqueClassName('popover-content');
/** Properties that mean nothing to the floating element. */
const settingNames = [
	'active',
	'adjustOnMutation',
	'renderMode',
	'spacing',
	'dismissMode',
	'onToggle',
	'popoverZIndex',
	'portalClassName',
	'portalContainer',
	'portalRef',
	'scrollContainer',
	'onEnter',
	'onEntering',
	'onEntered',
	'onExit',
	'onExiting',
	'onExited',
] as const satisfies (keyof PopoverProps)[];
/**
 * Shared by the CSS transition and the timeouts of `Transition`, so that the panel is removed when
 * its fade has ended and not before.
 */
const duration = motionDurations.default;

/**
 * Resets what browsers give to elements with a `popover` attribute, such as border, padding and
 * background, so that the render modes look alike.
 */
const popoverStyle = css({
	boxSizing: 'border-box',
	width: 'max-content',
	height: 'auto',
	margin: 0,
	border: 'none',
	padding: 0,
	overflow: 'visible',
	backgroundColor: 'transparent',
	color: 'inherit',
	// A popover can stand inside its trigger, and a button's content ignores the pointer.
	pointerEvents: 'auto',
	transition: `opacity ${duration}ms ease-in-out, transform ${duration}ms ease-in-out`,
});

/** The popover's own settings, those of enclosing components and the kit's defaults, in this order. */
function useSettings(own: PopoverSettings) {
	// A falsy value counts as not set and passes on to the next source.
	const defaults = usePopoverDefaults();
	const containers = usePortalContainers();
	const { forceUseTopLayer } = useMigrationSettings();
	const renderMode = forceUseTopLayer
		? RenderMode.TopLayer
		: own.renderMode || defaults.renderMode || RenderMode.TopLayer;
	// Settings without a meaning in the chosen mode become undefined here, so `Panel` can use what
	// it gets without asking for the mode: dismissal belongs to the top layer, the z-index to the
	// other two modes and the scroll container to portals.
	const isPortal = renderMode === RenderMode.Portal;
	const isTopLayer = renderMode === RenderMode.TopLayer;
	const scrollContainer = own.scrollContainer || defaults.scrollContainer || containers.scrollContainer;
	return {
		renderMode,
		spacing: own.spacing || defaults.spacing || spacings[100],
		dismissMode: isTopLayer ? own.dismissMode || defaults.dismissMode || DismissMode.Auto : undefined,
		onToggle: isTopLayer ? own.onToggle || defaults.onToggle : undefined,
		popoverZIndex: isTopLayer ? undefined : own.popoverZIndex || defaults.popoverZIndex,
		portalClassName: own.portalClassName || defaults.portalClassName,
		portalContainer: own.portalContainer || defaults.portalContainer || containers.portalContainer,
		portalRef: own.portalRef || defaults.portalRef,
		scrollContainer: isPortal ? scrollContainer : undefined,
		onEnter: own.onEnter || defaults.onEnter,
		onEntering: own.onEntering || defaults.onEntering,
		onEntered: own.onEntered || defaults.onEntered,
		onExit: own.onExit || defaults.onExit,
		onExiting: own.onExiting || defaults.onExiting,
		onExited: own.onExited || defaults.onExited,
	};
}

function measure(reference: Element | null, scrollContainer?: HTMLElement | null): ReferencePosition {
	// Children that are a function are called before the reference is known, and still get
	// numbers.
	if (!reference) return { top: 0, bottom: 0, left: 0, right: 0, height: 0, width: 0 };
	const { top, bottom, left, right, width, height } = reference.getBoundingClientRect();
	const frame = scrollContainer?.getBoundingClientRect();
	// Turns window coordinates into those of the scrolled content. With a reference at 150, a
	// container whose top is at 100 and which is scrolled by 40, `down` is 40 - 100 = -60 and the
	// result 90.
	const down = scrollContainer && frame ? scrollContainer.scrollTop - frame.top : window.scrollY;
	const across = scrollContainer && frame ? scrollContainer.scrollLeft - frame.left : window.scrollX;
	return {
		top: top + down,
		bottom: bottom + down,
		left: left + across,
		right: right + across,
		width,
		height: reference instanceof HTMLElement ? reference.offsetHeight : height,
	};
}

/**
 * The raw settings are taken out of the type, so that the panel can only use the resolved ones in
 * `settings`.
 */
type PanelProps = Omit<PopoverProps, (typeof settingNames)[number]> & {
	status: TransitionStatus;
	settings: ReturnType<typeof useSettings>;
	/** Stands where the popover stands in the tree. */
	placeholder: RefObject<Element | null>;
};

/** The floating element itself, mounted only while the popover is open or closing. */
function Panel({
	status,
	settings,
	placeholder,
	align = Align.Bottom,
	justify = Justify.Start,
	refEl,
	ref,
	className,
	style,
	children,
	...rest
}: PanelProps) {
	const { renderMode, spacing, dismissMode, onToggle, popoverZIndex, scrollContainer } = settings;
	const [reference, setReference] = useState<Element | null>(null);
	// Has no dependencies because a change of `refEl.current` renders nothing by itself. Setting
	// the same element again changes no state, so this doesn't loop. As a layout effect it finds
	// the reference before the first paint.
	useLayoutEffect(() => setReference(refEl?.current ?? placeholder.current?.parentElement ?? null));

	// A popover that lies over its reference has no opposite side to flip to. It is only shifted,
	// and along both axes.
	const isCentred = align === Align.CenterHorizontal || align === Align.CenterVertical;
	const boundary = scrollContainer ?? 'clippingAncestors';
	const { refs, x, y, placement, strategy } = useFloating({
		elements: { reference },
		placement: placementOf(align, justify),
		strategy: renderMode === RenderMode.TopLayer ? 'fixed' : 'absolute',
		transform: false,
		whileElementsMounted: autoUpdate,
		middleware: [
			offset(({ rects }) => {
				if (!isCentred) return spacing;
				const length = align === Align.CenterHorizontal ? 'width' : 'height';
				// Pulls the popover back by half of both lengths, so that the middles meet. With a
				// reference 100 wide and a popover 40 wide this is -70, which takes a left edge
				// from 300 to 230.
				return -(rects.reference[length] + rects.floating[length]) / 2;
			}),
			!isCentred && flip({ boundary }),
			shift({ boundary, crossAxis: isCentred }),
		],
	});
	// Measured again only when one of the two elements changes, not each time the popover is
	// repositioned.
	const referenceElPos = useMemo(() => measure(reference, scrollContainer), [reference, scrollContainer]);

	// The first render has the status `exited`, so the panel starts with the hidden look and the
	// transition has something to move away from.
	const isShown = status === 'entering' || status === 'entered';
	const origin = animationOrigin(align, placement, spacing);
	return (
		<div
			{...rest}
			ref={useMergeRefs([refs.setFloating, ref])}
			popover={dismissMode}
			// What fades out does nothing more, and no dialog that was opened from it gives the focus back to it.
			inert={status === 'exiting'}
			onToggle={onToggle && ((event: SyntheticEvent<Element, Event>) => onToggle(event.nativeEvent as ToggleEvent))}
			className={cx(popoverStyle, className)}
			style={{
				...style,
				position: strategy,
				inset: `${y}px auto auto ${x}px`,
				zIndex: popoverZIndex,
				transformOrigin: origin.transformOrigin,
				...(!isShown && { opacity: 0, pointerEvents: 'none', transform: origin.transform }),
			}}
		>
			<div className={contentClassName}>
				{typeof children === 'function' ? children({ ...splitPlacement(placement), referenceElPos }) : children}
			</div>
		</div>
	);
}

/** A layer that floats next to an element, keeps inside the window and fades in and out. */
export function Popover(props: PopoverProps) {
	const settings = useSettings(props);
	const placeholder = useRef<HTMLSpanElement>(null);
	const panel = useRef<HTMLDivElement>(null);
	// `enter` and `Transition` need the element, and so may the caller; the merged ref serves them
	// all.
	const panelRef = useMergeRefs([panel, props.ref]);

	const { setIsPopoverOpen } = usePopoverOpenState();
	// Not the same as `active`: it turns true in `enter`, and false just after the exit has begun,
	// while the panel is still fading.
	const [isOpen, setIsOpen] = useState(false);
	// A popover that starts closed reports nothing. The clean-up answers each `true` with one
	// `false`, also when an open popover is unmounted.
	useEffect(() => {
		if (!isOpen) return;
		setIsPopoverOpen(true);
		return () => setIsPopoverOpen(false);
	}, [isOpen, setIsPopoverOpen]);

	const isPortal = settings.renderMode === RenderMode.Portal;
	// `contains(null)` is false, so a scroll container without any portal container is warned
	// about as well.
	if (isPortal && settings.scrollContainer && !settings.scrollContainer.contains(settings.portalContainer ?? null)) {
		logger.warn(
			'To ensure correct positioning make sure that the portalContainer element is inside of the scrollContainer',
		);
	}

	const closing = useRef<ReturnType<typeof setTimeout>>(undefined);
	const enter = () => {
		// When the popover opens again at once, the pending `false` would arrive after the new
		// `true` and report an open popover as closed.
		clearTimeout(closing.current);
		// The panel is laid out once before it starts to move, or it would appear at its end state.
		if (settings.renderMode === RenderMode.TopLayer) panel.current?.showPopover();
		// Asking for the box is what forces that layout; its value is not needed.
		panel.current?.getBoundingClientRect();
		setIsOpen(true);
		// Comes last, so that the callback finds the panel shown and laid out.
		settings.onEnter?.();
	};

	return (
		<>
			<span ref={placeholder} hidden />
			<Transition
				nodeRef={panel}
				in={props.active ?? false}
				appear
				mountOnEnter
				unmountOnExit
				timeout={{ appear: 0, enter: duration, exit: duration }}
				onEnter={enter}
				onEntering={settings.onEntering}
				onEntered={settings.onEntered}
				onExit={() => {
					// The next Escape is for what lies below, but this one may still be under way.
					closing.current = setTimeout(setIsOpen, 0, false);
					// Runs before the timer above, so the component around the popover still
					// counts it as open at this point.
					settings.onExit?.();
				}}
				onExiting={settings.onExiting}
				onExited={settings.onExited}
			>
				{status => {
					// Without a panel its ref stays empty, which is why `enter` reaches it through
					// `?.`.
					if (props.children === null) return null;
					const content = (
						<Panel
							{...omit(props, settingNames)}
							ref={panelRef}
							status={status}
							settings={settings}
							placeholder={placeholder}
						/>
					);
					// Inline and top-layer popovers stay where they are in the tree; the browser
					// lifts the latter above the page by itself.
					if (!isPortal) return content;
					const { portalContainer: container, portalClassName: className, portalRef } = settings;
					return (
						<Portal container={container} className={container ? undefined : className} portalRef={portalRef}>
							{content}
						</Portal>
					);
				}}
			</Transition>
		</>
	);
}
Popover.displayName = 'Popover';
