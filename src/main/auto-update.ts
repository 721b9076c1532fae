/*
 * Finds, offers and installs new versions by way of a state machine. `setupAutoUpdate` builds the
 * manager and turns menu events and the windows' replies into calls of `setState`, which lets
 * through what `transitions` allows, aborts the work of the state it leaves and runs the handler
 * of the new one in `#enter`. The handlers go on by calling `setState` themselves: a check leads
 * to an offer, then to a download and a restart, or to a page in the browser. Details such as the
 * found version travel with those calls. After `stop` no state changes any more.
 */
import { cpus } from 'node:os';
import { setTimeout as wait } from 'node:timers/promises';
import { openExternal, openOrTell } from '@gannet/desktop-runtime/main';
import { buildSettings, dialogIcon, makerPage } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';
import { track } from '@gannet/gannet-telemetry';
import isLower from 'semver/functions/lt';
import type { MainApplication } from './application';
import {
	type AvailableUpdate,
	checkForUpdate,
	getFeedURL,
	type UpdateCheck,
	type UpdateOptions,
} from './update-service';

/** Installs new versions on systems where a program can do that for itself. */
export interface Updater {
	/** Fulfils when the version is there to be installed. */
	download(feedUrl: string): Promise<void>;
	/**
	 * Called on entering 'restarting', which can be reached only by way of 'prompt-for-restart',
	 * so after `download` has fulfilled.
	 */
	quitAndInstall(): void;
}

interface Options extends UpdateOptions {
	/** Milliseconds */
	updateCheckInterval: number;
	/** Milliseconds */
	initialUpdateDelay: number;
}

const { log, veltoLogId, debug } = createLogger('GANNET-AUTO-UPDATES');
const context = 'AutoUpdateManager';

/** What the update service calls the editions that it has versions of. */
const products: Record<string, string | undefined> = {
	'veltodb-gannet': 'gannet',
	'veltodb-gannet-readonly': 'gannet-readonly',
};

const downloadCenter = makerPage('/try/download/gannet');
const systemRequirements = makerPage('/docs/gannet/install/');

/**
 * Shared by both kinds of check. With 'manual-check' among them, a user who asks during a check
 * starts a new one, and the answer to the old one is dropped because its signal is aborted.
 */
const afterCheck = ['update-available', 'no-update-available', 'disabled', 'manual-check', 'outdated-operating-system'];

/** The states of an update, with those that each can lead to */
const transitions = {
	initial: ['checking-for-updates-manual', 'checking-for-updates-automatic', 'disabled', 'manual-check'],
	disabled: ['checking-for-updates-automatic', 'manual-check'],
	'manual-check': ['checking-for-updates-manual'],
	'checking-for-updates-manual': afterCheck,
	'checking-for-updates-automatic': afterCheck,
	'no-update-available': ['checking-for-updates-automatic', 'checking-for-updates-manual', 'manual-check', 'disabled'],
	'update-available': [
		'downloading-update',
		'manual-download',
		'update-dismissed',
		'disabled',
		'prompt-to-update-externally',
	],
	'update-dismissed': ['manual-check'],
	'manual-download': ['manual-check'],
	'downloading-update': ['prompt-for-restart', 'downloading-error'],
	'downloading-error': ['manual-check'],
	'prompt-for-restart': ['restarting', 'restart-dismissed'],
	restarting: [],
	'restart-dismissed': ['restarting', 'manual-check'],
	'prompt-to-update-externally': ['update-dismissed', 'manual-download', 'manual-check'],
	'outdated-operating-system': ['manual-check'],
} satisfies Record<string, string[]>;

/**
 * Taken from the keys of the table, so a new state won't compile until `#enter` has a handler for
 * it. The targets in the table are plain strings to the compiler, and must be spelt exactly like
 * the keys.
 */
export type UpdateState = keyof typeof transitions;

/** What a state has to know of the one before it. */
interface Details {
	/**
	 * Each `setState` has to hand it on, since the manager doesn't keep it. It is missing when a
	 * window sends the dismissal, hence the `update?.` in the handlers.
	 */
	update?: AvailableUpdate;
	/** The user has asked for a new version. */
	isManual?: boolean;
	error?: Error;
}

/** Whether there are updates of this edition, and the user lets it ask for them. */
export const canUpdate = ({ preferences }: Pick<MainApplication, 'preferences'>) =>
	products[buildSettings.FERRULE_PRODUCT] !== undefined && preferences.getPreferences().networkTraffic;

