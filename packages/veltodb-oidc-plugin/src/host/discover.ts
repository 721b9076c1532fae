import {
	allowInsecureRequests,
	type Configuration,
	type CustomFetch,
	customFetch,
	discovery,
	None,
} from 'openid-client';
import { messageOf, VeltoDBOIDCError } from './errors';
import { isLocalHTTPUrl } from './secure-url';

/** Asks an identity provider where it does what. */
export async function discover(issuer: string, clientId: string, fetch: CustomFetch): Promise<Configuration> {
	const execute = isLocalHTTPUrl(issuer, 'issuer') ? [allowInsecureRequests] : [];
	let config: Configuration;
	try {
		config = await discovery(new URL(issuer), clientId, undefined, None(), { [customFetch]: fetch, execute });
	} catch (cause) {
		const message = `Unable to fetch issuer metadata for ${JSON.stringify(issuer)}: ${messageOf(cause)}`;
		throw new VeltoDBOIDCError(message, { codeName: 'IssuerMetadataDiscoveryFailed', cause });
	}
	const metadata = config.serverMetadata();
	for (const name of [
		'authorization_endpoint',
		'device_authorization_endpoint',
		'token_endpoint',
		'jwks_uri',
	] as const) {
		if (metadata[name] !== undefined) isLocalHTTPUrl(metadata[name], name);
	}
	return config;
}
