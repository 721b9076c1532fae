import {
	allowInsecureRequests,
	type Configuration,
	type CustomFetch,
	customFetch,
	discovery,
	None,
} from 'openid-client';
import { errorString, innermostCause, VeltoDBOIDCError } from './errors';
import { validateSecureHTTPUrl } from './secure-url';

/** Asks an identity provider where it does what. */
export async function discover(issuer: string, clientId: string, fetch: CustomFetch): Promise<Configuration> {
	const execute = validateSecureHTTPUrl(issuer, 'issuer') === 'http-allowed' ? [allowInsecureRequests] : [];
	let config: Configuration;
	try {
		config = await discovery(new URL(issuer), clientId, undefined, None(), { [customFetch]: fetch, execute });
	} catch (cause) {
		const message = `Unable to fetch issuer metadata for ${JSON.stringify(issuer)}: ${errorString(innermostCause(cause))}`;
		throw new VeltoDBOIDCError(message, { codeName: 'IssuerMetadataDiscoveryFailed', cause });
	}
	const metadata = config.serverMetadata();
	for (const name of [
		'authorization_endpoint',
		'device_authorization_endpoint',
		'token_endpoint',
		'jwks_uri',
	] as const) {
		validateSecureHTTPUrl(metadata[name], name);
	}
	return config;
}
