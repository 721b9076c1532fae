import { EventEmitter } from 'node:events';
import createDebug from 'debug';
import clamp from 'lodash/clamp';
import isEqual from 'lodash/isEqual';
import { describeLoss } from '../loss';
import { getCancelButton, type MessageBoxAnswer, type MessageBoxOptions } from '../message-box';
import type { EditCommand, FindOptions, MenuEntry, PageService } from '../protocol';
import type { Browser } from './browser';
import { getEditKeyPress, type MenuItem, toMenuEntries } from './menu';

const debug = createDebug('veltodb-gannet:desktop-runtime');
const longestAnswerMS = 5000;

export interface WindowOptions {
	width: number;
	height: number;
	/** Below this size the page scrolls, since the system's window can't be kept from getting smaller. */
	minWidth: number;
	minHeight: number;
}

/** The page of a window, as the browser knows it. */
export interface Target {
	targetId: string;
	browser: Browser;
	/** Sends the page itself a command. */
	send: Browser['send'];
}

interface Question {
	options: MessageBoxOptions;
	resolve(answer: MessageBoxAnswer): void;
}

interface Events {
	focus: [];
	closed: [];
	/** The page has downloaded a file. */
	'download-finished': [path: string];
	'download-failed': [filename: string];
}

async function evaluate<Value>(send: Target['send'], expression: string) {
	const options = { expression, returnByValue: true };
	return (await send<{ result: { value: Value } }>('Runtime.evaluate', options)).result.value;
}

interface Bounds {
	left: number;
	top: number;
	width: number;
	height: number;
}

/** There the bounds leave out the title bar, which only a maximised window that fills the screen has in sight. */
const isX11 = () => process.platform === 'linux' && !process.env.WAYLAND_DISPLAY;
/** Those of the usual desktops are lower. */
const titleBarHeight = 40;

/** The part of a screen that the system's own bars leave. */
const roomOnScreen =
	'({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })';

/** Where the whole of a window is in sight that may be larger than the room, or reach out of it. */
function fit(window: Bounds, room: Bounds): Bounds {
	const width = Math.min(window.width, room.width);
	const height = Math.min(window.height, room.height);
	return {
		...window,
		left: clamp(window.left, room.left, room.left + room.width - width),
		top: clamp(window.top, room.top, room.top + room.height - height),
		width,
		height,
	};
}

export class DesktopWindow extends EventEmitter<Events> {
	readonly id: number;
	readonly options: WindowOptions;
	/** What its page draws as menu bar. */
	menu: MenuEntry[] = [];
	/** How many times as large as usual everything in it is. */
	scale = 1;

