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
	/** The beginning of a name, as long as one letter follows the other. */
	let typed = { text: '', time: 0 };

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

	/** The next name that begins with what has been typed. One letter again and again goes from name to name. */
	function findTyped(items: FileItem[], index: number, letter: string, time: number) {
		const text = (time - typed.time < 1000 ? typed.text : '') + letter.toLowerCase();
		typed = { text, time };
		const isRepeated = text === letter.toLowerCase().repeat(text.length);
		const start = isRepeated ? letter.toLowerCase() : text;
		const others = items.slice(isRepeated ? index + 1 : Math.max(index, 0));
		return [...others, ...items].find(({ name }) => name.toLowerCase().startsWith(start));
	}

	/** Tells whether the key has meant something. */
	function handleKey({ key, ctrlKey, metaKey, altKey, timeStamp }: KeyboardEvent) {
		if (ctrlKey || metaKey || altKey) return false;
		if (key === 'Enter') {
			onOpen();
			return true;
		}
		const items = [...elements.keys()];
		const index = selected[0] ? items.indexOf(selected[0]) : -1;
		const moves: Record<string, number> = { ArrowUp: index - 1, ArrowDown: index + 1, Home: 0, End: items.length - 1 };
		const isLetter = key.length === 1;
		const next = isLetter ? findTyped(items, index, key, timeStamp) : items[moves[key] ?? -1];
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
