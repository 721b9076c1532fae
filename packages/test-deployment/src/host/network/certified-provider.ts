import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';

/**
 * An OpenID provider that keeps to the standard in everything: it gives a refresh token only to whoever asks for consent, and
 * revokes all tokens of a sign-in when one of them is used twice.
 */
export interface CertifiedProvider {
	/** For `startDeployment`, with `userOf`. */
	issuer: string;
	clientId: string;
	userOf(token: string): Promise<string | undefined>;
	/** The prompts that sign-ins have asked for; an empty text stands for none. */
	prompts: string[];
	/** How often tokens were renewed. */
	renewals(): number;
	/** A browser, in which "ann" signs in and agrees to everything. */
	browse(url: string): Promise<void>;
	close(): Promise<void>;
}

const clientId = 'gannet-test';

/** Access tokens last for so many seconds. */
export async function startCertifiedProvider(lifetime = 3600): Promise<CertifiedProvider> {
	const server = createServer((request, response) => {
		serve(request, response).catch(error => response.writeHead(500).end(String(error)));
	});
	await once(server.listen(0, '127.0.0.1'), 'listening');
	const issuer = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
	const { default: Provider } = await import('oidc-provider'); // it talks as soon as it is loaded
	const prompts: string[] = [];
	let renewals = 0;
	const provider = new Provider(issuer, {
		clients: [
			{
				client_id: clientId,
				application_type: 'native',
				token_endpoint_auth_method: 'none',
				redirect_uris: ['http://localhost/redirect'],
				grant_types: ['authorization_code', 'refresh_token'],
			},
		],
		cookies: { keys: ['only for tests'] },
		features: { devInteractions: { enabled: false } },
		findAccount: (_: unknown, accountId: string) => ({ accountId, claims: () => ({ sub: accountId }) }),
		interactions: { url: (_: unknown, { uid }: { uid: string }) => `/interaction/${uid}` },
		ttl: {
			// each ends earlier than the one before, as towards the end of a session
			AccessToken: () => lifetime - 10 * renewals,
			Grant: 86_400,
			IdToken: lifetime,
			Interaction: 600,
			RefreshToken: 86_400,
			Session: 600,
		},
	});
	provider.on('refresh_token.consumed', () => renewals++);
	const answer = provider.callback();

	async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
		const { pathname, searchParams } = new URL(request.url ?? '/', issuer);
		if (pathname === '/auth') prompts.push(searchParams.get('prompt') ?? '');
		if (!pathname.startsWith('/interaction/')) return answer(request, response);
		const { prompt, params, session } = await provider.interactionDetails(request, response);
		if (prompt.name === 'login') {
			return provider.interactionFinished(request, response, { login: { accountId: 'ann' } });
		}
		const grant = new provider.Grant({ accountId: session?.accountId ?? 'ann', clientId: params.client_id });
		grant.addOIDCScope(String(params.scope));
		const consent = { grantId: await grant.save() };
		await provider.interactionFinished(request, response, { consent }, { mergeWithLastSubmission: true });
	}

	return {
		issuer,
		clientId,
		userOf: async token => (await provider.AccessToken.find(token))?.accountId,
		prompts,
		renewals: () => renewals,
		browse: url => browse(url),
		async close() {
			server.closeAllConnections();
			await new Promise(resolve => server.close(resolve));
		},
	};
}

/** Follows where it is led to, with the cookies that it gets on the way. */
async function browse(start: string): Promise<void> {
	const cookies = new Map<string, string>();
	let url: string | undefined = start;
	while (url) {
		const cookie = Array.from(cookies, pair => pair.join('=')).join('; ');
		const response: Response = await fetch(url, { redirect: 'manual', headers: { cookie } });
		for (const line of response.headers.getSetCookie()) {
			const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? [];
			cookies.set(name, value);
		}
		const location: string | null = response.headers.get('location');
		url = location ? new URL(location, url).href : undefined;
	}
}
