import { createQueue, raceWithAbort, throwIfAborted } from '@gannet/gannet-utils';
import type { Configuration } from 'openid-client';
import {
	allowsFallback,
	createDestroyedError,
	errorString,
	improveHTTPResponseBasedError,
	VeltoDBOIDCError,
} from './errors';
import { checkIdentity, type IdentityClaims } from './identity';
import { startTimer } from './long-timer';
import { ALL_AUTH_FLOW_TYPES, type AuthFlow, type Emit, type OIDCPluginOptions } from './options';
import {
	automaticRefreshTimeoutMS,
	getRefreshTokenId,
	getRemainingLifetime,
	getStableId,
	type TokenSet,
} from './token-set';

/** Which identity provider signs which user in. */
export interface ServerOIDCMetadata {
	issuer: string;
	clientId: string;
	requestScopes?: string[];
	username?: string;
}

/** What the driver gets. */
export interface CallbackResult {
	accessToken: string;
	/** Names the tokens, for when the server refuses them. The identity provider's own refresh token stays here. */
	refreshToken: string;
	expiresInSeconds: number;
}

/** The part that outlives the process. */
export interface StoredAuthState {
	id?: string;
	serverOIDCMetadata: ServerOIDCMetadata;
	currentTokenSet: { set?: TokenSet };
	lastIdTokenClaims?: IdentityClaims;
	discardingTokenSets?: string[];
	consent?: Consent;
}

/** Many identity providers give a refresh token only after the user was asked for consent, which is done once. */
type Consent = 'missing' | 'asked';

/** What all auth states of a plugin share. */
interface PluginContext {
	readonly options: OIDCPluginOptions;
	readonly destroyed: boolean;
	readonly emit: Emit;
	readonly fetch: (url: string, options: RequestInit) => Promise<Response>;
	serialize(): Promise<string>;
	/** What a stored state has for one of the auth states. */
	findStored(id: string, serializedState: string | undefined): StoredAuthState | undefined;
}

let authStateCount = 0;
let updateCount = 0;

/** Tokens with less than this many seconds left are renewed before they are used. */
const minLifetime = 300;

/** One user at one identity provider: their tokens, and how they come by new ones. */
export class AuthState {
	readonly id: string;
	currentAuthAttempt?: Promise<CallbackResult>;
	/** Ids of tokens that the server has refused, until the driver has got others. */
	readonly discardingTokenSets: string[];
	#tokenSet?: TokenSet;
	#updateId?: number;
	/** Who the first tokens were for. All later ones must be for the same user. */
	#lastIdTokenClaims?: IdentityClaims;
	readonly #enqueueRefresh = createQueue();
	#cancelTimer = () => {};
	#config?: Configuration;
	#consent?: Consent;

	constructor(
		private readonly plugin: PluginContext,
		readonly serverOIDCMetadata: ServerOIDCMetadata,
		stored?: StoredAuthState,
	) {
		this.id = stored?.id ?? `${Date.now().toString(32)}-${authStateCount++}`;
		this.discardingTokenSets = [...(stored?.discardingTokenSets ?? [])];
		this.#lastIdTokenClaims = stored?.lastIdTokenClaims;
		this.#consent = stored?.consent;
		if (stored?.currentTokenSet.set) this.updateStateWithTokenSet(stored.currentTokenSet.set);
	}

