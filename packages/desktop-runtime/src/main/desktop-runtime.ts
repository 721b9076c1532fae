import { EventEmitter, once } from 'node:events';
import { realpathSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import type { Socket } from 'node:net';
import { dirname, join } from 'node:path';
import {
	type Connection,
	connect,
	createMainEndpoint,
	type MainEndpoint,
	remote,
	serve,
	setMainEndpoint,
} from '@gannet/ferrule-ipc';
import { type ApplicationFacts, setApplicationFacts } from '@gannet/gannet-utils';
import createDebug from 'debug';
import type { BootRecord } from '../boot-record';
import { getCancelButton, type MessageBoxAnswer, type MessageBoxOptions } from '../message-box';
import { pageServiceName, type WindowBoot, windowServiceName } from '../protocol';
import { DesktopWindow, type Target, type WindowOptions } from './desktop-window';
import { findPlace, readFolder } from './folders';
import { answerHeldRequest, holdRequests, type OutsideAccess } from './outside-access';
import { openBuiltPages, openDevelopmentPages, type PageFiles } from './page-files';
import { origin, startPageServer } from './page-server';
import { getUserDataPath, openExternal, openOrTell } from './system';
import { createWindowBrowser, type WindowBrowser } from './window-browser';
import { startWindowHost, type WindowHost } from './window-host';

interface RuntimeOptions {
	name: string;
	version: string;
	/** The program of the Chromium family that shows the windows, if there is one. */
	browser: string | undefined;
	/** Where a development server has the pages, which otherwise are the built ones. */
	developmentServer?: string;
}

const debug = createDebug('veltodb-gannet:desktop-runtime');

interface Events {
	/** The program is asked to quit; its windows are still open. */
	'quit-requested': [];
	'all-closed': [];
	/** All windows are closed. The process ends when the work that listeners add is done, however that ends. */
	'will-quit': [{ waitFor(work: Promise<unknown>): void }];
}

/** The build puts the programs into one folder and the pages into the one beside it. */
export const distribution = dirname(dirname(realpathSync(process.argv[1] ?? '.')));

/** The environment variables that windows know, beside the build settings. */
const sharedVariables = [
	'APP_ENV',
	'DISABLE_GUIDE_CUES',
	'GANNET_DISABLE_ERROR_BOUNDARY',
	'GANNET_E2E_SKIP_SKYLOFT_SIGNIN',
	'GANNET_SKYLOFT_CLOUD_BASE_URL_OVERRIDE',
	'GANNET_SKYLOFT_SERVICE_UNAUTH_BASE_URL_OVERRIDE',
	'VELTODB_GANNET_TEST_UNCAUGHT_EXCEPTION',
];

const colorSchemes = { dark: 'dark', light: 'light', system: '' } as const;

/** A window with what the runtime alone needs to know of it. */
interface OpenWindow {
	window: DesktopWindow;
	/** A window that only asks something doesn't run the program. */
	isQuestion: boolean;
	targetId?: string;
	/** Its present document has been loaded. */
	isLoaded: boolean;
	host?: WindowHost;
}

/** Windows, menus and dialogs for the main process. */
export class DesktopRuntime extends EventEmitter<Events> {
	focusedWindow?: DesktopWindow;
	/** That of all windows, also of those that are still to be opened; `setZoomLevel` changes it. */
	zoomLevel = 0;
	readonly endpoint: MainEndpoint = createMainEndpoint(() => this.focusedWindow?.id);

	readonly name: string;
	readonly version: string;
	/** What a window knows of the preferences when it is loaded. The program puts its own in this place. */
	getPreferences: () => BootRecord['preferences'] = () => ({});
	/** What pages may reach outside; set before the first window is opened. */
	outsideAccess?: OutsideAccess;

	readonly #application: ApplicationFacts;
	readonly #developmentServer?: string;
	readonly #browser: WindowBrowser;
	readonly #windows = new Map<number, OpenWindow>();
	readonly #hosts = new Set<WindowHost>();
	#server?: ReturnType<typeof startPageServer>;
	#pages?: PageFiles;
	#colorScheme: 'dark' | 'light' | '' = '';
	#lastWindowId = 0;
	#isQuitting = false;
	#resolveFirstWindow!: () => void;
	readonly #firstWindow = new Promise<void>(resolve => {
		this.#resolveFirstWindow = resolve;
	});

	constructor({ name, version, browser, developmentServer }: RuntimeOptions) {
		super();
		this.name = name;
		this.version = version;
		this.#developmentServer = developmentServer;
		this.#application = { name, version, storagePath: getUserDataPath(name) };
		this.#browser = createWindowBrowser({
			executable: browser,
			storagePath: this.#application.storagePath,
			startServer: () => this.#startServer(),
			onOpened: (address, target) => void this.#attach(Number(address.split('?')[1]), target),
			onClosed: targetId => this.#detach(targetId),
			onUnload: targetId => void this.#findShown(targetId)?.window.answerUnload(),
			onRequest: (request, send) => this.outsideAccess && void answerHeldRequest(send, request, this.outsideAccess),
			onDownloaded: (targetId, filename, path) => {
				const open = this.#findShown(targetId);
				if (path) open?.window.emit('download-finished', path);
				else open?.window.emit('download-failed', filename);
			},
			onReturned: address => void this.#showAddress(address),
			onFailed: complaint => {
				if (!this.#isQuitting) this.fail(complaint);
			},
		});
		setMainEndpoint(this.endpoint);
		setApplicationFacts(this.#application);
		for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.#quitWithinSeconds());
	}

	/** The windows that run the program, the oldest first. */
	get windows() {
		return [...this.#windows.values()].filter(({ isQuestion }) => !isQuestion).map(({ window }) => window);
	}

	getWindow(id: number) {
		return this.windows.find(window => window.id === id);
	}

	/**
	 * Starts the browser, which takes the longest of all, before it is known what the first window will show. That window
	 * stays empty until it is opened.
	 */
	startBrowser() {
		return this.#show(1).catch(error => this.fail(error.message));
	}

	openWindow(options: WindowOptions) {
		const open = this.#add(options, false);
		debug(`Loading page ${origin}/?${open.window.id} in main window`);
		this.#startHost(open);
		this.#show(open.window.id).catch(error => {
			if (this.windows.length === 1) return this.fail(error.message);
			this.#remove(open);
			const message = 'The new window could not be opened.';
			void this.showMessageBox({ type: 'error', message, detail: error.message });
		});
		return open.window;
	}

	/**
	 * Asks the user something: above the given or the focused window, or in a window of its own when none is open. When
	 * there can't be one, the answer is the cancel button's.
	 */
	async showMessageBox(
		options: MessageBoxOptions,
		window = this.focusedWindow ?? this.windows[0],
	): Promise<MessageBoxAnswer> {
		if (this.#isQuitting) return { button: getCancelButton(options), checkbox: false };
		if (window) return window.showMessageBox(options);
		const open = this.#add({ width: 540, height: 300, minWidth: 0, minHeight: 0 }, true);
		const answer = open.window.showMessageBox(options);
		try {
			await this.#show(open.window.id);
		} catch (error) {
			console.error((error as Error).message);
			this.#remove(open);
		}
		await answer;
		if (this.#windows.has(open.window.id)) await Promise.all([once(open.window, 'closed'), open.window.close()]);
		return answer;
	}

	async setThemeSource(source: keyof typeof colorSchemes) {
		this.#colorScheme = colorSchemes[source];
		await Promise.all([...this.#windows.values()].map(({ window }) => window.setColorScheme(this.#colorScheme)));
	}

	/** Makes everything in the program's windows 1.2 times as large for each level; 0 is the normal size. */
	async setZoomLevel(level: number) {
		this.zoomLevel = level;
		await Promise.all(this.windows.map(window => window.setZoomLevel(level)));
	}

	/** The versions of all that the program runs on, by their names. */
	async getVersions(): Promise<Record<string, string | undefined>> {
		return { ...process.versions, chromium: await this.#browser.getVersion() };
	}

	async writeClipboard(text: string) {
		const window = this.focusedWindow ?? [...this.#windows.values()][0]?.window;
		if (!window) throw new Error('The clipboard needs an open window');
		await window.writeClipboard(text, window === this.focusedWindow);
	}

	/** For an address that the system doesn't open anywhere else. */
	async #showAddress(address: string) {
		const { button } = await this.showMessageBox({
			type: 'info',
			message: 'Open this address in your browser:',
			detail: address,
			buttons: ['Copy', 'Close'],
			cancelButton: 1,
		});
		if (button === 0) await this.writeClipboard(address);
	}

	/** Closes the windows, waits for the work that "will-quit" adds, and ends the process. */
	async quit() {
		if (this.#isQuitting) return;
		this.#isQuitting = true;
		this.emit('quit-requested');
		await this.#browser.close();
		const work: Promise<unknown>[] = [...this.#hosts].map(host => host.stop());
		this.emit('will-quit', { waitFor: promise => work.push(promise) });
		await Promise.allSettled(work);
		process.exit();
	}

	/** Quits because the program can't go on. */
	fail(complaint: string) {
		console.error(complaint);
		process.exitCode = 1;
		void this.quit();
	}

	/** For whoever ends the program from outside, who would not wait for long. */
	#quitWithinSeconds() {
		setTimeout(() => process.exit(), 1900);
		void this.quit();
	}

	#createBootRecord(): BootRecord {
		const environment = Object.fromEntries(
			Object.entries(process.env).filter(([name]) => name.startsWith('FERRULE_') || sharedVariables.includes(name)),
		);
		return { application: this.#application, preferences: this.getPreferences(), environment };
	}

	#openPages() {
		this.#pages ??= this.#developmentServer
			? openDevelopmentPages(this.#developmentServer)
			: openBuiltPages(join(distribution, 'app'));
		return this.#pages;
	}

	async #startServer() {
		this.#server ??= startPageServer({
			getFiles: () => this.#openPages(),
			getOutsideAccess: () => this.outsideAccess,
			waitForCookie: async windowId => {
				const open = await this.#find(windowId);
				const hasCookie = await this.#browser.admit();
				return open?.isLoaded === false ? hasCookie : undefined;
			},
			loadDocument: async windowId => {
				const open = await this.#find(windowId);
				return open && this.#loadDocument(open);
			},
			acceptSocket: async (path, windowId, ...socket) => {
				const open = await this.#find(windowId);
				if (open) await this.#acceptSocket(path, open, ...socket);
			},
		});
		return this.#server;
	}

	/** The browser may ask for the first window before it has been opened. */
	async #find(windowId: number) {
		if (windowId === 1) await this.#firstWindow;
		return this.#windows.get(windowId);
	}

	#findShown(targetId: string) {
		return [...this.#windows.values()].find(open => open.targetId === targetId);
	}

	#add(options: WindowOptions, isQuestion: boolean) {
		const open: OpenWindow = { window: new DesktopWindow(++this.#lastWindowId, options), isQuestion, isLoaded: false };
		this.#windows.set(open.window.id, open);
		this.#resolveFirstWindow();
		return open;
	}

	async #show(windowId: number) {
		await this.#browser.open(`${origin}/?${windowId}`);
		// Beside the start of the browser: earlier this would hold that up, and later the page.
		this.#openPages();
		void import('../host/page-socket');
	}

	#startHost(open: OpenWindow) {
		void open.host?.stop(); // it still runs if its page has never come so far as to connect
		const host = startWindowHost(join(distribution, 'node', 'host.js'), this.#createBootRecord());
		open.host = host;
		this.#hosts.add(host);
		void host.ended.then(() => this.#hosts.delete(host));
		this.endpoint.attach(open.window.id, host.connection);
	}

	async #attach(windowId: number, target: Target) {
		const open = await this.#find(windowId);
		if (!open) return;
		open.targetId = target.targetId;
		if (this.outsideAccess) holdRequests(target.send, this.outsideAccess).catch(() => {}); // the page is gone
		void open.window.attach(target);
	}

	async #loadDocument(open: OpenWindow): Promise<WindowBoot> {
		const { window, isQuestion } = open;
		// A window gets its host before its first document, and another for each further one.
		if (open.isLoaded && !isQuestion) this.#startHost(open);
		if (!open.isLoaded) {
			await Promise.all([
				this.#colorScheme && window.setColorScheme(this.#colorScheme),
				this.zoomLevel && !isQuestion && window.setZoomLevel(this.zoomLevel),
			]);
		}
		open.isLoaded = true;
		const { id: windowId, menu, scale, options } = window;
		return { windowId, menu, scale, ...options, record: isQuestion ? undefined : this.#createBootRecord() };
	}

	async #acceptSocket(path: string, open: OpenWindow, request: IncomingMessage, socket: Socket, head: Buffer) {
		if (path === '/host') return open.host?.takeSocket(request, socket, head);
		const { acceptPageSocket } = await import('../host/page-socket');
		acceptPageSocket({ method: 'GET', headers: request.headers, head }, socket, page =>
			this.#connect(open, connect(page)),
		);
	}

	#connect({ window, host, isQuestion }: OpenWindow, page: Connection) {
		page.onClosed(() => void host?.stop());
		serve(page, windowServiceName, {
			setFocused: async isFocused => this.#setFocused(window, isFocused),
			chooseMenuItem: async id => {
				this.#setFocused(window, true);
				await window.chooseMenuItem(id);
			},
			runEditCommand: command => window.runEditCommand(command),
			writeClipboard: text => this.writeClipboard(text),
			reload: () => window.reload(),
			readFolder,
			findPlace,
			getFilePath: name => window.getFilePath(name),
			openExternal: url => openOrTell(window, openExternal, url),
		});
		if (!isQuestion) this.endpoint.attach(window.id, page);
		window.connectPage(remote(page, pageServiceName));
	}

	#setFocused(window: DesktopWindow, isFocused: boolean) {
		if (isFocused === (this.focusedWindow === window)) return;
		this.focusedWindow = isFocused ? window : undefined;
		if (isFocused) window.emit('focus');
	}

	#detach(targetId: string) {
		// The user has closed the first window before it could show anything.
		if (!this.#lastWindowId) return this.quit();
		for (const open of this.#windows.values()) {
			if (open.targetId === targetId) this.#remove(open);
			else open.window.forgetDevTools(targetId);
		}
	}

	#remove({ window, host, isQuestion }: OpenWindow) {
		if (!this.#windows.delete(window.id)) return;
		void host?.stop();
		if (this.focusedWindow === window) this.focusedWindow = undefined;
		window.emit('closed');
		if (!isQuestion && !this.windows.length) this.emit('all-closed');
	}
}