	#menuItems: MenuItem[] = [];
	#questions = new Set<Question>();
	#page?: PageService;
	#devToolsId?: string;
	#pixelRatio?: number;
	#isAskingToLeave = false;
	#isReloading = false;
	#attach!: (target: Target) => void;
	readonly #target = new Promise<Target>(resolve => {
		this.#attach = resolve;
	});

	constructor(id: number, options: WindowOptions) {
		super();
		this.id = id;
		this.options = options;
		this.once('closed', () => {
			for (const { options, resolve } of this.#questions)
				resolve({ button: getCancelButton(options), checkbox: false });
		});
	}

	focus = () => this.#attempt(({ send }) => send('Page.bringToFront'));
	minimize = () => this.#setBounds({ windowState: 'minimized' });
	close = () => this.#attempt(({ browser, targetId }) => browser.send('Target.closeTarget', { targetId }));

	async toggleDevTools() {
		if (this.#devToolsId) return this.closeDevTools();
		await this.#attempt(async ({ browser, targetId }) => {
			const devTools = await browser.send<{ targetId: string }>('Target.openDevTools', { targetId });
			this.#devToolsId = devTools.targetId;
		});
	}

	async closeDevTools() {
		const targetId = this.#devToolsId;
		if (targetId) await this.#attempt(({ browser }) => browser.send('Target.closeTarget', { targetId }));
	}

	setMenu(menu: MenuItem[]) {
		const { entries, items } = toMenuEntries(menu);
		this.menu = entries;
		this.#menuItems = items;
		this.#page?.setMenu(entries).catch(() => {}); // a page that is gone gets the menu at its next load
	}

	/** Marks a text in the page and goes to one place after the other. */
	findInPage = async (text: string, options?: FindOptions) => this.#page?.findInPage(text, options);
	stopFindInPage = async () => this.#page?.stopFindInPage();

	/** Asks the user above the page. Closing the window answers like the box's cancel button. */
	showMessageBox(options: MessageBoxOptions) {
		return new Promise<MessageBoxAnswer>(resolve => {
			const question = { options, resolve };
			this.#questions.add(question);
			void this.#ask(question);
		});
	}

	async #ask(question: Question) {
		const answer = await this.#page?.showMessageBox(question.options).catch(() => undefined);
		if (!answer) return; // the page is gone; its next load asks again
		this.#questions.delete(question);
		question.resolve(answer);
	}

	/** Names what would be lost with the page, as soon as that can answer. One that is gone has nothing left to lose. */
	async #findWork() {
		return (await this.#page?.findWork().catch(() => [])) ?? [];
	}

	/** The same for quitting, which a page that is too busy to answer doesn't hinder for ever. */
	findWork() {
		const limit = new Promise<string[]>(resolve => setTimeout(resolve, longestAnswerMS, []));
		return Promise.race([this.#findWork(), limit]);
	}

	async #mayLeave(message: string, button: string) {
		if (this.#isAskingToLeave) return false;
		this.#isAskingToLeave = true;
		const work = await this.#findWork();
		const answer = work.length
			? await this.showMessageBox({
					type: 'warning',
					message,
					detail: describeLoss(work),
					buttons: [button, 'Cancel'],
					defaultButton: 1,
				})
			: undefined;
		this.#isAskingToLeave = false;
		return !answer?.button;
	}

	async reload() {
		if (!(await this.#mayLeave('Are you sure you want to reload the window?', 'Reload'))) return;
		this.#isReloading = true;
		await this.#attempt(({ send }) => send('Page.reload'));
	}

	/** Called when the browser asks whether the page may go, which can't tell what would be lost: the window asks instead. */
	async answerUnload() {
		const accept = this.#isReloading;
		await this.#attempt(({ send }) => send('Page.handleJavaScriptDialog', { accept }));
		if (!accept && (await this.#mayLeave('Are you sure you want to close the window?', 'Close'))) await this.close();
	}

	/** Chooses a menu item as if it had been clicked. */
	async chooseMenuItem(id: number) {
		const item = this.#menuItems[id];
		if (!item || item.enabled === false) return;
		item.click?.();
		// Unlike our own `close`, this lets the page keep the window open.
		if (item.role === 'close') await this.#attempt(({ send }) => send('Page.close'));
		else if (item.role === 'minimize') await this.minimize();
		else if (item.role) await this.runEditCommand(item.role);
	}

	runEditCommand(command: EditCommand) {
		return this.#attempt(async ({ send }) => {
			for (const event of getEditKeyPress(command)) await send('Input.dispatchKeyEvent', event);
		});
	}

	#tellScale() {
		this.#page?.setScale(this.scale).catch(() => {}); // the next page is told when it connects
	}

	/** Makes everything 1.2 times as large for each level; 0 is the normal size. */
	setZoomLevel(level: number) {
		const scale = 1.2 ** level;
		this.scale = scale;
		this.#tellScale();
		return this.#attempt(async ({ send }) => {
			// The pixel ratio is read before the first change, while the page still has the screen's own.
			this.#pixelRatio ??= await evaluate<number>(send, 'devicePixelRatio');
			const metrics = { width: 0, height: 0, mobile: false, scale, deviceScaleFactor: scale * this.#pixelRatio };
			if (scale === 1) await send('Emulation.clearDeviceMetricsOverride');
			else await send('Emulation.setDeviceMetricsOverride', metrics);
		});
	}

	setColorScheme(value: 'dark' | 'light' | '') {
		const features = [{ name: 'prefers-color-scheme', value }];
		return this.#attempt(({ send }) => send('Emulation.setEmulatedMedia', { features }));
	}

	/**
	 * Puts a text on the clipboard. The page has to do it, and can only while it believes that it has the focus and that the
	 * user has just clicked. The text goes to it directly: a message of 100 MB in the browser's pipe ends the browser.
	 */
	async writeClipboard(text: string, isFocused: boolean) {
		const { send } = await this.#target;
		if (!isFocused) await send('Emulation.setFocusEmulationEnabled', { enabled: true });
		try {
			await send('Runtime.evaluate', { expression: '', userGesture: true });
			await this.#page?.writeClipboard(text);
		} finally {
			if (!isFocused) await send('Emulation.setFocusEmulationEnabled', { enabled: false });
		}
	}

	/** The path of a file object on the page's global object, which only the browser knows. */
	async getFilePath(name: string) {
		const { send } = await this.#target;
		const expression = `globalThis[${JSON.stringify(name)}]`;
		const { result } = await send<{ result: { objectId?: string } }>('Runtime.evaluate', { expression });
		const { path } = await send<{ path: string }>('DOM.getFileInfo', { objectId: result.objectId });
		return path;
	}

	/** Called when the browser has opened the window, which may have the size of an earlier one. */
	async attach(target: Target) {
		this.#attach(target);
		void this.#attempt(({ send }) => send('Page.enable')); // or `answerUnload` wouldn't be called
		const { width, height } = this.options;
		await this.#setBounds({ width, height });
		await this.#attempt(async ({ browser, targetId, send }) => {
			const room = await evaluate<Bounds>(send, roomOnScreen);
			const { bounds } = await browser.send<{ bounds: Bounds }>('Browser.getWindowForTarget', { targetId });
			const fitting = fit(bounds, room);
			if (!isEqual(fitting, bounds)) await this.#setBounds(fitting);
			const isTooLarge = bounds.width > room.width || bounds.height + titleBarHeight > room.height;
			if (isTooLarge && isX11()) await this.#setBounds({ windowState: 'maximized' });
		});
	}

	/** Called at each load of the page. */
	connectPage(page: PageService) {
		this.#page = page;
		this.#isReloading = false;
		this.#tellScale();
		for (const question of this.#questions) void this.#ask(question);
	}

	/** Called when something that the browser showed is gone. */
	forgetDevTools(targetId: string) {
		if (this.#devToolsId === targetId) this.#devToolsId = undefined;
	}

	/** Does something with the window. One that has just been closed has nothing left to do. */
	async #attempt(work: (target: Target) => Promise<unknown>) {
		try {
			await work(await this.#target);
		} catch (error) {
			debug(`window ${this.id}`, error);
		}
	}

	#setBounds(bounds: object) {
		return this.#attempt(async ({ browser, targetId }) => {
			const { windowId } = await browser.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
			await browser.send('Browser.setWindowBounds', { windowId, bounds });
		});
	}
}
