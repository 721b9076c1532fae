import type { EventEmitter } from 'node:events';
import type { Document } from '@gannet/bson';
import type { ConnectionOptions } from '@gannet/connection-info';
import { redactConnectionString } from '@gannet/connection-string';
import type { TopologyDescription } from '@gannet/data-service-types';
import { type Collection, type TopologyDescription as DriverDescription, VeltoClient } from '@gannet/driver/host';
import type { Logger } from '@gannet/gannet-logging';
import { isHumanOidcFlow, type RidgelineConnectOptions } from '@gannet/ridgeline-connect/host';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { Namespace } from '@gannet/veltodb-ns';
import { ConnectionState } from '../connection-state';
import { getConfiguredKMSProviders } from '../kms-providers';
import { type ConnectionLog, createConnectionLog, logClientEvents } from './connection-log';
import { CSFLECollectionTracker } from './csfle-collection-tracker';
import { type OpenedClient, openClient } from './open-client';

/** Holds the client of a data service, from its connect to its disconnect. */
export class DeploymentConnection extends ConnectionState {
	readonly log: ConnectionLog;
	readonly encryptedCollections: CSFLECollectionTracker;
	readonly #proxyOptions: ProxyOptions;
	readonly #logger: Logger;
	/** Lasts from the connect to the disconnect, which ends what still waits for a server or for the user. */
	#lifetime?: AbortController;
	#opened?: OpenedClient;
	readonly #reauthenticationHandlers = new Set<() => Promise<void>>();
	/** Tests put another one in its place: the driver's can't encrypt without a native module. */
	readonly #ClientClass: typeof VeltoClient;

	constructor(
		id: number,
		connectionOptions: ConnectionOptions,
		proxyOptions: ProxyOptions,
		logger: Logger,
		ClientClass = VeltoClient,
	) {
		super(id, connectionOptions);
		this.encryptedCollections = new CSFLECollectionTracker(connectionOptions.fleOptions?.autoEncryption);
		this.#ClientClass = ClientClass;
		this.#proxyOptions = proxyOptions;
		this.#logger = logger;
		this.log = createConnectionLog(logger, id);
	}

	isConnected(): boolean {
		return this.#opened !== undefined;
	}

