import { once } from 'node:events';
import http, { type Agent, type IncomingMessage } from 'node:http';
import https from 'node:https';
import { addAbortSignal, Readable } from 'node:stream';
import { raceWithAbort } from '@gannet/gannet-utils';
import type { ProxyOptions } from '../proxy-options';
import { createAgent, ProxyAgent } from './proxy-agent';

type Options = RequestInit & { agent?: Agent };

export interface AgentFetch {
	(url: string | URL, options?: Options): Promise<Response>;
	/** Opens the connections of all requests that don't bring an agent of their own. */
	agent: ProxyAgent;
}

/** A function like the global `fetch` whose requests go the way that the proxy options ask for. */
export function createFetch(source: ProxyAgent | ProxyOptions): AgentFetch {
	const agent = source instanceof ProxyAgent ? source : createAgent(source);
	const run = async (request: Request, { agent: given, signal }: Options) => {
		if (!given) await agent.initialize();
		return follow(request, given ?? agent, signal ?? undefined);
	};
	const fetch = async (url: string | URL, options: Options = {}) => {
		const answered = run(new Request(url, options), options);
		// an abort doesn't end a request that still waits for its connection
		return options.signal ? raceWithAbort(answered, options.signal) : answered;
	};
	return Object.assign(fetch, { agent });
}

const redirectCodes = [301, 302, 303, 307, 308];

/** The signal comes beside the request, whose own one no longer aborts when nobody holds the request. */
async function follow(
	request: Request,
	agent: Agent,
	signal: AbortSignal | undefined,
	redirectsLeft = 20,
): Promise<Response> {
	const body = request.body ? Buffer.from(await request.arrayBuffer()) : undefined;
	const response = await send(request, body, agent, signal);
	const location = response.headers.get('location');
	if (!location || !redirectCodes.includes(response.status) || request.redirect === 'manual') return response;

	await response.body?.cancel();
	if (request.redirect === 'error') throw new TypeError('The server leads elsewhere, which was not wanted');
	if (!redirectsLeft) throw new TypeError('The server leads elsewhere again and again');
	const url = new URL(location, request.url);
	const headers = new Headers(request.headers);
	if (url.origin !== new URL(request.url).origin) {
		for (const name of ['authorization', 'cookie']) headers.delete(name);
	}
	const { method, redirect } = request;
	const repeats = response.status >= 307 || method === 'GET' || method === 'HEAD';
	if (!repeats) headers.delete('content-type');
	const next = repeats ? { method, body } : { method: 'GET' };
	return follow(new Request(url, { ...next, headers, redirect }), agent, signal, redirectsLeft - 1);
}

async function send(
	{ method, url, headers }: Request,
	body: Buffer | undefined,
	agent: Agent,
	signal: AbortSignal | undefined,
) {
	const { request: open } = url.startsWith('https:') ? https : http;
	const outgoing = open(url, { method, headers: Object.fromEntries(headers), agent, signal });
	outgoing.on('error', () => {}); // once the answer has begun, its reader hears of an error
	outgoing.end(body);
	const [incoming] = (await once(outgoing, 'response')) as [IncomingMessage];
	if (signal) addAbortSignal(signal, incoming); // or the reader would only hear of a lost connection
	const { statusCode: status = 0, statusMessage: statusText, rawHeaders } = incoming;
	const received = new Headers();
	for (let index = 0; index < rawHeaders.length; index += 2) {
		received.append(rawHeaders[index] as string, rawHeaders[index + 1] as string);
	}
	const hasBody = method !== 'HEAD' && ![204, 205, 304].includes(status);
	if (!hasBody) incoming.resume();
	const content = hasBody ? (Readable.toWeb(incoming) as ReadableStream) : null;
	return new Response(content, { status, statusText, headers: received });
}
