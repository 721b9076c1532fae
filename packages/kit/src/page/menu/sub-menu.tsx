/*
 * Renders a menu row with a toggle button beside it and, while open, a list of nested items that
 * grows and shrinks below. The open state comes from the owner or from the component itself, and
 * title clicks, the toggle, the arrow keys and becoming active all change it through one setter.
 * The highlight is shared with the whole menu: it moves to this row if the closing list held it,
 * and the focus follows it once the list has opened or closed. Nested items read their depth from
 * the context around the list.
 */
import {
	type KeyboardEvent,
	type MouseEvent,
	type ReactNode,
	useContext,
	useEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { Transition } from 'react-transition-group';
import { ignoreClick, keyNames } from '../foundation/events';
import { definePolymorphic } from '../foundation/polymorph';
import { css, cx } from '../foundation/style-instance';
import { Icon } from '../icon/icon';
import { IconButton } from '../icon-button/icon-button';
import { motionDurations } from '../tokens/tokens';
import { MenuStateContext, SubMenuContext } from './menu-context';
import { entryStyle, InternalMenuItemContent, type MenuRowOwnProps, useMenuRow } from './menu-item';
import { menuLook, toggleStyles } from './menu-looks';

interface SubMenuOwnProps extends MenuRowOwnProps {
	/** The text of the submenu's own row. */
	title?: string;
	open?: boolean;
	setOpen?: (open: boolean) => void;
	initialOpen?: boolean;
	onEntered?: () => void;
	onExited?: () => void;
	/** The nested items. */
	children?: ReactNode;
}

/**
 * Times both the CSS transitions and the unmounting of the list; a shorter exit timeout would take
 * the list away before it has shrunk.
 */
const duration = motionDurations.default;

const toggleStyle = css({
	position: 'absolute',
	right: 12,
	top: '50%',
	marginTop: -14,
	transition: `transform ${duration}ms ease-in-out`,
});
const turnedStyle = css({ transform: 'rotate(180deg)' });

/**
 * The list grows from 0 to auto, and height can only be animated to such a keyword where
 * interpolateSize allows it.
 */
const listStyle = css({
	margin: 0,
	padding: 0,
	overflow: 'hidden',
	height: 0,
	interpolateSize: 'allow-keywords',
	transition: `height ${duration}ms ease-in-out`,
});
const grownStyle = css({ height: 'auto' });

/** A row that expands a list of further items below itself. */
export const SubMenu = definePolymorphic<SubMenuOwnProps>((props, forwardedRef) => {
	// className is taken out so that it doesn't reach the row with the rest; glyph, active,
	// disabled and href stay in there.
	const {
		title,
		open: ownOpen,
		setOpen: ownSetOpen,
		initialOpen = false,
		onEntered,
		onExited,
		onClick,
		className: _,
		children,
		...row
	} = props;
	const { active, disabled, href } = row;
	const menu = useContext(MenuStateContext);
	const { depth } = useContext(SubMenuContext);
	const { id, index, ref } = useMenuRow(forwardedRef, active, disabled);
	const list = useRef<HTMLUListElement>(null);

	const [ownState, setOwnState] = useState(initialOpen);
	// Both props are needed for the owner to be in control: with open alone, the submenu starts
	// from initialOpen and goes its own way.
	const isControlled = ownOpen !== undefined && ownSetOpen !== undefined;
	const open = isControlled ? ownOpen : ownState;
	const setOpen = (next: boolean) => {
		// A disabled row keeps its state, whichever way the change was asked for.
		if (!disabled) (isControlled ? ownSetOpen : setOwnState)(next);
	};

	// The menu opens when it becomes active, and can be closed after that.
	useEffect(() => {
		if (active) setOpen(true);
	}, [active]);

	const clickTitle = (event: MouseEvent<HTMLElement>) => {
		if (disabled) ignoreClick(event);
		else if (onClick || href) onClick?.(event);
		else setOpen(!open);
	};
	const clickToggle = (event: MouseEvent) => {
		event.preventDefault();
		event.stopPropagation();
		// React handles the click on a container further up, so the native event has to be stopped
		// there as well for later listeners.
		event.nativeEvent.stopImmediatePropagation();
		setOpen(!open);
	};
	const pressKey = (event: KeyboardEvent) => {
		// Nothing compares this with the current state: an owner in control is asked for true even
		// when the list is open already.
		if (event.key === keyNames.ArrowRight) setOpen(true);
		if (event.key === keyNames.ArrowLeft) setOpen(false);
	};
	const focusHighlight = () => menu.highlight?.ref.current?.focus();
	const leave = () => {
		// Runs as the closing begins, while the list is still there to be searched.
		if (menu.highlight && list.current?.contains(menu.highlight.element)) menu.setHighlight(id);
	};

	// Memoized so that consumers below don't render again for an equal value; a submenu at depth 0
	// hands down 1.
	const nested = useMemo(() => ({ depth: depth + 1, hasIcon: Boolean(row.glyph) }), [depth, row.glyph]);
	return (
		<>
			<li role="none" className={entryStyle} data-palid="pal-menu-submenu" data-testid="pal-menu-submenu">
				<InternalMenuItemContent
					{...row}
					ref={ref}
					id={id}
					index={index}
					aria-expanded={open}
					onClick={clickTitle}
					onKeyDown={pressKey}
				>
					{title}
				</InternalMenuItemContent>
				<IconButton
					role="menuitem"
					tabIndex={-1}
					data-palid="pal-menu-submenu_toggle"
					data-testid="pal-menu-submenu_toggle"
					aria-label={open ? 'Close Sub-menu' : 'Open Sub-menu'}
					className={cx(toggleStyle, toggleStyles[menuLook(menu)], open && turnedStyle)}
					onMouseDown={event => event.preventDefault()}
					onClick={clickToggle}
				>
					<Icon glyph="ChevronDown" role="presentation" />
				</IconButton>
			</li>
			<SubMenuContext value={nested}>
				<Transition
					nodeRef={list}
					in={open}
					timeout={{ enter: 0, exit: duration }}
					mountOnEnter
					unmountOnExit
					onEntered={() => {
						// The enter timeout is 0, so the focus moves as the list starts to grow
						// and not after it.
						focusHighlight();
						onEntered?.();
					}}
					onExit={leave}
					onExited={() => {
						focusHighlight();
						onExited?.();
					}}
				>
					{state => (
						<ul
							ref={list}
							// biome-ignore lint/a11y: its items take the focus
							role="menu"
							aria-label={title}
							data-state={state}
							data-open={open}
							className={cx(listStyle, state === 'entered' && grownStyle)}
						>
							{children}
						</ul>
					)}
				</Transition>
			</SubMenuContext>
		</>
	);
}, 'SubMenu');
