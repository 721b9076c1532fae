import type { Document } from '@gannet/bson';
import type { Connection } from '../connection';
import type { Disturbance } from '../disturbance';
import { CommandError } from '../errors';
import { Operation } from '../operation';
import { toWhole } from '../query/numbers';
import { isNumeric } from '../query/values';
import { Transaction, transient } from '../transaction';
import { administration } from './administration';
import { aggregation } from './aggregate';
import { authorize, type Command, type Commands, type Context, numberOr } from './context';
import { cursorCommands } from './cursors';
import { diagnostics } from './diagnostics';
import { explaining } from './explain';
import { handshake } from './handshake';
import { listings } from './listings';
import { login } from './login';
import { reads } from './reads';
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
	const name = Object.keys(command)[0] ?? '';
	if (!connection.isInternal)
		deployment.received({ name, database, command, connectionId: connection.id, server: server.address });
	const disturbance = connection.isInternal ? undefined : deployment.disturbanceOf(name);
	const sessionId = command.lsid ? String(command.lsid.id) : undefined;
	// When more is asked of a cursor, the time says how long to wait for changes.
	const timeLimit = name === 'getMore' ? 0 : numberOr(command.maxTimeMS, 0);
	const operation = new Operation(++deployment.lastId, database, command, sessionId, timeLimit);
	deployment.operations.add(operation);
	let reply: Document;
	try {
		if (disturbance) await disturb(disturbance, operation);
		if (disturbance?.close === 'before') throw new ConnectionClosed();
		reply = {
			...(await runInSession(name, command, { database, connection, deployment, operation })),
			...disturbance?.reply,
			ok: 1,
		};
		if (disturbance?.close === 'after') throw new ConnectionClosed();
	} catch (error) {
		if (error instanceof ConnectionClosed) {
			connection.close?.();
			return undefined;
		}
		reply = describeFailure(error, command);
	} finally {
		deployment.operations.delete(operation);
	}
	const target = command[name === 'getMore' ? 'collection' : name];
	const namespace = typeof target === 'string' ? `${database}.${target}` : undefined;
	if (!connection.isInternal)
		deployment.usage.add(name, namespace, commands[name]?.writes === true, performance.now() - operation.startedAt);
	if (deployment.topology === 'standalone') return reply;
	const { clusterTime } = deployment;
	return { ...reply, operationTime: clusterTime, $clusterTime: { clusterTime } };
}

class ConnectionClosed extends Error {}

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
	const known =
		error instanceof CommandError
			? error
			: new CommandError('InternalError', error instanceof Error ? (error.stack ?? error.message) : String(error));
	const { code, codeName, message, details } = known;
	const errorLabels: string[] = [...(details.errorLabels ?? [])];
	if (retryable.has(code) && 'txnNumber' in command)
		errorLabels.push(command.autocommit === false ? 'TransientTransactionError' : 'RetryableWriteError');
	return { ok: 0, errmsg: message, code, codeName, ...details, ...(errorLabels.length && { errorLabels }) };
}

function findCommand(
	name: string,
	command: Document,
	{ connection, database, deployment }: Pick<Context, 'connection' | 'database' | 'deployment'>,
): Command {
	const found = Object.hasOwn(commands, name) ? commands[name] : undefined;
	if (!found) throw new CommandError('CommandNotFound', `no such command: '${name}'`);
	const { action, on, beforeLogin, writes } = found;
	if (deployment.needsLogin && !connection.isInternal && !connection.user && !beforeLogin)
		throw new CommandError('Unauthorized', `Command ${name} requires authentication`);
	if (action) authorize(command, action, on, { connection, database });
	const isPrimary = connection.server === deployment.primary;
	if (writes && !isPrimary) throw new CommandError('NotWritablePrimary', 'not primary');
	const mode = command.$readPreference?.mode ?? 'primary';
	if (action && !on && !isPrimary && mode === 'primary')
		throw new CommandError('NotPrimaryNoSecondaryOk', 'not primary and secondaryOk=false');
	return found;
}

async function runInSession(
	name: string,
	command: Document,
	base: Omit<Context, 'session' | 'transaction'>,
): Promise<Document> {
	const { run, writes, outsideTransactions } = findCommand(name, command, base);
	const { deployment, operation } = base;
	const number = isNumeric(command.txnNumber) ? toWhole(command.txnNumber) : undefined;
	if (number !== undefined && deployment.topology === 'standalone')
		throw new CommandError(
			'IllegalOperation',
			'Transaction numbers are only allowed on a replica set member or veltos',
		);
	if (!operation.sessionId) return run(command, { ...base, session: undefined, transaction: undefined });

	const id = operation.sessionId;
	const session = deployment.sessions.get(id) ?? { id, lastUsedAt: 0 };
	deployment.sessions.set(id, session);
	session.lastUsedAt = deployment.now().getTime();
	if (number === undefined) return run(command, { ...base, session, transaction: undefined });

	if (command.autocommit !== false) {
		if (session.lastWrite?.number === number) return session.lastWrite.reply;
		const reply = await run(command, { ...base, session, transaction: undefined });
		if (writes) session.lastWrite = { number, reply };
		return reply;
	}
	if (command.startTransaction === true) {
		session.transaction?.abort();
		session.transaction = new Transaction(number, deployment.catalog);
	}
	const { transaction } = session;
	if (transaction?.number !== number || (transaction.state !== 'open' && !name.endsWith('Transaction')))
		throw new CommandError(
			'NoSuchTransaction',
			`Given transaction number ${number} does not match any in-progress transactions.`,
			transient,
		);
	if (outsideTransactions)
		throw new CommandError(
			'OperationNotSupportedInTransaction',
			`Cannot run '${name}' in a multi-document transaction.`,
		);
	try {
		return await run(command, { ...base, session, transaction });
	} catch (error) {
		if (transaction.state === 'open') transaction.abort();
		throw error;
	}
}
