import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import type { VeltoClientOptions } from '@gannet/driver/host';

/** An option of the connection string; a string that can't be read has none. */
export function readOption(uri: string, name: string): string | undefined {
	try {
		return new ConnectionString(uri, { looseValidation: true }).searchParams.get(name) ?? undefined;
	} catch {
		return undefined;
	}
}

/** Whether it is the user in person who signs in with OIDC, and not the machine or a function of the caller's. */
export function isHumanOidcFlow(
	uri: string,
	{ authMechanism = readOption(uri, 'authMechanism'), authMechanismProperties = {} }: VeltoClientOptions,
): boolean {
	if (authMechanism?.toUpperCase() !== 'VELTODB-OIDC') return false;
	if (authMechanismProperties.ENVIRONMENT || authMechanismProperties.OIDC_CALLBACK) return false;
	return !new CommaAndColonSeparatedRecord(readOption(uri, 'authMechanismProperties')).get('ENVIRONMENT');
}

/** Whether the connections to the servers are encrypted, which is the rule where DNS names the hosts. */
export function usesTLS(uri: string, { tls, ssl }: VeltoClientOptions): boolean {
	const given = tls ?? ssl ?? readOption(uri, 'tls') ?? readOption(uri, 'ssl');
	return given === undefined ? /^veltodb\+srv:/i.test(uri) : String(given) === 'true';
}
