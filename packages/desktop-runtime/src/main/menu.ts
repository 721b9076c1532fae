import type { EditCommand, MenuEntry } from '../protocol';

export interface MenuItem {
	type?: 'separator';
	/** The letter after "&" chooses the item from the keyboard. */
	label?: string;
	/** Modifiers (CmdOrCtrl, Command, Alt, Shift) and a key, joined by "+". */
	accelerator?: string;
	enabled?: boolean;
	/** What the item does by itself. */
	role?: EditCommand | 'minimize' | 'close';
	submenu?: MenuItem[];
	click?(): void;
}

const isMac = process.platform === 'darwin';
const [control, shift] = [isMac ? 4 : 2, 8];

/** The keys that stand for an edit command, and their modifiers in the debugging protocol. */
const editKeys: Record<EditCommand, [key: string, modifiers: number]> = {
	undo: ['z', control],
	redo: ['z', control + shift],
	cut: ['x', control],
	copy: ['c', control],
	paste: ['v', control],
	selectAll: ['a', control],
};

/**
 * The key press of an edit command, to be sent to the page. The command comes with the keys, so that an editor which
 * handles the keys itself does so, and the browser does the rest.
 */
export function getEditKeyPress(command: EditCommand) {
	const [key, modifiers] = editKeys[command];
	const upperCase = key.toUpperCase();
	const press = { key, modifiers, code: `Key${upperCase}`, windowsVirtualKeyCode: upperCase.charCodeAt(0) };
	return [
		{ ...press, type: 'rawKeyDown', commands: [command] },
		{ ...press, type: 'keyUp' },
	];
}

/** What the page draws, and the items by the ids that it gets for them. */
export function toMenuEntries(menu: MenuItem[]) {
	const items: MenuItem[] = [];
	const toEntry = (item: MenuItem): MenuEntry => ({
		id: items.push(item) - 1,
		label: item.label ?? '',
		accelerator: item.accelerator,
		enabled: item.enabled ?? true,
		isNative: !!item.role && item.role in editKeys,
		isSeparator: item.type === 'separator',
		submenu: item.submenu?.map(toEntry),
	});
	return { entries: menu.map(toEntry), items };
}