	get client(): VeltoClient {
		if (!this.#opened) throw new Error('Client not yet initialized [CRUD]');
		const { client, encryptingClient } = this.#opened;
		return (this.getCSFLEMode() === 'enabled' && encryptingClient) || client;
	}

	override setCSFLEEnabled(enabled: boolean): void {
		this.log.info(1_001_000_117, 'Setting CSFLE mode', { enabled });
		super.setCSFLEEnabled(enabled);
	}

	/** An encrypting client never forgets what it has read of a collection. After a change only a new one knows it. */
	async renewEncryptingClient(): Promise<void> {
		const opened = this.#opened;
		const old = opened?.encryptingClient;
		if (!old) return;
		const renewed = await opened.openEncryptingClient();
		if (this.#opened !== opened || opened.encryptingClient !== old) return renewed.close();
		opened.encryptingClient = renewed;
		await old.close();
	}

	/**
	 * What another process needs to connect in the same way. Options that only work in this one are left out; where the user
	 * has to sign in, this one does it for both.
	 */
	async getVeltoClientConnectionOptions(): Promise<{ url: string; options: RidgelineConnectOptions } | undefined> {
		if (!this.#opened) return;
		const parentHandle = await this.#opened.state.getStateShareServer();
		const { oidc, ...options } = this.#opened.options;
		const movable = Object.entries(oidc ?? {}).filter(
			([, value]) => typeof value !== 'function' && !(value instanceof AbortSignal),
		);
		return {
			url: this.connectionOptions.connectionString,
			options: { ...options, parentHandle, oidc: Object.fromEntries(movable) },
		};
	}

	explain(error: Error): Error {
		return this.#opened?.explain(error) ?? error;
	}

	/** Its writes always ask for an answer, whatever the connection string says: a refused one would pass for done. */
	collection(ns: string): Collection {
		const { database, collection } = new Namespace(ns);
		const { writeConcern } = this.client.options;
		const answered = writeConcern?.w === 0 ? { ...writeConcern, w: 1 } : undefined;
		return this.client.db(database).collection(collection, { writeConcern: answered });
	}

	async connect({ signal }: { signal?: AbortSignal } = {}): Promise<void> {
		if (this.#lifetime) return;
		const { id: connectionId, log, connectionOptions } = this;
		const lifetime = new AbortController();
		this.#lifetime = lifetime;
		log.info(1_001_000_014, 'Connecting Started', {
			connectionId,
			url: redactConnectionString(connectionOptions.connectionString),
			csfle: describeEncryption(connectionOptions),
		});
		try {
			const stop = signal ? AbortSignal.any([signal, lifetime.signal]) : lifetime.signal;
			this.#opened = await openClient({
				ClientClass: this.#ClientClass,
				connectionOptions,
				applicationProxy: this.#proxyOptions,
				signal: stop,
				log: this.#logger.log.unbound,
				listen: client => this.#listen(client),
				requestReauthentication: () => this.requestReauthentication(),
			});
			this.#listenToSignIns(this.#opened.state.oidcPlugin.logger, lifetime.signal);
			log.info(1_001_000_015, 'Connecting Succeeded', {
				connectionId,
				isWritable: this.isWritable(),
				isVeltos: this.isVeltos(),
			});
		} catch (error) {
			const { message = 'unknown error' } = (error ?? {}) as Partial<Error>;
			log.info(1_001_000_359, 'Connecting Failed', { connectionId, error: message });
			if (this.#lifetime === lifetime) this.#lifetime = undefined;
			throw error;
		}
	}

	/** Never fails. Also ends a connect that still runs. */
	async disconnect(): Promise<void> {
		this.log.info(1_001_000_016, 'Disconnecting');
		this.#lifetime?.abort();
		this.#lifetime = undefined;
		const opened = this.#opened;
		const clients = [opened?.client, opened?.encryptingClient];
		const closing = clients.map(client => client?.close(true));
		await Promise.allSettled([...closing, opened?.tunnel?.close(), opened?.state.destroy()]);
		for (const client of clients) client?.removeAllListeners();
		this.#opened = undefined;
		this.clear();
		this.log.info(1_001_000_017, 'Fully closed');
	}

	/** The tokens with which the next connect needs no sign-in. */
	async getUpdatedSecrets(): Promise<Partial<ConnectionOptions>> {
		if (!this.#opened || !isHumanOidcFlow(this.connectionOptions.connectionString, {})) return {};
		return { oidc: { serializedState: await this.#opened.state.oidcPlugin.serialize() } };
	}

	addReauthenticationHandler(handler: () => Promise<void>): void {
		this.#reauthenticationHandlers.add(handler);
	}

	/** Asks the user before they have to sign in again. Fails when they don't want to. */
	async requestReauthentication(): Promise<void> {
		this.log.info(1_001_000_194, 'Requesting re-authentication from user');
		let wantsReauth = false;
		try {
			for (const handler of this.#reauthenticationHandlers) await handler();
			wantsReauth = true;
		} finally {
			this.log.info(1_001_000_193, 'Completed re-authentication request', { wantsReauth });
		}
	}

	#listenToSignIns(events: EventEmitter, signal: AbortSignal): void {
		events.on('veltodb-oidc-plugin:state-updated', () => this.emit('connectionInfoSecretsChanged'));
		events.on('veltodb-oidc-plugin:auth-failed', ({ error }: { error: string }) => {
			if (!signal.aborted) this.emit('oidcAuthFailed', error);
		});
	}

	#listen(client: VeltoClient): void {
		const { log } = this;
		logClientEvents(client, log);
		this.encryptedCollections.guard(client);
		client
			.on('topologyDescriptionChanged', ({ previousDescription, newDescription }) => {
				const topology = describeTopology(newDescription);
				this.follow(topology);
				log.info(1_001_000_021, 'Topology description changed', {
					isWritable: this.isWritable(),
					isVeltos: this.isVeltos(),
					previousType: previousDescription.type,
					newType: newDescription.type,
				});
				this.emit('topologyDescriptionChanged', { newDescription: topology });
			})
			.on('serverHeartbeatFailed', ({ connectionId, duration, failure }) =>
				this.emit('serverHeartbeatFailed', { connectionId, duration, failure }),
			)
			.on('writeUnconfirmed', ({ error }) => {
				log.warn(1_001_000_411, 'Write not confirmed by enough servers', { error: error.message });
				this.emit('writeUnconfirmed', error.message);
			})
			.on('close', () => this.emit('close'));
	}
}

/** What the log may say of in-use encryption: names, but no keys. */
function describeEncryption({ fleOptions }: ConnectionOptions): Document | null {
	const { autoEncryption, storeCredentials } = fleOptions ?? {};
	const kmsProviders = getConfiguredKMSProviders(autoEncryption);
	if (!kmsProviders.length) return null;
	const { encryptedFieldsMap, schemaMap, keyVaultNamespace } = autoEncryption ?? {};
	const encryptedFieldsMapNamespaces = Object.keys({ ...encryptedFieldsMap, ...schemaMap });
	return { storeCredentials, encryptedFieldsMapNamespaces, keyVaultNamespace, kmsProviders };
}

/** The part of the driver's description that can go to the page. */
function describeTopology({ type, setName, servers }: DriverDescription): TopologyDescription {
	const described = [...servers.values()].map(({ address, type, tags, isWritable, error }) => {
		return [address, { address, type, tags, isWritable, error }] as const;
	});
	return { type, setName, servers: new Map(described) };
}
