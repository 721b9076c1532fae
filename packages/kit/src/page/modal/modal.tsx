import { transparentize } from 'polished';
import { type ComponentPropsWithRef, type ReactNode, type Ref, useLayoutEffect, useRef, useState } from 'react';
import { Transition, type TransitionStatus } from 'react-transition-group';
import { isEscape } from '../foundation/events';
import { useDomListener } from '../foundation/listener-hooks';
import { palette } from '../foundation/palette';
import { PopoverProvider, usePopoverOpenState } from '../foundation/popover-context';
import { PalisadeProvider, PortalContainersProvider, type Theme, useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { Portal } from '../popover/portal';
import { breakpoints, fontFamilies, motionDurations } from '../tokens/tokens';
import { useFocusTrap } from './focus-trap';

const { black, gray, white } = palette;

export const ModalSize = { Small: 'small', Default: 'default', Large: 'large' } as const;
export type ModalSize = (typeof ModalSize)[keyof typeof ModalSize];

export const CloseIconColor = { Default: 'default', Dark: 'dark', Light: 'light' } as const;
export type CloseIconColor = (typeof CloseIconColor)[keyof typeof CloseIconColor];

export interface ModalProps extends ComponentPropsWithRef<'div'> {
	open?: boolean;
	size?: ModalSize;
	/** Asked to close with false; the modal never closes itself. */
	setOpen?: (open: boolean) => void;
	/** Has a say before that. */
	shouldClose?: () => boolean;
	closeIconColor?: CloseIconColor;
	darkMode?: boolean;
	/** Selector of the element inside that gets the focus on opening. */
	initialFocus?: string;
	/** Class of the panel; `className` is the backdrop's. */
	contentClassName?: string;
}

const duration = motionDurations.default;

const backdropStyle = css({
	position: 'fixed',
	inset: 'var(--menu-bar-height, 0px) 0 0',
	overflowY: 'auto',
	transition: `opacity ${duration}ms ease-in-out`,
});
const backdropColors: Record<Theme, string> = {
	light: css({ backgroundColor: transparentize(0.4, black) }),
	dark: css({ backgroundColor: transparentize(0.4, gray.dark2) }),
};
const transparentStyle = css({ opacity: 0 });

const scrollAreaStyle = css({
	position: 'absolute',
	boxSizing: 'border-box',
	minHeight: '100%',
	width: '100%',
	// The dialog is as far from the window's edge above as below.
	padding: 'calc(64px - var(--menu-bar-height, 0px)) 18px 64px',
	// A low window needs its height for the dialog.
	'@media (max-height: 700px)': { paddingBlock: 8 },
	overflowY: 'auto',
	display: 'flex',
	alignItems: 'center',
	justifyContent: 'center',
});

const panelStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	margin: 'auto',
	maxHeight: 'calc(100% - 64px)',
	padding: '40px 36px',
	borderRadius: 24,
	fontFamily: fontFamilies.default,
	boxShadow: `0 8px 20px -8px ${transparentize(0.4, black)}`,
	transition: `transform ${duration}ms ease-in-out, opacity ${duration}ms ease-in-out`,
	'&:focus': { outline: 'none' },
});
const panelColors: Record<Theme, string> = {
	light: css({ color: black, backgroundColor: white }),
	dark: css({ color: gray.light2, backgroundColor: black }),
};
const panelSizes: Record<string, string> = {
	small: css({ width: 400 }),
	default: css({ width: 600 }),
	large: css({ width: 720, [`@media only screen and (min-width: ${breakpoints.Desktop + 1}px)`]: { width: 960 } }),
};
// The second click of a double click must not do again what closed the modal.
const raisedStyle = css({ opacity: 0, transform: 'translateY(-16px)', pointerEvents: 'none' });

const closeButtonStyle = css({ position: 'absolute', top: 18, right: 18 });
const closeIconColors: Record<Theme, Record<CloseIconColor, string>> = {
	light: { default: gray.dark1, dark: black, light: gray.light2 },
	dark: { default: gray.base, dark: black, light: gray.light2 },
};

/** A dialog goes by its first heading, unless its owner names it. */
function useDialogName(panel: { current: HTMLElement | null }, ownName?: string): string | undefined {
	const titleId = useGeneratedId({ prefix: 'modal' });
	const [name, setName] = useState<string>();
	useLayoutEffect(() => {
		const heading = panel.current?.querySelector('h1, h2, h3');
		if (!heading || ownName) return;
		// A modal below this one may have a heading of the same id.
		if (document.getElementById(heading.id) !== heading) heading.id = titleId;
		setName(heading.id);
	});
	return ownName ? undefined : name;
}

