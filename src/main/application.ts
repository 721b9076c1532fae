import { setTimeout } from 'node:timers/promises';
import type { ConnectionStorage } from '@gannet/connection-storage';
import { initGannetConnectionStorage } from '@gannet/connection-storage/main';
import {
	type DesktopRuntime,
	type DesktopWindow,
	openSafeStorage,
	type SafeStorage,
} from '@gannet/desktop-runtime/main';
import { createLogger, debug } from '@gannet/gannet-logging';
import { type AllPreferences, createPreferencesAccess, type PreferenceLayers } from '@gannet/gannet-preferences-model';
import { setupPreferencesAndUser } from '@gannet/gannet-preferences-model/main';
import { setupTelemetry } from '@gannet/gannet-telemetry/main';
import { finishWrites, removeUnfinishedFiles } from '@gannet/gannet-user-data/host';
import { Emitter } from '@gannet/gannet-utils';
import { SkyloftSignInService } from '@gannet/skyloft-service/main';
import { setupAutoUpdate, type UpdateState } from './auto-update';
import { setupCloudRequests } from './cloud-requests';
import { locateCryptSharedLibrary } from './crypt-library';
import { type HttpClient, setupProxySupport } from './http-client';
import { handleInstallerEvent } from './installer-events';
import { trackApplicationLaunched } from './launch';
import { setupLogging } from './logging';
import { setupApplicationMenu } from './menu';
import { setupURLProtocolHandlers } from './protocol-handlers';
import { setupWindowManager } from './window-manager';

interface ApplicationEvents {
	'new-window': [window: DesktopWindow];
	'show-connect-window': [];
	'show-log-file-dialog': [];
	'check-for-updates': [];
	'menu-request-restart': [];
	'auto-updater:new-state': [state: UpdateState];
}

/** What the parts of the main process know of the application, and through which they meet */
export type MainApplication = Pick<
	GannetApplication,
	'runtime' | 'preferences' | 'httpClient' | 'addExitHandler' | 'on' | 'emit'
>;

const { log, veltoLogId } = createLogger('GANNET-MAIN');

/** How long the first window waits for the keyring. */
const longestSilenceMS = 1000;

const themeSources = { DARK: 'dark', LIGHT: 'light', OS_THEME: 'system' } as const;

/** The one application of the main process */
export class GannetApplication extends Emitter<ApplicationEvents> {
	/** Empty until the application has started */
	preferences = createPreferencesAccess(() => undefined);
	httpClient?: HttpClient;
	/** What the user has to know of settings that couldn't be read. */
	lostSettings?: string;
	#safeStorage?: SafeStorage;
	readonly #exitHandlers: (() => Promise<unknown>)[] = [];

	constructor(readonly runtime: DesktopRuntime) {
		super();
		runtime.on('will-quit', ({ waitFor }) => waitFor(this.#runExitHandlers()));
	}

	/** Gets ready for windows, or for work without them. Gives the saved connections. */
	async init(globalPreferences: PreferenceLayers) {
		const safeStorage = openSafeStorage(this.runtime.name);
		// The system may have a question for the user. Whatever needs the answer waits for it, but the window doesn't.
		await Promise.race([safeStorage.asked, setTimeout(longestSilenceMS, undefined, { ref: false })]);
		this.#safeStorage = safeStorage;
		const { preferences, lostSettings } = await setupPreferencesAndUser(globalPreferences, safeStorage);
		this.preferences = preferences;
		this.lostSettings = lostSettings;
		if (lostSettings) console.error(lostSettings);
		await setupLogging(this);
		this.addExitHandler(finishWrites);
		setupProxySupport(this);
		void setupTelemetry(this);
		// The first window doesn't wait for this, only the end of the program does.
		const protocolHandlers = setupURLProtocolHandlers(this);
		this.addExitHandler(() => protocolHandlers);
		if (await handleInstallerEvent()) await this.runtime.quit(); // which ends the process
		safeStorage.asked.then(isAvailable => {
			const { backend } = safeStorage;
			log.info(veltoLogId(1_001_000_307), 'Application', 'SafeStorage initialized', { isAvailable, backend });
		});
		this.runtime.endpoint.respondTo('gannet:check-secret-storage-is-available', async () => {
			await safeStorage.asked;
			return safeStorage.isEncryptionAvailable();
		});
		const storage = initGannetConnectionStorage(this.runtime.endpoint, safeStorage);
		storage.migrateToSafeStorage().catch(({ message }) => {
			log.error(veltoLogId(1_001_000_275), 'SafeStorage Migration', 'Failed to migrate connections', { message });
		});
		return storage;
	}

	/** Opens the first window. */
	open(globalPreferences: PreferenceLayers, storage: ConnectionStorage) {
		const signIn = this.#safeStorage && new SkyloftSignInService(this, this.runtime.endpoint, this.#safeStorage);
		setupCloudRequests(this, signIn?.getAccessToken);
		locateCryptSharedLibrary();
		this.#followTheme();
		void this.runtime.setZoomLevel(this.preferences.getPreferences().zoomLevel);
		this.on('new-window', window => window.on('focus', () => void this.preferences.refreshPreferences()));
		setupApplicationMenu(this);
		setupWindowManager(this);
		setupAutoUpdate(this);
		this.runtime.getVersions().then(
			({ chromium }) => log.info(veltoLogId(1_001_000_366), 'Application', 'Browser started', { chromium }),
			() => {}, // the runtime tells of a browser that doesn't start
		);
		trackApplicationLaunched(this.preferences.getPreferences(), globalPreferences, storage);
		removeUnfinishedFiles().catch(error => debug('Could not remove unfinished files', error));
	}

	#followTheme() {
		const apply = (theme: AllPreferences['theme']) => this.runtime.setThemeSource(themeSources[theme]);
		apply(this.preferences.getPreferences().theme);
		this.preferences.onPreferenceValueChanged('theme', apply);
	}

	/** The handlers run at the end of the program, the last one first. */
	addExitHandler(handler: () => Promise<unknown>) {
		this.#exitHandlers.push(handler);
	}

	async #runExitHandlers() {
		for (let handler = this.#exitHandlers.pop(); handler; handler = this.#exitHandlers.pop()) await handler();
	}
}
