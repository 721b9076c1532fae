import type { BootRecord } from './boot-record';
import type { MessageBoxAnswer, MessageBoxOptions } from './message-box';

/** An item of a window's menu bar, as its page draws it. */
export interface MenuEntry {
	id: number;
	/** The letter after "&" chooses the item from the keyboard. */
	label: string;
	/** Modifiers and a key, such as "CmdOrCtrl+Shift+R". */
	accelerator?: string;
	enabled: boolean;
	/** The page's own key handling does what the item does: its accelerator is only shown. */
	isNative: boolean;
	isSeparator: boolean;
	submenu?: MenuEntry[];
}

/** What stands in a window's document when it is loaded. */
export interface WindowBoot {
	windowId: number;
	menu: MenuEntry[];
	minWidth: number;
	minHeight: number;
	/** Missing in a window that was opened for a question alone and doesn't run the program. */
	record?: BootRecord;
}

/** What the main process asks of a window's page. */
export interface PageService {
	setMenu(menu: MenuEntry[]): Promise<void>;
	showMessageBox(options: MessageBoxOptions): Promise<MessageBoxAnswer>;
}

/** What a window's page asks of the main process. */
export interface WindowService {
	setFocused(isFocused: boolean): Promise<void>;
	chooseMenuItem(id: number): Promise<void>;
	writeClipboard(text: string): Promise<void>;
	openExternal(url: string): Promise<void>;
}
