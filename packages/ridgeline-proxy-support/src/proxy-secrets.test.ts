import { expect, test } from 'vitest';
import { extractProxySecrets, mergeProxySecrets } from './proxy-secrets';

test('secrets leave the options and come back', () => {
	const options = {
		proxy: 'ssh://me:p%40ss@tunnel.lan/',
		noProxyHosts: '*.lan',
		sshOptions: { identityKeyFile: '/key', identityKeyPassphrase: 'phrase' },
	};
	const before = structuredClone(options);
	const split = extractProxySecrets(options);

	expect(split.proxyOptions).toEqual({
		proxy: 'ssh://me@tunnel.lan/',
		noProxyHosts: '*.lan',
		sshOptions: { identityKeyFile: '/key' },
	});
	expect(split.secrets).toBe('{"password":"p%40ss","sshIdentityKeyPassphrase":"phrase"}');
	expect(mergeProxySecrets(split)).toEqual(options);
	expect(options).toEqual(before);
});

test('options without secrets stay as they are', () => {
	expect(extractProxySecrets({ useEnvironmentVariableProxies: true })).toEqual({
		secrets: '{}',
		proxyOptions: { useEnvironmentVariableProxies: true },
	});
	expect(mergeProxySecrets({ proxyOptions: { proxy: 'http://proxy/' } })).toEqual({ proxy: 'http://proxy/' });
});
