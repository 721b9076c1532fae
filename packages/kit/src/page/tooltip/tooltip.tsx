/*
 * Joins a trigger to a bubble that explains it. Handlers added to the trigger change the open
 * state, or ask its owner to, and `Popover` shows and places the bubble accordingly. Hovering
 * passes through a debounce and a timer, while focus and click act at once; closing by pointer,
 * blur, Escape or backdrop goes through `requestClose`, where the owner can refuse. With an
 * element as trigger the bubble becomes its last child, so events from the bubble have to be kept
 * apart from those of the trigger.
 */
import {
	type ComponentPropsWithRef,
	cloneElement,
	type FocusEvent,
	type MouseEvent,
	type ReactElement,
	type ReactNode,
	useEffect,
	useRef,
	useState,
} from 'react';
import { useBackdropClick, useEscapeKeyHandler } from '../foundation/listener-hooks';
import { palette } from '../foundation/palette';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { useOwnOrForwardedRef } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { useDebouncedCallback } from '../foundation/timing-hooks';
import { useGeneratedId } from '../foundation/value-hooks';
import { isGlyphElement } from '../icon/create-glyph';
import { type OwnPopoverSettings, splitPopoverSettings } from '../popover/own-settings';
import { Justify } from '../popover/placement';
import { Popover, type PopoverProps } from '../popover/popover';
import { fontFamilies, fontWeightValues, motionDurations } from '../tokens/tokens';
import { bodyFontSizeStyles, useBodyFontSize } from '../typography/typography';
import { bubbleInset, Notch, placeNotch } from './notch';

const { black, gray } = palette;

export const tooltipTriggerEvents = { Hover: 'hover', Click: 'click' } as const;
export const tooltipAlignments = { Top: 'top', Bottom: 'bottom', Left: 'left', Right: 'right' } as const;

/** Milliseconds that the pointer rests on a trigger before its tooltip opens. */
export const tooltipOpenDelay = motionDurations.slowest;
/** Milliseconds: only the last of several crossings of the trigger's edge counts. */
const hoverDebounce = 35;

/**
 * Used in both directions: for the handlers a trigger already has and for those that take their
 * place.
 */
interface Handlers {
	onMouseEnter?: (event: MouseEvent<HTMLElement>) => void;
	onMouseLeave?: (event: MouseEvent<HTMLElement>) => void;
	onFocus?: (event: FocusEvent<HTMLElement>) => void;
	onBlur?: (event: FocusEvent<HTMLElement>) => void;
	onClick?: (event: MouseEvent<HTMLElement>) => void;
}

/** What a trigger has to put on its element. */
export interface TooltipTriggerProps extends Handlers {
	className?: string;
	'aria-describedby'?: string;
	/** The tooltip itself. */
	children?: ReactNode;
}

export interface TooltipProps
	extends OwnPopoverSettings,
		Pick<PopoverProps, 'justify' | 'spacing' | 'refEl'>,
		ComponentPropsWithRef<'div'> {
	/** The element that the tooltip explains, or a function that draws it. */
	trigger?: ReactElement | ((props: TooltipTriggerProps) => ReactNode);
	triggerEvent?: (typeof tooltipTriggerEvents)[keyof typeof tooltipTriggerEvents];
	/** With a boolean here the owner decides whether the tooltip is open. */
	open?: boolean;
	/**
	 * Called only while `open` is a boolean; otherwise the tooltip keeps its state to itself.
	 */
	setOpen?: (open: boolean) => void;
	initialOpen?: boolean;
	/** Never shown when false. */
	enabled?: boolean;
	align?: (typeof tooltipAlignments)[keyof typeof tooltipAlignments];
	/**
	 * Called before the state changes, and also when the pointer leaves before the tooltip has
	 * opened.
	 */
	onClose?: () => void;
	/** Keeps the tooltip open by answering false. */
	shouldClose?: () => boolean;
	darkMode?: boolean;
	baseFontSize?: number;
}

const triggerStyle = css({ position: 'relative' });

