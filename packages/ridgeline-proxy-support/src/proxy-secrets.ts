import type { ProxyOptions } from './proxy-options';

interface ProxySecrets {
	password?: string;
	sshIdentityKeyPassphrase?: string;
}

/** Splits the options into a JSON text with their secrets and a copy without them. */
export function extractProxySecrets(options: ProxyOptions): { secrets: string; proxyOptions: ProxyOptions } {
	const secrets: ProxySecrets = {};
	const proxyOptions = { ...options };
	if (options.proxy) {
		const url = new URL(options.proxy);
		secrets.password = url.password;
		url.password = '';
		proxyOptions.proxy = url.href;
	}
	if (options.sshOptions) {
		const { identityKeyPassphrase, ...sshOptions } = options.sshOptions;
		secrets.sshIdentityKeyPassphrase = identityKeyPassphrase;
		proxyOptions.sshOptions = sshOptions;
	}
	return { secrets: JSON.stringify(secrets), proxyOptions };
}

/** The reverse of `extractProxySecrets` */
export function mergeProxySecrets({
	proxyOptions,
	secrets,
}: {
	proxyOptions: ProxyOptions;
	secrets?: string;
}): ProxyOptions {
	const { password, sshIdentityKeyPassphrase }: ProxySecrets = JSON.parse(secrets || '{}');
	const merged = { ...proxyOptions };
	if (password && proxyOptions.proxy) {
		const url = new URL(proxyOptions.proxy);
		url.password = password;
		merged.proxy = url.href;
	}
	if (sshIdentityKeyPassphrase) {
		merged.sshOptions = { ...proxyOptions.sshOptions, identityKeyPassphrase: sshIdentityKeyPassphrase };
	}
	return merged;
}
