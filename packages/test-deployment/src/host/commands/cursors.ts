/*
 * Turns a stream of documents into batches and keeps what is unfinished between requests.
 * `replyWithCursor` sends the first batch and registers the cursor with the server of the
 * connection, where `getMore` and `killCursors` look it up by id. A cursor leaves that map when it
 * is done, when reading it fails or when it is killed.
 */
import type { Document, Long } from '@gannet/bson';
import { isSameUser } from '../access';
import { Cursor, type Opener } from '../cursor';
import { CommandError } from '../errors';
import { toWhole } from '../query/numbers';
import { type Execution, read, type Stream } from '../query/stream';
import { type Commands, type Context, numberOr } from './context';

export interface CursorOptions {
	batchSize?: unknown;
	singleBatch?: boolean;
}

/** Replies with the first documents and keeps the cursor when there are more. */
export async function replyWithCursor(
	stream: Stream,
	namespace: string,
	{ batchSize, singleBatch }: CursorOptions,
	execution: Execution,
	context: Context,
): Promise<Document> {
	const { deployment, connection, operation } = context;
	// The time in milliseconds sits above the lowest 20 bits and the counter is added below, so
	// two cursors opened in the same millisecond still differ.
	const id = (BigInt(Date.now()) << 20n) + BigInt(++deployment.lastId);
	const cursor = new Cursor(id, namespace, stream, execution, openerOf(context));
	const batch = await cursor.next('firstBatch', operation, numberOr(batchSize, undefined));
	// Only a cursor with documents left is registered. One that is done, or that was asked for a
	// single batch, never gets into the map, so a later `getMore` would not find it.
	if (cursor.isDone) return { cursor: batch };
	if (singleBatch) return { cursor: batch.atEnd() };
	cursor.lastUsedAt = deployment.now().getTime();
	connection.server.cursors.set(id, cursor);
	return { cursor: batch };
}

/**
 * Lets a reply that is already a complete array be read in batches like a query.
 */
export function replyWithList(documents: Document[], namespace: string, options: CursorOptions = {}, context: Context) {
	const execution = { operation: context.operation };
	return replyWithCursor(read(documents, execution), namespace, options, execution, context);
}

const openerOf = ({ connection: { user }, operation: { sessionId }, transaction }: Context): Opener => ({
	user,
	sessionId,
	transaction,
});

/**
 * The user, the session and the transaction must be those that opened the cursor, tested in that
 * order. Transactions are compared by identity, and outside of one both sides are undefined.
 */
function checkOpener({ id, opener }: Cursor, context: Context) {
	const { user, sessionId, transaction } = openerOf(context);
	if (!isSameUser(opener.user, user))
		throw new CommandError('Unauthorized', `cursor id ${id} was not created by the authenticated user`);
	if (opener.sessionId !== sessionId)
		throw new CommandError(
			50738,
			`Cannot run getMore on cursor ${id} of session ${opener.sessionId ?? 'none'} in session ${sessionId ?? 'none'}`,
		);
	if (opener.transaction !== transaction)
		throw new CommandError(50741, `Cannot run getMore on cursor ${id} outside of the transaction that opened it`);
}

async function getMore(command: Document, context: Context): Promise<Document> {
	const { deployment, connection, operation, database } = context;
	// The map is keyed by bigint, so the id has to be converted before the lookup; a `Long` object
	// would never equal a key.
	const id = toWhole(command.getMore) as bigint;
	const { cursors } = connection.server;
	const cursor = cursors.get(id);
	if (!cursor) throw new CommandError('CursorNotFound', `cursor id ${id} not found`);
	if (cursor.namespace !== `${database}.${command.collection}`)
		throw new CommandError(
			'Unauthorized',
			`Requested getMore on namespace '${database}.${command.collection}', but cursor belongs to a different namespace ${cursor.namespace}`,
		);
	checkOpener(cursor, context);
	try {
		// A batch size of 0 counts as not given here, whereas the first batch passes 0 on.
		const batch = await cursor.next('nextBatch', operation, numberOr(command.batchSize, undefined) || undefined);
		cursor.lastUsedAt = deployment.now().getTime();
		if (cursor.isDone) cursors.delete(id);
		return { cursor: batch };
	} catch (error) {
		// A cursor that failed is not offered again: the next `getMore` for it gets
		// `CursorNotFound`.
		cursors.delete(id);
		throw error;
	}
}

function killCursors(command: Document, { connection }: Context): Document {
	const { cursors } = connection.server;
	const ids = (command.cursors as Long[]).map(id => toWhole(id) as bigint);
	// Both lists are made before anything is deleted, otherwise the killed ids would look missing.
	// An id given twice is listed twice, and its second turn in the loop does nothing.
	const [found, missing] = [ids.filter(id => cursors.has(id)), ids.filter(id => !cursors.has(id))];
	for (const id of found) {
		// A request that waits for more of the cursor learns that there is none.
		cursors.get(id)?.execution.operation.stop(new CommandError('CursorKilled', 'operation was killed by its cursor'));
		cursors.delete(id);
	}
	return { cursorsKilled: found, cursorsNotFound: missing, cursorsAlive: [], cursorsUnknown: [] };
}

export const cursorCommands: Commands = {
	getMore: { options: ['collection', 'batchSize'], run: getMore },
	killCursors: { options: ['cursors'], run: killCursors },
};