/** Looks for newer versions of the program, and leads the user to them. */
export function setupAutoUpdate(application: MainApplication, overrides: Partial<Options> = {}, updater?: Updater) {
	const { FERRULE_PRODUCT: productId, FERRULE_CHANNEL, FERRULE_AUTO_UPDATE_ENDPOINT } = buildSettings;
	const { CI, FERRULE_AUTO_UPDATE_ENDPOINT_OVERRIDE: endpoint } = process.env;
	// Automated runs look for no updates unless they name an endpoint. Nothing has been registered
	// by then, and the caller gets undefined instead of a manager.
	if (CI && !endpoint) return;
	log.info(veltoLogId(1_001_000_130), context, 'Initializing');
	// An edition that isn't in the table gives undefined, which ends the setup: it has no updates.
	const product = overrides.product ?? products[productId];
	if (!product) {
		log.info(veltoLogId(1_001_000_131), context, 'Skipping setup for unknown product', { productId });
		return;
	}
	// The overrides come last and win over each default, as when the tests shorten the first delay
	// to 1 ms. Otherwise the first check comes after 30 seconds and the next ones every four
	// hours. An empty endpoint override counts as none, here as in the check for CI.
	const options: Options = {
		endpoint: endpoint || FERRULE_AUTO_UPDATE_ENDPOINT,
		product,
		channel: FERRULE_CHANNEL,
		platform: process.platform,
		arch: process.arch,
		version: application.runtime.version,
		updateCheckInterval: 4 * 60 * 60 * 1000,
		initialUpdateDelay: 30_000,
		...overrides,
	};
	const manager = new AutoUpdateManager(application, options, updater);
	application.addExitHandler(async () => manager.stop());
	// These requests can come at any time, even when they no longer fit. `setState` ignores those
	// that the present state doesn't lead to, so nothing is checked here.
	application.on('check-for-updates', () => manager.setState('manual-check'));
	application.on('menu-request-restart', () => manager.setState('restarting'));
	application.runtime.endpoint.respondTo({
		'autoupdate:update-download-restart-confirmed': () => manager.setState('restarting'),
		'autoupdate:update-download-restart-dismissed': () => manager.setState('restart-dismissed'),
		'autoupdate:download-update-dismissed': () => manager.setState('update-dismissed'),
	});
	// Not awaited, since it sleeps until the first check. Its beginning runs at once, though: with
	// automatic updates off, the state is 'disabled' before the manager is returned.
	void manager.start();
	return manager;
}

/**
 * Is in one state at a time, with one abort signal for the work of that state. Both change
 * together in `setState`; `stop` aborts the signal without a successor.
 */
export class AutoUpdateManager {
	/**
	 * To be changed through `setState` alone. A plain assignment would leave the old work running,
	 * emit no event and run no handler.
	 */
	state: UpdateState = 'initial';
	readonly #application: MainApplication;
	readonly #options: Options;
	readonly #updater?: Updater;
	/** Aborted when the next state begins, and for good when the program ends */
	#action = new AbortController();

	constructor(application: MainApplication, options: Options, updater?: Updater) {
		this.#application = application;
		this.#options = options;
		this.#updater = updater;
	}

