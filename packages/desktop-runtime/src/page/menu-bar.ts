import type { MenuEntry } from '../protocol';
import { getKeyNames, isMac } from './keys';
import { addShadowElement, createElement } from './shadow';

const height = 28;

const styles = `
	#bar {
		position: fixed;
		inset: 0 0 auto;
		height: ${height}px;
		display: flex;
		padding: 0 4px;
		background: light-dark(#f9fbfa, #112733);
		border-bottom: 1px solid light-dark(#e8edeb, #3d4f58);
		color: light-dark(#001e2b, #e8edeb);
		user-select: none;
	}
	#bar > div { padding: 4px 10px; border-radius: 4px; align-self: center; }
	.active { background: light-dark(#e8edeb, #3d4f58); }
	#menu {
		position: fixed;
		margin: 0;
		inset: ${height}px auto auto 0;
		min-width: 220px;
		padding: 4px;
		border: 1px solid light-dark(#c1c7c6, #3d4f58);
		border-radius: 8px;
		background: light-dark(#ffffff, #1c2d38);
		color: light-dark(#001e2b, #e8edeb);
		box-shadow: 0 4px 16px rgb(0 0 0 / 25%);
		user-select: none;
	}
	#menu > div { display: flex; justify-content: space-between; gap: 32px; padding: 5px 10px; border-radius: 4px; }
	#menu > [aria-disabled='true'] { opacity: 0.5; }
	#menu > hr { border: 0; border-top: 1px solid light-dark(#e8edeb, #3d4f58); margin: 4px 0; }
	.accelerator { opacity: 0.7; }
	[role='menuitem'] { outline: none; }
	u { text-decoration-thickness: 1px; text-underline-offset: 2px; }
`;

/**
 * The page begins below the bar, and scrolls where the window is smaller than it can use. How large a window is doesn't
 * depend on how large things are in it. What has a fixed place in the window leaves `--menu-bar-height` free.
 */
const pageStyles = (minWidth: number, minHeight: number) => `
	html {
		--menu-bar-height: ${height}px;
		box-sizing: border-box;
		height: 100%;
		padding-top: var(--menu-bar-height);
		overflow: auto;
		color-scheme: light dark;
	}
	body {
		display: flow-root;
		position: relative;
		margin: 0;
		height: 100%;
		min-width: round(down, ${minWidth}px / var(--scale, 1), 1px);
		min-height: round(down, ${minHeight}px / var(--scale, 1) - ${height}px, 1px);
	}
`;

function createLabel(label: string) {
	const [before = '', after = ''] = label.split('&');
	if (!after) return [before];
	return [before, createElement('u', {}, after.slice(0, 1)), after.slice(1)];
}

const isMnemonic = ({ label }: MenuEntry, event: KeyboardEvent) =>
	getKeyNames(event).includes(label.split('&')[1]?.[0]?.toLowerCase() ?? '');

const withoutMark = (label: string) => label.replace('&', '');

const printAccelerator = (accelerator = '') =>
	accelerator.replace('CmdOrCtrl', isMac() ? 'Cmd' : 'Ctrl').replace('Command', isMac() ? 'Cmd' : 'Ctrl');

interface Options {
	minWidth: number;
	minHeight: number;
	choose(item: MenuEntry): void;
}

/** The element that has the focus, also inside of others */
function findFocused() {
	let focused = document.activeElement;
	while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement;
	return focused as HTMLElement | null;
}

/**
 * Lends the focus to an element of the runtime without the page noticing: no editor ends its work, no dialog takes the focus
 * back. When it returns, the selection is what it was.
 */
function createFocusLoan() {
	let isMoving = false;
	for (const type of ['focus', 'blur', 'focusin', 'focusout'])
		addEventListener(type, event => isMoving && event.stopImmediatePropagation(), { capture: true });
	const move = (element: HTMLElement | null) => {
		isMoving = true;
		if (element) element.focus({ preventScroll: true });
		else findFocused()?.blur();
		isMoving = false;
	};

	let giveBack: (() => void) | undefined;
	return {
		lendTo(element: HTMLElement) {
			if (!giveBack) {
				const owner = findFocused();
				const selection = getSelection();
				const { anchorNode, anchorOffset = 0, focusNode, focusOffset = 0 } = selection ?? {};
				giveBack = () => {
					move(owner === document.body ? null : owner);
					// The selection is given back, but not to fields, which keep theirs themselves.
					if (anchorNode?.isConnected && focusNode?.isConnected && !owner?.matches('input, textarea'))
						selection?.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
				};
			}
			move(element);
		},
		giveBack() {
			giveBack?.();
			giveBack = undefined;
		},
	};
}

/**
 * Draws the window's menu bar above the page. While a menu is open it has the focus; its commands act on what the user works
 * with, which has the focus again by then.
 */
