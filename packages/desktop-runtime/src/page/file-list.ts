import type { Folder } from '../protocol';
import { createElement } from './shadow';

export type FileItem = Folder['items'][number];

interface Options {
	canSelectSeveral: boolean;
	onSelect(items: FileItem[]): void;
	/** Called for a double click and for Enter. */
	onOpen(): void;
}

/** A list of files and folders, in which the mouse and the arrow keys select. */
export function createFileList({ canSelectSeveral, onSelect, onOpen }: Options) {
	const list = createElement('div', { role: 'listbox', ariaLabel: 'Files', tabIndex: 0 });
	const elements = new Map<FileItem, HTMLElement>();
	let selected: FileItem[] = [];

	function select(items: FileItem[]) {
		selected = items;
		for (const [item, element] of elements) element.ariaSelected = String(items.includes(item));
		const last = items.at(-1);
		if (last) elements.get(last)?.scrollIntoView({ block: 'nearest' });
		onSelect(items);
	}

	function handleClick(item: FileItem, event: MouseEvent) {
		if (!canSelectSeveral || !(event.ctrlKey || event.metaKey || event.shiftKey)) return select([item]);
		const others = selected.filter(other => other !== item);
		select(others.length < selected.length ? others : [...others, item]);
	}

	/** Tells whether the key has meant something. */
	function handleKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) {
		if (ctrlKey || metaKey || altKey) return false;
		if (key === 'Enter') {
			onOpen();
			return true;
		}
		const items = [...elements.keys()];
		const index = selected[0] ? items.indexOf(selected[0]) : -1;
		const moves: Record<string, number> = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: items.length - 1 };
		// A letter goes to the next name that begins with it.
		const isNamed = ({ name }: FileItem) => name.toLowerCase().startsWith(key.toLowerCase());
		const next = key in moves ? items[moves[key] as number] : [...items.slice(index + 1), ...items].find(isNamed);
		if (next) select([next]);
		return !!next;
	}

	return {
		list,
		handleKey,
		getSelected: () => selected,
		show(items: FileItem[], selectedPath?: string) {
			elements.clear();
			for (const item of items) {
				const element = createElement('div', { role: 'option', className: item.isFolder ? 'folder' : '' }, item.name);
				element.onclick = event => handleClick(item, event);
				element.ondblclick = onOpen;
				elements.set(item, element);
			}
			list.replaceChildren(...elements.values());
			select(items.filter(({ path }) => path === selectedPath));
		},
	};
}
