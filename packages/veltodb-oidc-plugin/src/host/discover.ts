/*
 * Looks up an identity provider's metadata through `discovery` and returns the resulting client
 * configuration. The issuer is checked before the first request and the endpoints it names are
 * checked afterwards, so a caller gets a configuration only once both checks have passed.
 */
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

const longestSilence = 10; // seconds

/** Asks an identity provider where it does what. */
export async function discover(issuer: string, clientId: string, fetch: CustomFetch): Promise<Configuration> {
	// The library refuses plain HTTP by default, so this permission is passed only for an issuer
	// that the check allows to use it.
	const execute = validateSecureHTTPUrl(issuer, 'issuer') === 'http-allowed' ? [allowInsecureRequests] : [];
	let config: Configuration;
	try {
		const options = { [customFetch]: fetch, execute, timeout: longestSilence };
		config = await discovery(new URL(issuer), clientId, undefined, None(), options);
	} catch (cause) {
		// The library may wrap a timeout, so its name is looked for on the innermost cause.
		const reason = innermostCause(cause);
		const message =
			(reason as Error).name === 'TimeoutError'
				? `The identity provider ${issuer} didn't answer within ${longestSilence} seconds. Is there a network?`
				: `Unable to fetch issuer metadata for ${JSON.stringify(issuer)}: ${errorString(reason)}`;
		throw new VeltoDBOIDCError(message, { codeName: 'IssuerMetadataDiscoveryFailed', cause });
	}
	config.timeout = 30; // what follows may take its time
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
