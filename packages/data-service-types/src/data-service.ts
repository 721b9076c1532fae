import type { Document } from '@gannet/bson';
import type { ConnectionOptions } from '@gannet/connection-info';
import type { ConnectionString } from '@gannet/connection-string';
import type { TopologyType } from '@gannet/driver';
import type { AggregateOptions, FindOptions, Operations, SampleOptions, SampleQuery } from './operations';
import type { CSFLEMode, TopologyDescription } from './records';

export interface DataServiceEvents {
	topologyDescriptionChanged: [event: { newDescription: TopologyDescription }];
	serverHeartbeatFailed: [event: { connectionId: string; duration: number; failure: Error }];
	/** A write has been done, though not as many servers have confirmed it as should. */
	writeUnconfirmed: [reason: string];
	/** A write has failed, and all or a part of it may have been done: what is known of the deployment may be outdated. */
	writeUnsure: [];
	close: [];
	/** There are new tokens to save: see `getUpdatedSecrets`. */
	connectionInfoSecretsChanged: [];
	oidcAuthFailed: [error: string];
}

type Listener<Name extends keyof DataServiceEvents> = (...args: DataServiceEvents[Name]) => void;

/** Asks the server only while it is read. */
export interface DocumentCursor extends AsyncIterable<Document> {
	close(): Promise<void>;
}

interface CursorOptions {
	/** Ends the reading. */
	signal?: AbortSignal;
}

/** One connection to a deployment: everything that features read and write goes through it. */
export interface DataService extends Operations {
	/** Counts the connections of a window. */
	readonly id: number;

	/** Returns at once while connected or connecting. */
	connect(options?: { signal?: AbortSignal }): Promise<void>;
	/** Never fails. Takes away all listeners. */
	disconnect(): Promise<void>;
	isConnected(): boolean;

	on<Name extends keyof DataServiceEvents>(name: Name, listener: Listener<Name>): this;
	once<Name extends keyof DataServiceEvents>(name: Name, listener: Listener<Name>): this;
	removeListener<Name extends keyof DataServiceEvents>(name: Name, listener: Listener<Name>): this;

	/** Called before the user has to sign in again; a failure means that they don't want to. */
	addReauthenticationHandler(handler: () => Promise<void>): void;
	/** What a connect with the same options can use next time, such as tokens. */
	getUpdatedSecrets(): Promise<Partial<ConnectionOptions>>;

	getConnectionOptions(): ConnectionOptions;
	/** A new object at each call. */
	getConnectionString(): ConnectionString;
	getLastSeenTopology(): TopologyDescription | null;
	getCurrentTopologyType(): TopologyType;
	/** Whether some server takes writes. */
	isWritable(): boolean;
	/** Whether this is a sharded cluster. */
	isVeltos(): boolean;

	getCSFLEMode(): CSFLEMode;
	setCSFLEEnabled(enabled: boolean): void;
	/** Names of the key management services. */
	configuredKMSProviders(): string[];

	findCursor(ns: string, filter: Document, options?: FindOptions & CursorOptions): DocumentCursor;
	aggregateCursor(ns: string, pipeline: Document[], options?: AggregateOptions & CursorOptions): DocumentCursor;
	sampleCursor(
		ns: string,
		query?: SampleQuery,
		options?: AggregateOptions & CursorOptions,
		execution?: Pick<SampleOptions, 'fallbackReadPreference'>,
	): DocumentCursor;
}