const bubbleStyle = css({
	display: 'flex',
	alignItems: 'center',
	boxSizing: 'border-box',
	width: 'fit-content',
	maxWidth: 256,
	padding: `12px ${bubbleInset}px`,
	borderRadius: bubbleInset,
	boxShadow: '0px 2px 4px -1px rgb(0 0 0 / 15%)',
	cursor: 'default',
});
/**
 * 58 px is the notch's 26 plus 16 for the corner at either end. `placeNotch` secures the width
 * only, so the height needs this rule.
 */
const besideTriggerStyle = css({ minHeight: 58 });

/**
 * Keyed by the theme around the tooltip, with which the bubble contrasts: black on a light page,
 * light gray on a dark one.
 */
const colors = {
	light: { background: black, text: gray.light1 },
	dark: { background: gray.light2, text: black },
};

const contentStyle = css({
	width: '100%',
	margin: 0,
	fontFamily: fontFamilies.default,
	fontWeight: fontWeightValues.regular,
	overflowWrap: 'anywhere',
	textAlign: 'left',
	textTransform: 'none',
	whiteSpace: 'normal',
	color: 'inherit',
});

/**
 * React passes events up its own tree, so a click in the bubble would otherwise reach the trigger
 * and toggle the tooltip.
 */
const stopPropagation = (event: MouseEvent) => event.stopPropagation();

