import type { ConnectionInfo } from '@gannet/connection-info';
import type { SafeStorage } from '@gannet/desktop-runtime/main';
import { createLogger } from '@gannet/gannet-logging';
import { track } from '@gannet/gannet-telemetry';
import { FileUserData } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { throwIfAborted } from '@gannet/gannet-utils';
import isEmpty from 'lodash/isEmpty';
import partition from 'lodash/partition';
import sortBy from 'lodash/sortBy';
import type { AutoConnectPreferences, ConnectionStorage, ExportOptions, ImportOptions } from '../connection-storage';
import { findAutoConnectInfo } from './auto-connect';
import { readConnectionsFile, writeConnectionsFile } from './connections-file';
import { readKeychain } from './keychain';
import { type ConnectionSecrets, extractSecrets } from './secrets';
import {
	isReadable,
	type ReadableConnection,
	type StoredConnection,
	storedConnection,
	toConnectionInfo,
} from './stored-connection';

const { log, veltoLogId } = createLogger('CONNECTION-STORAGE');
const context = 'Connection Storage';
const subdir = 'Connections';
/** Of the files that are written now. */
const version = 1;
const maxAllowedRecentConnections = 10;

interface Cancellable {
	signal?: AbortSignal;
}

/** Keeps each connection in a file of its own, with its secrets sealed. */
export class GannetConnectionStorage implements ConnectionStorage {
	readonly #safeStorage: SafeStorage;
	readonly #backend;
	readonly #files;
	/** Secrets that can't be sealed here; they last as long as the program runs. */
	readonly #unsealed = new Map<string, ConnectionSecrets>();
	#lastChange: Promise<unknown> = Promise.resolve();

	constructor(safeStorage: SafeStorage, basePath?: string) {
		this.#safeStorage = safeStorage;
		this.#backend = createFileBackend(basePath);
		this.#files = new FileUserData(storedConnection, { subdir, backend: this.#backend });
	}

	/** Without a keyring, secrets are neither written nor read. */
	get hasKeyring(): boolean {
		return this.#safeStorage.isEncryptionAvailable();
	}

	async loadAll({ signal }: Cancellable = {}): Promise<ConnectionInfo[]> {
		throwIfAborted(signal);
		return (await this.#readAll()).filter(isReadable).flatMap(stored => {
			try {
				return [toConnectionInfo(stored, this.#unsealed.get(stored.connectionInfo.id) ?? this.#open(stored))];
			} catch (error) {
				logFailure(1001000101, 'Failed to load connections', error);
				return [];
			}
		});
	}

	async load({ id, signal }: { id: string } & Cancellable): Promise<ConnectionInfo | undefined> {
		return (await this.loadAll({ signal })).find(info => info.id === id);
	}

	async save({ connectionInfo, signal }: { connectionInfo: ConnectionInfo } & Cancellable): Promise<void> {
		throwIfAborted(signal);
		await this.#change([1001000103, 'Failed to save connection'], async () => {
			const saved = (await this.#readAll()).filter(isReadable);
			const [same, others] = partition(saved, other => other.connectionInfo.id === connectionInfo.id);
			await this.#update(connectionInfo, same[0]);
			if (isRecent(connectionInfo)) await this.#trimRecentConnections(others);
		});
	}

	async delete({ id, signal }: { id: string } & Cancellable): Promise<void> {
		throwIfAborted(signal);
		await this.#change([1001000104, 'Failed to delete connection'], async () => {
			const files = await this.#backend.list(subdir);
			if (!files.includes(`${id}.json`)) return; // it was never saved
			if (!(await this.#files.delete(id))) throw new Error('The file of the connection could not be deleted.');
			this.#unsealed.delete(id);
		});
	}

	async getAutoConnectInfo({ signal, ...preferences }: AutoConnectPreferences & Cancellable) {
		return findAutoConnectInfo(preferences, id => this.load({ id, signal }));
	}

