/*
 * Takes one command from a connection through its whole life: it is registered as a running
 * operation, perhaps disturbed, looked up and checked, run in its session and turned into a reply.
 * Failures on that path are thrown, and `runCommand` makes a reply with `ok: 0` of them, save for
 * a closed connection, which gives none. The operation stays in `deployment.operations` meanwhile,
 * so that other commands can find and stop it. Outside a standalone the reply carries the cluster
 * time, which is remembered as the latest one that clients may send back.
 */
import { BSONError, type Document, type Timestamp } from '@gannet/bson';
import type { Connection } from '../connection';
import type { Deployment } from '../deployment';
import type { Disturbance } from '../disturbance';
import { CommandError } from '../errors';
import { Operation } from '../operation';
import { administration } from './administration';
import { aggregation } from './aggregate';
import { authorize, type Command, type Commands, checkOptions, numberOr } from './context';
import { cursorCommands } from './cursors';
import { diagnostics } from './diagnostics';
import { explaining } from './explain';
import { handshake } from './handshake';
import { runInSession } from './in-session';
import { listings } from './listings';
import { login } from './login';
import { reads } from './reads';
import { replication } from './replication';
import { searchIndexCommands } from './search-indexes';
import { sessionCommands } from './sessions';
import { users } from './users';
import { writes } from './writes';

const commands: Commands = {
	...administration,
	...aggregation,
	...cursorCommands,
	...diagnostics,
	...explaining,
	...handshake,
	...listings,
	...login,
	...reads,
	...replication,
	...searchIndexCommands,
	...sessionCommands,
	...users,
	...writes,
};

/** After these a client may send the same write again: the server says so with a label. */
const retryable = new Set([6, 7, 89, 91, 189, 262, 9001, 10107, 11600, 11602, 13435, 13436]);

/** Gives the reply, also where the command fails; nothing when the connection was closed instead. */
export async function runCommand(
	command: Document,
	database: string,
	connection: Connection,
): Promise<Document | undefined> {
	const { deployment, server } = connection;
	// The first key names the command, so the order of keys matters. An empty document gives an
	// empty name, which `findCommand` refuses.
	const name = Object.keys(command)[0] ?? '';
	const disturbance = connection.isInternal ? undefined : deployment.disturbanceOf(name);
	const sessionId = command.lsid ? String(command.lsid.id) : undefined;
	// When more is asked of a cursor, the time says how long to wait for changes.
	const timeLimit = name === 'getMore' ? 0 : numberOr(command.maxTimeMS, 0);
	const operation = new Operation(++deployment.lastId, server, database, command, sessionId, timeLimit);
	deployment.operations.add(operation);
	const base = { database, connection, deployment, operation };
	let reply: Document;
	try {
		// A delay or an error comes before the lookup, so a command that fails here has had no
		// effect.
		if (disturbance) await disturb(disturbance, operation);
		if (disturbance?.close === 'before') throw new ConnectionClosed();
		// Later parts win: the `reply` of a disturbance overrides fields of the command's own, but
		// not `ok`. Where the disturbance has an `answer`, the command is neither looked up nor
		// run.
		reply = {
			...(disturbance?.answer ?? (await runInSession(findCommand(name, command, connection, database), command, base))),
			...unmetConcern(command, deployment),
			...disturbance?.reply,
			ok: 1,
		};
		if (disturbance?.answerAfter) await operation.wait(disturbance.answerAfter);
		// The command has already run here: its effects stay although the client hears nothing.
		if (disturbance?.close === 'after') throw new ConnectionClosed();
	} catch (error) {
		if (error instanceof ConnectionClosed) {
			connection.close?.();
			return undefined;
		}
		reply = describeFailure(error, command);
	} finally {
		// Runs also after the early return above, so a closed connection leaves no operation
		// behind.
		deployment.operations.delete(operation);
	}
	// In a `getMore` the first field holds the cursor, so the collection is read from its own
	// field. A target that isn't a string, as in `{ aggregate: 1 }`, is counted without a
	// namespace.
	const target = command[name === 'getMore' ? 'collection' : name];
	const namespace = typeof target === 'string' ? `${database}.${target}` : undefined;
	if (!connection.isInternal)
		server.usage.add(name, namespace, commands[name]?.writes === true, performance.now() - operation.startedAt);
	if (deployment.topology === 'standalone') return reply;
	// Read after the command has run, and remembered in the same step as it is told, for failures
	// too: `checkClusterTime` compares with exactly this value.
	const { clusterTime } = deployment;
	deployment.toldTime = clusterTime.toBigInt();
	return { ...reply, operationTime: clusterTime, $clusterTime: { clusterTime } };
}

