import { type ConnectionInfo, type ConnectionOptions, pickStoredOIDCOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import { keepForeignFields, z } from '@gannet/gannet-user-data';
import { isPlainRecord } from '@gannet/gannet-utils';
import omit from 'lodash/omit';
import pick from 'lodash/pick';
import { type ConnectionSecrets, mergeSecrets } from './secrets';

const connectionId = z.guid('Its id is no GUID.');

const connectionOptions = z.object({
	connectionString: z.string('Connection string is required.').min(1, 'Connection string is required.'),
	sshTunnel: z.any().optional(),
	useSystemCA: z.boolean().optional(),
	oidc: z.any().optional(),
	fleOptions: z.any().optional(),
	useApplicationLevelProxy: z.boolean().optional(),
});
const connectionInfo = z.object({
	id: connectionId,
	lastUsed: z.coerce.date().optional(),
	favorite: z.any().optional(),
	savedConnectionType: z.enum(['favorite', 'recent']).optional(),
	isFromFile: z.boolean().optional(),
	connectionOptions: keepForeignFields(connectionOptions),
});

/** What the file of a connection holds. Foreign fields stay in it, but don't reach the rest of the program. */
export const storedConnection = z.looseObject({
	_id: connectionId.optional(),
	connectionInfo: keepForeignFields(connectionInfo).optional(),
	/** The secrets as sealed JSON, in base64. */
	connectionSecrets: z.string().optional(),
	/** Files from before 1 have their secrets in the system's keychain. */
	version: z.number().optional(),
	/** In files of the oldest form, of which nothing but this and the name is still read. */
	isFavorite: z.boolean().optional(),
	name: z.string().optional(),
});

export type StoredConnection = z.output<typeof storedConnection>;
/** One that can be connected with. */
export type ReadableConnection = StoredConnection & { connectionInfo: ConnectionInfo };

export const isReadable = (stored: StoredConnection): stored is ReadableConnection => Boolean(stored.connectionInfo);

const fields = Object.keys(connectionInfo.shape);
const optionFields = Object.keys(connectionOptions.shape);

/** The record with what is stored of it beyond the fields that this version of the program has. */
export const withForeignFields = (info: ConnectionInfo, stored: ConnectionInfo): ConnectionInfo => ({
	...omit(stored, fields),
	...info,
	connectionOptions: { ...omit(stored.connectionOptions, optionFields), ...info.connectionOptions },
});

const withoutForeignFields = (stored: ConnectionInfo): ConnectionInfo => ({
	...(pick(stored, fields) as ConnectionInfo),
	connectionOptions: pick(stored.connectionOptions, optionFields) as ConnectionOptions,
});

/** The record as the rest of the program has it. */
export function toConnectionInfo(stored: ReadableConnection, secrets?: ConnectionSecrets): ConnectionInfo {
	const info = withSafeOptions(mergeSecrets(withoutForeignFields(stored.connectionInfo), secrets));
	const { connectionString } = info.connectionOptions;
	return {
		...info,
		savedConnectionType: info.savedConnectionType ?? (info.favorite ? 'favorite' : 'recent'),
		connectionOptions: { ...info.connectionOptions, connectionString: dropOwnAppName(connectionString) },
	};
}

/**
 * The record without anything that could run a command or load a library, and with a name that is one; for records from
 * files that somebody else may have written.
 */
export function withSafeOptions({ favorite, lacksSecrets, ...info }: ConnectionInfo): ConnectionInfo {
	const { oidc, fleOptions, ...connectionOptions } = info.connectionOptions;
	return {
		...info,
		...(isPlainRecord(favorite) && { favorite: { ...favorite, name: toText(favorite.name) } }),
		connectionOptions: {
			...connectionOptions,
			...(oidc && { oidc: pickStoredOIDCOptions(oidc) }),
			...(fleOptions && { fleOptions: withoutExtraOptions(fleOptions) }),
		},
	};
}

const toText = (name: unknown) => (typeof name === 'string' ? name : '');

const withoutExtraOptions = (fleOptions: NonNullable<ConnectionOptions['fleOptions']>) => ({
	...fleOptions,
	...(fleOptions.autoEncryption && { autoEncryption: omit(fleOptions.autoEncryption, 'extraOptions') }),
});

/** Leaves out the program's own name, which older versions saved with the connection. */
function dropOwnAppName(text: string): string {
	try {
		const connectionString = new ConnectionString(text);
		if (!/^veltodb gannet/i.test(connectionString.searchParams.get('appName') ?? '')) return text;
		connectionString.searchParams.delete('appName');
		return connectionString.toString();
	} catch {
		return text;
	}
}
