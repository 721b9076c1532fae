import {
	type Align,
	css,
	cx,
	type Justify,
	Popover,
	PopoverProvider,
	palette,
	RenderMode,
	useDomListener,
	useEscapeKeyHandler,
	useFocusTrap,
	usePopoverOpenState,
} from '@gannet/kit/page';
import { transparentize } from 'polished';
import {
	type MouseEvent,
	type ReactElement,
	type ReactNode,
	type RefCallback,
	useCallback,
	useId,
	useRef,
} from 'react';
import { isField } from '../interaction/is-field';
import { useDarkMode } from '../theme/dark-mode';
import { Icon } from '../wrappers/icon';
import { IconButton } from '../wrappers/links';

const { black, gray, white } = palette;

export interface InteractivePopoverProps {
	/** Draws the element that opens the popover; it gets all of these. */
	trigger: (props: {
		onClick: (event: MouseEvent<HTMLElement>) => void;
		ref: RefCallback<HTMLElement>;
		children: ReactNode;
	}) => ReactElement;
	children?: ReactNode;
	open: boolean;
	setOpen: (open: boolean) => void;
	hideCloseButton?: boolean;
	/** Selector of what gets the focus when nothing else in the popover can. */
	customFocusTrapFallback?: string;
	/** Selectors of elements elsewhere that count as part of the popover. */
	containedElements?: readonly string[];
	align?: Align;
	justify?: Justify;
	spacing?: number;
	popoverZIndex?: number;
	className?: string;
	containerClassName?: string;
	closeButtonClassName?: string;
}

const panelStyle = css({
	position: 'relative',
	display: 'flex',
	flexDirection: 'column',
	width: 'fit-content',
	border: '1px solid',
	borderRadius: 8,
	boxShadow: `0 2px 4px -1px ${transparentize(0.85, black)}`,
	overflow: 'hidden',
	outline: 'none',
});
const panelColors = {
	light: css({ borderColor: gray.light2, backgroundColor: gray.light3, color: gray.dark2 }),
	dark: css({ borderColor: gray.dark2, backgroundColor: black, color: white }),
};
const closeButtonStyle = css({ position: 'absolute', top: 8, right: 8 });

type PanelProps = Pick<
	InteractivePopoverProps,
	'open' | 'hideCloseButton' | 'customFocusTrapFallback' | 'containerClassName' | 'closeButtonClassName' | 'children'
> & {
	isPartOf: (target: EventTarget | null) => boolean;
	onClose: () => void;
};

/** What is drawn while the popover is open or closing. */
function Panel({
	open,
	hideCloseButton,
	customFocusTrapFallback,
	containerClassName,
	closeButtonClassName,
	isPartOf,
	onClose,
	children,
}: PanelProps) {
	const theme = useDarkMode() ? 'dark' : 'light';
	const panel = useRef<HTMLDivElement>(null);
	const panelId = useId();
	const closeButtonId = useId();
	const ownFallback = `#${CSS.escape(hideCloseButton ? panelId : closeButtonId)}`;
	const isOutside = ({ target }: Event) => !panel.current?.contains(target as Node) && !isPartOf(target);
	useFocusTrap(panel, {
		active: open,
		fallbackFocus: customFocusTrapFallback ?? ownFallback,
		endsOnOutsideClick: isOutside,
	});

	// Escape closes a menu or select inside first.
	const { isPopoverOpen } = usePopoverOpenState();
	useEscapeKeyHandler(onClose, { enabled: open && !isPopoverOpen });
	const closeFromOutside = (event: Event) => {
		if (isOutside(event)) onClose();
	};
	useDomListener('mousedown', closeFromOutside, { enabled: open, element: window });
	useDomListener('touchstart', closeFromOutside, { enabled: open, element: window });

	return (
		// biome-ignore lint/a11y/noStaticElementInteractions: it only keeps clicks to itself.
		// biome-ignore lint/a11y/useKeyWithClickEvents: it only keeps clicks to itself.
		<div
			ref={panel}
			id={panelId}
			tabIndex={-1}
			className={cx(panelStyle, panelColors[theme], containerClassName)}
			// Clicks stay in the popover: the trigger, which holds it, would take them for its own.
			onClick={event => event.stopPropagation()}
		>
			{children}
			{!hideCloseButton && (
				<IconButton
					id={closeButtonId}
					aria-label="Close"
					data-testid="interactive-popover-close-button"
					className={cx(closeButtonStyle, closeButtonClassName)}
					onClick={onClose}
				>
					<Icon glyph="X" />
				</IconButton>
			)}
		</div>
	);
}

/** A panel next to the element that opened it, which keeps the keyboard until it is closed. */
export function InteractivePopover({
	trigger,
	open,
	setOpen,
	containedElements = [],
	align = 'bottom',
	justify = 'start',
	spacing,
	popoverZIndex,
	className,
	...panel
}: InteractivePopoverProps) {
	const opener = useRef<HTMLElement>(null);
	const setOpener = useCallback((element: HTMLElement | null) => {
		opener.current = element;
	}, []);
	const isContained = (target: EventTarget | null) =>
		target instanceof Element && containedElements.some(selector => target.closest(selector));

	function close() {
		setOpen(false);
		setTimeout(() => {
			// A field that was clicked meanwhile keeps the focus.
			if (!isField(document.activeElement)) opener.current?.focus();
		});
	}

	return trigger({
		ref: setOpener,
		onClick({ target }) {
			if (!open) setOpen(true);
			else if (!isContained(target)) close();
		},
		children: (
			<Popover
				active={open}
				refEl={opener}
				align={align}
				justify={justify}
				spacing={spacing}
				renderMode={RenderMode.Portal}
				popoverZIndex={popoverZIndex}
				className={className}
			>
				<PopoverProvider>
					<Panel
						{...panel}
						open={open}
						onClose={close}
						isPartOf={target => opener.current?.contains(target as Node) || isContained(target)}
					/>
				</PopoverProvider>
			</Popover>
		),
	});
}
