import { getAppName } from '@gannet/gannet-utils';
import type { ConnectionSecrets } from './secrets';

/** The secrets of connections by id, as versions before the sealed files kept them. Fails when the keychain is locked. */
export async function readKeychain(): Promise<Map<string, ConnectionSecrets>> {
	const { findCredentialsAsync } = await import('@napi-rs/keyring');
	const credentials = await findCredentialsAsync(`${getAppName()}/Connections`);
	return new Map(credentials.map(({ account, password }) => [account, parseSecrets(password)]));
}

function parseSecrets(text: string): ConnectionSecrets {
	try {
		return JSON.parse(text).secrets ?? {};
	} catch {
		return {};
	}
}