/** Explains its trigger in a bubble, which opens when the pointer rests on the trigger or the focus reaches it. */
export function Tooltip(props: TooltipProps) {
	// Popover settings are taken out first, so that they don't end up among the `rest` attributes
	// on the bubble's element.
	const [popoverSettings, ownProps] = splitPopoverSettings(props);
	const {
		trigger,
		triggerEvent = 'hover',
		children,
		open,
		setOpen,
		initialOpen = false,
		enabled = true,
		align = 'top',
		justify = Justify.Start,
		spacing = 12,
		onClose,
		shouldClose,
		id: ownId,
		refEl,
		darkMode,
		baseFontSize,
		className,
		style,
		ref,
		...rest
	} = ownProps;
	const { darkMode: isDark, theme } = useDarkModeTheme(darkMode);
	const fontSize = useBodyFontSize(baseFontSize);
	const id = useGeneratedId({ prefix: 'tooltip', id: ownId });
	const bubble = useOwnOrForwardedRef(ref);

	const [ownOpen, setOwnOpen] = useState(initialOpen);
	// False counts as controlled too; only leaving `open` out hands the state to the tooltip.
	const isControlled = typeof open === 'boolean';
	const isOpen = isControlled ? open : ownOpen;
	// Controlled without `setOpen`, changes go to `ownOpen`, which isn't read as long as `open` is
	// a boolean: the tooltip stays as its owner set it.
	const setIsOpen = (isControlled && setOpen) || setOwnOpen;
	// Disabling hides the tooltip without resetting its state, so it can reappear once enabled
	// again.
	const isShown = enabled && isOpen;

	const opening = useRef<ReturnType<typeof setTimeout>>(undefined);
	// An unmounted tooltip must not be opened by a timer that is still waiting.
	useEffect(() => () => clearTimeout(opening.current), []);
	function requestClose() {
		// A refusal ends here, before `onClose` hears of it.
		if (shouldClose && !shouldClose()) return;
		onClose?.();
		setIsOpen(false);
	}
	const closeByKey = () => {
		clearTimeout(opening.current); // the pointer may have come after the focus
		requestClose();
	};
	useEscapeKeyHandler(closeByKey, { enabled: isShown });
	/** The trigger, once it was clicked. */
	const clicked = useRef<Element>(null);
	const isOpenByClick = isShown && triggerEvent === 'click';
	// The clicked trigger is excepted along with the bubble. Otherwise one click on it would both
	// close the tooltip here and toggle it in `onClick`.
	useBackdropClick(requestClose, [bubble, clicked], { enabled: isOpenByClick, allowPropagation: true });

	// The trigger's own handler waits for the debounce as well. The tooltip opens after 35 + 500 =
	// 535 ms, and a repeated entry starts the wait again instead of adding a second timer.
	const enter = useDebouncedCallback((event: MouseEvent<HTMLElement>, own: Handlers) => {
		own.onMouseEnter?.(event);
		clearTimeout(opening.current);
		opening.current = setTimeout(() => setIsOpen(true), tooltipOpenDelay);
	}, hoverDebounce);
	// Debounced apart from `enter`, so a short crossing runs both in order: in at 0 and out at 20
	// ms starts the timer at 35 and clears it at 55.
	const leave = useDebouncedCallback((event: MouseEvent<HTMLElement>, own: Handlers) => {
		own.onMouseLeave?.(event);
		clearTimeout(opening.current);
		requestClose();
	}, hoverDebounce);

	// An effect, so the warning comes when the trigger changes and not on each render.
	useEffect(() => {
		if (typeof trigger !== 'function' && isGlyphElement(trigger)) {
			console.warn(
				'Using a PalisadeUI Icon or Glyph component as a trigger will not render a Tooltip, as these components do not render their children. To use, please wrap your trigger element in another HTML tag.',
			);
		}
	}, [trigger]);

	/** Each handler calls the trigger's own one first. */
	function handlers(own: Handlers): Handlers {
		// In click mode no hover or focus handlers are returned, so the trigger's own ones stay in
		// place.
		if (triggerEvent === 'click') {
			return {
				onClick(event) {
					if (event.target === bubble.current) return;
					own.onClick?.(event);
					// `currentTarget` is the element that bears the handler, whereas `target`
					// could be an icon within it.
					clicked.current = event.currentTarget;
					setIsOpen(!isOpen);
				},
			};
		}
		return {
			onMouseEnter: event => enter(event, own),
			onMouseLeave: event => leave(event, own),
			// Opens without the delay. A hover timer still waiting does no harm to an open
			// tooltip, as it sets the same state.
			onFocus(event) {
				own.onFocus?.(event);
				setIsOpen(true);
			},
			onBlur(event) {
				own.onBlur?.(event);
				requestClose();
			},
		};
	}

	const popover = (
		<Popover
			active={isShown}
			align={align}
			justify={justify}
			spacing={spacing}
			refEl={refEl}
			onClick={stopPropagation}
			{...popoverSettings}
		>
			{({ align: side, justify: usedJustify, referenceElPos }) => {
				// Uses the side and justification that the popover reports, not the ones asked
				// for, so that the notch matches where the bubble really stands.
				const place = placeNotch(side, usedJustify, referenceElPos);
				const { background, text } = colors[theme];
				// The inverted mode lets components within the bubble, such as links, pick colours
				// for its contrasting background. The caller's `style` comes last and can override
				// the placement.
				return (
					<PalisadeProvider darkMode={!isDark}>
						<div
							role="tooltip"
							{...rest}
							id={id}
							ref={bubble}
							className={cx(
								bubbleStyle,
								css({ background, color: text }),
								(align === 'left' || align === 'right') && besideTriggerStyle,
								className,
							)}
							style={{ ...place.bubble, ...style }}
						>
							<div className={cx(contentStyle, bodyFontSizeStyles[fontSize])}>{children}</div>
							<Notch side={side} style={place.notch} fill={background} />
						</div>
					</PalisadeProvider>
				);
			}}
		</Popover>
	);

	// Without a trigger nothing here opens the tooltip: that is up to `open` or `initialOpen`.
	if (!trigger) return popover;
	// While hidden this is `false`, which spreads to nothing, so the trigger doesn't refer to a
	// bubble that isn't shown.
	const describedBy = isShown && { 'aria-describedby': id };
	if (typeof trigger === 'function') {
		// A function has no properties to read, so there are no own handlers to call first. It has
		// to draw `children` itself, or the bubble is missing.
		return trigger({ ...handlers({}), ...describedBy, className: triggerStyle, children: popover });
	}
	const { props: own } = trigger as ReactElement<TooltipTriggerProps>;
	// Children given to `cloneElement` replace the old ones, so the trigger's own are passed again
	// ahead of the bubble. Properties not named here stay as they were.
	return cloneElement(
		trigger as ReactElement<TooltipTriggerProps>,
		{ ...handlers(own), ...describedBy, className: cx(triggerStyle, own.className) },
		own.children,
		popover,
	);
}
Tooltip.displayName = 'Tooltip';