export function createMenuBar({ minWidth, minHeight, choose }: Options) {
	document.head.append(createElement('style', {}, pageStyles(minWidth, minHeight)));
	const root = addShadowElement('menu-bar', styles);
	const bar = createElement('div', { id: 'bar', role: 'menubar', ariaLabel: 'Menu' });
	const popup = createElement('div', { id: 'menu', role: 'menu', popover: 'manual' });
	root.append(bar, popup);

	let menus: MenuEntry[] = [];
	let openMenu: MenuEntry | undefined;
	let activeItem: MenuEntry | undefined;
	const entries = new WeakMap<EventTarget, MenuEntry>();
	const elements = new WeakMap<MenuEntry, HTMLElement>();
	const focus = createFocusLoan();

	function createItem(item: MenuEntry) {
		if (item.isSeparator) return createElement('hr');
		const label = createElement('span', {}, ...createLabel(item.label));
		const element = createElement('div', { role: 'menuitem', tabIndex: -1 }, label);
		const accelerator = printAccelerator(item.accelerator);
		if (item.submenu) Object.assign(element, { ariaHasPopup: 'menu', ariaExpanded: 'false' });
		else element.append(createElement('span', { className: 'accelerator', ariaHidden: 'true' }, accelerator));
		if (accelerator)
			element.setAttribute('aria-keyshortcuts', accelerator.replace('Ctrl', 'Control').replace('Cmd', 'Meta'));
		if (!item.enabled) element.ariaDisabled = 'true';
		entries.set(element, item);
		elements.set(item, element);
		return element;
	}

	const mark = (entry: MenuEntry | undefined, isActive: boolean) =>
		entry && elements.get(entry)?.classList.toggle('active', isActive);

	/** Chooses the item that the keyboard acts on; without one that is the menu itself. */
	function activate(item?: MenuEntry) {
		mark(activeItem, false);
		activeItem = item;
		mark(item, true);
		const element = elements.get(item ?? (openMenu as MenuEntry));
		if (element) focus.lendTo(element);
	}

	function close() {
		if (!openMenu) return;
		mark(openMenu, false);
		elements.get(openMenu)?.setAttribute('aria-expanded', 'false');
		openMenu = undefined;
		activeItem = undefined;
		focus.giveBack();
		popup.hidePopover();
	}

	function open(menu?: MenuEntry, item?: MenuEntry) {
		if (menu === openMenu) return;
		if (!menu) return close();
		for (const each of menus) {
			mark(each, each === menu);
			elements.get(each)?.setAttribute('aria-expanded', String(each === menu));
		}
		openMenu = menu;
		activate(); // before the item that has the focus is gone
		popup.replaceChildren(...(menu.submenu ?? []).map(createItem));
		popup.ariaLabel = withoutMark(menu.label);
		popup.style.left = `${elements.get(menu)?.offsetLeft ?? 0}px`;
		popup.togglePopover(true);
		if (item) activate(item);
	}

	function chooseItem(item?: MenuEntry) {
		if (!item?.enabled) return;
		close();
		choose(item);
	}

	const findEntry = (event: Event) => {
		const element = event.composedPath().find(target => entries.has(target));
		return element && entries.get(element);
	};
	const isInMenu = (event: Event) => event.composedPath().includes(root);

	// The mouse is heard before anything of the page, which may hold on to it or to the focus.
	function handleMouse(event: MouseEvent) {
		if (!isInMenu(event)) {
			if (event.type === 'mousedown') close();
			return;
		}
		event.preventDefault();
		event.stopImmediatePropagation();
		const entry = findEntry(event);
		if (event.type === 'mousedown' && entry?.submenu) open(entry === openMenu ? undefined : entry);
		if (event.type === 'click' && entry && !entry.submenu) chooseItem(entry);
	}
	for (const type of ['mousedown', 'click'] as const) addEventListener(type, handleMouse, { capture: true });
	root.addEventListener('mouseover', event => {
		const entry = findEntry(event);
		if (!openMenu || !entry) return;
		if (entry.submenu) open(entry);
		else activate(entry);
	});
	addEventListener('blur', ({ target }) => target === window && close());

	/** The entry that lies some steps from another, round the end. */
	function step(list: MenuEntry[], from: MenuEntry | undefined, steps: number) {
		const start = from ? list.indexOf(from) : steps > 0 ? -1 : 0;
		return list.at((start + steps) % list.length);
	}

	const getItems = (menu?: MenuEntry) =>
		(menu?.submenu ?? []).filter(({ isSeparator, enabled }) => !isSeparator && enabled);
	/** For the keyboard, which begins at the first item */
	const openAtFirst = (menu?: MenuEntry) => open(menu, getItems(menu)[0]);

	function handleKeyOfOpenMenu(event: KeyboardEvent) {
		if (!openMenu) return;
		event.preventDefault();
		event.stopImmediatePropagation();
		const items = getItems(openMenu);
		const { key } = event;
		if (['Escape', 'Alt', 'Tab', 'F10'].includes(key)) close();
		else if (key === 'ArrowLeft') openAtFirst(step(menus, openMenu, -1));
		else if (key === 'ArrowRight') openAtFirst(step(menus, openMenu, 1));
		else if (key === 'Home') activate(items[0]);
		else if (key === 'End') activate(items.at(-1));
		else if (key === 'ArrowUp') activate(step(items, activeItem, -1));
		else if (key === 'ArrowDown') activate(step(items, activeItem, 1));
		else if (key === 'Enter' || key === ' ') chooseItem(activeItem);
		else chooseItem(items.find(item => isMnemonic(item, event)));
	}
	addEventListener('keydown', handleKeyOfOpenMenu, { capture: true });
	addEventListener('keydown', event => {
		if (isMac() || event.defaultPrevented) return;
		const isAlone = event.altKey && !event.ctrlKey && !event.metaKey;
		// F10 opens the first menu; with Shift it opens the context menu of what has the focus.
		const isMenuKey = event.key === 'F10' && !event.shiftKey;
		const menu = isMenuKey ? menus[0] : isAlone && menus.find(menu => isMnemonic(menu, event));
		if (!menu) return;
		event.preventDefault();
		openAtFirst(menu);
	});

	return {
		getMenu: () => menus,
		setMenu(menu: MenuEntry[]) {
			close();
			menus = menu;
			bar.replaceChildren(...menu.map(createItem));
		},
	};
}
