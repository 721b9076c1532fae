/*
 * Answers the driver's requests for a token, keeping one `AuthState` for each distinct set of
 * server metadata and user name. A request is checked, led to its state, and then joins the
 * attempt that runs there or starts one. The states get the plugin itself, through which they can
 * reach its options, `emit` and `fetch`. `serialize` writes all states to one text, from which the
 * constructor of a later plugin restores them.
 */
import { EventEmitter } from 'node:events';
import { AuthState, type CallbackResult, type ServerOIDCMetadata, type StoredAuthState } from './auth-state';
import { createDestroyedError, errorString, VeltoDBOIDCError } from './errors';
import { limitAnswer } from './limit-answer';
import type { OIDCPluginOptions } from './options';
import { validateSecureHTTPUrl } from './secure-url';
import type { TokenSet } from './token-set';

/** What the driver asks a token with. */
export interface CallbackParams {
	version: number;
	/** What the server says of its identity provider. */
	idpInfo?: Omit<ServerOIDCMetadata, 'username'>;
	username?: string;
	/** Names the tokens that the server has refused. */
	refreshToken?: string;
	timeoutContext?: AbortSignal;
}

/** Signs the user in for the clients that are made with `veltoClientOptions`. */
export interface OIDCPlugin {
	readonly veltoClientOptions: {
		authMechanismProperties: { OIDC_HUMAN_CALLBACK(params: CallbackParams): Promise<CallbackResult> };
	};
	/** Hears of every step; the names begin with "veltodb-oidc-plugin:". */
	readonly logger: EventEmitter;
	/** The tokens, for the next plugin. */
	serialize(): Promise<string>;
	/** No token is given or renewed any more. */
	destroy(): Promise<void>;
}

export const createVeltoDBOIDCPlugin = (options: OIDCPluginOptions): OIDCPlugin => new VeltoDBOIDCPluginImpl(options);

/**
 * Written by `serialize` and demanded by `parseState`. Raising it makes all text stored before
 * unreadable.
 */
const stateVersion = 1;

