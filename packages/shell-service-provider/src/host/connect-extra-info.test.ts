/*
 * Checks which facts are drawn from the findings about a connection. Each row pairs partial
 * findings with some expected facts, and toMatchObject leaves the other facts unchecked.
 */
import { cloudDomain } from '@gannet/veduziv-urezu-dave';
import { expect, test } from 'vitest';
import { getConnectExtraInfo } from '.';

const cloud = `veltodb+srv://c0.${cloudDomain}/?authMechanism=SCRAM-SHA-256`;

// In the row with localhost, is_skyloft_url follows the resolved host and is false, while
// is_skyloft follows the connection string and stays true.
test.each([
	[{}, { uri: '', is_localhost: false, is_skyloft: false, is_genuine: true, non_genuine_server_name: 'veltodb' }],
	[{ connectionString: cloud }, { is_skyloft_url: true, is_skyloft: true, auth_type: 'SCRAM-SHA-256' }],
	[
		{ connectionString: cloud, resolvedHostname: 'localhost' },
		{ is_localhost: true, is_skyloft_url: false, is_skyloft: true },
	],
	[
		{ buildInfo: { version: '8.0.1', modules: ['enterprise'], dataLake: { version: '2' } } },
		{ server_version: '8.0.1', is_enterprise: true, is_data_federation: true, dl_version: '2', server_os: null },
	],
	[{ skyloftVersion: { skyloftVersion: '1' } }, { is_skyloft: true, skyloft_version: '1' }],
])('of %j is known that %j', (findings, facts) => expect(getConnectExtraInfo(findings)).toMatchObject(facts));
