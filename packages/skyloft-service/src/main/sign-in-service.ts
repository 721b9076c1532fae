/*
 * Signs the user in to the cloud service through an OIDC plugin and gives out access tokens, which
 * the plugin renews. A sign-in gets a token first and then asks the provider who the user is; the
 * plugin's serialized state goes to the store, so that a later run can go on with it. Windows
 * learn of renewals, failures and sign-outs by broadcast. A sign-out puts a new plugin in the
 * place of the old one, so code that has awaited something compares plugins before it keeps a
 * result.
 */
import { createHash } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { openExternal, type SafeStorage } from '@gannet/desktop-runtime/main';
import type { MainEndpoint } from '@gannet/ferrule-ipc';
import { makerPage } from '@gannet/gannet-build-settings';
import { createLogger } from '@gannet/gannet-logging';
import type { PreferencesAccess } from '@gannet/gannet-preferences-model';
import { track } from '@gannet/gannet-telemetry';
import { getAppName, getAppVersion, getStoragePath, throwIfAborted } from '@gannet/gannet-utils';
import { oidcServerRequestHandler } from '@gannet/oidc-result-pages/host';
import {
	createVeltoDBOIDCPlugin,
	hookLoggerToVeltoLogWriter,
	type OIDCPlugin,
	readTokenSets,
	runBrowserCommand,
} from '@gannet/veltodb-oidc-plugin/host';
import { getSkyloftServiceConfig, type SkyloftServiceConfig } from '../config';
import { assertResponseOk, throwIfNetworkTrafficDisabled } from '../errors';
import { type SignIn, signInMethods, signInServiceName, type UserInfo } from '../sign-in';
import { SkyloftAuthStateStore } from './auth-state-store';

/** What the service needs of the application. The client changes with the user's proxy. */
interface Application {
	readonly preferences: Pick<PreferencesAccess, 'getPreferences' | 'savePreferences'>;
	readonly httpClient?: { fetch(url: string, options: RequestInit): Promise<Response> };
}

interface Cancellable {
	signal?: AbortSignal;
}

interface TokenRequest extends Cancellable {
	/** The token that the cloud service no longer takes: it is renewed, however long it should last. */
	refused?: string;
}

const { log, veltoLogId } = createLogger('GANNET-SKYLOFT-SERVICE');
const context = 'SkyloftService';

/** How long a sign-out waits for the identity provider, which may be out of reach. */
const revocationTimeoutMS = 10_000;

/** Holds the user's sign-in to the cloud service for all windows. The browser opens only while a user signs in. */
export class SkyloftSignInService implements SignIn {
	readonly #application: Application;
	readonly #endpoint: Pick<MainEndpoint, 'broadcast'>;
	readonly #config: SkyloftServiceConfig;
	readonly #store: SkyloftAuthStateStore;
	/** Made when it is first needed. */
	#plugin?: Promise<OIDCPlugin>;
	/**
	 * Set only by `getUserInfo`, and cleared by a sign-out or a failed renewal. `signOut` needs
	 * it, so after a restart `getUserInfo` has to come first.
	 */
	#currentUser?: UserInfo;
	/**
	 * There while a sign-in runs. It is both the promise that callers share and the permission to
	 * open a browser.
	 */
	#signIn?: Promise<UserInfo>;

