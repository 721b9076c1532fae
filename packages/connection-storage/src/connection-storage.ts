import type { ConnectionInfo, ConnectionOptions } from '@gannet/connection-info';

interface Cancellable {
	signal?: AbortSignal;
}

/** Stands for the connection that was given to the program as a text or in a file, and is saved nowhere. */
export const autoConnectionId = 'autoconnection';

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

/** What has become of an export. */
export interface ConnectionsExport {
	/** The text of the file. */
	content: string;
	/** The titles of the connections whose passwords aren't in it, because the keyring stayed locked. */
	withoutSecrets: string[];
}

/** What the connections of a window change without the user. */
export interface ConnectionUse {
	lastUsed?: Date;
	/** Such as the tokens of a sign-in. */
	secrets?: Partial<ConnectionOptions>;
}

/** The user's saved connections. Windows ask the main process, which keeps them. */
export interface ConnectionStorage {
	loadAll(options?: Cancellable): Promise<ConnectionInfo[]>;
	/** Asks for a keyring to be opened when the connection's secrets need it. */
	load(options: { id: string } & Cancellable): Promise<ConnectionInfo | undefined>;
	/** How many files in which folder hold a connection that can't be read. */
	findUnreadable(options?: Cancellable): Promise<{ count: number; folder: string }>;
	/** Gives the connection as it is saved by now. */
	save(options: { connectionInfo: ConnectionInfo } & Cancellable): Promise<ConnectionInfo | undefined>;
	/** Changes the connection as it is saved by now, and gives it. One that is gone stays gone. */
	update(options: { id: string } & ConnectionUse & Cancellable): Promise<ConnectionInfo | undefined>;
	delete(options: { id: string } & Cancellable): Promise<void>;
	/** Waits until no other window renews the sign-in of a connection, and gives the one that is saved by then. */
	lockSignIn(options: { id: string } & Cancellable): Promise<string | undefined>;
	/** Saves the new sign-in, if there is one, and lets the next window come. */
	unlockSignIn(options: { id: string; serializedState?: string } & Cancellable): Promise<void>;
	getAutoConnectInfo(preferences: AutoConnectPreferences & Cancellable): Promise<ConnectionInfo | undefined>;
	/** Connections in a form that is no longer read. */
	getLegacyConnections(options?: Cancellable): Promise<{ name: string }[]>;
	/** Reads a connections file without saving anything. */
	deserializeConnections(
		options: { content: string; options?: ImportOptions } & Cancellable,
	): Promise<ConnectionInfo[]>;
	/** Without `filterConnectionIds`, these are the favourites that have a name. */
	exportConnections(options: { options?: ExportOptions } & Cancellable): Promise<ConnectionsExport>;
	/** Connections that are there already are replaced. */
	importConnections(options: { content: string; options?: ImportOptions } & Cancellable): Promise<void>;
}
