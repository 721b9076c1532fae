import { serviceName } from '@gannet/ferrule-ipc';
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
	/** How many times as large as usual everything is. */
	scale: number;
	minWidth: number;
	minHeight: number;
	/** Missing in a window that was opened for a question alone and doesn't run the program. */
	record?: BootRecord;
}

export interface FindOptions {
	/** Towards the end of the page; otherwise towards its beginning. */
	forward?: boolean;
	/** Goes on from where the last search led. */
	findNext?: boolean;
}

/** What the browser can do with the text that is selected where the focus is. */
export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

/** What the main process asks of a window's page. */
export interface PageService {
	setMenu(menu: MenuEntry[]): Promise<void>;
	/** Tells how many times as large as usual everything is. */
	setScale(scale: number): Promise<void>;
	/** Tells whether the text is there. */
	findInPage(text: string, options?: FindOptions): Promise<boolean>;
	stopFindInPage(): Promise<void>;
	showMessageBox(options: MessageBoxOptions): Promise<MessageBoxAnswer>;
	writeClipboard(text: string): Promise<void>;
	/** Names what would be lost with the page. */
	findWork(): Promise<string[]>;
}
export const pageServiceName = serviceName<PageService>('Page');

export interface Folder {
	path: string;
	parent: string;
	items: { name: string; path: string; isFolder: boolean }[];
}

/** Where a path leads. */
export interface FilePlace {
	path: string;
	/** The folder that it stands in. */
	folder: string;
	/** No file can have an "impossible" name. */
	kind: 'file' | 'folder' | 'missing' | 'impossible';
}

/** What a window's page asks of the main process. */
export interface WindowService {
	setFocused(isFocused: boolean): Promise<void>;
	chooseMenuItem(id: number): Promise<void>;
	runEditCommand(command: EditCommand): Promise<void>;
	/** Puts a text on the clipboard for a page that can't do so by itself. */
	writeClipboard(text: string): Promise<void>;
	openExternal(url: string): Promise<void>;
	/** Loads the page anew, unless the user wants to keep what would be lost. */
	reload(): Promise<void>;
	readFolder(path: string): Promise<Folder>;
	/** Finds what a text means that was typed in a folder; without a folder, in the user's home. */
	findPlace(folder: string, text: string): Promise<FilePlace>;
	/** The path of the file object that the page keeps under a name on its global object. */
	getFilePath(name: string): Promise<string>;
}
export const windowServiceName = serviceName<WindowService>('Window');