	constructor(
		application: Application,
		endpoint: Pick<MainEndpoint, 'broadcast' | 'createHandle'>,
		safeStorage: Pick<SafeStorage, 'asked' | 'encryptString' | 'decryptString'>,
		basePath = getStoragePath(),
	) {
		this.#application = application;
		this.#endpoint = endpoint;
		// Read once: another preset or environment counts only for a service that is made later.
		this.#config = getSkyloftServiceConfig(application.preferences, process.env);
		this.#store = new SkyloftAuthStateStore(safeStorage, basePath);
		endpoint.createHandle<SignIn>(signInServiceName, this, signInMethods);
		log.info(veltoLogId(1_001_000_210), context, 'Skyloft service initialized', { config: this.#config });
	}

	#getPlugin(): Promise<OIDCPlugin> {
		// Assigned before anything is awaited, so callers at the same time get the same plugin.
		// The store gives nothing for a state that it can't read, and the plugin then starts
		// without tokens.
		this.#plugin ??= this.#store.getState().then(state => this.#createPlugin(state));
		return this.#plugin;
	}

	#createPlugin(serializedState?: string): OIDCPlugin {
		const logger = new EventEmitter();
		hookLoggerToVeltoLogWriter(logger, log.unbound, context);
		const plugin = createVeltoDBOIDCPlugin({
			logger,
			serializedState,
			// The plugin asks this before it starts a flow. Throwing keeps a token request in the
			// background from opening the browser. In a sign-in the field is set by then, as the
			// plugin is reached only after an await.
			allowedFlows: async () => {
				if (!this.#signIn) throw new Error('Auth flows are not allowed when sign in is not triggered by user');
				return ['auth-code'];
			},
			openBrowser: ({ url }) => this.#openExternal(url),
			redirectServerRequestHandler: request => {
				const { location } = request;
				oidcServerRequestHandler(
					{ productName: 'Gannet', productDocsLink: makerPage('/docs/gannet/') },
					{ ...request, location: location && this.#getPortalAddress({ fromURI: location }) },
				);
			},
			customFetch: async (url, options) => this.#send(url, options),
			renewAlone: renew => this.#store.renewAlone(renew),
		});
		// This is about the present user: a plugin that is signed out tells nothing any more.
		logger.on('veltodb-oidc-plugin:refresh-failed', () => {
			this.#currentUser = undefined;
			this.#endpoint.broadcast('skyloft-service-token-refresh-failed');
		});
		logger.on('veltodb-oidc-plugin:refresh-succeeded', () =>
			this.#endpoint.broadcast('skyloft-service-token-refreshed'),
		);
		// Nobody waits for the save, which is why `#save` catches its own errors.
		logger.on('veltodb-oidc-plugin:auth-attempt-succeeded', () => void this.#save(plugin));
		return plugin;
	}

	/** Keeps what a sign-in has given at once: old tokens are worth nothing from then on. */
	async #save(plugin: OIDCPlugin): Promise<void> {
		try {
			const state = await plugin.serialize();
			// If a sign-out has replaced the plugin during the serialization, writing now would
			// bring back the state that it deletes.
			if (plugin === (await this.#plugin)) await this.#store.setState(state);
		} catch (error) {
			const { stack } = error as Error;
			log.warn(veltoLogId(1_001_000_221), context, 'Failed to save auth state', { error: stack });
		}
	}

	#getPortalAddress(parameters: Record<string, string>): string {
		// Parameters of the same name are replaced, and others in the configured address stay.
		const url = new URL(this.#config.authPortalUrl);
		for (const [name, value] of Object.entries(parameters)) url.searchParams.set(name, value);
		return url.href;
	}

	async #openExternal(url: string): Promise<void> {
		const { browserCommandForOIDCAuth: command } = this.#application.preferences.getPreferences();
		// An emitter throws an `error` event that has no listener, so the empty one keeps a
		// failing command from ending the program.
		if (command) runBrowserCommand(command, url).on('error', () => {});
		else await openExternal(url);
	}

	/** Everything that this service sends goes through here. */
	async #send(url: string, options: RequestInit): Promise<Response> {
		// Taken anew for each request, since both the preference and the client can change while
		// the service lives.
		const { preferences, httpClient } = this.#application;
		throwIfNetworkTrafficDisabled(preferences);
		if (!httpClient) throw new Error('The proxy settings are unusable');
		return httpClient.fetch(url, options);
	}

	/**
	 * Sends a request to a path below the issuer and fails unless the answer is a success. The log
	 * gets the URL, while tokens travel in the body or in a header. `User-Agent` comes last, so
	 * callers can replace `Accept` but not that.
	 */
	async #ask(path: string, { headers, signal, ...request }: RequestInit): Promise<Response> {
		throwIfAborted(signal ?? undefined);
		const url = `${this.#config.skyloftLogin.issuer}${path}`;
		log.info(veltoLogId(1_001_000_299), context, 'Making an unauthenticated fetch', { url });
		try {
			const response = await this.#send(url, {
				...request,
				signal,
				headers: { Accept: 'application/json', ...headers, 'User-Agent': `${getAppName()}/${getAppVersion()}` },
			});
			await assertResponseOk(response);
			return response;
		} catch (error) {
			const err = (error as Error).message;
			log.info(veltoLogId(1_001_000_301), context, 'Fetch errored', { url, err });
			throw error;
		}
	}

	#askAboutToken(action: 'introspect' | 'revoke', token: string, token_type_hint: string, signal?: AbortSignal) {
		// Put into the URL by hand, so it needs encoding here; `URLSearchParams` does that for the
		// body.
		const clientId = encodeURIComponent(this.#config.skyloftLogin.clientId);
		const body = new URLSearchParams({ token, token_type_hint }).toString();
		const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
		return this.#ask(`/v1/${action}?client_id=${clientId}`, { method: 'POST', headers, body, signal });
	}

	async #requestToken({ signal, refused }: TokenRequest): Promise<string> {
		throwIfAborted(signal);
		throwIfNetworkTrafficDisabled(this.#application.preferences);
		const plugin = await this.#getPlugin();
		const { OIDC_HUMAN_CALLBACK: request } = plugin.veltoClientOptions.authMechanismProperties;
		const parameters = { idpInfo: this.#config.skyloftLogin, version: 1, timeoutContext: signal };
		const { accessToken, refreshToken } = await request(parameters);
		// Passing the refresh token makes the plugin renew instead of giving the same token again.
		// If A was refused and the plugin still holds A, it is renewed; if it holds B by now, B is
		// given as it is.
		return accessToken === refused ? (await request({ ...parameters, refreshToken })).accessToken : accessToken;
	}

	/** Nothing unless the user has signed in. */
	readonly getAccessToken = (request: TokenRequest = {}): Promise<string | undefined> =>
		this.#requestToken(request).catch(() => undefined);

	async getUserInfo({ signal }: Cancellable = {}): Promise<UserInfo> {
		throwIfAborted(signal);
		throwIfNetworkTrafficDisabled(this.#application.preferences);
		if (this.#currentUser) return this.#currentUser;
		// Kept from before the requests, to tell afterwards whether it is still the current one.
		const plugin = await this.#getPlugin();
		const headers = { Authorization: `Bearer ${(await this.getAccessToken({ signal })) ?? ''}` };
		const user = (await (await this.#ask('/v1/userinfo', { headers, signal })).json()) as UserInfo;
		// The user may have signed out meanwhile.
		if (plugin === (await this.#getPlugin())) this.#currentUser = user;
		return user;
	}

	/**
	 * Asks the provider whether the token is active, so a token revoked elsewhere counts as signed
	 * out. A signal that is aborted beforehand rejects; later failures, an unreachable provider
	 * among them, give false.
	 */
	async isAuthenticated({ signal }: Cancellable = {}): Promise<boolean> {
		throwIfAborted(signal);
		const token = await this.getAccessToken({ signal });
		if (!token) return false;
		try {
			const response = await this.#askAboutToken('introspect', token, 'access_token', signal);
			return ((await response.json()) as { active?: boolean }).active === true;
		} catch {
			return false;
		}
	}

	/** Windows that ask at the same time share one sign-in. */
	signIn({ signal }: Cancellable = {}): Promise<UserInfo> {
		// Cleared after success and failure alike, so that the next call starts anew and the
		// browser is off limits again. The signal of the call that starts the sign-in is the one
		// that counts.
		this.#signIn ??= this.#startSignIn(signal).finally(() => {
			this.#signIn = undefined;
		});
		return this.#signIn;
	}

	async #startSignIn(signal?: AbortSignal): Promise<UserInfo> {
		throwIfAborted(signal);
		const { preferences } = this.#application;
		throwIfNetworkTrafficDisabled(preferences);
		log.info(veltoLogId(1_001_000_218), context, 'Starting sign in');
		try {
			// Not `getAccessToken`, which would turn the reason for a failure into `undefined`.
			await this.#requestToken({ signal });
			const user = await this.getUserInfo({ signal });
			log.info(veltoLogId(1_001_000_219), context, 'Signed in successfully');
			const auid = getAuid(user);
			track('Skyloft Sign In Success', { auid });
			await preferences.savePreferences({ telemetrySkyloftUserId: auid });
			return user;
		} catch (error) {
			const { message, stack } = error as Error;
			track('Skyloft Sign In Error', { error: message });
			log.error(veltoLogId(1_001_000_220), context, 'Failed to sign in', { error: stack });
			throw error;
		}
	}

	/** Forgets the tokens whatever happens, and has the identity provider revoke them if it can be reached. */
	async signOut(): Promise<void> {
		const user = this.#currentUser;
		if (!user) throw new Error("Can't sign out if not signed in yet");
		const plugin = await this.#getPlugin();
		// Read before anything is deleted. The store is asked too, because another copy of the
		// program may have renewed the tokens since this one got its own.
		const tokens = [await plugin.serialize(), await this.#store.getState()].flatMap(readTokens);
		this.#currentUser = undefined;
		// Follows the line above without an await, so no other code sees the new plugin with the
		// old user. It starts without a state: reading the store would bring the old tokens back.
		this.#plugin = Promise.resolve(this.#createPlugin());
		// Late events of the old plugin must not clear the next user or reach the windows.
		plugin.logger.removeAllListeners();
		await plugin.destroy();
		await this.#store.setState(undefined);
		this.#endpoint.broadcast('skyloft-service-signed-out');
		this.#openExternal(this.#getPortalAddress({ signedOut: 'true' })).catch(() => {});
		track('Skyloft Sign Out', { auid: getAuid(user) });
		// The user is signed out here by now, so a failed revocation changes nothing. The map is
		// keyed by token: if memory and disk hold the same two tokens, four pairs become two
		// requests. They run side by side, each with its own time limit.
		await Promise.allSettled(
			Array.from(new Map(tokens), ([token, kind]) =>
				this.#askAboutToken('revoke', token, kind, AbortSignal.timeout(revocationTimeoutMS)),
			),
		);
	}
}

/** All tokens in a stored state, with their kinds. */
function readTokens(state?: string): [token: string, kind: string][] {
	try {
		// A set that has only an access token gives one pair, and no state gives none.
		const sets = state ? readTokenSets(state) : [];
		return sets.flatMap(set =>
			(['refresh_token', 'access_token'] as const).flatMap(kind => (set[kind] ? [[set[kind], kind] as const] : [])),
		);
	} catch {
		return []; // another version has written it
	}
}

/**
 * The same user always gets the same 64 hexadecimal digits, and telemetry never gets `sub` itself.
 */
const getAuid = ({ sub }: UserInfo) => createHash('sha256').update(sub).digest('hex');