class VeltoDBOIDCPluginImpl implements OIDCPlugin {
	readonly logger: EventEmitter;
	readonly veltoClientOptions = {
		authMechanismProperties: { OIDC_HUMAN_CALLBACK: (params: CallbackParams) => this.#requestToken(params) },
	};
	destroyed = false;
	/** By what the server says of the identity provider, and the user's name. */
	readonly #mapIdpToAuthState = new Map<string, AuthState>();

	constructor(readonly options: OIDCPluginOptions) {
		this.logger = options.logger ?? new EventEmitter();
		// Has to follow the line above, since a failure in here is emitted through `logger`.
		if (options.serializedState) this.#deserialize(options.serializedState);
	}

	readonly emit = (event: string, payload?: object): void => {
		// Thanks to the prefix no event is named plain "error", which an `EventEmitter` throws
		// when nobody listens.
		this.logger.emit(`veltodb-oidc-plugin:${event}`, payload);
	};

	readonly fetch = async (url: string, options: RequestInit): Promise<Response> => {
		this.emit('outbound-http-request', { url });
		try {
			const response = limitAnswer(await this.#doFetch(url, options));
			const { status, statusText } = response;
			// Comes for every status, 400 as well, and before the caller reads the body. If that
			// reading fails, no event is emitted here.
			this.emit('outbound-http-request-completed', { url, status, statusText });
			return response;
		} catch (error) {
			this.emit('outbound-http-request-failed', { url, error: errorString(error) });
			throw error;
		}
	};

	async #doFetch(url: string, options: RequestInit): Promise<Response> {
		const { customFetch, customHttpOptions } = this.options;
		if (customFetch) return customFetch(url, options);
		if (!customHttpOptions) return fetch(url, options);
		// Loaded only when these options are used.
		const { fetchWithHttpOptions } = await import('./http-options');
		return fetchWithHttpOptions(url, options, customHttpOptions);
	}

	async serialize(): Promise<string> {
		const states = Array.from(this.#mapIdpToAuthState, ([key, state]) => [key, state.serialize()]);
		// States without anything to store are left out.
		const state = states.filter(([, stored]) => stored);
		return Buffer.from(JSON.stringify({ oidcPluginStateVersion: stateVersion, state })).toString('base64');
	}

	/**
	 * Looks by the id of a state, not by its key in the map. Text that is absent or can't be read
	 * counts as nothing found, so the caller needs no error handling.
	 */
	findStored(id: string, serializedState: string | undefined): StoredAuthState | undefined {
		try {
			const states = serializedState ? parseState(serializedState) : [];
			return states.map(([, stored]) => stored).find(stored => stored.id === id);
		} catch {
			return undefined;
		}
	}

	#deserialize(text: string): void {
		try {
			for (const [key, stored] of parseState(text)) {
				// Entries before a broken one stay in the map when the failure is tolerated.
				this.#mapIdpToAuthState.set(key, new AuthState(this, stored.serverOIDCMetadata, stored));
			}
		} catch (error) {
			this.emit('deserialization-failed', { error: errorString(error) });
			if (!this.options.throwOnIncompatibleSerializedState) return;
			// The constructor is about to throw, so its caller gets no plugin to destroy, and the
			// states made so far must be ended here.
			for (const state of this.#mapIdpToAuthState.values()) state.destroy();
			throw error;
		}
	}

	async destroy(): Promise<void> {
		// Set first, so that new requests are turned down. The map is kept, and `serialize` still
		// works afterwards.
		this.destroyed = true;
		for (const state of this.#mapIdpToAuthState.values()) state.destroy();
		this.emit('destroyed');
	}

	async #requestToken(params: CallbackParams): Promise<CallbackResult> {
		this.emit('received-server-params', { params });
		const { version, idpInfo, username, refreshToken, timeoutContext } = params;
		if (version !== 1) {
			throw new VeltoDBOIDCError(`OIDC VeltoDB driver protocol mismatch: unknown version ${version}`, {
				codeName: 'ProtocolVersionMismatch',
			});
		}
		if (this.destroyed) throw createDestroyedError();
		if (!idpInfo) throw new VeltoDBOIDCError('No IdP information provided', { codeName: 'IdPInfoMissing' });
		const state = this.#getAuthState({ ...idpInfo, username });
		const { issuer, clientId, requestScopes } = idpInfo;
		// A function because it is evaluated twice, and whether an attempt runs differs between
		// start and end.
		const describe = () => ({
			authStateId: state.id,
			isCurrentAuthAttemptSet: state.currentAuthAttempt !== undefined,
			tokenSetId: refreshToken,
			username,
			issuer,
			clientId,
			requestScopes,
		});

		this.emit('request-token-started', describe());
		const { discardingTokenSets } = state;
		if (refreshToken) {
			// Entered before an attempt is joined or started, so that a running one can see it
			// too.
			discardingTokenSets.push(refreshToken);
			this.emit('discarding-token-set', { tokenSetId: refreshToken });
		}
		try {
			// Nothing is awaited before this, so two requests can't both find it empty. Only the
			// `timeoutContext` of the request that starts the attempt is passed on. When it
			// settles, the field is cleared and the next request starts afresh.
			state.currentAuthAttempt ??= state.initiateAuthAttempt(timeoutContext).finally(() => {
				state.currentAuthAttempt = undefined;
			});
			return await state.currentAuthAttempt;
		} finally {
			this.emit('request-token-ended', describe());
			// Removes one entry only. If two requests name "a", the list is ["a", "a"], and after
			// the first ends the other still keeps "a" from being given.
			if (refreshToken) discardingTokenSets.splice(discardingTokenSets.indexOf(refreshToken), 1);
		}
	}

	#getAuthState(metadata: ServerOIDCMetadata): AuthState {
		const { issuer, clientId } = metadata;
		if (typeof issuer !== 'string') throw new VeltoDBOIDCError("'issuer' is missing", { codeName: 'MissingIssuer' });
		validateSecureHTTPUrl(issuer, 'issuer');
		if (!clientId) {
			throw new VeltoDBOIDCError('No clientId passed in server OIDC metadata object', { codeName: 'MissingClientId' });
		}
		// Sorted, so the order of the fields doesn't matter. `JSON.stringify` drops undefined
		// values, so an undefined `username` gives the same key as none.
		const key = JSON.stringify(Object.fromEntries(Object.entries(metadata).sort()));
		const state = this.#mapIdpToAuthState.get(key) ?? new AuthState(this, metadata);
		this.#mapIdpToAuthState.set(key, state);
		return state;
	}
}

/** The tokens in what `serialize` has given, for whoever has to revoke them. */
export const readTokenSets = (serializedState: string): TokenSet[] =>
	parseState(serializedState)
		.map(([, { currentTokenSet }]) => currentTokenSet.set)
		.filter(set => set !== undefined);

/**
 * Checks the version but not the shape of the entries, so callers must expect a broken one to
 * throw when it is used.
 */
function parseState(text: string): [key: string, state: StoredAuthState][] {
	let stored: { oidcPluginStateVersion?: unknown; state: [string, StoredAuthState][] };
	try {
		// Decoding base64 doesn't throw on foreign characters, so damaged text shows itself only
		// in the parser.
		stored = JSON.parse(Buffer.from(text, 'base64').toString());
	} catch {
		// The parser's message quotes the text, which holds tokens.
		throw new VeltoDBOIDCError('Stored OIDC data could not be deserialized: it is not valid JSON', {
			codeName: 'DeserializeFormatMismatch',
		});
	}
	const { oidcPluginStateVersion: version, state } = stored;
	if (version !== stateVersion) {
		const found = `got ${JSON.stringify(version)}, expected ${stateVersion}`;
		throw new VeltoDBOIDCError(`Stored OIDC data could not be deserialized because of a version mismatch (${found})`, {
			codeName: 'DeserializeVersionMismatch',
		});
	}
	return state;
}
