import { readFile } from 'node:fs/promises';
import { type ConnectionInfo, withLatestUse } from '@gannet/connection-info';
import { ConnectionString } from '@gannet/connection-string';
import isEqual from 'lodash/isEqual';
import { type AutoConnectPreferences, autoConnectionId } from '../connection-storage';
import { readConnectionsFile } from './connections-file';

/** Finds the connection that a window is to open by itself: in a file, among those that are saved, or given as a text. */
export async function findAutoConnectInfo(
	{ file, positionalArguments = [], passphrase, username, password, shouldAutoConnect }: AutoConnectPreferences,
	loadSaved: (id: string) => Promise<ConnectionInfo | undefined>,
): Promise<ConnectionInfo | undefined> {
	if (!shouldAutoConnect) return undefined;
	const [argument] = positionalArguments;
	const credentials = { username, password };
	if (file) {
		const options = { passphrase, trackingProps: { context: 'Autoconnect' } };
		const connections = await readConnectionsFile(await readFile(file, 'utf8'), options);
		const chosen = applyCredentials(chooseConnection(connections, file, argument), credentials);
		// The id is that of the connection that this one was exported from. What is saved under it may lead to another
		// server by now.
		const namesake = await loadSaved(chosen.id);
		return namesake && isSameServer(chosen, namesake) ? namesake : { ...chosen, id: autoConnectionId };
	}
	const saved = positionalArguments.length === 1 ? await loadSaved(argument) : undefined;
	if (saved) return saved;
	if (!argument) throw new Error('Could not find a connection string');
	return applyCredentials({ id: autoConnectionId, connectionOptions: { connectionString: argument } }, credentials);
}

/** Whether two connections differ in nothing but their names and what has come of their use. */
const isSameServer = (info: ConnectionInfo, saved: ConnectionInfo) =>
	isEqual(withLatestUse(info, saved).connectionOptions, saved.connectionOptions);

function chooseConnection(connections: ConnectionInfo[], file: string, id?: string): ConnectionInfo {
	if (!id && connections.length !== 1) {
		throw new Error(`No connection id specified and connection file '${file}' contained ${connections.length} entries`);
	}
	const connection = id ? connections.find(info => info.id === id) : connections[0];
	if (!connection) throw new Error(`Could not find connection with id '${id}' in connection file '${file}'`);
	return connection;
}

function applyCredentials(
	info: ConnectionInfo,
	{ username, password }: Pick<AutoConnectPreferences, 'username' | 'password'>,
): ConnectionInfo {
	if (!username && !password) return info;
	const connectionString = new ConnectionString(info.connectionOptions.connectionString, { looseValidation: true });
	if (username) connectionString.username = encodeURIComponent(username);
	if (password) connectionString.password = encodeURIComponent(password);
	const connectionOptions = { ...info.connectionOptions, connectionString: connectionString.toString() };
	return { ...info, connectionOptions };
}
