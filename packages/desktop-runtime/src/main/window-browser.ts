import { execFile } from 'node:child_process';
import { join } from 'node:path';
import createDebug from 'debug';
import { type Browser, type BrowserEvent, type BrowserProgram, openFurtherWindow, startBrowser } from './browser';
import type { Target } from './desktop-window';
import type { HeldRequest } from './outside-access';
import { noAnswer, origin } from './page-server';
import { getProfilesPath, takeProfile } from './profile';
import { isOutsideAddress, openExternal, openInOtherBrowser } from './system';

const debug = createDebug('veltodb-gannet:desktop-runtime');

interface Options {
	executable: string | undefined;
	/** The folder of the program's files, in which the browser gets its own. */
	storagePath: string;
	/** Where our pages are served, and the cookie that lets the browser in. */
	startServer(): Promise<{ port: number; cookie: { name: string; value: string } }>;
	/** Called when the browser shows a page of ours. */
	onOpened(address: string, target: Target): void;
	/** Called when something that it showed is gone. */
	onClosed(targetId: string): void;
	/** Called when the browser is about to ask whether a page may go though it doesn't want to. */
	onUnload(targetId: string): void;
	/** Called when a page asks something that the browser was told to hold. */
	onRequest(request: HeldRequest, send: Browser['send']): void;
	/** Called when a page's download has ended: with the file's path, or without one when it has failed. */
	onDownloaded(targetId: string, filename: string, path?: string): void;
	/** Called when an address that was handed to the system has come back. */
	onReturned(address: string): void;
	/** Called when the browser has ended though nobody closed it, with what there is to say about it. */
	onFailed(complaint: string): void;
}

/** The browser that shows our windows. It starts with the first window and ends with the last. */
export interface WindowBrowser {
	/** Opens a window, unless the browser has started with this one. */
	open(address: string): Promise<void>;
	/** Fulfils when the browser has its cookie, and with false when it is clear that it won't get one soon. */
	admit(): Promise<boolean>;
	/** Four numbers with dots between them; nothing where the version can't be found out. */
	getVersion(): Promise<string | undefined>;
	close(): Promise<unknown>;
}

interface Running {
	browser: Browser;
	program: BrowserProgram;
	windows: Windows;
	hasCookie: Promise<unknown>;
	isAdmitted: WindowBrowser['admit'];
}

/** Our windows in one browser. */
interface Windows {
	/** The pages that it shows, by their targets. */
	pages: Map<string, { address: string; session: string; send: Browser['send'] }>;
	/** The addresses of those that it has been asked for and doesn't show yet. */
	awaited: Set<string>;
}

/** What the browser tells of a page's download, first one record and then the other. */
interface DownloadStart {
	guid: string;
	/** The page's first frame has the id of its target. */
	frameId: string;
	suggestedFilename: string;
}
interface DownloadProgress {
	guid: string;
	/** There is nothing in our windows to cancel a download with, so "canceled" means that it has failed. */
	state: 'inProgress' | 'completed' | 'canceled';
	filePath?: string;
}

interface TargetInfo {
	targetId: string;
	type: string;
	url: string;
}

const noBrowser =
	'The windows need Chromium, Chrome, Edge or Brave. Install one of them, or name its program in CHROMIUM_PATH.';
const longestSilenceMS = 15_000;
const unexpectedEnd = 'The browser that shows the windows has ended unexpectedly.';

/** Our pages need none of this, and nothing of it may appear above them. */
const quietFlags = [
	'--no-first-run',
	'--no-default-browser-check',
	'--no-proxy-server',
	'--hide-crash-restore-bubble',
	'--disable-extensions',
	'--disable-sync',
	'--disable-component-update',
	'--disable-background-networking',
	'--password-store=basic',
	'--use-mock-keychain', // the same for Macs, which may ask the user for the real one's password
];

/** With this feature on, the browser parses our scripts at each start, though it has them compiled in its cache. */
const quickFlags = ['--disable-features=BackgroundResourceFetch'];

/** Sends commands to one page of the browser. */
const getSend =
	(browser: Browser, sessionId?: string): Browser['send'] =>
	(method, params) =>
		browser.send(method, params, sessionId);

/** What the program of a browser says of its version. On Windows it would open a window instead. */
const readVersion = (executable = '') =>
	new Promise<string>(resolve => {
		if (process.platform === 'win32') return resolve('');
		execFile(executable, ['--version'], (_, output) => resolve(output));
	});