/** A write is done also where there are fewer servers than shall confirm it. */
function unmetConcern({ writeConcern }: Document, { servers }: Deployment): Document {
	// With 3 servers, `w: 4` adds the error to a reply that still says `ok: 1`.
	if (numberOr(writeConcern?.w, 1) <= servers.length) return {};
	const errmsg = 'Not enough data-bearing nodes';
	return { writeConcernError: { code: 100, codeName: 'UnsatisfiableWriteConcern', errmsg } };
}

class ConnectionClosed extends Error {}

/**
 * The delay is a number of milliseconds or a promise to wait for, and precedes the error if both
 * are given. The timer is unreferenced, so it doesn't keep the process alive.
 */
async function disturb({ delay, error }: Disturbance, operation: Operation) {
	if (delay !== undefined)
		await operation.wait(
			typeof delay === 'number' ? new Promise(resolve => setTimeout(resolve, delay).unref()) : delay,
		);
	if (error) {
		const { code, errmsg, ...details } = error;
		throw new CommandError(code, errmsg, details);
	}
}

function describeFailure(error: unknown, command: Document): Document {
	const { code, codeName, message, details } = asCommandError(error);
	const errorLabels: string[] = [...(details.errorLabels ?? [])];
	if (retryable.has(code) && 'txnNumber' in command) {
		// whether a commit took place is only known when it is sent again
		const canRunAgain =
			command.autocommit === false && !('commitTransaction' in command || 'abortTransaction' in command);
		errorLabels.push(canRunAgain ? 'TransientTransactionError' : 'RetryableWriteError');
	}
	// `details` may bring its own `errorLabels`; the combined list is spread last and replaces it.
	return { ok: 0, errmsg: message, code, codeName, ...details, ...(errorLabels.length && { errorLabels }) };
}

function asCommandError(error: unknown): CommandError {
	if (error instanceof CommandError) return error;
	if (error instanceof BSONError) return new CommandError('BadValue', error.message);
	return new CommandError('InternalError', error instanceof Error ? String(error.stack) : String(error));
}

function findCommand(name: string, command: Document, connection: Connection, database: string): Command {
	// Looks at own properties only, so that a name like `toString` doesn't find an inherited
	// member.
	const found = Object.hasOwn(commands, name) ? commands[name] : undefined;
	if (!found) throw new CommandError('CommandNotFound', `no such command: '${name}'`);
	if (command.help === true) return { run: () => ({ help: `help for: ${name} no help defined` }) };
	const { action, on, beforeLogin, writes, options } = found;
	const { deployment, server, user, isInternal } = connection;
	// The order of checks decides which error a client sees: login, cluster time, options, rights,
	// and last whether this server may serve the command.
	if (deployment.needsLogin && !isInternal && !beforeLogin) {
		if (!user) throw new CommandError('Unauthorized', `Command ${name} requires authentication`);
		checkClusterTime(command, deployment);
	}
	if (options) checkOptions(command, options);
	if (action) authorize(command, action, on, { connection, database });
	if (deployment.isWritable(server)) return found;
	if (writes) throw new CommandError('NotWritablePrimary', 'not primary');
	// Reached only on a server that isn't writable. Commands without an action, or with an `on`,
	// are answered there whatever the read preference is.
	if (action && !on && (command.$readPreference?.mode ?? 'primary') === 'primary')
		throw new CommandError('NotPrimaryNoSecondaryOk', 'not primary and secondaryOk=false');
	return found;
}

/** A later time than the servers have told must be signed, and only another deployment can have done that. */
function checkClusterTime({ $clusterTime, readConcern }: Document, { topology, toldTime }: Deployment) {
	if (topology === 'standalone') return;
	// A missing time passes, and so does one equal to the told time; only a strictly later one is
	// unknown.
	const isUnknown = (time?: Timestamp) => time !== undefined && time.toBigInt() > toldTime;
	if (isUnknown($clusterTime?.clusterTime))
		throw new CommandError('KeyNotFound', 'No keys found that have signed the cluster time');
	if (isUnknown(readConcern?.afterClusterTime))
		throw new CommandError('InvalidOptions', 'afterClusterTime must not be later than the cluster time');
}