/** What is drawn, mounted only while the modal is open or closing. */
function ModalContent({
	status,
	open,
	size = ModalSize.Default,
	setOpen,
	shouldClose = () => true,
	closeIconColor = CloseIconColor.Default,
	darkMode: ownDarkMode,
	id: ownId,
	initialFocus,
	className,
	contentClassName,
	children,
	'aria-label': ariaLabel,
	'aria-labelledby': ariaLabelledBy,
	'aria-describedby': ariaDescribedBy,
	ref,
	...rest
}: ModalProps & { status: TransitionStatus }) {
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const id = useGeneratedId({ prefix: 'modal', id: ownId });
	const closeId = useGeneratedId({ prefix: 'modal' });
	const { isPopoverOpen } = usePopoverOpenState();
	const [scrollArea, setScrollArea] = useState<HTMLElement | null>(null);
	const container = useRef<HTMLDivElement>(null);
	const panel = useRef<HTMLDivElement>(null);
	const heading = useDialogName(panel, ariaLabel ?? ariaLabelledBy);
	const isShown = status === 'entering' || status === 'entered';

	const trap = useFocusTrap(container, {
		active: isShown,
		initialFocus: initialFocus && `#${CSS.escape(id)} :is(${initialFocus})`,
		fallbackFocus: `#${CSS.escape(closeId)}`,
	});
	const close = () => {
		if (shouldClose()) setOpen?.(false);
	};
	useDomListener(
		'keydown',
		event => {
			// A modal that was opened over this one has paused its trap, and takes the key.
			if (!isEscape(event) || trap.current?.paused) return;
			event.stopImmediatePropagation();
			close();
		},
		{ enabled: !!open && !isPopoverOpen },
	);

	return (
		<div
			{...rest}
			ref={ref}
			id={id}
			inert={status === 'exiting'} // nor does a dialog that it has opened give the focus back to it
			className={cx(backdropStyle, backdropColors[theme], !isShown && transparentStyle, className)}
		>
			<PalisadeProvider darkMode={darkMode}>
				{/* Events pass through portals: a form in here isn't part of one around the modal. */}
				<div
					ref={useMergeRefs([container, setScrollArea])}
					className={scrollAreaStyle}
					onClickCapture={event => {
						if (open) return;
						// A modal that fades out does nothing again by Enter either, which its button still gets while
						// the page is busy.
						event.preventDefault();
						event.stopPropagation();
					}}
					onSubmit={event => event.stopPropagation()}
				>
					<div
						ref={panel}
						role="dialog"
						aria-modal="true"
						aria-label={ariaLabel}
						aria-labelledby={ariaLabelledBy ?? heading}
						aria-describedby={ariaDescribedBy}
						tabIndex={-1}
						data-testid="pal-modal"
						className={cx(
							panelStyle,
							panelColors[theme],
							panelSizes[size] ?? panelSizes.default,
							!isShown && raisedStyle,
							contentClassName,
						)}
					>
						<PortalContainersProvider popover={{ portalContainer: scrollArea, scrollContainer: scrollArea }}>
							{children}
						</PortalContainersProvider>
						<IconButton
							id={closeId}
							aria-label="Close modal"
							data-testid="pal-modal-close_button"
							className={closeButtonStyle}
							onClick={close}
						>
							<Icon glyph="X" role="presentation" fill={closeIconColors[theme][closeIconColor]} />
						</IconButton>
					</div>
				</div>
			</PalisadeProvider>
		</div>
	);
}

function ModalView({ ref, ...props }: ModalProps) {
	const backdrop = useRef<HTMLDivElement>(null);
	const mergedRef = useMergeRefs<HTMLDivElement>([backdrop, ref as Ref<HTMLDivElement>]);
	return (
		<Transition nodeRef={backdrop} in={props.open ?? false} timeout={duration} mountOnEnter unmountOnExit>
			{status => (
				<Portal>
					<ModalContent {...props} ref={mergedRef} status={status} />
				</Portal>
			)}
		</Transition>
	);
}
ModalView.displayName = 'ModalView';

/** A dialog over the dimmed window. Popovers inside it take Escape before it does. */
export function Modal(props: ModalProps) {
	return (
		<PopoverProvider>
			<ModalView {...props} />
		</PopoverProvider>
	);
}
Modal.displayName = 'Modal';

const footerStyle = css({
	position: 'relative',
	boxSizing: 'border-box',
	width: '100%',
	padding: '24px 35px 35px',
	display: 'flex',
	flexDirection: 'row-reverse',
	justifyContent: 'flex-start',
});

/** The row of buttons at the bottom; the first stands rightmost. */
export function Footer({ children, className }: { children?: ReactNode; className?: string }) {
	return <div className={cx(footerStyle, className)}>{children}</div>;
}
Footer.displayName = 'Footer';
