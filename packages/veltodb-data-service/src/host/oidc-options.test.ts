/*
 * Tests which hosts may receive a sign-in token, and when the user has to agree to another
 * sign-in.
 */
import { expect, test, vi } from 'vitest';
import { getAllowedHosts, getOIDCOptions } from './oidc-options';

test.each([
	['veltodb+srv://c0.x.example.net/', ['*.x.example.net']],
	['veltodb+srv://shop.com./', ['shop.com', '*.shop.com']],
	['veltodb://c0.x.example.net:27017,c0.x.example.net:27018/', ['c0.x.example.net']],
	['veltodb://[::1]:27017,10.0.0.1:27017,db/', ['::1', '10.0.0.1', 'db']],
])('%s may learn the token as %o', (connectionString, hosts) =>
	expect(getAllowedHosts(connectionString)).toEqual(hosts),
);

test('the user is asked before every sign-in but the first', async () => {
	const ask = vi.fn(async () => {});
	const options = { connectionString: 'veltodb://db', oidc: { allowedFlows: ['device-auth' as const] } };
	const { oidc } = getOIDCOptions(options, {}, new AbortController().signal, ask);
	// Each call of allowedFlows stands for one sign-in, and the options remember that the first
	// has happened.
	expect(await oidc.allowedFlows()).toEqual(['device-auth']);
	expect(ask).not.toHaveBeenCalled();
	await oidc.allowedFlows();
	expect(ask).toHaveBeenCalledTimes(1);
	ask.mockRejectedValueOnce(new Error('declined'));
	// The refusal has to reach the caller, which then gets no flows to sign in with.
	await expect(oidc.allowedFlows()).rejects.toThrow('declined');
});
