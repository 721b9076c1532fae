import { decodeCredential, type ProxyOptions } from '../proxy-options';

const withoutColon = (scheme: string) => scheme.replace(/:$/, '');

/** Whoever writes only "host:3128" means an HTTP proxy. */
const withScheme = (proxy: string) => (/^(?:[a-z][\w+.-]*:\/\/|pac\+)/i.test(proxy) ? proxy : `http://${proxy}`);

/** The proxies that the environment names, by the scheme that each is for ("all" for the others). */
export function proxyConfForEnvVars(env: Record<string, string | undefined>) {
	const map = new Map<string, string>();
	let noProxy = '';
	for (const [variable, value] of Object.entries(env)) {
		const name = variable.toLowerCase();
		if (value === undefined) continue;
		if (name === 'no_proxy') noProxy = value;
		else if (name.endsWith('_proxy')) map.set(name.slice(0, -'_proxy'.length), withScheme(value || 'direct://'));
	}
	return { map, noProxy };
}

/**
 * The address of the proxy that leads to the target, or an empty text when none does. `overrideProtocol` stands for the
 * target's scheme where the environment is asked.
 */
export function proxyForUrl(options: ProxyOptions, target: string, overrideProtocol?: string): string {
	const { proxy, noProxyHosts = '', useEnvironmentVariableProxies, env = process.env } = options;
	const url = new URL(target);
	const select = (candidate: string | undefined, exceptions: string) =>
		candidate && new URL(candidate).protocol !== 'direct:' && !isException(url, exceptions) ? candidate : '';

	if (proxy) return select(proxy, noProxyHosts);
	if (!useEnvironmentVariableProxies) return '';
	const { map } = proxyConfForEnvVars(env);
	const scheme = withoutColon(overrideProtocol ?? url.protocol);
	return select(map.get(scheme) ?? map.get('all'), readExceptions(options));
}

/** The hosts that are reached without the proxy, in one list. */
function readExceptions({ proxy, noProxyHosts, env = process.env }: ProxyOptions): string {
	return joinExceptions(proxy ? undefined : proxyConfForEnvVars(env).noProxy, noProxyHosts);
}

export const joinExceptions = (...lists: (string | undefined)[]) => lists.filter(Boolean).join(',');

/**
 * Whether the list, divided by commas and white space, has the host or a domain that it belongs to. An entry can begin with
 * "*" and end with a port.
 */
function isException({ hostname, port }: URL, exceptions: string): boolean {
	return exceptions.split(/[\s,]/).some(entry => {
		const isBareIPv6 = /^[^[]*:.*:/.test(entry);
		const [, host = '', entryPort] = isBareIPv6 ? ['', `[${entry}]`] : (/^(.*?)(?::(\d+))?$/.exec(entry) ?? []);
		if (!entry || (entryPort !== undefined && entryPort !== port)) return false;
		if (host.startsWith('*')) return hostname.endsWith(host.slice(1).toLowerCase());
		const domain = host.toLowerCase().replace(/^\./, '');
		return hostname === domain || (domain !== '' && hostname.endsWith(`.${domain}`));
	});
}

/** What a proxy's address says, as sockets and logins take it: decoded, and an IPv6 address without its brackets. */
export function readServer(proxy: string | URL, defaultPort: number) {
	const { hostname, port, username, password } = new URL(proxy);
	return {
		host: decodeURIComponent(hostname).replace(/^\[(.*)\]$/, '$1'),
		port: Number(port) || defaultPort,
		username: decodeCredential(username) || undefined,
		password: decodeCredential(password) || undefined,
	};
}

export interface Socks5Options {
	proxyHost: string;
	proxyPort: number;
	proxyUsername?: string;
	proxyPassword?: string;
}

/**
 * The driver's own options when the target's proxy is one that the driver can speak to by itself. The driver knows no exceptions,
 * so the proxy has to serve all hosts.
 */
export function getSocks5OnlyProxyOptions(options: ProxyOptions, target?: string): Socks5Options | undefined {
	const proxy = target ? proxyForUrl(options, target) : options.proxy;
	if (!proxy || readExceptions(options).trim() || new URL(proxy).protocol !== 'socks5:') return;
	const { host, port, username, password } = readServer(proxy, 1080);
	return { proxyHost: host, proxyPort: port, proxyUsername: username, proxyPassword: password };
}
