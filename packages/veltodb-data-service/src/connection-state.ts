/*
 * Keeps the last topology, whether anything can be written and the switch for client-side
 * encryption, so that questions about them are answered without a request. A subclass passes each
 * new topology to `follow` and calls `clear` when the connection ends; the getters read what these
 * left behind.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import type { CSFLEMode, DataServiceEvents, TopologyDescription } from '@gannet/data-service-types';
import type { TopologyType } from '@gannet/driver';
import { Emitter } from '@gannet/gannet-utils';
import { getConfiguredKMSProviders } from './kms-providers';

/** What is known of a connection without asking anybody. Page and host keep it alike, by following the same events. */
export class ConnectionState extends Emitter<DataServiceEvents> {
	#topology: TopologyDescription | null = null;
	#isWritable = false;
	#isCSFLEEnabled = true;

	constructor(
		readonly id: number,
		protected readonly connectionOptions: ConnectionOptions,
	) {
		super();
	}

	getConnectionOptions(): ConnectionOptions {
		return this.connectionOptions;
	}
	getConnectionString(): ConnectionString {
		return new ConnectionString(this.connectionOptions.connectionString);
	}
	getLastSeenTopology(): TopologyDescription | null {
		return this.#topology;
	}
	getCurrentTopologyType(): TopologyType {
		// Before the first topology arrives the type is 'Unknown', so isVeltos is false as well.
		return this.#topology?.type ?? 'Unknown';
	}
	isWritable(): boolean {
		return this.#isWritable;
	}
	isVeltos(): boolean {
		return this.getCurrentTopologyType() === 'Sharded';
	}

	getCSFLEMode(): CSFLEMode {
		// Without a configured provider the switch has no effect on the mode.
		if (this.configuredKMSProviders().length === 0) return 'unavailable';
		return this.#isCSFLEEnabled ? 'enabled' : 'disabled';
	}
	setCSFLEEnabled(enabled: boolean): void {
		this.#isCSFLEEnabled = enabled;
	}
	configuredKMSProviders(): string[] {
		return getConfiguredKMSProviders(this.connectionOptions.fleOptions?.autoEncryption);
	}

	protected follow(topology: TopologyDescription): void {
		this.#topology = topology;
		// One writable server is enough, and a topology without servers is not writable.
		this.#isWritable = [...topology.servers.values()].some(({ isWritable }) => isWritable);
	}

	/** Forgets the listeners and what only holds while there is a connection. */
	protected clear(): void {
		// The topology stays, so getLastSeenTopology still answers after the connection has ended.
		this.#isWritable = false;
		for (const name of this.eventNames()) this.removeAllListeners(name);
	}
}
