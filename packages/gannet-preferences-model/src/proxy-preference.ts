import { extractProxySecrets, mergeProxySecrets, type ProxyOptions } from '@gannet/ridgeline-proxy-support';

/** Reads the value of the preference `proxy`: empty, an address, or the options as JSON. */
export function parseProxyPreference(proxy?: string): ProxyOptions {
	if (!proxy) return { useEnvironmentVariableProxies: true };
	try {
		return JSON.parse(proxy);
	} catch {
		return { proxy: new URL(proxy).href, useEnvironmentVariableProxies: true };
	}
}

export const serializeProxyPreference = (options: ProxyOptions) => JSON.stringify(options);

/** Options that can't be divided could not be stored either, so they are refused like a text that says nothing. */
export function isProxyPreference(proxy: string) {
	try {
		proxySecrets.extract(proxy);
		return true;
	} catch {
		return false;
	}
}

/** Divides the value for the preferences file, where only the secrets are sealed. */
export const proxySecrets = {
	extract(proxy: string) {
		const { proxyOptions, secrets } = extractProxySecrets(parseProxyPreference(proxy));
		return { remainder: JSON.stringify({ proxyOptions }), secrets: JSON.stringify(secrets) };
	},
	merge({ remainder, secrets }: { remainder: string; secrets: string }) {
		const { proxyOptions } = JSON.parse(remainder);
		return serializeProxyPreference(mergeProxySecrets({ proxyOptions, secrets: JSON.parse(secrets) }));
	},
};
