import { join } from 'node:path';
import { type ConnectionInfo, getConnectionTitle, withLatestUse } from '@gannet/connection-info';
import { type SafeStorage, waitForLock } from '@gannet/desktop-runtime/main';
import { createLogger } from '@gannet/gannet-logging';
import { track } from '@gannet/gannet-telemetry';
import { FileUserData, z } from '@gannet/gannet-user-data';
import { createFileBackend } from '@gannet/gannet-user-data/host';
import { createQueue, getStoragePath, throwIfAborted } from '@gannet/gannet-utils';
import isEmpty from 'lodash/isEmpty';
import merge from 'lodash/merge';
import minBy from 'lodash/minBy';
import type {
	AutoConnectPreferences,
	ConnectionStorage,
	ConnectionsExport,
	ConnectionUse,
	ExportOptions,
	ImportOptions,
} from '../connection-storage';
import { findAutoConnectInfo } from './auto-connect';
import { readConnectionsFile, writeConnectionsFile } from './connections-file';
import { readKeychain } from './keychain';
import { type ConnectionSecrets, extractSecrets, pickForeignSecrets } from './secrets';
import {
	isReadable,
	type ReadableConnection,
	type StoredConnection,
	storedConnection,
	toConnectionInfo,
	withForeignFields,
} from './stored-connection';

const { log, veltoLogId } = createLogger('CONNECTION-STORAGE');
const context = 'Connection Storage';
const subdir = 'Connections';
/** The version of the files that this program writes. */
const version = 1;
const maxAllowedRecentConnections = 10;
/** A window that renews a sign-in may be closed in the middle of it. */
const longestRenewalMS = 30_000;

interface Cancellable {
	signal?: AbortSignal;
}

/** Keeps each connection in a file of its own, with its secrets sealed. */
export class GannetConnectionStorage implements ConnectionStorage {
	readonly #safeStorage: SafeStorage;
	readonly #backend;
	readonly #files;
	readonly #basePath?: string;
	/** Secrets that can't be sealed here; they last as long as the program runs. */
	readonly #remembered = new Map<string, ConnectionSecrets>();
	/** The system may first have to ask the user for the keyring, and then older secrets are moved. */
	#ready: Promise<unknown>;
	readonly #enqueue = createQueue();
	/** By connection, while a window renews its sign-in: the function that lets the next one do so. */
	readonly #renewals = new Map<string, () => void>();

	constructor(safeStorage: SafeStorage, basePath?: string) {
		this.#basePath = basePath;
		this.#safeStorage = safeStorage;
		this.#ready = safeStorage.asked;
		this.#backend = createFileBackend(basePath);
		this.#files = new FileUserData(storedConnection, { subdir, backend: this.#backend });
	}

	/** Without a keyring, secrets are neither written nor read. */
	get hasKeyring(): boolean {
		return this.#safeStorage.isEncryptionAvailable();
	}

