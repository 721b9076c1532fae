import { createHash, generateKeyPairSync, randomUUID, sign } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';

/** A small OpenID provider. Whoever visits it is signed in at once, as the user that the test has set. */
export interface TestIdentityProvider {
	/** For `startDeployment`, with `userOf`. */
	issuer: string;
	clientId: string;
	/** The name of the token's user, as long as the token isn't refused. */
	userOf(token: string): string | undefined;
	/** Who signs in. Nobody: the provider says that access is denied. */
	user: string | undefined;
	/** Of access tokens, in seconds. */
	lifetime: number;
	/** What was asked for: "authorize", "device", or the grant type. */
	requests: string[];
	/** Every secret that the provider has given away. */
	secrets: Set<string>;
	/** May hold an answer back, or change it. */
	answer(request: string, fields: Record<string, unknown>): unknown;
	/** No token that was given until now is good any more. */
	refuseTokens(): void;
	close(): Promise<void>;
}

interface Grant {
	user: string;
	codeChallenge?: string;
	nonce?: string;
}

const clientId = 'gannet-test';
const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url');

export async function startIdentityProvider(): Promise<TestIdentityProvider> {
	const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 2048 });
	/** What codes and refresh tokens stand for. */
	const grants = new Map<string, Grant>();
	const accessTokens = new Map<string, string>();

	const server = createServer((request, response) => {
		serve(request, response).catch(error => response.writeHead(500).end(String(error)));
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	const issuer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

	const provider: TestIdentityProvider = {
		issuer,
		clientId,
		userOf: token => accessTokens.get(token),
		user: 'ann',
		lifetime: 3600,
		requests: [],
		secrets: new Set(),
		answer: (_, fields) => fields,
		refuseTokens: () => accessTokens.clear(),
		async close() {
			server.closeAllConnections();
			await new Promise(resolve => server.close(resolve));
		},
	};

	const makeSecret = (kind: string) => {
		const secret = `${kind}-${randomUUID()}`;
		provider.secrets.add(secret);
		return secret;
	};
	const remember = (kind: string, grant: Grant) => {
		const secret = makeSecret(kind);
		grants.set(secret, grant);
		return secret;
	};

	function makeTokens({ user, nonce }: Grant) {
		const accessToken = makeSecret('access');
		accessTokens.set(accessToken, user);
		const now = Math.floor(Date.now() / 1000);
		const claims = { iss: issuer, aud: clientId, sub: user, iat: now, exp: now + provider.lifetime, nonce };
		const content = `${encode({ alg: 'RS256' })}.${encode(claims)}`;
		const idToken = `${content}.${sign('sha256', Buffer.from(content), privateKey).toString('base64url')}`;
		provider.secrets.add(idToken);
		return {
			access_token: accessToken,
			id_token: idToken,
			refresh_token: remember('refresh', { user }),
			token_type: 'bearer',
			expires_in: provider.lifetime,
		};
	}

	function authorize({ searchParams }: URL): string {
		const target = new URL(searchParams.get('redirect_uri') ?? '');
		target.searchParams.set('state', searchParams.get('state') ?? '');
		const { user } = provider;
		if (user) {
			const codeChallenge = searchParams.get('code_challenge') ?? '';
			const nonce = searchParams.get('nonce') ?? undefined;
			target.searchParams.set('code', remember('code', { user, codeChallenge, nonce }));
		} else {
			target.searchParams.set('error', 'access_denied');
			target.searchParams.set('error_description', 'Nobody is there');
		}
		return target.href;
	}

	function exchange(form: URLSearchParams): object {
		const secret = form.get('code') ?? form.get('refresh_token') ?? form.get('device_code') ?? '';
		const grant = grants.get(secret);
		if (form.has('code')) grants.delete(secret); // a code is good for one time
		const verifier = form.get('code_verifier') ?? '';
		const isVerified = createHash('sha256').update(verifier).digest('base64url') === grant?.codeChallenge;
		if (!grant || (grant.codeChallenge && !isVerified)) {
			return { error: 'invalid_grant', error_description: 'The grant is not known' };
		}
		return makeTokens(grant);
	}

	async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
		const url = new URL(request.url ?? '/', issuer);
		const reply = async (name: string, given: object) => {
			provider.requests.push(name);
			const fields = (await provider.answer(name, { ...given })) as object;
			response.writeHead('error' in fields ? 400 : 200, { 'Content-Type': 'application/json' });
			response.end(JSON.stringify(fields));
		};
		if (url.pathname === '/authorize') {
			provider.requests.push('authorize');
			response.writeHead(302, { Location: authorize(url) }).end();
		} else if (url.pathname === '/device') {
			const deviceCode = remember('device', { user: provider.user ?? '' });
			const codes = { device_code: deviceCode, user_code: 'ABCD-EFGH', verification_uri: `${issuer}/activate` };
			await reply('device', { ...codes, expires_in: 60, interval: 0.01 });
		} else if (url.pathname === '/token') {
			const form = new URLSearchParams(await text(request));
			await reply(form.get('grant_type')?.replace(/.*:/, '') ?? '', exchange(form));
		} else if (url.pathname === '/account/login') {
			const target = url.searchParams.get('fromURI');
			response.writeHead(target ? 302 : 200, target ? { Location: target } : {}).end();
		} else if (url.pathname === '/v1/userinfo') {
			const user = provider.userOf(request.headers.authorization?.replace('Bearer ', '') ?? '');
			await reply('userinfo', user ? { sub: user, login: `${user}@example.com` } : { error: 'invalid_token' });
		} else if (url.pathname === '/v1/introspect') {
			const token = new URLSearchParams(await text(request)).get('token') ?? '';
			await reply('introspect', { active: accessTokens.has(token) });
		} else if (url.pathname === '/v1/revoke') {
			const token = new URLSearchParams(await text(request)).get('token') ?? '';
			accessTokens.delete(token);
			grants.delete(token);
			await reply('revoke', {});
		} else {
			await reply('discovery', {
				issuer,
				authorization_endpoint: `${issuer}/authorize`,
				device_authorization_endpoint: `${issuer}/device`,
				token_endpoint: `${issuer}/token`,
				jwks_uri: `${issuer}/keys`,
			});
		}
	}
	return provider;
}
