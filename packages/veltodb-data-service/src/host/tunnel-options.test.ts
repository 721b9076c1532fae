/*
 * Checks how SSH settings become a proxy address, with escaping and the default port, and that a
 * password without a user name is left out.
 */
import { expect, test } from 'vitest';
import { getTunnelOptions } from './tunnel-options';

test.each([
	[{ host: 'h', username: 'anna b' }, 'ssh://anna%20b@h:22'],
	[{ host: 'h', username: 'anna', password: 'p@ss', port: 2022 }, 'ssh://anna:p%40ss@h:2022'],
	[{ host: 'h', username: '', password: 'unused' }, 'ssh://h:22'],
])('the address of the SSH server %o', (sshTunnel, proxy) => {
	const options = { connectionString: 'veltodb://db', sshTunnel };
	expect(getTunnelOptions(options, { proxy: 'http://application' })).toMatchObject({ proxy });
	// The application's proxy wins even though a tunnel is set.
	expect(getTunnelOptions({ ...options, useApplicationLevelProxy: true }, { proxy: 'http://application' })).toEqual({
		proxy: 'http://application',
	});
});
