import type { MenuEntry } from '../protocol';
import { isMac } from './keys';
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
	u { text-decoration-thickness: 1px; text-underline-offset: 2px; }
`;

/**
 * The page begins below the bar, and scrolls where the window is smaller than it can use. How large a window is doesn't
 * depend on how large things are in it.
 */
const pageStyles = (minWidth: number, minHeight: number) => `
	html { box-sizing: border-box; height: 100%; padding-top: ${height}px; overflow: auto; }
	body {
		display: flow-root;
		position: relative;
		margin: 0;
		height: 100%;
		min-width: calc(${minWidth}px / var(--scale, 1));
		min-height: calc(${minHeight}px / var(--scale, 1) - ${height}px);
	}
`;

function createLabel(label: string) {
	const [before = '', after = ''] = label.split('&');
	if (!after) return [before];
	return [before, createElement('u', {}, after.slice(0, 1)), after.slice(1)];
}

const isMnemonic = ({ label }: MenuEntry, key: string) => label.split('&')[1]?.[0]?.toLowerCase() === key.toLowerCase();

const printAccelerator = (accelerator = '') =>
	accelerator.replace('CmdOrCtrl', isMac ? 'Cmd' : 'Ctrl').replace('Command', isMac ? 'Cmd' : 'Ctrl');

interface Options {
	minWidth: number;
	minHeight: number;
	choose(item: MenuEntry): void;
}

/**
 * Draws the window's menu bar above the page. It never takes the focus, so that its commands act on what the user works
 * with.
 */
export function createMenuBar({ minWidth, minHeight, choose }: Options) {
	document.head.append(createElement('style', {}, pageStyles(minWidth, minHeight)));
	const root = addShadowElement('menu-bar', styles);
	const bar = createElement('div', { id: 'bar', role: 'menubar' });
	const popup = createElement('div', { id: 'menu', role: 'menu', popover: 'manual' });
	root.append(bar, popup);

	let menus: MenuEntry[] = [];
	let openMenu: MenuEntry | undefined;
	let activeItem: MenuEntry | undefined;
	const entries = new WeakMap<EventTarget, MenuEntry>();
	const elements = new WeakMap<MenuEntry, HTMLElement>();

	function createItem(item: MenuEntry) {
		if (item.isSeparator) return createElement('hr');
		const element = createElement('div', { role: 'menuitem' }, createElement('span', {}, ...createLabel(item.label)));
		if (item.submenu) element.ariaHasPopup = 'menu';
		else element.append(createElement('span', { className: 'accelerator' }, printAccelerator(item.accelerator)));
		if (!item.enabled) element.ariaDisabled = 'true';
		entries.set(element, item);
		elements.set(item, element);
		return element;
	}

	const mark = (entry: MenuEntry | undefined, isActive: boolean) =>
		entry && elements.get(entry)?.classList.toggle('active', isActive);

	function activate(item?: MenuEntry) {
		mark(activeItem, false);
		activeItem = item;
		mark(item, true);
	}

	function open(menu?: MenuEntry) {
		if (menu === openMenu) return;
		mark(openMenu, false);
		openMenu = menu;
		mark(menu, true);
		activate();
		popup.replaceChildren(...(menu?.submenu ?? []).map(createItem));
		popup.style.left = `${(menu && elements.get(menu)?.offsetLeft) ?? 0}px`;
		popup.togglePopover(!!menu);
	}

	function chooseItem(item?: MenuEntry) {
		if (!item?.enabled) return;
		open();
		choose(item);
	}

	const findEntry = (event: Event) => {
		const element = event.composedPath().find(target => entries.has(target));
		return element && entries.get(element);
	};
	const isInMenu = (event: Event) => event.composedPath().includes(root);

	// Caught before anything of the page, which may hold on to the focus or to the mouse.
	function handleMouse(event: MouseEvent) {
		if (!isInMenu(event)) {
			if (event.type === 'mousedown') open();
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
	addEventListener('blur', () => open());

	/** The entry that lies some steps from another, round the end. */
	function step(list: MenuEntry[], from: MenuEntry | undefined, steps: number) {
		const start = from ? list.indexOf(from) : steps > 0 ? -1 : 0;
		return list.at((start + steps) % list.length);
	}

	function handleKeyOfOpenMenu(event: KeyboardEvent) {
		if (!openMenu) return;
		event.preventDefault();
		event.stopImmediatePropagation();
		const items = (openMenu.submenu ?? []).filter(({ isSeparator, enabled }) => !isSeparator && enabled);
		const { key } = event;
		if (key === 'Escape' || key === 'Alt') open();
		else if (key === 'ArrowLeft') open(step(menus, openMenu, -1));
		else if (key === 'ArrowRight') open(step(menus, openMenu, 1));
		else if (key === 'ArrowUp') activate(step(items, activeItem, -1));
		else if (key === 'ArrowDown') activate(step(items, activeItem, 1));
		else if (key === 'Enter') chooseItem(activeItem);
		else chooseItem(items.find(item => isMnemonic(item, key)));
	}
	addEventListener('keydown', handleKeyOfOpenMenu, { capture: true });
	addEventListener('keydown', event => {
		if (isMac || event.defaultPrevented) return;
		const isAlone = event.altKey && !event.ctrlKey && !event.metaKey;
		// With Shift it opens the context menu of what has the focus.
		const isMenuKey = event.key === 'F10' && !event.shiftKey;
		const menu = isMenuKey ? menus[0] : isAlone && menus.find(menu => isMnemonic(menu, event.key));
		if (!menu) return;
		event.preventDefault();
		open(menu);
	});

	return {
		getMenu: () => menus,
		setMenu(menu: MenuEntry[]) {
			open();
			menus = menu;
			bar.replaceChildren(...menu.map(createItem));
		},
	};
}
