import {
	type ComponentPropsWithRef,
	cloneElement,
	type MouseEvent,
	type MouseEventHandler,
	type ReactElement,
	type ReactNode,
	type Ref,
	type RefObject,
	type SetStateAction,
	useRef,
	useState,
} from 'react';
import { descendantById, useDescendantsRegistry } from '../descendants/descendants';
import { keyNames } from '../foundation/events';
import { useVerticalRoom } from '../foundation/layout-hooks';
import { useBackdropClick, useDomListener } from '../foundation/listener-hooks';
import { useDarkModeTheme } from '../foundation/provider';
import { useMergeRefs } from '../foundation/ref-hooks';
import { css, cx } from '../foundation/style-instance';
import { type OwnPopoverSettings, splitPopoverSettings } from '../popover/own-settings';
import type { Align, Justify } from '../popover/placement';
import { Popover } from '../popover/popover';
import { MenuDescendantsContext, MenuStateContext } from './menu-context';
import { useMenuHighlight } from './menu-highlight';
import { menuLook, panelStyles } from './menu-looks';

interface TriggerProps {
	onClick: MouseEventHandler;
	ref: RefObject<HTMLElement | null>;
	'aria-expanded': boolean;
	'aria-haspopup': true;
}

type TriggerElement = ReactElement<{ onClick?: MouseEventHandler; ref?: Ref<HTMLElement> }>;

export interface MenuProps extends OwnPopoverSettings, ComponentPropsWithRef<'ul'> {
	/** The control that opens the menu; drawn by the menu. */
	trigger?: TriggerElement | ((props: TriggerProps) => ReactNode);
	/** What the menu stands next to, when it isn't the trigger. */
	refEl?: RefObject<HTMLElement | null>;
	open?: boolean;
	setOpen?: (open: SetStateAction<boolean>) => void;
	initialOpen?: boolean;
	/** Takes the focus as it opens, for a menu that a key has opened without the trigger. */
	startsOnFirstItem?: boolean;
	/** Has a say before the menu closes. */
	shouldClose?: () => boolean;
	/** What a click outside does besides closing the menu: what it would do anyway, or nothing. */
	outsideClick?: 'pass' | 'swallow';
	align?: Align;
	justify?: Justify;
	/** Gap to the reference element in pixels. */
	spacing?: number;
	maxHeight?: number;
	adjustOnMutation?: boolean;
	darkMode?: boolean;
	/** Draws the menu dark in the light theme, too. */
	renderDarkMenu?: boolean;
}

const panelStyle = css({
	boxSizing: 'border-box',
	width: 210,
	padding: '14px 0',
	border: '1px solid',
	borderRadius: 12,
	overflowY: 'auto',
});
const listStyle = css({ margin: 0, padding: 0, listStyle: 'none' });

const focusable = 'a, button, frame, iframe, input:not([type=hidden]), select, textarea, *[tabindex]';

/** Mounted only while the menu is open, which is when its room is worth measuring. */
function MenuPanel({
	reference,
	spacing,
	maxHeight,
	...rest
}: ComponentPropsWithRef<'div'> & { reference: RefObject<HTMLElement | null>; spacing: number; maxHeight: number }) {
	const room = useVerticalRoom(reference, spacing);
	return <div {...rest} style={{ maxHeight: room === undefined ? 'unset' : Math.min(room, maxHeight) }} />;
}

