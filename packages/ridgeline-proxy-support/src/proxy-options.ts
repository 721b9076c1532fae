/** How the program reaches the network. Further fields are connection options and pass through unchanged. */
export interface ProxyOptions {
	/** Address of an explicit proxy; its scheme says what kind it is */
	proxy?: string;
	/** Hosts reached without the proxy, divided by commas or white space */
	noProxyHosts?: string;
	/** Without `proxy`: take the proxies that the environment names */
	useEnvironmentVariableProxies?: boolean;
	/** The environment to read in place of the process's own */
	env?: Record<string, string | undefined>;
	/** For a proxy that is an SSH server */
	sshOptions?: { identityKeyFile?: string; identityKeyPassphrase?: string };
	/** Certificate authorities trusted beside the system's */
	ca?: string | Uint8Array | (string | Uint8Array)[];
	[connectionOption: string]: unknown;
}

/** The address as messages may show it. */
export function redactUrl(address: string): string {
	const url = new URL(address);
	if (url.password) url.password = '(credential)';
	return url.href;
}

/** A user name or password out of an address. Where "%" stands for itself, it was never encoded. */
export function decodeCredential(text: string): string {
	try {
		return decodeURIComponent(text);
	} catch {
		return text;
	}
}
