/*
 * Describes three connection strings without any proxy and compares the properties with what is
 * expected. The hosts are local or absent, so no cloud lookup takes place.
 */
import { expect, test } from 'vitest';
import { createConnectionDescriber } from '.';

const none = { is_localhost: false, is_do_url: false, is_skyloft_url: false };

test.each([
	['veltodb://localhost:1', { is_localhost: true, is_public_cloud: false, auth_type: 'NONE', tunnel: 'none' }],
	['veltodb://me@[::1]:1/?proxyHost=p', { is_localhost: true, auth_type: 'DEFAULT', tunnel: 'socks5' }],
	['veltodb:///?authMechanism=plain', { ...none, auth_type: 'PLAIN' }],
])('%s is described without its names', async (connectionString, expected) => {
	// Two names begin with "local", hence the count of 2 below.
	const kmsProviders = { 'local:2': { key: 'secret' }, local: { key: 'secret' }, aws: {} };
	const fleOptions = { storeCredentials: true, autoEncryption: { kmsProviders } };
	const { properties } = await createConnectionDescriber().describe(
		{ id: 'id', connectionOptions: { connectionString, fleOptions } },
		{},
	);
	expect(properties).toMatchObject({
		...expected,
		is_srv: false,
		is_csfle: true,
		has_csfle_schema: false,
		count_kms_local: 2,
	});
	// The whole result is searched as text, so a key would be found under whichever property it
	// slipped in.
	expect(JSON.stringify(properties)).not.toContain('secret');
});