export function createWindowBrowser(options: Options): WindowBrowser {
	const { executable } = options;
	let profile: Promise<string> | undefined;
	let running: Promise<Running> | undefined;
	let firstAddress = '';
	let ending: Promise<void> = Promise.resolve();
	const downloads = new Map<string, DownloadStart>();
	/** The addresses that were handed to the system a moment ago. */
	const sentOutside = new Set<string>();
	/** Browsers that were told to end: however they do that, it's no failure. */
	const closing = new WeakSet<Browser>();

	async function start(address: string): Promise<Running> {
		if (!executable) throw new Error(noBrowser);
		profile ??= takeProfile(getProfilesPath(executable, options.storagePath));
		const [{ port, cookie }, folder] = await Promise.all([options.startServer(), profile]);
		const program = { executable, profile: folder, crashes: join(options.storagePath, 'CrashReporter') };
		const flags = [
			...quietFlags,
			...quickFlags,
			`--host-resolver-rules=MAP ${new URL(origin).host}:80 127.0.0.1:${port}, MAP * ~NOTFOUND`,
		];
		const windows: Windows = { pages: new Map(), awaited: new Set() };
		const browser = startBrowser(program, address, flags, event => receive(browser, windows, event));
		const hasCookie = Promise.all([
			browser.send('Storage.setCookies', {
				cookies: [{ ...cookie, url: `${origin}/`, httpOnly: true, sameSite: 'Strict' }],
			}),
			browser.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }),
			browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
			browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
			browser.send('Browser.grantPermissions', { origin, permissions: ['clipboardSanitizedWrite'] }),
		]);

		let complaint = unexpectedEnd;
		let timer: NodeJS.Timeout | undefined;
		const silence = new Promise<false>(resolve => {
			timer = setTimeout(() => {
				complaint = noAnswer;
				resolve(false);
			}, longestSilenceMS);
		});
		let hasStarted = false;
		hasCookie
			.then(() => {
				hasStarted = true;
				complaint = unexpectedEnd;
			})
			.catch(() => {}) // told by the end of the browser
			.finally(() => clearTimeout(timer));
		const isAdmitted = () => Promise.race([hasCookie.then(() => true), silence]);
		void browser.ended.then(({ failed, output }) => {
			if (!closing.has(browser)) {
				if (failed || !hasStarted) options.onFailed(`${complaint}\n${output}`.trim());
				else reopen(windows.awaited);
			}
			for (const targetId of windows.pages.keys()) closePage(windows, targetId);
		});
		return { browser, program, windows, hasCookie, isAdmitted };
	}

	/** A browser ends with its last window, also when a further one was about to open: that one starts the next browser. */
	function reopen(awaited: Windows['awaited']) {
		if (awaited.size) running = undefined;
		for (const address of awaited) open(address).catch(error => options.onFailed(error.message));
	}

	function closePage({ pages, awaited }: Windows, targetId: string) {
		options.onClosed(targetId);
		if (pages.delete(targetId) && !pages.size && !awaited.size) void close();
	}

	function receive(browser: Browser, windows: Windows, { method, params, sessionId }: BrowserEvent) {
		if (method === 'Fetch.requestPaused')
			options.onRequest(params as unknown as HeldRequest, getSend(browser, sessionId));
		if (method === 'Page.javascriptDialogOpening' && params.type === 'beforeunload')
			for (const [targetId, { session }] of windows.pages) if (session === sessionId) options.onUnload(targetId);
		if (method === 'Target.detachedFromTarget') closePage(windows, params.targetId as string);
		if (method === 'Target.targetInfoChanged') bringBack(windows, params.targetInfo as TargetInfo);
		if (method === 'Browser.downloadWillBegin')
			downloads.set(params.guid as string, params as unknown as DownloadStart);
		if (method === 'Browser.downloadProgress') followDownload(params as unknown as DownloadProgress);
		if (method !== 'Target.attachedToTarget') return;
		const { targetInfo, sessionId: session } = params as { targetInfo: TargetInfo; sessionId: string };
		const { type, url, targetId } = targetInfo;
		if (url.startsWith(`${origin}/?`)) {
			const send = getSend(browser, session);
			windows.pages.set(targetId, { address: url, session, send });
			windows.awaited.delete(url);
			options.onOpened(url, { targetId, browser, send });
		} else if (type === 'page' && !url.startsWith('devtools:'))
			sendOutside(browser, targetId).catch(error => debug('a strange page', error));
	}

	/** The browser's own notice of a crashed page has a link, which would leave the window outside of the program. */
	function bringBack({ pages }: Windows, { targetId, url }: TargetInfo) {
		const page = pages.get(targetId);
		if (!page || !url.startsWith('http') || url.startsWith(`${origin}/`)) return;
		page.send('Page.navigate', { url: page.address }).catch(() => {}); // the window is closed
		openExternal(url).catch(error => debug('the link of a crashed page', error));
	}

	function followDownload({ guid, state, filePath }: DownloadProgress) {
		const download = downloads.get(guid);
		if (!download || state === 'inProgress') return;
		downloads.delete(guid);
		// Older browsers don't tell where a file is.
		if (filePath || state === 'canceled') options.onDownloaded(download.frameId, download.suggestedFilename, filePath);
	}

	/** Replaces a page that isn't ours by one in the user's own browser. */
	async function sendOutside(browser: Browser, targetId: string) {
		const { targetInfo } = await browser.send<{ targetInfo: TargetInfo }>('Target.getTargetInfo', { targetId });
		await browser.send('Target.closeTarget', { targetId });
		const { url } = targetInfo;
		if (!isOutsideAddress(url)) return; // such as the browser's own page for a new tab
		// The system's browser may be this very one, and the two would send the address back and forth.
		if (sentOutside.has(url)) return options.onReturned(url);
		sentOutside.add(url);
		setTimeout(() => sentOutside.delete(url), 5000).unref();
		await openInOtherBrowser(url);
	}

	function close() {
		if (running) ending = running.then(end, () => {});
		running = undefined;
		return ending;
	}

	async function end({ browser }: Running) {
		closing.add(browser);
		const timer = setTimeout(() => browser.kill(), 1000);
		browser.send('Browser.close').catch(() => {});
		await browser.ended;
		clearTimeout(timer);
	}

	async function open(address: string) {
		if (!running) {
			firstAddress = address;
			running = ending.then(() => start(address));
		}
		if (address === firstAddress) return void (await running);
		const { browser, program, windows, hasCookie } = await running;
		windows.awaited.add(address);
		try {
			await hasCookie;
			await openFurtherWindow(browser, program, address);
		} catch (error) {
			if (!windows.pages.size) return; // the browser is ending, and the next one will open the window
			windows.awaited.delete(address);
			throw error;
		}
	}

	return {
		open,
		admit: async () => (await running)?.isAdmitted() ?? false,
		async getVersion() {
			const answer = running
				? (await (await running).browser.send<{ product: string }>('Browser.getVersion')).product
				: await readVersion(executable);
			return /\d+(\.\d+){3}/.exec(answer)?.[0];
		},
		close,
	};
}
