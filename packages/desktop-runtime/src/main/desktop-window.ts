import { EventEmitter } from 'node:events';
import { getCancelButton, type MessageBoxAnswer, type MessageBoxOptions } from '../message-box';
import type { MenuEntry, PageService } from '../protocol';
import type { Browser } from './browser';
import { getEditKeyPress, type MenuItem, toMenuEntries } from './menu';

export interface WindowOptions {
	width: number;
	height: number;
	/** Below this size the page scrolls, since the system's window can't be kept from getting smaller. */
	minWidth: number;
	minHeight: number;
}

/** What the browser shows in a window. */
export interface Target {
	browser: Browser;
	targetId: string;
	sessionId: string;
}

interface Question {
	options: MessageBoxOptions;
	resolve(answer: MessageBoxAnswer): void;
}

export class DesktopWindow extends EventEmitter<{ focus: []; closed: [] }> {
	readonly id: number;
	readonly options: WindowOptions;
	/** What its page draws as menu bar. */
	menu: MenuEntry[] = [];
	zoomLevel = 0;

	#menuItems: MenuItem[] = [];
	#questions = new Set<Question>();
	#page?: PageService;
	#devToolsId?: string;
	#pixelRatio?: Promise<number>;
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

	reload = () => this.#command('Page.reload');
	focus = () => this.#command('Page.bringToFront');
	minimize = () => this.#setBounds({ windowState: 'minimized' });
	maximize = () => this.#setBounds({ windowState: 'maximized' });

	async close() {
		const { browser, targetId } = await this.#target;
		await browser.send('Target.closeTarget', { targetId });
	}

	async toggleDevTools() {
		if (this.#devToolsId) return this.closeDevTools();
		const { browser, targetId } = await this.#target;
		const devTools = await browser.send<{ targetId: string }>('Target.openDevTools', { targetId });
		this.#devToolsId = devTools.targetId;
	}

	async closeDevTools() {
		if (!this.#devToolsId) return;
		const { browser } = await this.#target;
		await browser.send('Target.closeTarget', { targetId: this.#devToolsId });
	}

	setMenu(menu: MenuItem[]) {
		const { entries, items } = toMenuEntries(menu);
		this.menu = entries;
		this.#menuItems = items;
		this.#page?.setMenu(entries).catch(() => {}); // a page that is gone gets the menu at its next load
	}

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

	/** Chooses a menu item as if it had been clicked. */
	async chooseMenuItem(id: number) {
		const item = this.#menuItems[id];
		if (!item || item.enabled === false) return;
		item.click?.();
		if (item.role === 'close') await this.close();
		else if (item.role === 'minimize') await this.minimize();
		else if (item.role)
			for (const event of getEditKeyPress(item.role)) await this.#command('Input.dispatchKeyEvent', event);
	}

	/** Makes everything 1.2 times as large for each level; 0 is the normal size. */
	async setZoomLevel(level: number) {
		this.zoomLevel = level;
		// Asked before the first change, while the page still has the screen's own number.
		this.#pixelRatio ??= this.#evaluate<number>('devicePixelRatio');
		const pixelRatio = await this.#pixelRatio;
		const scale = 1.2 ** this.zoomLevel;
		if (scale === 1) return this.#command('Emulation.clearDeviceMetricsOverride');
		const metrics = { width: 0, height: 0, mobile: false, scale, deviceScaleFactor: scale * pixelRatio };
		return this.#command('Emulation.setDeviceMetricsOverride', metrics);
	}

	setColorScheme(scheme: 'dark' | 'light' | '') {
		return this.#command('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value: scheme }] });
	}

	/** Puts a text on the clipboard, which a page can do only while it has the focus, or believes so. */
	async writeClipboard(text: string, isFocused: boolean) {
		if (!isFocused) await this.#command('Emulation.setFocusEmulationEnabled', { enabled: true });
		try {
			await this.#evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`);
		} finally {
			if (!isFocused) await this.#command('Emulation.setFocusEmulationEnabled', { enabled: false });
		}
	}

	/** Called when the browser has opened the window, which may have the size of an earlier one. */
	attach(target: Target) {
		this.#attach(target);
		const { width, height } = this.options;
		return this.#setBounds({ width, height });
	}

	/** Called at each load of the page. */
	connectPage(page: PageService) {
		this.#page = page;
		for (const question of this.#questions) void this.#ask(question);
	}

	/** Called when something that the browser showed is gone. */
	forgetDevTools(targetId: string) {
		if (this.#devToolsId === targetId) this.#devToolsId = undefined;
	}

	async #command<Result = unknown>(method: string, params?: object) {
		const { browser, sessionId } = await this.#target;
		return browser.send<Result>(method, params, sessionId);
	}

	async #evaluate<Value>(expression: string) {
		const { result, exceptionDetails } = await this.#command<{
			result: { value: Value; description?: string };
			exceptionDetails?: object;
		}>('Runtime.evaluate', { expression, awaitPromise: true, userGesture: true });
		if (exceptionDetails) throw new Error(result.description);
		return result.value;
	}

	async #setBounds(bounds: object) {
		const { browser, targetId } = await this.#target;
		const { windowId } = await browser.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId });
		await browser.send('Browser.setWindowBounds', { windowId, bounds });
	}
}
