import { expect, test } from 'vitest';
import type { ProxyOptions } from '../proxy-options';
import { getSocks5OnlyProxyOptions, proxyForUrl } from './find-proxy';

const proxy = 'http://proxy:8080';
const environment = (env: ProxyOptions['env']) => ({ useEnvironmentVariableProxies: true, env });

test.each([
	['an explicit proxy', { proxy, ...environment({ HTTPS_PROXY: 'http://other' }) }, 'https://a.lan/', proxy],
	['"direct"', { proxy: 'direct://' }, 'https://a.lan/', ''],
	['no settings', { env: { HTTPS_PROXY: proxy } }, 'https://a.lan/', ''],
	['a variable for the scheme', environment({ https_proxy: proxy }), 'https://a.lan/', proxy],
	['a variable for another scheme', environment({ HTTPS_PROXY: proxy }), 'http://a.lan/', ''],
	['a variable for all', environment({ HTTPS_PROXY: 'http://other', ALL_PROXY: proxy }), 'http://a.lan/', proxy],
	['a variable without a scheme', environment({ HTTP_PROXY: 'proxy:8080' }), 'http://a.lan/', proxy],
	['an empty variable beside one for all', environment({ HTTP_PROXY: '', ALL_PROXY: proxy }), 'http://a.lan/', ''],
	['exceptions of the environment', environment({ ALL_PROXY: proxy, no_proxy: 'b.lan,a.lan' }), 'http://a.lan/', ''],
	[
		'exceptions beside those of the environment',
		{ ...environment({ ALL_PROXY: proxy, NO_PROXY: 'b.lan' }), noProxyHosts: 'a.lan' },
		'http://a.lan/',
		'',
	],
	['the wrong port', { proxy, noProxyHosts: 'a.lan:27017' }, 'ws://a.lan:27018/', proxy],
	['the right port', { proxy, noProxyHosts: 'x\ta.lan:27017' }, 'ws://a.lan:27017/', ''],
	['a domain with a leading dot', { proxy, noProxyHosts: '.lan' }, 'ws://a.lan/', ''],
	['a domain without one', { proxy, noProxyHosts: 'Corp.lan' }, 'ws://db.corp.lan/', ''],
	['a name that only ends alike', { proxy, noProxyHosts: 'corp.lan' }, 'ws://notcorp.lan/', proxy],
	['an IPv6 address', { proxy, noProxyHosts: 'localhost,::1' }, 'ws://[::1]:27017/', ''],
	['a pattern', { proxy, noProxyHosts: '*.lan' }, 'ws://a.lan/', ''],
	['a pattern for all', { proxy, noProxyHosts: 'b, *' }, 'veltodb://', ''],
	['no exception for a target without a host', { proxy, noProxyHosts: 'b, ' }, 'veltodb://', proxy],
])('%s', (_, options, target, expected) => expect(proxyForUrl(options, target)).toBe(expected));

test('the environment can name a proxy for the database alone', () => {
	const options = environment({ VELTODB_PROXY: proxy, NO_PROXY: 'b.lan' });
	expect(proxyForUrl(options, 'ws://a.lan:27017/', 'veltodb:')).toBe(proxy);
	expect(proxyForUrl(options, 'ws://b.lan:27017/', 'veltodb:')).toBe('');
	expect(proxyForUrl(options, 'ws://a.lan:27017/')).toBe('');
});

test('a proxy that the driver knows is given to it', () => {
	const read = (proxy: string) => getSocks5OnlyProxyOptions({ proxy }, 'veltodb://');
	expect(read('socks5://an%20n:p%40ss@proxy')).toEqual({
		proxyHost: 'proxy',
		proxyPort: 1080,
		proxyUsername: 'an n',
		proxyPassword: 'p@ss',
	});
	expect(read('socks5://[::1]')).toMatchObject({ proxyHost: '::1' });
	expect(read('socks5h://proxy:1')).toBe(undefined);
	expect(getSocks5OnlyProxyOptions({ proxy: 'socks5://proxy:1' })).toMatchObject({ proxyPort: 1 });
	for (const target of [undefined, 'veltodb://']) {
		expect(getSocks5OnlyProxyOptions({ proxy: 'socks5://proxy:1', noProxyHosts: 'a.lan' }, target)).toBe(undefined);
	}
	const env = { ALL_PROXY: 'socks5://proxy:1', NO_PROXY: 'a.lan' };
	expect(getSocks5OnlyProxyOptions(environment(env), 'veltodb://')).toBe(undefined);
});
