import { createHash, randomBytes } from 'node:crypto';
import type { IDToken, TokenEndpointResponse, TokenEndpointResponseHelpers } from 'openid-client';

/** What an identity provider has given for a sign-in. It is stored as it is. */
export interface TokenSet {
	access_token?: string;
	id_token?: string;
	refresh_token?: string;
	token_type?: string;
	/** Those of the ID token, checked. */
	claims?: Pick<IDToken, 'aud' | 'sub' | 'exp'>;
	/** Seconds since the epoch. */
	expiresAt?: number;
	/** Milliseconds since the epoch: later tokens may well expire earlier. */
	obtainedAt?: number;
	[field: string]: unknown;
}

export const toTokenSet = (response: TokenEndpointResponse & TokenEndpointResponseHelpers): TokenSet => {
	const lifetime = response.expiresIn();
	const expiresAt = lifetime ? Math.floor(Date.now() / 1000) + lifetime : undefined;
	return { ...response, claims: response.claims(), expiresAt, obtainedAt: Date.now() };
};

/** Names a token set without telling anything of it. */
export function getStableId({ access_token, id_token, refresh_token, token_type, expiresAt }: TokenSet): string {
	const content = { access_token, id_token, refresh_token, token_type, expires_at: expiresAt };
	return createHash('sha256').update(JSON.stringify(content)).digest('hex');
}

const salt = randomBytes(16);

/** Tells refresh tokens apart in the log of one run. */
export const getRefreshTokenId = (token: string | undefined): string | null =>
	token ? `debugid:${createHash('sha256').update(salt).update(token).digest('hex')}` : null;

/** Seconds until the token that the server gets to see expires; 0 when nobody knows. */
export function getRemainingLifetime(set: TokenSet | undefined, passIdTokenAsAccessToken = false, now = Date.now()) {
	const expiry = (passIdTokenAsAccessToken && set?.claims?.exp) || set?.expiresAt || 0;
	return Math.max(0, expiry - now / 1000);
}

/** How long to wait before the tokens are renewed, in milliseconds. Nothing for those that can't be or are about to end. */
export function automaticRefreshTimeoutMS(set: TokenSet, passIdTokenAsAccessToken = false, now = Date.now()) {
	const lifetime = getRemainingLifetime(set, passIdTokenAsAccessToken, now);
	if (!set.refresh_token || lifetime < 60) return undefined;
	return 1000 * Math.max(lifetime - 300, lifetime / 2);
}