/** A list of actions next to a trigger, walked through with the arrow keys. */
export function Menu(props: MenuProps) {
	const [popoverSettings, ownProps] = splitPopoverSettings(props);
	const {
		trigger,
		refEl,
		open: ownOpen,
		setOpen: ownSetOpen,
		initialOpen = false,
		startsOnFirstItem = false,
		shouldClose = () => true,
		outsideClick = 'pass',
		align = 'bottom',
		justify = 'end',
		spacing = 6,
		maxHeight = 344,
		adjustOnMutation = false,
		darkMode: ownDarkMode,
		renderDarkMenu = true,
		className,
		children,
		ref,
		...rest
	} = ownProps;
	const { darkMode, theme } = useDarkModeTheme(ownDarkMode);
	const triggerRef = useRef<HTMLElement>(null);
	const triggerElement = typeof trigger === 'function' ? undefined : trigger;
	const mergedTriggerRef = useMergeRefs([triggerRef, triggerElement?.props.ref]);
	const reference = refEl ?? triggerRef;
	const panel = useRef<HTMLDivElement>(null);
	const panelRef = useMergeRefs([panel, ref as Ref<HTMLElement>]);

	const [ownState, setOwnState] = useState(initialOpen);
	const open = ownOpen ?? ownState;
	const setOpen = ownOpen !== undefined && ownSetOpen ? ownSetOpen : setOwnState;
	/** A click of a button by key has no click count. Such a menu starts on its first row. */
	const wasOpenedByKey = useRef(false);

	const { getDescendants, Provider } = useDescendantsRegistry(MenuDescendantsContext);
	const { highlight, moveHighlight, setHighlight } = useMenuHighlight(getDescendants, next => {
		if (next) descendantById(next.id, getDescendants())?.element.focus();
	});

	const close = () => {
		if (!shouldClose()) return;
		wasOpenedByKey.current = false;
		setOpen(false);
	};
	const focusTrigger = () => (triggerRef.current ?? reference.current)?.focus();
	const toggle = (event: MouseEvent) => {
		event.preventDefault();
		if (event.detail === 0) wasOpenedByKey.current = true;
		setOpen(isOpen => !isOpen);
		triggerElement?.props.onClick?.(event);
		if (outsideClick === 'swallow') event.nativeEvent.stopPropagation();
	};

	useBackdropClick(
		event => {
			if (outsideClick === 'pass') {
				const target = (event.target as Element).closest<HTMLElement>(focusable);
				(target ?? reference.current)?.focus();
			}
			close();
		},
		[panel, triggerRef, reference],
		{ enabled: open, allowPropagation: outsideClick === 'pass' },
	);
	useDomListener(
		'keydown',
		event => {
			switch (event.key) {
				case keyNames.ArrowDown:
				case keyNames.ArrowUp:
					event.preventDefault();
					moveHighlight(event.key === keyNames.ArrowDown ? 'next' : 'prev');
					break;
				case keyNames.Tab:
					event.preventDefault();
					close();
					focusTrigger();
					break;
				case keyNames.Escape:
					close();
					focusTrigger();
			}
		},
		{ enabled: open },
	);

	const state = { theme, darkMode, highlight, moveHighlight, setHighlight, renderDarkMenu };
	const triggerState = { onClick: toggle, 'aria-expanded': open, 'aria-haspopup': true } as const;
	return (
		<>
			{typeof trigger === 'function' && trigger({ ...triggerState, ref: triggerRef })}
			{triggerElement && cloneElement(triggerElement, { ...triggerState, ref: mergedTriggerRef })}
			<Provider>
				<MenuStateContext value={state}>
					<Popover
						active={open}
						align={align}
						justify={justify}
						refEl={reference}
						spacing={spacing}
						adjustOnMutation={adjustOnMutation}
						{...popoverSettings}
						data-testid="pal-menu"
						data-palid="pal-menu"
						// The first item is marked before the next key can come: one that moves on mustn't be undone.
						onEntering={() => {
							if (startsOnFirstItem || wasOpenedByKey.current) moveHighlight('first');
						}}
						onExit={() => {
							// An item was clicked and the owner closed the menu: the focus must not end nowhere.
							if (panel.current?.contains(document.activeElement)) focusTrigger();
						}}
					>
						<MenuPanel
							ref={panelRef}
							reference={reference}
							spacing={spacing}
							maxHeight={maxHeight}
							data-theme={theme}
							className={cx(panelStyle, panelStyles[menuLook(state)], className)}
						>
							{/* biome-ignore lint/a11y: the rows bring roles and keys, the list only keeps clicks to itself */}
							<ul {...rest} role="menu" className={listStyle} onClick={event => event.stopPropagation()}>
								{children}
							</ul>
						</MenuPanel>
					</Popover>
				</MenuStateContext>
			</Provider>
		</>
	);
}
Menu.displayName = 'Menu';
