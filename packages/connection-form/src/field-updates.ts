/*
 * Turns one edit of the connection form into the options and errors that follow from it. A newly
 * typed connection string is stored straight away. For other edits the stored string is parsed,
 * the parsed object is changed in place by the matching case, and its text goes back into a copy
 * of the options. Edits of the SSH tunnel, OIDC, proxy or encryption return from within the
 * switch, as they replace other fields of the options.
 */
import type { ConnectionOptions, OIDCOptions, SSHTunnelOptions } from '@gannet/connection-info';
import type { ConnectionString } from '@gannet/connection-string';
import omit from 'lodash/omit';
import {
	defaultHost,
	defaultPort,
	getAuthMechanismProperties,
	parseConnectionString,
	splitHost,
} from './connection-string-parts';
import { type EncryptionUpdate, updateEncryption } from './encryption-updates';
import type { ConnectionFormError } from './form-errors';
import {
	nameAfterHosts,
	type PersonalizationOptions,
	type PersonalizationUpdate,
	personalize,
} from './personalization';
import { setOrRemove } from './set-or-remove';

/** An edit in the form. */
export type ConnectionFormFieldUpdate =
	| { type: 'update-connection-string'; newConnectionStringValue: string }
	| PersonalizationUpdate
	| { type: 'add-new-host'; fieldIndexToAddAfter: number }
	| { type: 'remove-host'; fieldIndexToRemove: number }
	| { type: 'update-host'; fieldIndex: number; newHostValue?: string }
	| { type: 'update-connection-scheme'; isSrv: boolean }
	| { type: 'update-tls'; tlsOption: 'ON' | 'OFF' | 'DEFAULT' }
	| { type: 'update-tls-option'; key: string; value?: string | null }
	| { type: 'update-auth-mechanism'; authMechanism: string | null }
	| { type: 'update-username'; username: string }
	| { type: 'update-password'; password: string }
	| { type: 'update-search-param'; currentKey: string; newKey?: string; value?: string }
	| { type: 'delete-search-param'; key: string }
	| { type: 'update-auth-mechanism-property'; key: string; value?: string }
	| { type: 'update-connection-path'; value: string }
	| { type: 'remove-proxy-options-and-app-proxy' }
	| { type: 'remove-proxy-options-and-set-app-proxy' }
	| { type: 'remove-ssh-options-and-app-proxy' }
	| { type: 'remove-app-proxy' }
	| { type: 'update-ssh-options'; key: keyof SSHTunnelOptions; value?: string }
	| { type: 'update-oidc-param'; key: keyof OIDCOptions; value?: unknown }
	| EncryptionUpdate;

interface FieldUpdateResult {
	connectionOptions: ConnectionOptions;
	/** These two are missing where the edit has nothing to do with them. */
	personalizationOptions?: PersonalizationOptions;
	errors?: ConnectionFormError[];
}

/**
 * Choosing one of these also sets `authSource` to `$external`; with the others the parameter stays
 * away.
 */
const externalMechanisms = ['VELTODB-AWS', 'GSSAPI', 'PLAIN', 'VELTODB-X509', 'VELTODB-OIDC'];