	async loadAll({ signal }: Cancellable = {}): Promise<ConnectionInfo[]> {
		throwIfAborted(signal);
		return (await this.#readAll()).filter(isReadable).flatMap(stored => this.#toInfo(stored) ?? []);
	}

	async load({ id, signal }: { id: string } & Cancellable): Promise<ConnectionInfo | undefined> {
		throwIfAborted(signal);
		const stored = await this.#find(id);
		if (!stored) return undefined;
		if (stored.connectionSecrets || this.#remembered.size) await this.#unlock();
		// The record is read again: the user may have taken a while to unlock the keyring, and what it seals then is in
		// the file.
		return this.#toInfo((await this.#find(id)) ?? stored);
	}

	async findUnreadable({ signal }: Cancellable = {}): Promise<{ count: number; folder: string }> {
		throwIfAborted(signal);
		await this.#ready;
		const { data, errors } = await this.#files.readAll({ ignoreErrors: false });
		const unusable = data.filter(isReadable).filter(stored => !this.#toInfo(stored));
		return { count: errors.length + unusable.length, folder: join(this.#basePath ?? getStoragePath(), subdir) };
	}

	async save({ connectionInfo, signal }: { connectionInfo: ConnectionInfo } & Cancellable) {
		throwIfAborted(signal);
		let saved: ConnectionInfo | undefined;
		await this.#change([1_001_000_103, 'Failed to save connection'], async () => {
			if (hasSecrets(connectionInfo)) await this.#unlock();
			const stored = await this.#find(connectionInfo.id);
			await this.#store(withLatestUse(connectionInfo, stored && this.#toInfo(stored)), stored);
			const written = await this.#find(connectionInfo.id);
			saved = written && this.#toInfo(written);
			if (!stored && isRecent(connectionInfo)) await this.#makeRoom(connectionInfo.id);
		});
		return saved;
	}

	async update({ id, lastUsed, secrets, signal }: { id: string } & ConnectionUse & Cancellable) {
		throwIfAborted(signal);
		let updated: ConnectionInfo | undefined;
		await this.#change([1_001_000_103, 'Failed to save connection'], async () => {
			if (!isEmpty(secrets)) await this.#unlock();
			const stored = await this.#find(id);
			const info = stored && this.#toInfo(stored);
			if (!info) return;
			updated = merge({}, info, { lastUsed, connectionOptions: secrets });
			if (lastUsed) delete updated.isFromFile;
			await this.#store(updated, stored);
		});
		return updated;
	}

	async delete({ id, signal }: { id: string } & Cancellable): Promise<void> {
		throwIfAborted(signal);
		await this.#change([1_001_000_104, 'Failed to delete connection'], async () => {
			if (!(await this.#has(id))) return; // it was never saved
			if (!(await this.#files.delete(id))) throw new Error('The file of the connection could not be deleted.');
			this.#remembered.delete(id);
		});
	}

	async lockSignIn({ id, signal }: { id: string } & Cancellable): Promise<string | undefined> {
		// The lock counts for all copies of the program, as they may have the same tokens.
		const lockName = `Sign-in of ${id} in ${this.#basePath ?? getStoragePath()}`;
		const unlock = await waitForLock(lockName, longestRenewalMS);
		if (signal?.aborted) unlock?.();
		throwIfAborted(signal);
		const end = () => {
			clearTimeout(timer);
			this.#renewals.delete(id);
			unlock?.();
		};
		const timer = setTimeout(end, longestRenewalMS).unref();
		this.#renewals.set(id, end);
		const stored = await this.#find(id);
		return stored && this.#toInfo(stored)?.connectionOptions.oidc?.serializedState;
	}

	async unlockSignIn({ id, serializedState }: { id: string; serializedState?: string }): Promise<void> {
		try {
			if (serializedState) await this.update({ id, secrets: { oidc: { serializedState } } });
		} finally {
			this.#renewals.get(id)?.();
		}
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
		return readConnectionsFile(content, options, signal);
	}

	async exportConnections({
		options = {},
		signal,
	}: { options?: ExportOptions } & Cancellable = {}): Promise<ConnectionsExport> {
		const { filterConnectionIds, removeSecrets } = options;
		const isChosen = ({ id, favorite }: ConnectionInfo) =>
			filterConnectionIds ? filterConnectionIds.includes(id) : favorite?.name;
		const findLocked = (infos: ConnectionInfo[]) => infos.filter(info => info.lacksSecrets && !removeSecrets);

		let infos = (await this.loadAll({ signal })).filter(isChosen);
		if (findLocked(infos).length && (await this.#unlock())) infos = (await this.loadAll({ signal })).filter(isChosen);
		return {
			content: await writeConnectionsFile(infos, options),
			withoutSecrets: findLocked(infos).map(getConnectionTitle),
		};
	}

	async importConnections(file: { content: string; options?: ImportOptions } & Cancellable): Promise<void> {
		const connections = await this.deserializeConnections(file);
		const attributes = { count: connections.length };
		log.info(veltoLogId(1_001_000_149), 'Connection Import', 'Starting connection import', attributes);
		await this.#change([1_001_000_103, 'Failed to save connection'], () => this.#saveAll(connections, file.signal));
		log.info(veltoLogId(1_001_000_150), 'Connection Import', 'Connection import complete', attributes);
	}

	/** Moves secrets from the system's keychain, where older versions kept them, into the files. */
	migrateToSafeStorage(readSecrets = readKeychain): Promise<void> {
		const migrated = this.#ready.then(() => this.#migrate(readSecrets));
		this.#ready = migrated.catch(() => {});
		return migrated;
	}

	async #migrate(readSecrets: typeof readKeychain): Promise<void> {
		const saved = (await this.#files.readAll()).data.filter(isReadable);
		if (saved.length === 0) return log.info(veltoLogId(1_001_000_270), context, 'No connections to migrate');
		const old = saved.filter(isInKeychain);
		if (old.length === 0) return log.info(veltoLogId(1_001_000_271), context, 'Connections already migrated');
		const keychain = await readSecrets().catch(error =>
			logFailure(1_001_000_201, 'Failed to load secrets from keychain', error),
		);
		// The next start tries again: files that count as migrated would never get their secrets.
		if (!keychain) return;

		log.info(veltoLogId(1_001_000_272), context, 'Migrating connections', {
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
				logFailure(1_001_000_273, 'Failed to migrate connection', error, { connectionId: connectionInfo.id });
			}
		}
		const counts = { num_saved_connections: old.length - failed, num_failed_connections: failed };
		log.info(veltoLogId(1_001_000_274), context, 'Migration complete', counts);
		if (failed > 0) track('Keychain Secrets Migration Failed', counts);
	}

	/** Saves connections of a file. After one that can't be saved it goes on with the others. */
	async #saveAll(infos: ConnectionInfo[], signal?: AbortSignal): Promise<void> {
		if (infos.some(hasSecrets)) await this.#unlock();
		const failures: string[] = [];
		for (const info of infos) {
			throwIfAborted(signal);
			// A connection that is stored under the same id keeps none of its secrets: they may belong to another server.
			await this.#store(withName(info)).catch(error => {
				const reason = error instanceof z.ZodError ? error.issues[0].message : error.message;
				failures.push(`"${getConnectionTitle(info)}" can't be saved: ${reason}`);
			});
		}
		if (failures.length) throw new Error(failures.join(' '));
	}

	async #readAll(): Promise<StoredConnection[]> {
		await this.#ready;
		return (await this.#files.readAll()).data;
	}

	async #has(id: string): Promise<boolean> {
		return (await this.#backend.list(subdir)).includes(`${id}.json`);
	}

	async #find(id: string): Promise<ReadableConnection | undefined> {
		// A text that is no saved connection can be opened at once.
		if (!(await this.#has(id).catch(() => false))) return undefined;
		await this.#ready;
		const stored = await this.#files.readOne(id);
		return stored && isReadable(stored) ? stored : undefined;
	}

	#toInfo(stored: ReadableConnection): ConnectionInfo | undefined {
		try {
			const saved = this.#unseal(stored);
			const info = toConnectionInfo(stored, this.#getSecrets(stored, saved ?? {}));
			return saved ? info : { ...info, lacksSecrets: true };
		} catch (error) {
			logFailure(1_001_000_101, 'Failed to load connections', error);
		}
	}

	/** All that is known by now: while the keyring is locked, only what was typed since then. */
	#getSecrets(stored: ReadableConnection, saved = this.#unseal(stored)): ConnectionSecrets {
		return merge({}, saved, this.#remembered.get(stored.connectionInfo.id));
	}

	/** Asks for a keyring that wasn't open, seals what had to wait for it, and gives whether it is open. */
	async #unlock(): Promise<boolean> {
		if (!this.hasKeyring && !(await this.#safeStorage.unlock())) return false;
		for (const id of this.#remembered.keys()) {
			const stored = await this.#find(id);
			if (stored) await this.#write({ ...stored, connectionSecrets: this.#seal(this.#getSecrets(stored)), version });
			this.#remembered.delete(id);
		}
		return true;
	}

	async #write({ connectionInfo, ...stored }: ReadableConnection) {
		const record = { _id: connectionInfo.id, connectionInfo, ...stored };
		await this.#files.write(connectionInfo.id, record, { ignoreErrors: false });
	}

	async #store({ lacksSecrets, ...info }: ConnectionInfo, saved?: ReadableConnection) {
		const { connectionInfo, secrets } = extractSecrets(info);
		const known = saved ? this.#getSecrets(saved) : {};
		// The keyring was locked: keep the stored secrets, which nobody could see.
		const all = merge(lacksSecrets ? known : pickForeignSecrets(known), secrets);
		const sealed = this.#sealOrRemember(info.id, all);
		const keepsSecrets = !sealed && saved && !this.#unseal(saved);
		// The file may be damaged, or of a newer version of the program.
		if (!saved && (await this.#has(info.id).catch(() => false))) await this.#files.readOrSetAside(info.id);
		await this.#write({
			...saved,
			connectionInfo: saved ? withForeignFields(connectionInfo, saved.connectionInfo) : connectionInfo,
			...(!keepsSecrets && { connectionSecrets: sealed, version }),
		});
	}

	/**
	 * Of many recent connections the oldest one makes room for the one that has just been added. No more than that: there may
	 * be others beyond the limit, such as one that was a favorite.
	 */
	async #makeRoom(addedId: string) {
		if ((await this.#backend.list(subdir)).length <= maxAllowedRecentConnections) return;
		const infos = (await this.#readAll()).filter(isReadable).map(({ connectionInfo }) => connectionInfo);
		const others = infos.filter(info => isRecent(info) && info.id !== addedId);
		const oldest = minBy(others, ({ lastUsed }) => lastUsed?.getTime() ?? 0);
		if (oldest && others.length >= maxAllowedRecentConnections) await this.#files.delete(oldest.id);
	}

	#seal(secrets: ConnectionSecrets): string | undefined {
		if (isEmpty(secrets)) return undefined;
		return Buffer.from(this.#safeStorage.encryptString(JSON.stringify(secrets))).toString('base64');
	}

	#sealOrRemember(id: string, secrets: ConnectionSecrets): string | undefined {
		this.#remembered.delete(id);
		try {
			return this.#seal(secrets);
		} catch (error) {
			logFailure(1_001_000_202, 'Failed to encrypt secrets', error);
			this.#remembered.set(id, secrets);
		}
	}

	/** Gives nothing while the secrets can't be read. */
	#unseal(stored: ReadableConnection): ConnectionSecrets | undefined {
		if (isInKeychain(stored)) return undefined;
		if (!stored.connectionSecrets) return {};
		try {
			return JSON.parse(this.#safeStorage.decryptString(Buffer.from(stored.connectionSecrets, 'base64')));
		} catch (error) {
			logFailure(1_001_000_208, 'Failed to decrypt secrets', error);
		}
	}

	/** Changes follow each other: a connection that is deleted while it is being saved must not come back. */
	#change([logId, message]: [number, string], change: () => Promise<void>): Promise<void> {
		const changed = this.#enqueue(() => this.#ready.then(change));
		changed.catch(error => logFailure(logId, message, error));
		return changed;
	}
}

function hasSecrets(info: ConnectionInfo): boolean {
	try {
		return !isEmpty(extractSecrets(info).secrets);
	} catch {
		return false; // its string can't be read, as the user hears when it is saved
	}
}

/** Adds the record `favorite` as the editor does: without it, a later save could drop the connection. */
const withName = (info: ConnectionInfo): ConnectionInfo =>
	info.favorite ? info : { savedConnectionType: 'recent', ...info, favorite: { name: '' } };

/** Whether the connection may go when there are many newer ones. */
const isRecent = ({ favorite, savedConnectionType }: ConnectionInfo) => !favorite && savedConnectionType !== 'favorite';

/** Whether the secrets are where older versions kept them. */
const isInKeychain = (stored: StoredConnection) => stored.version === undefined;

function logFailure(logId: number, message: string, error: unknown, attributes?: object): void {
	log.error(veltoLogId(logId), context, message, { message: (error as Error).message, ...attributes });
}
