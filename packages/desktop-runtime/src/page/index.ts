import { type Connection, connect, createWindowEndpoint, remote, serve, setWindowEndpoint } from '@gannet/ferrule-ipc';
import { setBootRecord } from '../boot-record';
import { type EditCommand, pageServiceName, type WindowBoot, type WindowService, windowServiceName } from '../protocol';
import { handleDrawnLists } from './drawn-lists';
import { chooseFiles, type FileDialogOptions } from './file-dialog';
import { addLongText, type FoundText, findInPage, stopFindInPage } from './find';
import { getKeyNames, handleKeys, isMac } from './keys';
import { createMenuBar } from './menu-bar';
import { showMessageBox } from './message-box';
import { createSocketChannel } from './socket-channel';
import { stayOnPage } from './stay';
import { keepUndoInField } from './undo';

export type { FileDialogOptions, FoundText };
export { addLongText, findInPage, getKeyNames, isMac, keepUndoInField, stopFindInPage };

let mainProcess: WindowService | undefined;

const writeOwnClipboard = (text: string) => navigator.clipboard.writeText(text);

/** Puts a text on the clipboard, also without the focus and long after the user's click, when a page alone can't. */
export const writeClipboard = (text: string) =>
	writeOwnClipboard(text).catch(error => {
		if (!mainProcess) throw error;
		return mainProcess.writeClipboard(text);
	});

/** Does what the Edit menu does, where the focus is. A page alone may not read the clipboard. */
export async function runEditCommand(command: EditCommand) {
	await mainProcess?.runEditCommand(command);
}

/**
 * Bytes of a file's name. Systems take 255, and the browser needs some of them for its own ending while it writes, or for a
 * number where there is such a file. Of a download with a longer name nobody would ever hear again.
 */
const longestFileName = 230;

function shortenFileName(name: string): string {
	const extension = name.slice(name.lastIndexOf('.'));
	const base = name.slice(0, -extension.length);
	const { read } = new TextEncoder().encodeInto(base, new Uint8Array(longestFileName - extension.length));
	return base.slice(0, read) + extension;
}

/** Saves a file, whose name has an extension, as the browser does with downloads. The window tells how it ends. */
export function downloadFile(name: string, content: Blob) {
	const address = URL.createObjectURL(content);
	try {
		Object.assign(document.createElement('a'), { href: address, download: shortenFileName(name) }).click();
	} finally {
		setTimeout(() => URL.revokeObjectURL(address));
	}
}

let findWork = (): string[] => [];

/** Has the user asked before the window closes, loads anew or quits with work that the given function names. */
export function protectWindow(findWindowWork: () => string[]) {
	findWork = findWindowWork;
}

/** Opens a web or mail address in the system's own program. */
export async function openExternal(url: string) {
	await mainProcess?.openExternal(url);
}

const getMainProcess = () => {
	if (!mainProcess) throw new Error('Files can only be chosen in a window of the program');
	return mainProcess;
};

/** Asks the user for files or folders to open. */
export async function showOpenDialog(options: FileDialogOptions) {
	const filePaths = await chooseFiles(getMainProcess(), 'open', options);
	return { canceled: filePaths.length === 0, filePaths };
}

/** Asks the user for the name of a file to save. */
export async function showSaveDialog(options: Omit<FileDialogOptions, 'properties'>) {
	const [filePath] = await chooseFiles(getMainProcess(), 'save', options);
	return { canceled: !filePath, filePath };
}

/** The path of a file that the user has dropped on the page or chosen in a file input. */
export async function getPathForFile(file: File) {
	const name = `file-${crypto.randomUUID()}`;
	Object.assign(globalThis, { [name]: file });
	try {
		return await getMainProcess().getFilePath(name);
	} finally {
		Reflect.deleteProperty(globalThis, name);
	}
}

function deepFreeze<T>(value: T): T {
	if (typeof value === 'object' && value !== null) Object.values(Object.freeze(value)).forEach(deepFreeze);
	return value;
}

async function offerReload() {
	const { button } = await showMessageBox({
		type: 'error',
		message: 'This window has lost its connections',
		detail:
			'The process that works for it has ended unexpectedly. Reload the window to go on. What you have not saved can still be copied before.',
		buttons: ['Reload', 'Later'],
		cancelButton: 1,
	});
	if (button === 0) await mainProcess?.reload();
}

const setScale = (scale: number) => document.documentElement.style.setProperty('--scale', String(scale));

/** Leaves nothing in the window but the question that it was opened for. */
function showQuestionAlone() {
	document.body.hidden = true;
	document.documentElement.style.setProperty('--backdrop', 'Canvas');
}

/**
 * Makes the page a window of the program. `load` then loads the program's part, given the connection to the window's host. A
 * window that was opened for a question alone doesn't get that far.
 */
export async function openWindow(load: (host: Connection) => Promise<unknown>) {
	const boot: WindowBoot = JSON.parse(document.getElementById('boot')?.textContent ?? '');
	const { windowId, record, menu, scale } = boot;
	setScale(scale); // the first picture doesn't wait for the main process to tell
	const main = connect(createSocketChannel(`/main?${windowId}`));
	const service = remote(main, windowServiceName);
	mainProcess = service;

	const menuBar = record && createMenuBar({ ...boot, choose: item => void service.chooseMenuItem(item.id) });
	menuBar?.setMenu(menu);
	handleKeys(
		() => menuBar?.getMenu() ?? [],
		item => void service.chooseMenuItem(item.id),
	);
	handleDrawnLists();
	keepUndoInField();
	stayOnPage(url => void service.openExternal(url));
	addEventListener('focus', () => void service.setFocused(true));
	addEventListener('blur', () => void service.setFocused(false));
	addEventListener('beforeunload', event => {
		if (findWork().length) event.preventDefault(); // the main process asks then, in place of the browser
	});
	if (document.hasFocus()) void service.setFocused(true);
	serve(main, pageServiceName, {
		setMenu: async menu => menuBar?.setMenu(menu),
		setScale: async scale => setScale(scale),
		findInPage: async (text, options) => findInPage(text, options),
		stopFindInPage: async () => stopFindInPage(),
		showMessageBox,
		writeClipboard: writeOwnClipboard,
		findWork: async () => findWork(),
	});
	if (!record) return void showQuestionAlone();

	setBootRecord(deepFreeze(record));
	setWindowEndpoint(createWindowEndpoint(main));
	const host = connect(createSocketChannel(`/host?${windowId}`));
	host.onClosed(offerReload);
	await load(host);
}