/** What the edited connection is after an edit. While its connection string can't be read, nothing else changes it. */
export function handleConnectionFormFieldUpdate(
	action: ConnectionFormFieldUpdate,
	connectionOptions: ConnectionOptions,
	personalizationOptions: PersonalizationOptions,
): FieldUpdateResult {
	if (action.type === 'update-connection-string') {
		const [parsed, errors] = parseConnectionString(action.newConnectionStringValue);
		// Text that can't be read is kept just as typed, so that the user can go on typing in it.
		const connectionString = parsed?.toString() ?? action.newConnectionStringValue;
		return {
			connectionOptions: { ...connectionOptions, connectionString },
			personalizationOptions: nameAfterHosts(personalizationOptions, connectionString),
			errors,
		};
	}

	const [parsed, parseErrors] = parseConnectionString(connectionOptions.connectionString);
	const result: FieldUpdateResult = { connectionOptions };
	// Name and color don't depend on the connection string, so they are changed before the return
	// for an unreadable one.
	if (action.type === 'update-connection-personalization') {
		result.personalizationOptions = personalize(personalizationOptions, action);
	}
	// The parse errors are given again with each edit. The reducer replaces the errors every time,
	// so the message would otherwise vanish while the string is still broken.
	if (!parsed) return { ...result, errors: parseErrors };

	const { searchParams } = parsed;
	/** For edits of what stands beside the connection string. */
	const changeOptions = (changes: Partial<ConnectionOptions>) => ({
		connectionOptions: { ...connectionOptions, ...changes },
	});
	switch (action.type) {
		case 'add-new-host':
			addHost(parsed, action.fieldIndexToAddAfter);
			break;
		case 'remove-host':
			parsed.hosts.splice(action.fieldIndexToRemove, 1);
			// An empty list and a list with one empty host both join to ''. In either case the
			// default host steps in, so that the string doesn't end up without one.
			if (parsed.hosts.join() === '') parsed.hosts = [`${defaultHost}:${defaultPort}`];
			break;
		case 'update-host': {
			const { fieldIndex, newHostValue = '' } = action;
			// A service record name has neither port nor list, so ':' and ',' are refused there:
			// 'a:1' is reported with ':'. Otherwise just '@' and '/' are, which would end the host
			// part. A refused value leaves the host as it was.
			const [forbidden] = (parsed.isSRV ? /[:@,/]/ : /[@/]/).exec(newHostValue) ?? [];
			if (forbidden) {
				const message = `Invalid character in host: '${forbidden}'`;
				result.errors = [{ fieldTab: 'general', fieldName: 'hosts', fieldIndex, message }];
			} else {
				parsed.hosts[fieldIndex] = newHostValue;
			}
			break;
		}
		case 'update-connection-scheme':
			// Choosing the current scheme again must do nothing, because `changeScheme` drops all
			// hosts but the first.
			if (action.isSrv !== parsed.isSRV) changeScheme(parsed, action.isSrv);
			break;
		case 'update-tls':
			// `ssl` is another name for `tls`. It goes first, so that the two can't contradict
			// each other: 'ssl=true' with OFF becomes 'tls=false'.
			searchParams.delete('ssl');
			if (action.tlsOption === 'DEFAULT') searchParams.delete('tls');
			else searchParams.set('tls', String(action.tlsOption === 'ON'));
			break;
		case 'update-tls-option':
			// Setting a TLS option turns TLS on as well. Clearing one leaves `tls` as it is.
			if (action.value) {
				searchParams.delete('ssl');
				searchParams.set('tls', 'true');
			}
			setParameter(parsed, action.key, action.value);
			break;
		case 'update-auth-mechanism': {
			const { authMechanism } = action;
			// Credentials and properties belong to the old mechanism, so a change starts afresh:
			// 'u:p@a/?authSource=x' with PLAIN becomes
			// 'a/?authMechanism=PLAIN&authSource=%24external'.
			for (const name of ['authMechanismProperties', 'gssapiServiceName', 'authSource']) searchParams.delete(name);
			parsed.username = '';
			parsed.password = '';
			setParameter(parsed, 'authMechanism', authMechanism);
			if (authMechanism && externalMechanisms.includes(authMechanism)) searchParams.set('authSource', '$external');
			break;
		}
		case 'update-username':
			// Expects plain text: 'ä@' becomes '%C3%A4%40', as a bare '@' would end the
			// credentials. Text that is already encoded would be encoded twice.
			parsed.username = encodeURIComponent(action.username);
			break;
		case 'update-password':
			parsed.password = encodeURIComponent(action.password);
			break;
		case 'update-search-param': {
			// The old value is read here, before its key is deleted, so a renamed option keeps it.
			// The renamed option moves to the end of the string.
			const { currentKey, newKey, value = searchParams.get(currentKey) ?? '' } = action;
			if (newKey) searchParams.delete(currentKey);
			searchParams.set(newKey || currentKey, value);
			break;
		}
		case 'delete-search-param':
			searchParams.delete(action.key);
			break;
		case 'update-auth-mechanism-property': {
			const properties = getAuthMechanismProperties(parsed);
			if (action.value) properties.set(action.key, action.value);
			else properties.delete(action.key);
			// All properties share one parameter. When the last is gone the text is empty, and
			// `setParameter` removes the parameter too.
			setParameter(parsed, 'authMechanismProperties', String(properties));
			break;
		}
		case 'update-connection-path':
			parsed.pathname = action.value;
			break;
		case 'remove-proxy-options-and-app-proxy':
		case 'remove-proxy-options-and-set-app-proxy':
			for (const name of ['proxyHost', 'proxyPort', 'proxyUsername', 'proxyPassword']) searchParams.delete(name);
			return changeOptions({
				connectionString: parsed.toString(),
				useApplicationLevelProxy: action.type === 'remove-proxy-options-and-set-app-proxy',
			});

		case 'remove-ssh-options-and-app-proxy':
			// Leaves the key `sshTunnel` out altogether instead of setting it to undefined.
			return { connectionOptions: omit({ ...connectionOptions, useApplicationLevelProxy: false }, 'sshTunnel') };
		case 'remove-app-proxy':
			return changeOptions({ useApplicationLevelProxy: false });
		case 'update-ssh-options': {
			const defaults = { host: '', port: 22, username: '' };
			// The later spread wins: defaults, then what is stored, then the edit. A first edit of
			// the port to '2222' gives an empty host and username, and the port stays text.
			return changeOptions({
				sshTunnel: { ...defaults, ...connectionOptions.sshTunnel, [action.key]: action.value },
			});
		}
		case 'update-oidc-param':
			return changeOptions({ oidc: setOrRemove(connectionOptions.oidc, action.key, action.value) });
		case 'update-connection-personalization':
			break;
		// Only encryption edits are left for the compiler here, so a new type of edit needs its
		// own case above.
		default:
			return changeOptions({ fleOptions: updateEncryption(connectionOptions.fleOptions, action) });
	}
	result.connectionOptions = { ...connectionOptions, connectionString: parsed.toString() };
	return result;
}

/** Adds a host with the name of the one before it and the next port. */
function addHost({ hosts, searchParams }: ConnectionString, index: number) {
	const { name, port } = splitHost(hosts[index]);
	// 'a:1' is followed by 'a:2'. A host without a port counts as having the default one.
	hosts.splice(index + 1, 0, `${name}:${(Number(port) || defaultPort) + 1}`);
	searchParams.delete('directConnection');
}

/** With a service record there is one name, which stands for all hosts. */
function changeScheme(parsed: ConnectionString, isSrv: boolean) {
	const { name } = splitHost(parsed.hosts[0]);
	parsed.protocol = isSrv ? 'veltodb+srv:' : 'veltodb:';
	// Going there and back loses hosts and ports: 'h1:1,h2:2,h3' becomes 'h1', and then 'h1' with
	// the default port.
	parsed.hosts = [isSrv ? name : `${name}:${defaultPort}`];
	if (isSrv) parsed.searchParams.delete('directConnection');
}

/** An empty value takes the option away. */
function setParameter({ searchParams }: ConnectionString, name: string, value?: string | null) {
	if (value) searchParams.set(name, value);
	else searchParams.delete(name);
}
