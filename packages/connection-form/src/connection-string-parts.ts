import { CommaAndColonSeparatedRecord, ConnectionString } from '@gannet/connection-string';
import type { ConnectionFormError } from './form-errors';

export const defaultHost = 'localhost';
export const defaultPort = 27017;
export const defaultConnectionString = `veltodb://${defaultHost}:${defaultPort}`;

/** Reads what the user is still typing. */
export function tryParseConnectionString(
	text: string,
): [parsed: ConnectionString, error: undefined] | [parsed: undefined, error: Error] {
	try {
		return [new ConnectionString(text, { looseValidation: true }), undefined];
	} catch (error) {
		return [undefined, error as Error];
	}
}

/** The same for the form, which shows the error at the connection string. */
export function parseConnectionString(
	text: string,
): [parsed: ConnectionString | undefined, errors: ConnectionFormError[]] {
	const [parsed, error] = tryParseConnectionString(text);
	if (parsed) return [parsed, []];
	return [undefined, [{ fieldTab: 'general', fieldName: 'connectionString', message: error.message }]];
}

export const getConnectionStringUsername = ({ username }: ConnectionString): string => decode(username);
export const getConnectionStringPassword = ({ password }: ConnectionString): string => decode(password);

function decode(text: string): string {
	try {
		return decodeURIComponent(text);
	} catch {
		return text; // encoded by something else than UTF-8
	}
}

export const getAuthMechanismProperties = ({ searchParams }: ConnectionString): CommaAndColonSeparatedRecord =>
	new CommaAndColonSeparatedRecord(searchParams.get('authMechanismProperties'));

/** Divides a host at its port; the colons of an IPv6 address don't count. */
export function splitHost(host = ''): { name: string; port: string | undefined } {
	const [, name = '', port] = /^(\[[^\]]*\]|[^:]*)(?::(.*))?$/s.exec(host) ?? [];
	return { name: name || defaultHost, port };
}
