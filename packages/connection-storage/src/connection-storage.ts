import type { ConnectionInfo } from '@gannet/connection-info';

interface Cancellable {
	signal?: AbortSignal;
}

/** What a window is to connect to by itself. */
export interface AutoConnectPreferences {
	shouldAutoConnect: boolean;
	/** The id of a connection, or a connection string. */
	positionalArguments?: string[];
	/** A connections file that holds the connection. */
	file?: string;
	passphrase?: string;
	username?: string;
	password?: string;
}

export interface ImportOptions {
	/** Opens the secrets in the file. */
	passphrase?: string;
	/** Leaves out all others. */
	filterConnectionIds?: string[];
	/** What the usage event says about the occasion. Without it there is none. */
	trackingProps?: Record<string, unknown>;
}

export interface ExportOptions extends ImportOptions {
	removeSecrets?: boolean;
}

/** The user's saved connections. Windows ask the main process, which keeps them. */
export interface ConnectionStorage {
	loadAll(options?: Cancellable): Promise<ConnectionInfo[]>;
	load(options: { id: string } & Cancellable): Promise<ConnectionInfo | undefined>;
	save(options: { connectionInfo: ConnectionInfo } & Cancellable): Promise<void>;
	delete(options: { id: string } & Cancellable): Promise<void>;
	getAutoConnectInfo(preferences: AutoConnectPreferences & Cancellable): Promise<ConnectionInfo | undefined>;
	/** Connections in a form that is no longer read. */
	getLegacyConnections(options?: Cancellable): Promise<{ name: string }[]>;
	/** Reads a connections file without saving anything. */
	deserializeConnections(
		options: { content: string; options?: ImportOptions } & Cancellable,
	): Promise<ConnectionInfo[]>;
	/** Without `filterConnectionIds`, these are the favourites that have a name. */
	exportConnections(options: { options?: ExportOptions } & Cancellable): Promise<string>;
	/** Connections that are there already are replaced. */
	importConnections(options: { content: string; options?: ImportOptions } & Cancellable): Promise<void>;
}
