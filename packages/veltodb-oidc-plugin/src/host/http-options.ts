import { once } from 'node:events';
import http, { type IncomingMessage } from 'node:http';
import https, { type AgentOptions } from 'node:https';
import { text } from 'node:stream/consumers';
import { raceWithAbort } from '@gannet/gannet-utils';

/** Settings of the connection and its TLS, or an agent that opens it. */
interface HttpOptions extends AgentOptions {
	agent?: http.Agent;
	headers?: Record<string, string>;
}

/** The same for all requests, or by address. */
export type CustomHttpOptions = HttpOptions | ((url: string, options: object) => HttpOptions);

/** Asks as `fetch` does, but with options that it doesn't know. */
export async function fetchWithHttpOptions(url: string, request: RequestInit, custom: CustomHttpOptions) {
	const httpOptions = typeof custom === 'function' ? custom(url, {}) : custom;
	const { request: open } = url.startsWith('https:') ? https : http;
	const outgoing = open(url, {
		agent: false, // a connection for this request alone
		method: request.method,
		signal: request.signal ?? undefined,
		...httpOptions,
		headers: { ...Object.fromEntries(new Headers(request.headers)), ...httpOptions.headers },
	});
	outgoing.on('error', () => {}); // once the answer has begun, its reader hears of an error
	outgoing.end(request.body?.toString());
	const answered = once(outgoing, 'response');
	// an abort doesn't end a request whose agent still connects
	const [response] = (await (request.signal ? raceWithAbort(answered, request.signal) : answered)) as [IncomingMessage];
	const { statusCode: status, statusMessage: statusText } = response;
	const headers = Object.entries(response.headers).map(([name, value]): [string, string] => [name, String(value)]);
	return new Response((await text(response)) || null, { status, statusText, headers });
}