	async getLegacyConnections({ signal }: Cancellable = {}): Promise<{ name: string }[]> {
		throwIfAborted(signal);
		const legacy = (await this.#readAll()).filter(stored => !isReadable(stored) && stored.isFavorite);
		return legacy.map(({ name = '' }) => ({ name }));
	}

	async deserializeConnections({
		content,
		options = {},
		signal,
	}: { content: string; options?: ImportOptions } & Cancellable): Promise<ConnectionInfo[]> {
		throwIfAborted(signal);
		return readConnectionsFile(content, options);
	}

	async exportConnections({ options = {}, signal }: { options?: ExportOptions } & Cancellable = {}): Promise<string> {
		const { filterConnectionIds } = options;
		const infos = await this.loadAll({ signal });
		const chosen = infos.filter(({ id, favorite }) =>
			filterConnectionIds ? filterConnectionIds.includes(id) : favorite?.name,
		);
		return writeConnectionsFile(chosen, options);
	}

	async importConnections(file: { content: string; options?: ImportOptions } & Cancellable): Promise<void> {
		const connections = await this.deserializeConnections(file);
		const attributes = { count: connections.length };
		log.info(veltoLogId(1001000149), 'Connection Import', 'Starting connection import', attributes);
		const saves = connections.map(connectionInfo => this.save({ connectionInfo, signal: file.signal }));
		for (const result of await Promise.allSettled(saves)) if (result.status === 'rejected') throw result.reason;
		log.info(veltoLogId(1001000150), 'Connection Import', 'Connection import complete', attributes);
	}

	/** Moves secrets from the system's keychain, where older versions kept them, into the files. */
	async migrateToSafeStorage(readSecrets = readKeychain): Promise<void> {
		const saved = (await this.#readAll()).filter(isReadable);
		if (saved.length === 0) return log.info(veltoLogId(1001000270), context, 'No connections to migrate');
		const old = saved.filter(isInKeychain);
		if (old.length === 0) return log.info(veltoLogId(1001000271), context, 'Connections already migrated');
		const keychain = await readSecrets().catch(error =>
			logFailure(1001000201, 'Failed to load secrets from keychain', error),
		);
		// The next start tries again: files that count as migrated would never get their secrets.
		if (!keychain) return;

		log.info(veltoLogId(1001000272), context, 'Migrating connections', {
			num_connections: old.length,
			num_secrets: keychain.size,
		});
		let failed = 0;
		for (const { connectionInfo } of old) {
			try {
				const secrets = keychain.get(connectionInfo.id) ?? {};
				await this.#write({ connectionInfo, connectionSecrets: this.#seal(secrets), version });
			} catch (error) {
				failed++;
				logFailure(1001000273, 'Failed to migrate connection', error, { connectionId: connectionInfo.id });
			}
		}
		const counts = { num_saved_connections: old.length - failed, num_failed_connections: failed };
		log.info(veltoLogId(1001000274), context, 'Migration complete', counts);
		if (failed > 0) track('Keychain Secrets Migration Failed', counts);
	}

	async #readAll(): Promise<StoredConnection[]> {
		return (await this.#files.readAll()).data;
	}

	async #write({ connectionInfo, ...stored }: ReadableConnection) {
		const record = { _id: connectionInfo.id, connectionInfo, ...stored };
		if (!(await this.#files.write(connectionInfo.id, record))) {
			throw new Error('The file of the connection could not be written.');
		}
	}

	async #update(info: ConnectionInfo, saved?: ReadableConnection) {
		const { connectionInfo, secrets } = extractSecrets(info);
		const sealed = this.#sealOrRemember(info.id, secrets);
		// While the keyring is locked, connections come without their secrets. Saving one must not cost it those it has.
		const keepsSecrets = !sealed && saved && !this.#open(saved);
		const { connectionSecrets, version: savedVersion } = keepsSecrets ? saved : { connectionSecrets: sealed, version };
		await this.#write({ connectionInfo, connectionSecrets, version: savedVersion });
	}

	async #trimRecentConnections(others: ReadableConnection[]) {
		const recent = sortBy(
			others.map(({ connectionInfo }) => connectionInfo).filter(isRecent),
			({ lastUsed }) => lastUsed?.getTime() ?? 0,
		);
		if (recent.length >= maxAllowedRecentConnections) await this.#files.delete(recent[0].id);
	}

	#seal(secrets: ConnectionSecrets): string | undefined {
		if (isEmpty(secrets)) return undefined;
		return Buffer.from(this.#safeStorage.encryptString(JSON.stringify(secrets))).toString('base64');
	}

	#sealOrRemember(id: string, secrets: ConnectionSecrets): string | undefined {
		this.#unsealed.delete(id);
		try {
			return this.#seal(secrets);
		} catch (error) {
			logFailure(1001000202, 'Failed to encrypt secrets', error);
			this.#unsealed.set(id, secrets);
		}
	}

	/** Gives nothing while the secrets can't be read. */
	#open(stored: ReadableConnection): ConnectionSecrets | undefined {
		if (isInKeychain(stored)) return undefined;
		if (!stored.connectionSecrets) return {};
		try {
			return JSON.parse(this.#safeStorage.decryptString(Buffer.from(stored.connectionSecrets, 'base64')));
		} catch (error) {
			logFailure(1001000208, 'Failed to decrypt secrets', error);
		}
	}

	/** Changes follow each other: a connection that is deleted while it is being saved must not come back. */
	#change([logId, message]: [number, string], change: () => Promise<void>): Promise<void> {
		const changed = this.#lastChange.then(change);
		this.#lastChange = changed.catch(error => logFailure(logId, message, error));
		return changed;
	}
}

/** Whether the connection may go when there are many newer ones. */
const isRecent = ({ favorite, savedConnectionType }: ConnectionInfo) => !favorite && savedConnectionType !== 'favorite';

/** Whether the secrets are where older versions kept them. */
const isInKeychain = (stored: StoredConnection) => stored.version === undefined;

function logFailure(logId: number, message: string, error: unknown, attributes?: object): void {
	log.error(veltoLogId(logId), context, message, { message: (error as Error).message, ...attributes });
}