	/** Nothing while there are no tokens. */
	serialize(): StoredAuthState | undefined {
		const { id, serverOIDCMetadata, discardingTokenSets } = this;
		const lastIdTokenClaims = this.#lastIdTokenClaims;
		if (!this.#tokenSet) return undefined;
		const currentTokenSet = { set: this.#tokenSet };
		const consent = this.#consent;
		return { id, serverOIDCMetadata, currentTokenSet, lastIdTokenClaims, discardingTokenSets, consent };
	}

	destroy(): void {
		this.#cancelTimer();
	}

	/** Gives a token that is good for a while: the present one, a renewed one, or one for which the user has to sign in. */
	async initiateAuthAttempt(signal?: AbortSignal, forceRefreshOrReauth = false): Promise<CallbackResult> {
		const { options, emit } = this.plugin;
		const signals = [options.signal, signal].filter(given => given !== undefined);
		for (const given of signals) throwIfAborted(given);
		let result: CallbackResult;
		try {
			await this.#obtainTokens(AbortSignal.any(signals), forceRefreshOrReauth);
			result = this.#makeResult();
		} catch (thrown) {
			const error = await improveHTTPResponseBasedError(thrown);
			emit('auth-failed', { authStateId: this.id, error: errorString(error) });
			throw error;
		}
		const { refreshToken: tokenSetId } = result;
		const { token_type, refresh_token, expiresAt } = this.#tokenSet as TokenSet;
		// The server may have refused the new tokens while others still waited for them.
		const willRetry = !forceRefreshOrReauth && this.discardingTokenSets.includes(tokenSetId);
		emit('auth-succeeded', {
			authStateId: this.id,
			tokenType: token_type ?? null,
			refreshToken: getRefreshTokenId(refresh_token),
			expiresAt: expiresAt ? new Date(expiresAt * 1000).toISOString() : null,
			passIdTokenAsAccessToken: Boolean(options.passIdTokenAsAccessToken),
			tokenSetId,
			forceRefreshOrReauth,
			willRetryWithForceRefreshOrReauth: willRetry,
		});
		return willRetry ? this.initiateAuthAttempt(signal, true) : result;
	}

	/** The token that the server is shown. */
	get #shownToken(): string | undefined {
		return this.plugin.options.passIdTokenAsAccessToken ? this.#tokenSet?.id_token : this.#tokenSet?.access_token;
	}

	#makeResult(): CallbackResult {
		const accessToken = this.#shownToken;
		if (accessToken) {
			return { accessToken, refreshToken: getStableId(this.#tokenSet as TokenSet), expiresInSeconds: 0 };
		}
		if (this.plugin.options.passIdTokenAsAccessToken) {
			throw new VeltoDBOIDCError('Could not retrieve valid ID token', { codeName: 'IDTokenMissingFromTokenSet' });
		}
		throw new VeltoDBOIDCError('Could not retrieve valid access token', { codeName: 'AccessTokenMissingFromTokenSet' });
	}

	async #obtainTokens(signal: AbortSignal, isForced: boolean): Promise<void> {
		const { options, emit } = this.plugin;
		const skip = (reason: string) => emit('skip-auth-attempt', { authStateId: this.id, reason });
		const lifetime = getRemainingLifetime(this.#tokenSet, options.passIdTokenAsAccessToken);
		if (!isForced && lifetime > minLifetime) return skip('not-expired');
		const isRefused = this.#tokenSet && this.discardingTokenSets.includes(getStableId(this.#tokenSet));
		const refused = isRefused ? this.#shownToken : undefined;
		// An identity provider may answer with the same token again.
		if ((await raceWithAbort(this.#tryRefresh(), signal)) && this.#shownToken !== refused)
			return skip('refresh-succeeded');
		if (this.plugin.destroyed) throw createDestroyedError();
		this.#tokenSet = undefined;

		const allowedFlows = await this.#getAllowedFlows(signal);
		let failure: unknown;
		for (const flow of ALL_AUTH_FLOW_TYPES.filter(name => allowedFlows.includes(name))) {
			emit('auth-attempt-started', { authStateId: this.id, flow });
			try {
				const { flows } = await import('./flows');
				const getOIDCClientConfiguration = () => this.#getOIDCClientConfiguration();
				const asksForConsent = this.#consent === 'missing';
				const set = await flows[flow]({ getOIDCClientConfiguration, options, emit, signal, asksForConsent });
				if (!set.refresh_token) this.#consent = this.#consent ? 'asked' : 'missing';
				this.updateStateWithTokenSet(set);
				return emit('auth-attempt-succeeded', { authStateId: this.id });
			} catch (error) {
				emit('auth-attempt-failed', { authStateId: this.id, error: errorString(error) });
				throwIfAborted(signal);
				if (!allowsFallback(error)) throw error;
				failure = error;
			}
		}
		if (failure) throw failure;
	}

	async #getAllowedFlows(signal: AbortSignal): Promise<readonly AuthFlow[]> {
		const { allowedFlows = ['auth-code'], openBrowser, notifyDeviceFlow } = this.plugin.options;
		const isFunction = typeof allowedFlows === 'function';
		const allowed = isFunction ? await raceWithAbort(allowedFlows({ signal }), signal) : allowedFlows;
		return allowed.filter(flow => (flow === 'auth-code' ? openBrowser !== false : notifyDeviceFlow));
	}

	/** Makes the tokens the current ones, if they are for the same user, and has them renewed in time. */
	updateStateWithTokenSet(set: TokenSet): void {
		const { emit, destroyed, options } = this.plugin;
		if (destroyed) throw createDestroyedError();
		const claims = checkIdentity(set, this.#lastIdTokenClaims);
		if ('noIdToken' in claims) emit('missing-id-token');
		this.#lastIdTokenClaims = claims;

		this.#updateId = updateCount++;
		const timerDuration = automaticRefreshTimeoutMS(set, options.passIdTokenAsAccessToken);
		this.#cancelTimer();
		if (timerDuration !== undefined) {
			this.#cancelTimer = startTimer(() => void this.#tryRefresh(), timerDuration);
		}
		this.#tokenSet = set;
		emit('state-updated', { updateId: this.#updateId, timerDuration, tokenSetId: getStableId(set) });
	}

	/** Renews the present tokens. True when there are others in the end, whoever has come by them. */
	#tryRefresh(): Promise<boolean> {
		const set = this.#tokenSet;
		const updateId = this.#updateId;
		return this.#enqueueRefresh(() => set !== undefined && this.#renew(set, updateId));
	}

	async #renew(set: TokenSet, triggeringUpdateId: number | undefined): Promise<boolean> {
		const { emit } = this.plugin;
		const refreshToken = getRefreshTokenId(set.refresh_token);
		if (this.#tokenSet !== set) {
			const actualRefreshToken = getRefreshTokenId(this.#tokenSet?.refresh_token);
			emit('refresh-skipped', { triggeringUpdateId, expectedRefreshToken: refreshToken, actualRefreshToken });
			return this.#tokenSet !== undefined;
		}
		this.#cancelTimer();
		const event = { triggeringUpdateId, refreshToken };
		emit('refresh-started', event);
		if (!set.refresh_token) return false;
		try {
			const [{ refresh }, { config }] = await Promise.all([import('./flows'), this.#getOIDCClientConfiguration()]);
			const { renewAlone = async renew => void (await renew()) } = this.plugin.options;
			await renewAlone(async storedState => {
				if (this.plugin.destroyed) throw createDestroyedError();
				const latest = this.#findLatest(set, storedState);
				let next = latest;
				if (getStableId(latest) === getStableId(set) || !this.#isGood(latest)) {
					const renewed = await refresh(config, latest.refresh_token as string);
					// Without a new refresh token the old one stays good.
					next = { ...renewed, refresh_token: renewed.refresh_token ?? latest.refresh_token };
				}
				if (this.plugin.destroyed) throw createDestroyedError();
				emit('refresh-succeeded', event);
				this.updateStateWithTokenSet(next);
				return next === latest ? undefined : this.plugin.serialize();
			});
			return true;
		} catch (error) {
			emit('refresh-failed', { error: errorString(await improveHTTPResponseBasedError(error)), ...event });
			return false;
		}
	}

	/** The same tokens, or those that somebody else has got for them. */
	#findLatest(set: TokenSet, storedState: string | undefined): TokenSet {
		const stored = this.plugin.findStored(this.id, storedState)?.currentTokenSet.set;
		return stored?.refresh_token && (stored.obtainedAt ?? 0) >= (set.obtainedAt ?? 0) ? stored : set;
	}

	#isGood(set: TokenSet): boolean {
		const lifetime = getRemainingLifetime(set, this.plugin.options.passIdTokenAsAccessToken);
		return lifetime > minLifetime && !this.discardingTokenSets.includes(getStableId(set));
	}

	/** What speaks with the identity provider. The library behind it is large, and most connections never need it. */
	async #getOIDCClientConfiguration() {
		const { discover } = await import('./discover');
		const { issuer, clientId, requestScopes = [] } = this.serverOIDCMetadata;
		this.#config ??= await discover(issuer, clientId, this.plugin.fetch);
		const { scopes_supported: supported } = this.#config.serverMetadata();
		const defaults = ['openid', 'offline_access'].filter(
			scope => !Array.isArray(supported) || supported.includes(scope),
		);
		return { config: this.#config, scope: [...new Set([...defaults, ...requestScopes])].join(' ') };
	}
}
