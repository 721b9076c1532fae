import type { ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';

/** How the user signs in through the browser. */
export function getOIDCOptions(
	{ connectionString, oidc = {} }: ConnectionOptions,
	applicationProxy: ProxyOptions,
	signal: AbortSignal,
	requestReauthentication: () => Promise<void>,
) {
	const { allowedFlows = ['auth-code'], enableUntrustedEndpoints, shareProxyWithConnection } = oidc;
	let hasSignedIn = false;
	return {
		oidc: {
			...oidc,
			signal,
			/** Asked before each sign-in: after the first, no browser window opens without the user's consent. */
			async allowedFlows() {
				if (hasSignedIn) await requestReauthentication();
				hasSignedIn = true;
				return allowedFlows;
			},
		},
		authMechanismProperties: enableUntrustedEndpoints
			? { ALLOWED_HOSTS: getAllowedHosts(connectionString) }
			: undefined,
		applyProxyToOIDC: shareProxyWithConnection || applicationProxy,
	};
}

/** The hosts that may learn the user's token: those of the connection string, or where an SRV record may lead. */
export function getAllowedHosts(connectionString: string): string[] {
	const { hosts, isSRV } = new ConnectionString(connectionString, { looseValidation: true });
	const allowed = hosts.flatMap(host => {
		const name = host.replace(/:\d+$/, '');
		if (name.startsWith('[')) return name.slice(1, -1);
		if (!isSRV || /^\d+(\.\d+){3}$/.test(name)) return name;
		const labels = name.split('.').filter(Boolean); // a dot at the end has none behind it
		// A name as short as "shop.com" is a domain by itself: "com" belongs to everybody.
		return labels.length < 3 ? [labels.join('.'), `*.${labels.join('.')}`] : ['*', ...labels.slice(1)].join('.');
	});
	return [...new Set(allowed)];
}
