import { buildSettings, makerDomain, messagingHost } from '@gannet/gannet-build-settings';
import type { MainApplication } from './application';

/** The cloud console in its three stages, and the update service. */
const hosts = ['cloud', 'cloud-dev', 'cloud-qa', 'gannet'].map(name => `${name}.${makerDomain}`);

/** The widget for feedback, which is a script in the page: an isolated edition lets none in. */
const widgetHosts = buildSettings.FERRULE_ISOLATED === 'true' ? [] : [messagingHost];

/** What a browser says about the page that asks. The services would refuse a page that isn't theirs. */
const headersAboutThePage = [
	'sec-fetch-site',
	'sec-fetch-mode',
	'sec-fetch-user',
	'sec-fetch-dest',
	'sec-purpose',
	'service-worker-navigation-preload',
	'origin',
	'access-control-request-headers',
	'access-control-request-method',
];

/** Let any page read the answer, which here is always one of ours. */
const permissions = {
	'access-control-allow-origin': '*',
	'access-control-allow-headers': '*',
	'access-control-allow-methods': '*',
	'access-control-allow-credentials': 'true',
};

/** Lets the windows ask the maker's services, the way that the user's proxy settings say. */
export function setupCloudRequests(application: MainApplication) {
	async function answer(request: Request) {
		const { preferences, httpClient } = application;
		if (!preferences.getPreferences().networkTraffic) throw new Error('Network traffic is switched off');
		if (!httpClient) throw new Error('The proxy settings are unusable');
		const { url, method } = request;
		const headers = new Headers(request.headers);
		for (const name of headersAboutThePage) headers.delete(name);
		const body = request.body ? await request.arrayBuffer() : undefined;
		const response = await httpClient.fetch(url, { method, headers, body });

		const answerHeaders = new Headers(response.headers);
		for (const name of ['access-control-expose-headers', 'access-control-max-age']) answerHeaders.delete(name);
		for (const [name, value] of Object.entries(permissions)) answerHeaders.set(name, value);
		// Before it asks, the browser wants to know whether it may. The services don't always know the question.
		const isQuestion = method === 'OPTIONS';
		return new Response(isQuestion ? null : response.body, {
			status: isQuestion ? 200 : response.status,
			headers: answerHeaders,
		});
	}
	application.runtime.outsideAccess = { hosts: [...hosts, ...widgetHosts], scriptHosts: widgetHosts, answer };
}
