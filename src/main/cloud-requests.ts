import { buildSettings, makerDomain, messagingHost } from '@gannet/gannet-build-settings';
import { getSkyloftServiceConfig, signedRequestHeader } from '@gannet/skyloft-service';
import type { MainApplication } from './application';

/** The cloud console in its three stages, and the update service. */
const hosts = ['cloud', 'cloud-dev', 'cloud-qa', 'gannet'].map(name => `${name}.${makerDomain}`);

const isIsolated = buildSettings.FERRULE_ISOLATED === 'true';
/** The widget for feedback, which is a script in the page: an isolated edition lets none in. */
const widgetHosts = isIsolated ? [] : [messagingHost];
const mapHosts = isIsolated ? [] : [`gannet.${makerDomain}`];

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

/**
 * Lets the windows ask the maker's services, the way that the user's proxy settings say. The user's token is added here, for
 * the addresses that are meant to get it, and no page ever has it.
 */
export function setupCloudRequests(
	application: MainApplication,
	getAccessToken: (request?: { refused?: string }) => Promise<string | undefined> = async () => undefined,
) {
	const { cloudBaseUrl, skyloftApiBaseUrl } = getSkyloftServiceConfig(application.preferences, process.env);
	const signedBases = [cloudBaseUrl, skyloftApiBaseUrl].filter(base => URL.canParse(base)).map(base => new URL(base));
	const isSigned = ({ url, headers }: Request) =>
		headers.has(signedRequestHeader) && signedBases.some(({ origin }) => origin === new URL(url).origin);

	async function sendSigned(headers: Headers, send: () => Promise<Response>): Promise<Response> {
		const token = await getAccessToken();
		headers.set('authorization', `Bearer ${token ?? ''}`);
		const response = await send();
		if (response.status !== 401 || !token) return response;
		// It was revoked before its time.
		const renewed = await getAccessToken({ refused: token });
		if (!renewed) return response;
		await response.body?.cancel();
		headers.set('authorization', `Bearer ${renewed}`);
		return send();
	}

	async function answer(request: Request) {
		const { preferences, httpClient } = application;
		if (!preferences.getPreferences().networkTraffic) throw new Error('Network traffic is switched off');
		if (!httpClient) throw new Error('The proxy settings are unusable');
		const { url, method } = request;
		const headers = new Headers(request.headers);
		for (const name of [...headersAboutThePage, signedRequestHeader]) headers.delete(name);
		const body = request.body ? await request.arrayBuffer() : undefined;
		const send = () => httpClient.fetch(url, { method, headers, body });
		if (isSigned(request)) headers.set('user-agent', `${application.runtime.name}/${application.runtime.version}`);
		const response = await (isSigned(request) ? sendSigned(headers, send) : send());

		const answerHeaders = new Headers(response.headers);
		for (const name of ['access-control-expose-headers', 'access-control-max-age']) answerHeaders.delete(name);
		for (const [name, value] of Object.entries(permissions)) answerHeaders.set(name, value);
		// The browser's question whether it may ask is answered here: the services don't always know it.
		const isQuestion = method === 'OPTIONS';
		return new Response(isQuestion ? null : response.body, {
			status: isQuestion ? 200 : response.status,
			headers: answerHeaders,
		});
	}
	application.runtime.outsideAccess = {
		hosts: [...new Set([...hosts, ...signedBases.map(({ host }) => host), ...widgetHosts])],
		scriptHosts: widgetHosts,
		imageHosts: mapHosts,
		answer,
	};
}
