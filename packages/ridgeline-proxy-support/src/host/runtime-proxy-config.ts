import { type ProxyOptions, redactUrl } from '../proxy-options';
import { joinExceptions, proxyConfForEnvVars } from './find-proxy';

/** The way in which the windows reach the network; an empty record stands for no proxy. */
export interface RuntimeProxyConfig {
	mode?: 'pac_script' | 'fixed_servers';
	/** Address of a script that chooses the proxy */
	pacScript?: string;
	/** One proxy for all, or such as "http=http://proxy;https=http://proxy" */
	proxyRules?: string;
	/** Hosts reached without the proxy, divided by commas */
	proxyBypassRules?: string;
}

/** Says the options in the browser's words. Fails for a proxy that the browser can't use. */
export function translateToRuntimeProxyConfig(options: ProxyOptions): RuntimeProxyConfig {
	const { proxy, noProxyHosts, useEnvironmentVariableProxies, env = process.env } = options;
	if (proxy) {
		return new URL(proxy).protocol.startsWith('pac+')
			? { mode: 'pac_script', pacScript: proxy.replace(/pac\+/i, ''), proxyBypassRules: noProxyHosts }
			: { mode: 'fixed_servers', proxyRules: toServer(proxy), proxyBypassRules: noProxyHosts };
	}
	if (!useEnvironmentVariableProxies) return {};
	const { map, noProxy } = proxyConfForEnvVars(env);
	const rules = ['http', 'https', 'ftp'].flatMap(scheme => {
		const candidate = map.get(scheme) ?? map.get('all');
		return candidate ? `${scheme}=${toServer(candidate)}` : [];
	});
	const proxyBypassRules = joinExceptions(noProxyHosts, noProxy);
	return {
		...(rules.length && { mode: 'fixed_servers', proxyRules: rules.join(';') }),
		...(proxyBypassRules && { proxyBypassRules }),
	};
}

function toServer(proxy: string): string {
	const { protocol, username, password, search, hash, pathname, href } = new URL(proxy);
	const generic = 'proxies for generic browser proxy usage is not supported';
	const problems: [isThere: boolean | string, message: string][] = [
		[protocol === 'ssh:', `Using ssh:// ${generic}`],
		[username || password, `Using authenticated ${generic}`],
		[!['http:', 'https:', 'socks5:'].includes(protocol), 'Unsupported proxy protocol'],
		[search || hash, 'Unsupported URL extensions in proxy specification'],
		[pathname && pathname !== '/', 'Unsupported URL pathname in proxy specification'],
	];
	const problem = problems.find(([isThere]) => isThere);
	if (problem) throw new Error(`${problem[1]} (translating '${redactUrl(proxy)}')`);
	return href.replace(/\/$/, '');
}
