/*
 * Renders a titled panel with a scrolling body, as a dialog over the page or a plain div beside
 * it. The panel stays in the document when closed, hidden from assistive technology and inert, so
 * that it can slide out. For a dialog, an effect follows `open` with `show()` and `close()`, while
 * class names start the animation, at whose end focus moves inside. The caller owns `open`: the
 * close button merely calls `onClose`.
 */
import {
	type AnimationEvent,
	type ComponentPropsWithRef,
	type MouseEvent,
	type ReactNode,
	type Ref,
	useLayoutEffect,
	useRef,
	useState,
} from 'react';
import { useIsInView } from '../foundation/layout-hooks';
import { PalisadeProvider, useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { cx } from '../foundation/style-instance';
import { useGeneratedId } from '../foundation/value-hooks';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { Body } from '../typography/typography';
import {
	bodyStyle,
	columnStyle,
	DrawerDisplayMode,
	drawerClassName,
	frameStyle,
	headerStyle,
	looks,
	overlayPanelStates,
	overlayPanelStyle,
	panelStyle,
	scrollAreaStyle,
	shownColumnStyle,
} from './drawer-looks';

/**
 * `title` is replaced because the HTML attribute takes just a string, and `ref` because the
 * element may be a dialog or a div.
 */
export interface DrawerProps extends Omit<ComponentPropsWithRef<'div'>, 'title' | 'ref'> {
	ref?: Ref<HTMLElement>;
	title?: ReactNode;
	open?: boolean;
	/** Without it the drawer has no close button. */
	onClose?: (event: MouseEvent) => void;
	displayMode?: DrawerDisplayMode;
	'data-palid'?: string;
}

/**
 * The first match in document order gets the focus. That is the close button, unless the title
 * holds something focusable; without `onClose` it can be the scroll area, which has a tabindex of
 * 0.
 */
const focusable = 'button, [href], input, select, textarea, [tabindex]:not([tabindex="-1"])';

/** What the drawer holds. A shadow falls on it while it is scrolled. */
function DrawerBody({ children }: { children: ReactNode }) {
	const { theme } = useDarkModeTheme();
	// Kept in state rather than in a ref, so that the component renders again with the element and
	// the observed root is this area.
	const [area, setArea] = useState<HTMLElement | null>(null);
	// An empty element above the content. Once it has scrolled out of the area, the shadow
	// appears.
	const marker = useRef<HTMLDivElement>(null);
	const isAtTop = useIsInView(marker, { root: area });
	return (
		<div className={cx(bodyStyle, !isAtTop && looks[theme].scrolled)}>
			{/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
			<div ref={setArea} tabIndex={0} className={scrollAreaStyle}>
				<div ref={marker} />
				{children}
			</div>
		</div>
	);
}

/** A panel with a title at the right edge, over the page ("overlay") or beside it ("embedded"). */
export function Drawer({
	title,
	open = false,
	onClose,
	displayMode = DrawerDisplayMode.Overlay,
	id: ownId,
	'data-palid': palId = 'pal-drawer',
	className,
	children,
	ref,
	...rest
}: DrawerProps) {
	const { darkMode, theme } = useDarkModeTheme();
	const id = useGeneratedId({ prefix: 'drawer', id: ownId });
	const titleId = useGeneratedId({ prefix: 'drawer' });
	const isOverlay = displayMode === DrawerDisplayMode.Overlay;
	const Panel = (isOverlay ? 'dialog' : 'div') as 'div';
	const panel = useRef<HTMLElement>(null);
	// A drawer that was never open has nothing to slide away.
	const [wasShown, setWasShown] = useState(false);
	// `show()` opens the dialog without making it modal, so the page beside it stays usable. An
	// embedded panel is a div and leaves at the first check. Closing a dialog that isn't open does
	// nothing, which covers the first render.
	useLayoutEffect(() => {
		if (!(panel.current instanceof HTMLDialogElement)) return;
		if (open) {
			panel.current.show();
			setWasShown(true);
		} else panel.current.close();
	}, [open]);

	// Animation events bubble up from the content, hence the comparison of targets. The end of the
	// closing animation arrives here too and is ignored, as `open` is false by then.
	const focusFirst = ({ target, currentTarget }: AnimationEvent) => {
		if (open && isOverlay && target === currentTarget) currentTarget.querySelector<HTMLElement>(focusable)?.focus();
	};
	const look = looks[theme];
	// `rest` can replace the test id, but not the attributes after it, which tie the panel to
	// `open` and to its title. A title given as a string becomes a heading; other nodes go into a
	// div, as they may bring a heading of their own.
	return (
		<PalisadeProvider darkMode={darkMode}>
			<Panel
				data-testid={palId}
				{...rest}
				ref={useMergeRefs([panel, ref])}
				id={id}
				data-palid={palId}
				aria-hidden={!open}
				aria-labelledby={titleId}
				inert={!open}
				className={cx(
					drawerClassName,
					panelStyle,
					look.panel,
					isOverlay && overlayPanelStyle,
					isOverlay && open && overlayPanelStates.open,
					isOverlay && !open && wasShown && overlayPanelStates.closed,
					className,
				)}
				onAnimationEnd={focusFirst}
			>
				<div className={cx(isOverlay && look.overlayFrame, frameStyle, look.frame)}>
					<div className={cx(columnStyle, open && shownColumnStyle)}>
						<div className={cx(headerStyle, look.header)}>
							<Body as={typeof title === 'string' ? 'h2' : 'div'} baseFontSize={16} id={titleId}>
								<strong>{title}</strong>
							</Body>
							{onClose && (
								<IconButton
									aria-label="Close drawer"
									data-palid={`${palId}-close_button`}
									data-testid={`${palId}-close_button`}
									onClick={onClose}
								>
									<Icon glyph="X" size="small" role="presentation" />
								</IconButton>
							)}
						</div>
						<DrawerBody>{children}</DrawerBody>
					</div>
				</div>
			</Panel>
		</PalisadeProvider>
	);
}
Drawer.displayName = 'Drawer';
