import { expect, test } from 'vitest';
import type { ProxyOptions } from '../proxy-options';
import { translateToRuntimeProxyConfig } from './runtime-proxy-config';

const environment = (env: ProxyOptions['env']) => ({ useEnvironmentVariableProxies: true, env });
const servers = (proxyRules: string, proxyBypassRules?: string) => ({
	mode: 'fixed_servers',
	proxyRules,
	proxyBypassRules,
});

test.each([
	['no settings', { env: { HTTP_PROXY: 'http://proxy' } }, {}],
	['a proxy', { proxy: 'http://Proxy:8080/', noProxyHosts: 'a.lan' }, servers('http://proxy:8080', 'a.lan')],
	['a SOCKS proxy', { proxy: 'socks5://proxy' }, servers('socks5://proxy')],
	[
		'a script',
		{ proxy: 'pac+https://proxy/choose.pac?a', noProxyHosts: 'a.lan' },
		{ mode: 'pac_script', pacScript: 'https://proxy/choose.pac?a', proxyBypassRules: 'a.lan' },
	],
	[
		'the environment',
		{
			...environment({ HTTPS_PROXY: 'http://one', ALL_PROXY: 'http://all', NO_PROXY: 'b.lan' }),
			noProxyHosts: 'a.lan',
		},
		servers('http=http://all;https=http://one;ftp=http://all', 'a.lan,b.lan'),
	],
	['only exceptions in the environment', environment({ NO_PROXY: 'b.lan' }), { proxyBypassRules: 'b.lan' }],
	['an environment without proxies', environment({ VELTODB_PROXY: 'http://one' }), {}],
])('%s', (_, options, expected) => expect(translateToRuntimeProxyConfig(options)).toEqual(expected));

test.each([
	[
		'ssh://me:secret@proxy',
		"Using ssh:// proxies for generic browser proxy usage is not supported (translating 'ssh://me:(credential)@proxy')",
	],
	['http://me:secret@proxy', 'Using authenticated proxies for generic browser proxy usage is not supported'],
	['direct://', "Unsupported proxy protocol (translating 'direct://')"],
	['http://proxy/?a', 'Unsupported URL extensions in proxy specification'],
	['http://proxy/a', 'Unsupported URL pathname in proxy specification'],
])('the browser can’t use %s', (proxy, message) => {
	const translate = () => translateToRuntimeProxyConfig({ proxy });
	expect(translate).toThrow(message);
	expect(translate).not.toThrow('secret');
});

test('an empty variable, which turns a proxy off, can’t be said', () => {
	const options = environment({ HTTP_PROXY: '', ALL_PROXY: 'http://all' });
	expect(() => translateToRuntimeProxyConfig(options)).toThrow('Unsupported proxy protocol');
});
