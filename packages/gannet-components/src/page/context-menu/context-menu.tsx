import { css, Menu, MenuItem, MenuSeparator, spacing, useDomListener } from '@gannet/kit/page';
import {
	createContext,
	type DependencyList,
	type MouseEvent as ReactMouseEvent,
	type ReactNode,
	type RefCallback,
	useContext,
	useEffect,
	useMemo,
	useRef,
	useState,
} from 'react';
import { getClipboardItems } from './clipboard-items';

export interface ContextMenuItem {
	label: string;
	onAction?: (event: ReactMouseEvent<HTMLElement>) => void;
	isDisabled?: boolean;
}

type ContextMenuItemGroup = ContextMenuItem[];

/** Filled on a right click's way through the document: by the innermost element first. */
const groupsOfClick = new WeakMap<Event, ContextMenuItemGroup[]>();

const InsideProviderContext = createContext(false);

/**
 * Adds groups of items to the context menu of an element and of everything inside it. They are asked for only when the
 * menu opens: most elements never show theirs.
 */
export function useContextMenuGroups(
	getGroups: () => ContextMenuItemGroup[],
	dependencies: DependencyList,
): RefCallback<HTMLElement> {
	if (!useContext(InsideProviderContext)) throw new Error('useContextMenu called outside of the provider');
	return useMemo(() => {
		const addGroups = (click: Event) => {
			groupsOfClick.set(click, [...(groupsOfClick.get(click) ?? []), ...getGroups()]);
		};
		let current: HTMLElement | null = null;
		return element => {
			current?.removeEventListener('contextmenu', addGroups);
			element?.addEventListener('contextmenu', addGroups);
			current = element;
		};
	}, dependencies);
}

export const useContextMenuItems = (getItems: () => ContextMenuItemGroup, dependencies: DependencyList) =>
	useContextMenuGroups(() => [getItems()], dependencies);

const panelStyle = css({ padding: `${spacing[150]}px 0` });
const itemStyle = css({ paddingTop: 0, paddingBottom: 0, fontSize: '0.8em' });
const anchorStyle = css({
	position: 'fixed',
	width: 1,
	height: 1,
	// The menu's invisible place lets clicks through, or it would catch the next one there.
	pointerEvents: 'none',
	'&:focus': { outline: 'none' },
});

interface MenuState {
	itemGroups: ContextMenuItemGroup[];
	position: { x: number; y: number };
	isByKey?: boolean;
	/** What had the focus when the menu opened. */
	opener?: Element | null;
}

function ContextMenu({ disabled }: { disabled: boolean }) {
	const [isOpen, setIsOpen] = useState(false);
	const [{ itemGroups, position, isByKey, opener }, setMenu] = useState<MenuState>({
		itemGroups: [],
		position: { x: 0, y: 0 },
	});
	const anchor = useRef<HTMLDivElement>(null);
	const panel = useRef<HTMLUListElement>(null);

	useEffect(() => {
		if (disabled) return;
		const controller = new AbortController();
		const { signal } = controller;
		const close = (event: Event) => {
			const isOwnScrolling = event.target instanceof Node && panel.current?.contains(event.target);
			if (!event.defaultPrevented && !isOwnScrolling) setIsOpen(false);
		};
		const open = (click: MouseEvent) => {
			click.preventDefault();
			const groups = [getClipboardItems(click.target as Element), ...(groupsOfClick.get(click) ?? [])].filter(
				group => group.length > 0,
			);
			setIsOpen(groups.length > 0);
			if (groups.length === 0) return;
			setMenu({
				itemGroups: groups,
				position: { x: click.clientX, y: click.clientY },
				isByKey: click.button === -1,
				opener: document.activeElement,
			});
		};
		document.addEventListener('contextmenu', open, { signal });
		window.addEventListener('resize', close, { signal });
		window.addEventListener('scroll', close, { signal, capture: true });
		return () => {
			controller.abort();
			setIsOpen(false);
		};
	}, [disabled]);

	// Escape closes the menu, before a dialog below it hears of the key.
	useDomListener(
		'keydown',
		event => {
			if (event.key !== 'Escape') return;
			event.stopPropagation();
			setIsOpen(false);
		},
		{ enabled: isOpen, options: { capture: true } },
	);

	return (
		<div data-testid="context-menu-container">
			{/* biome-ignore lint/a11y/noStaticElementInteractions: the menu gives it the focus back, which it hands on */}
			<div
				ref={anchor}
				data-testid="context-menu-anchor"
				tabIndex={-1}
				onFocus={() => (opener as HTMLElement | null)?.focus()}
				className={anchorStyle}
				style={{ left: position.x, top: position.y }}
			/>
			<Menu
				ref={panel}
				data-testid="context-menu"
				refEl={anchor}
				justify="start"
				maxHeight={Number.POSITIVE_INFINITY}
				open={isOpen}
				setOpen={setIsOpen}
				startsOnFirstItem={isByKey}
				className={panelStyle}
				// The field that an item is for keeps the focus, and its editing goes on.
				onMouseDown={event => {
					event.preventDefault();
					event.stopPropagation();
				}}
			>
				{itemGroups.map((items, group) => (
					<div key={String(group)} data-testid={`menu-group-${group}`}>
						{items.map(({ label, onAction, isDisabled }, index) => (
							<MenuItem
								key={String(index)}
								data-testid={`menu-group-${group}-item-${index}`}
								data-text={label}
								className={itemStyle}
								disabled={isDisabled}
								onClick={event => {
									onAction?.(event);
									setIsOpen(false);
								}}
							>
								{label}
							</MenuItem>
						))}
						{group < itemGroups.length - 1 && (
							<div data-testid={`menu-group-${group}-separator`}>
								<MenuSeparator />
							</div>
						)}
					</div>
				))}
			</Menu>
		</div>
	);
}

/** Shows the context menu of everything below it. A provider inside another one adds nothing. */
export function ContextMenuProvider({ disabled = false, children }: { disabled?: boolean; children?: ReactNode }) {
	if (useContext(InsideProviderContext)) return children;
	return (
		<InsideProviderContext value>
			{children}
			<ContextMenu disabled={disabled} />
		</InsideProviderContext>
	);
}
