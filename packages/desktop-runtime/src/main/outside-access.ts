import createDebug from 'debug';
import type { Browser } from './browser';

const debug = createDebug('veltodb-gannet:desktop-runtime');

/** The hosts outside that pages may ask. The browser reaches none itself: the main process asks them in its place. */
export interface OutsideAccess {
	hosts: string[];
	/** Those of them whose scripts may run in a page. */
	scriptHosts?: string[];
	/** Those of them whose pictures a page may show. */
	imageHosts?: string[];
	answer(request: Request): Promise<Response>;
}

/** A request of a page that the browser holds until it is told the answer. */
export interface HeldRequest {
	requestId: string;
	request: { url: string; method: string; headers: Record<string, string>; postDataEntries?: { bytes?: string }[] };
}

/** Makes the browser hold what a page asks of the hosts. */
export const holdRequests = (send: Browser['send'], { hosts }: OutsideAccess) =>
	send('Fetch.enable', { patterns: hosts.map(host => ({ urlPattern: `*://${host}/*` })) });

export async function answerHeldRequest(
	send: Browser['send'],
	{ requestId, request }: HeldRequest,
	access: OutsideAccess,
) {
	const { url, method, headers, postDataEntries = [] } = request;
	const sent = Buffer.concat(postDataEntries.map(({ bytes = '' }) => Buffer.from(bytes, 'base64')));
	try {
		const answer = await access.answer(new Request(url, { method, headers, body: sent.length ? sent : undefined }));
		await send('Fetch.fulfillRequest', {
			requestId,
			responseCode: answer.status,
			responseHeaders: [...answer.headers].map(([name, value]) => ({ name, value })),
			body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
		});
	} catch (error) {
		debug(`No answer for a page from ${new URL(url).host}`, error);
		await send('Fetch.failRequest', { requestId, errorReason: 'Failed' }).catch(() => {}); // the page is gone
	}
}