	async start() {
		const { preferences } = this.#application;
		const { autoUpdates } = preferences.getPreferences();
		log.info(veltoLogId(1_001_000_133), context, 'Setting up updateManager', {
			...this.#options,
			supported: Boolean(this.#updater),
			enabled: autoUpdates,
		});
		// Registered before the delay, so that a change during it counts at once. In states such
		// as 'update-dismissed' or 'prompt-for-restart' neither target can be reached, and the
		// toggle changes nothing but the preference.
		preferences.onPreferenceValueChanged('autoUpdates', enabled => {
			const message = `autoUpdate preference toggled to ${enabled ? 'enabled' : 'disabled'}`;
			log.info(veltoLogId(1_001_000_251), context, message, { enabled });
			track(enabled ? 'Autoupdate Enabled' : 'Autoupdate Disabled');
			this.setState(enabled ? 'checking-for-updates-automatic' : 'disabled');
		});
		// Has nothing to do with the states, and is offered even if automatic updates are off. It
		// catches its own errors, as nobody waits for it.
		void this.#offerMatchingArchitecture();
		if (!autoUpdates) return this.setState('disabled');
		// With `ref: false` the timer doesn't keep the process alive by itself.
		await wait(this.#options.initialUpdateDelay, undefined, { ref: false });
		// Read again, as the user may have switched updates off during the delay. If a check is
		// already running because they were switched off and on, the table refuses this one.
		if (preferences.getPreferences().autoUpdates) this.setState('checking-for-updates-automatic');
	}

	/**
	 * Leaves the aborted controller in place. `setState` takes that as the sign that the program
	 * is ending, and refuses everything from then on.
	 */
	stop() {
		this.#action.abort();
	}

	/** Goes on to a state, unless the present one doesn't lead there. */
	setState(next: UpdateState, details: Details = {}): void {
		// Between two states the controller is replaced in the same run, so an aborted one here
		// means that `stop` was called.
		if (this.#action.signal.aborted) return;
		const previous = this.state;
		if (!(transitions[previous] as UpdateState[]).includes(next)) {
			debug(`No state transition from ${previous} to ${next} exists`);
			return;
		}
		// Ends what the old state still waits for, such as the four hours until the next check.
		// Its handler is then rejected, and its own aborted signal keeps that quiet.
		this.#action.abort();
		this.#action = new AbortController();
		// Kept in a constant, because `#action` may belong to a later state by the time the
		// handler fails.
		const { signal } = this.#action;
		// Set before the event and the handler, since a handler may call `setState` right away.
		// From 'manual-check', for example, 'checking-for-updates-manual' begins before the outer
		// call returns.
		this.state = next;
		this.#application.emit('auto-updater:new-state', next);
		// Callers don't wait for the handler, so its errors have to be caught here. They don't
		// change the state.
		this.#enter[next](details, signal, previous).catch(error => {
			if (!signal.aborted) debug(`Failed in the state ${next}`, error);
		});
	}

	/** What each state does when it begins. What takes time ends with the signal. */
	readonly #enter: Record<
		UpdateState,
		(details: Details, signal: AbortSignal, previous: UpdateState) => Promise<void>
	> = {
		// No state leads back here, but the type asks for a handler for each one.
		initial: async () => {},
		disabled: async () => log.info(veltoLogId(1_001_000_162), context, 'Disabling auto updates'),
		'manual-check': async () => this.setState('checking-for-updates-manual'),
		'checking-for-updates-manual': (_details, signal, previous) => this.#check(signal, previous === 'manual-check'),
		'checking-for-updates-automatic': (_details, signal) => this.#check(signal, false),
		'no-update-available': async (_details, signal) => {
			log.info(veltoLogId(1_001_000_126), context, 'Update not available');
			// Rejects when another state begins, for instance because the user asks, so the line
			// after it isn't reached then.
			await wait(this.#options.updateCheckInterval, undefined, { signal, ref: false });
			// While automatic updates are off, one search is all that was asked for.
			if (this.#application.preferences.getPreferences().autoUpdates) this.setState('checking-for-updates-automatic');
		},
		'update-available': async ({ update }, signal, previous) => {
			// Here the previous state tells who asked; later states get it as a detail.
			const isManual = previous === 'checking-for-updates-manual';
			log.info(veltoLogId(1_001_000_127), context, 'Update available', { automaticCheck: !isManual });
			if (!this.#updater) return this.setState('prompt-to-update-externally', { update, isManual });
			// An automatic check installs without a question, except on a downgraded installation,
			// where it might undo the user's choice, or on a build for the wrong processor, where
			// another download suits better.
			const mustAsk = isManual || this.#isDowngraded() || hasMismatchedArch();
			const choice = mustAsk && update ? await this.#askToInstall(update) : 'downloading-update';
			// The box may stay open for long. If the user switches automatic updates off
			// meanwhile, the state is 'disabled' and the late answer must not start a download.
			if (!signal.aborted) this.setState(choice, { update, isManual });
		},
		'update-dismissed': async ({ update }) => {
			log.info(veltoLogId(1_001_000_245), context, 'Update dismissed', { releaseVersion: update?.to });
			track('Autoupdate Dismissed', { update_version: update?.to });
		},
		'manual-download': async ({ update }) => {
			log.info(veltoLogId(1_001_000_167), context, 'Manual download');
			track('Autoupdate Accepted', { update_version: update?.to, manual_download: true });
			// With an updater, this state follows from choosing the Apple silicon build, so the
			// address is that of the file. Without one, the user gets the page of the download
			// center.
			await this.#openAddress(this.#updater && update ? this.#getMacDownload(update.to) : downloadCenter);
		},
		'downloading-update': async ({ update, isManual }, signal) => {
			log.info(veltoLogId(1_001_000_246), context, 'Downloading update', {
				releaseVersion: update?.to,
				isDownloadForManualCheck: isManual,
			});
			track('Autoupdate Accepted', { update_version: update?.to, manual_update: isManual });
			this.#tellWindows('update-download-in-progress', { newVersion: update?.to });
			try {
				// There is an updater whenever this state is reached, since 'update-available'
				// goes to 'prompt-to-update-externally' without one. The download doesn't get the
				// signal: after `stop` it may go on, but its result is ignored.
				await this.#updater?.download(getFeedURL(this.#options));
				if (!signal.aborted) this.setState('prompt-for-restart', { update });
			} catch (error) {
				if (!signal.aborted) this.setState('downloading-error', { error: error as Error });
			}
		},
		'downloading-error': async ({ error }) => {
			this.#tellWindows('update-download-failed');
			// The one way into this state brings an error along, which the destructuring relies
			// on. `code` and `domain` are undefined for errors that don't have them.
			const { message, code, domain } = error as Error & { code?: unknown; domain?: unknown };
			log.error(veltoLogId(1_001_000_129), context, 'Error Downloading Update', { message, attr: { code, domain } });
		},
		'prompt-for-restart': async ({ update }) => {
			log.info(veltoLogId(1_001_000_128), context, 'Update downloaded', { releaseVersion: update?.to });
			// The manager now rests until a window or the menu answers with 'restarting' or
			// 'restart-dismissed'. No timer moves it on.
			this.#tellWindows('update-download-success', { newVersion: update?.to });
		},
		restarting: async () => {
			log.info(veltoLogId(1_001_000_166), context, 'Restart accepted');
			track('Application Restart Accepted');
			this.#updater?.quitAndInstall();
		},
		'restart-dismissed': async () => log.info(veltoLogId(1_001_000_165), context, 'Restart dismissed'),
		'prompt-to-update-externally': async ({ update, isManual }, signal) => {
			log.info(veltoLogId(1_001_000_247), context, 'Prompting to download externally', {
				releaseVersion: update?.to,
				isDownloadForManualCheck: isManual,
			});
			const versions = { currentVersion: update?.from, newVersion: update?.to };
			// Nobody has asked, so the windows show a notice instead of a box. The state stays
			// until the user dismisses it there or looks for updates.
			if (!isManual) return this.#tellWindows('download-update-externally', versions);
			const choice = await this.#ask({
				title: 'New version available',
				message: `Gannet ${versions.newVersion} is available`,
				detail: `You are currently using ${versions.currentVersion}. Update now for the latest Gannet features.`,
				buttons: ['Visit download center', 'Ask me later'],
			});
			// Anything but the first button puts the update off. The user may look for updates
			// again while the box is open, in which case this answer is out of date and dropped.
			if (!signal.aborted) this.setState(choice === 0 ? 'manual-download' : 'update-dismissed', { update });
		},
		'outdated-operating-system': async () => {
			this.#tellWindows('update-download-failed', 'outdated-operating-system');
			log.info(veltoLogId(1_001_000_346), context, 'Outdated operating system');
		},
	};

	async #check(signal: AbortSignal, isManual: boolean) {
		log.info(veltoLogId(1_001_000_135), context, 'Checking for updates ...');
		const { httpClient, preferences } = this.#application;
		// Read for each check, so that a change of the preference counts without a restart. When
		// it is off, no request is made and the result has no reason, which leads to
		// 'no-update-available'.
		const mayAsk = preferences.getPreferences().networkTraffic;
		const result =
			httpClient && mayAsk ? await checkForUpdate(this.#options, httpClient.fetch) : { available: false as const };
		// The request doesn't get the signal and runs to its end, so its answer may come after
		// another state has begun.
		if (signal.aborted) return;
		if (result.available) return this.setState('update-available', { update: result });
		// Not awaited: the state moves on while the message is still open.
		if (isManual) void this.#tellWithoutUpdate(result);
		// A reason is at the same time the name of the state to enter, as with
		// 'outdated-operating-system'. A new reason therefore needs a state of that name that a
		// check may lead to.
		this.setState(result.reason ?? 'no-update-available');
	}

	async #tellWithoutUpdate({ isUnknown, reason, expectedVersion }: Exclude<UpdateCheck, { available: true }>) {
		const noUpdate = isUnknown
			? 'The update service could not be reached. Check your connection to the internet, and try again.'
			: 'There are currently no updates available.';
		// `isUnknown` separates a service that failed, as with status 500, from one that has
		// nothing newer, as with 204.
		if (!reason) return void this.#ask({ message: noUpdate, buttons: ['OK'] });
		const choice = await this.#ask({
			message: `The version of your operating system is no longer supported. Expected at least ${expectedVersion}.`,
			buttons: ['OK', 'Visit Documentation on System Requirements'],
			cancelButton: 0,
		});
		if (choice === 1) await this.#openAddress(systemRequirements);
	}

	async #askToInstall({ from, to }: AvailableUpdate): Promise<UpdateState> {
		const isMismatched = hasMismatchedArch();
		// Each button stands beside the state it leads to, so that the index of the pressed one
		// finds both.
		const choices: [button: string, next: UpdateState][] = isMismatched
			? [
					['Download Gannet for Apple silicon (Recommended)', 'manual-download'],
					['Update current installation', 'downloading-update'],
				]
			: [['Install', 'downloading-update']];
		const choice = await this.#ask({
			title: 'New version available',
			message: 'A new version of Gannet is available to install',
			detail: isMismatched
				? `Gannet ${to} is available. You are currently using a build of Gannet that is not optimized for Apple processors. Would you like to download the version of Gannet ${to} optimized for Apple processors now?`
				: `Gannet ${to} is available. You are currently using ${from}. Would you like to download and install it now?`,
			buttons: [...choices.map(([button]) => button), 'Ask me later'],
		});
		// 'Ask me later' has no entry of its own, so its index lies past the end. With 'Install'
		// alone, 0 gives 'downloading-update' and 1 gives undefined, thus 'update-dismissed'. On a
		// mismatched build, 0 is 'manual-download', 1 is 'downloading-update' and 2 puts it off.
		return choices[choice]?.[1] ?? 'update-dismissed';
	}

	async #offerMatchingArchitecture() {
		if (!hasMismatchedArch()) return;
		try {
			const choice = await this.#ask({
				message: 'Mismatched architecture detected',
				detail:
					'You are currently using a build of Gannet that is not optimized for Apple Silicon processors. This version might have significant performance issues when used. Would you like to download the version of Gannet optimized for Apple Silicon processors now?',
				buttons: ['Download Gannet for Apple Silicon (Recommended)', 'Not now'],
			});
			// Offers the running version for the right processor, not a newer one.
			if (choice === 0) await this.#openAddress(this.#getMacDownload(this.#options.version));
		} catch (error) {
			log.warn(veltoLogId(1_001_000_362), context, 'Failed to offer the build for this processor', {
				error: (error as Error).message,
			});
		}
	}

	/** The user's browser gets the file: nothing that was downloaded is ever opened from here. */
	#getMacDownload(version: string) {
		const { channel } = this.#options;
		const wanted = channel === 'dev' ? 'latest' : version;
		// Version 1.50.0 on the channel 'stable' gives a path that ends in
		// `/1.50.0/gannet/stable/darwin-arm64` on an Apple processor. The processor decides here,
		// not the running build, which may be the wrong one.
		return `${buildSettings.FERRULE_AUTO_UPDATE_ENDPOINT}/api/v2/download/${wanted}/gannet/${channel}/darwin-${getMacArch()}`;
	}

	#isDowngraded() {
		const { highestInstalledVersion } = this.#application.preferences.getPreferences();
		// The first check matters, as semver throws without a version. 1.46.7 after 1.49.0 counts
		// as downgraded, while an equal version doesn't.
		return Boolean(highestInstalledVersion) && isLower(this.#options.version, highestInstalledVersion);
	}

	/**
	 * Gives the index of the pressed button in `buttons`, so their order matters to each caller.
	 */
	async #ask(question: Parameters<MainApplication['runtime']['showMessageBox']>[0]) {
		return (await this.#application.runtime.showMessageBox({ icon: dialogIcon, ...question })).button;
	}

	#openAddress = (address: string) => openOrTell(this.#application.runtime, openExternal, address);

	#tellWindows(notice: string, ...payload: unknown[]) {
		this.#application.runtime.endpoint.broadcast(`autoupdate:${notice}`, ...payload);
	}
}

/**
 * Goes by the model of the processor, because `process.arch` tells what the program was built for.
 * An x64 build on an Apple processor gives 'arm64' here and 'x64' there, which is the mismatch
 * looked for below.
 */
const getMacArch = () => (cpus().some(({ model }) => model.includes('Apple')) ? 'arm64' : 'x64');

/** Runs a build for the older processors on a newer one. */
const hasMismatchedArch = () => process.platform === 'darwin' && getMacArch() !== process.arch;
