/*
 * Turns connections into the text of an export file and back. Writing takes the secrets out of
 * each record when they are to be removed or sealed, and seals them entry by entry. Reading checks
 * the type and version of the file, opens and merges the secrets, drops options that a file may
 * not bring, marks each record as coming from a file, and filters last. Whatever goes wrong in
 * reading reaches the caller as an `ImportExportError`.
 */
import { EJSON } from '@gannet/bson';
import type { ConnectionInfo } from '@gannet/connection-info';
import { createLogger } from '@gannet/gannet-logging';
import { track } from '@gannet/gannet-telemetry';
import { isPlainRecord } from '@gannet/gannet-utils';
import type { ExportOptions, ImportOptions } from '../connection-storage';
import { decrypt, encrypt } from './passphrase-encryption';
import { type ConnectionSecrets, extractSecrets, mergeSecrets } from './secrets';
import { withSafeOptions } from './stored-connection';

const { log, veltoLogId } = createLogger('GANNET-CONNECTION-IMPORT-EXPORT');
const fileType = 'Gannet Connections';
const fileVersion = 1;
/**
 * Keeps the type of each number and date in the text, inside the sealed part too.
 */
const canonical = { relaxed: false };

/** Why a connections file can't be read. */
export class ImportExportError extends Error {
	override readonly name = 'ImportExportError';
	/** Whether a passphrase would help. */
	readonly passphraseRequired?: boolean;

	constructor(message: string, { passphraseRequired }: { passphraseRequired?: boolean } = {}) {
		super(message);
		// Set only when true, so it is otherwise undefined and not false.
		if (passphraseRequired) this.passphraseRequired = true;
	}
}

/** The text that carries connections to another machine: with all their secrets, without them, or with sealed ones. */
export async function writeConnectionsFile(
	infos: ConnectionInfo[],
	{ passphrase, removeSecrets = false, trackingProps }: ExportOptions,
): Promise<string> {
	// An empty passphrase counts as none here and below, so without `removeSecrets` the secrets
	// are then written in plain text.
	if (passphrase && removeSecrets) {
		throw new Error('Cannot both specify to remove secrets and provide a passphrase for encrypting secrets');
	}
	log.info(veltoLogId(1_001_000_151), 'Connection Export', 'Exporting connections', {
		hasPassphrase: Boolean(passphrase),
		removeSecrets,
		count: infos.length,
	});
	if (trackingProps) track('Connection Exported', { ...trackingProps, count: infos.length });
	// The two marks describe how the record stands on this machine, so they don't travel.
	const connections = infos.map(async ({ lacksSecrets, isFromFile, ...info }) => {
		if (!passphrase && !removeSecrets) return info;
		const { connectionInfo, secrets } = extractSecrets(info);
		if (!passphrase) return connectionInfo;
		// The reader looks for the `secrets` key in the opened text and refuses the entry without
		// it, so the wrapper is part of the format.
		return { ...connectionInfo, connectionSecrets: await encrypt(EJSON.stringify({ secrets }, canonical), passphrase) };
	});
	// Keeps the order of `infos`; if one entry fails to be sealed, the whole export fails.
	const file = { type: fileType, version: fileVersion, connections: await Promise.all(connections) };
	return EJSON.stringify(file, null, 2, canonical);
}

export async function readConnectionsFile(
	content: string,
	{ passphrase, filterConnectionIds, trackingProps }: ImportOptions,
	signal?: AbortSignal,
): Promise<ConnectionInfo[]> {
	try {
		const connections = getEntries(EJSON.parse(content.replace(/^\ufeff/, '')));
		log.info(veltoLogId(1_001_000_152), 'Connection Import', 'Reading import file', {
			hasPassphrase: Boolean(passphrase),
			count: connections.length,
		});
		// Counts all entries of the file, also those that the filter leaves out later.
		if (trackingProps) track('Connection Imported', { ...trackingProps, count: connections.length });
		// The mark comes after the spread, so a file that says `isFromFile: false` can't win.
		const read = async (entry: Entry) => ({ ...(await readEntry(entry, passphrase, signal)), isFromFile: true });
		// The first sealed entry is read alone: it tells whether the passphrase is right, and each takes its time.
		const sealed = connections.find(({ connectionSecrets }) => connectionSecrets);
		// Only a failure matters here. The result is dropped, and the entry is read again with the
		// rest.
		if (sealed) await read(sealed);
		const infos = await Promise.all(connections.map(read));
		// Filtering comes after reading, so an entry that can't be opened fails the import even if
		// nobody asked for it. An empty list of ids leaves nothing.
		return infos.filter(({ id }) => !filterConnectionIds || filterConnectionIds.includes(id));
	} catch (error) {
		// Passed on as it is, to keep `passphraseRequired` and the message without the prefix.
		// Other errors are wrapped, an abort among them.
		if (error instanceof ImportExportError) throw error;
		throw new ImportExportError(`Could not parse connections list: ${describe(error as Error)}`);
	}
}

/** The message of an error. Those of JSON quote the text after their first comma, and that may be a password. */
const describe = (error: Error) => (error instanceof SyntaxError ? error.message.split(', ', 1)[0] : error.message);

type Entry = ConnectionInfo & { connectionSecrets?: string };

function getEntries(file: unknown): Entry[] {
	if (!isPlainRecord(file) || file.type !== fileType) {
		throw new ImportExportError('Input is in unrecognized format (expected Gannet import file)');
	}
	if (file.version !== fileVersion) {
		throw new ImportExportError(`Input is in unrecognized format (expected version 1, got ${file.version})`);
	}
	// The list itself isn't checked. If it is missing, its first use throws, and the caller wraps
	// that error.
	return file.connections as Entry[];
}

async function readEntry(
	{ connectionSecrets, ...info }: Entry,
	passphrase?: string,
	signal?: AbortSignal,
): Promise<ConnectionInfo> {
	// The passphrase is ignored for an entry without sealed secrets, so a file may mix both kinds.
	if (!connectionSecrets) return withSafeOptions(info);
	if (!passphrase) {
		throw new ImportExportError('Input file contains encrypted secrets but no passphrase was provided', {
			passphraseRequired: true,
		});
	}
	const content = await decrypt(connectionSecrets, passphrase, signal);
	const { secrets } = EJSON.parse(content) as { secrets?: ConnectionSecrets };
	if (!secrets) throw new ImportExportError('Input file contained invalid encrypted data');
	// The secrets are merged first, so that options which arrive in the sealed part go through
	// `withSafeOptions` too.
	return withSafeOptions(mergeSecrets(info, secrets));
}
