/*
 * Decides how a command runs: by itself, as a read of a snapshot, as a numbered write that may be
 * sent again, or as a part of a transaction. runInSession finds or creates the session's record
 * and chooses by txnNumber, autocommit and the read concern. That record carries the last number,
 * the last write, the transaction and the snapshots from one command to the next. Numbered writes
 * and new transactions both pass through takeNumber, so their numbers must rise together.
 */
import type { Document, Timestamp } from '@gannet/bson';
import { CommandError, transient } from '../errors';
import { toNumber, toWhole } from '../query/numbers';
import { isDocument, isNumeric } from '../query/values';
import { type Session, Transaction } from '../transaction';
import type { Command, Context } from './context';

/**
 * The transaction is left out so that each path has to say which one the command runs in, or that
 * there is none.
 */
type Base = Omit<Context, 'transaction'>;

/** Runs a command within the session, the numbered write or the transaction that it names. */
export async function runInSession(found: Command, command: Document, base: Base): Promise<Document> {
	const { deployment, operation } = base;
	const number = isNumeric(command.txnNumber) ? toWhole(command.txnNumber) : undefined;
	if (number !== undefined && deployment.topology === 'standalone')
		throw new CommandError(
			'IllegalOperation',
			'Transaction numbers are only allowed on a replica set member or veltos',
		);
	const id = operation.sessionId;
	// Without a session there is nowhere to remember a number or a snapshot, so the command simply
	// runs.
	if (!id) return found.run(command, { ...base, transaction: undefined });

	// lastNumber starts at -1 so that 0 is accepted as the first number of a session.
	const session = deployment.sessions.get(id) ?? { lastUsedAt: 0, lastNumber: -1n, snapshots: new Map() };
	deployment.sessions.set(id, session);
	session.lastUsedAt = deployment.now().getTime();
	if (number === undefined)
		return command.readConcern?.level === 'snapshot'
			? readSnapshot(found, command, session, base)
			: found.run(command, { ...base, transaction: undefined });
	// Only an explicit autocommit of false makes a numbered command part of a transaction; if it
	// is left out, the command is taken for a write that may be repeated.
	return command.autocommit === false
		? runInTransaction(found, command, number, session, base)
		: runOnce(found, command, number, session, base);
}

/** The first read of a moment is told its time, by which later ones see the same. */
async function readSnapshot({ run }: Command, command: Document, { snapshots }: Session, base: Base) {
	const name = Object.keys(command)[0] as string;
	if (!['find', 'aggregate', 'distinct'].includes(name))
		throw new CommandError('InvalidOptions', `Command ${name} does not support the readConcern level 'snapshot'`);
	const { clusterTime, catalog } = base.deployment;
	const { atClusterTime = clusterTime }: { atClusterTime?: Timestamp } = command.readConcern;
	// The map is keyed by the bigint, because two Timestamp objects of the same moment would be
	// different keys.
	const time = atClusterTime.toBigInt();
	// Only a read that names no time stores a copy of the catalog. One that names a time must find
	// the copy that an earlier read of the same session has left, or it fails below.
	if (!command.readConcern.atClusterTime) snapshots.set(time, catalog.copies());
	const snapshot = snapshots.get(time);
	if (!snapshot) throw new CommandError('SnapshotTooOld', `The session has no snapshot of ${atClusterTime}`);
	const reply = await run(command, { ...base, transaction: undefined, snapshot });
	// Replies with a cursor carry the time inside it; that of distinct has none and carries it at
	// the top.
	Object.assign(reply.cursor ?? reply, { atClusterTime });
	return reply;
}

/** A client that lost the reply to a write sends it again, under the same number. */
async function runOnce({ run }: Command, command: Document, number: bigint, session: Session, base: Base) {
	// Checked before the number is taken, so a refused command neither uses up its number nor
	// aborts an open transaction.
	checkNumbered(command);
	const { lastWrite, lastNumber } = session;
	const isRepeated = number === lastNumber && number === lastWrite?.number;
	// A new number is taken and the write runs. The number of the last write gives back the stored
	// reply without running again, or runs once more if that write failed and its reply was
	// dropped.
	if (!isRepeated) takeNumber(session, number);
	else if (lastWrite.reply) return lastWrite.reply;
	const reply = run(command, { ...base, transaction: undefined });
	// Stored before it is awaited, so a repeat that arrives while the first is still running
	// shares its outcome instead of writing twice.
	const write: Session['lastWrite'] = { number, reply };
	session.lastWrite = write;
	try {
		return await reply;
	} catch (error) {
		// The number stays but the reply goes, so the same number may try again. The change is
		// made on this write's own record, since a later write may have replaced session.lastWrite
		// meanwhile.
		write.reply = undefined;
		throw error;
	}
}

/** The numbered writes and the transactions of a session count up together; the next one ends an open transaction. */
function takeNumber(session: Session, number: bigint) {
	const { lastNumber } = session;
	// After number 5, both 4 and 5 are refused and 6 is accepted; gaps are allowed, so 8 would do
	// as well.
	if (number < lastNumber)
		throw new CommandError('TransactionTooOld', `The session is at txnNumber ${lastNumber}: ${number} is over.`);
	if (number === lastNumber) throw new CommandError(50911, `The session has used txnNumber ${number} already.`);
	session.lastNumber = number;
	if (session.transaction?.state === 'open') session.transaction.abort();
}

/** Only writes that change one document with each statement can be recognised when they come again. */
function checkNumbered(command: Document) {
	const name = Object.keys(command)[0] as string;
	if (!repeatable.has(name))
		throw new CommandError(
			50768,
			`txnNumber may only be provided for multi-document transactions and retryable write commands. '${name}' is neither.`,
		);
	// Commands without such a list of statements pass as if it were empty. A delete with limit 0
	// removes every match and is refused, while a limit that is left out is not held against the
	// statement.
	const statements: Document[] = command.updates ?? command.deletes ?? command.ops ?? [];
	if (statements.some(({ multi, limit }) => multi || (limit !== undefined && !toNumber(limit))))
		throw new CommandError('InvalidOptions', 'Cannot use retryable writes with multi=true or limit=0');
}

const repeatable = new Set(['insert', 'update', 'delete', 'findAndModify', 'findandmodify', 'bulkWrite']);

/** What a transaction consists of; beside that it is committed or aborted. */
const transactional = new Set([
	...repeatable,
	...['find', 'distinct', 'aggregate', 'getMore', 'killCursors', 'create', 'createIndexes'],
]);

function checkTransactional(command: Document, { finishesTransaction }: Command) {
	const name = Object.keys(command)[0] as string;
	// Only the last stage is looked at for $out and $merge; the optional calls let a pipeline that
	// is no array pass through to later checks.
	const output = name === 'aggregate' && command.pipeline?.at?.(-1);
	const writing = isDocument(output) && ['$out', '$merge'].find(stage => stage in output);
	if (writing || !(finishesTransaction || transactional.has(name)))
		throw new CommandError(
			'OperationNotSupportedInTransaction',
			`Cannot run '${writing || name}' in a multi-document transaction.`,
		);
	if (command.writeConcern && !finishesTransaction)
		throw new CommandError('InvalidOptions', 'Only the command that ends a transaction may have a writeConcern');
	if (command.readConcern && !command.startTransaction)
		throw new CommandError('InvalidOptions', 'Only the first command in a transaction may have a readConcern');
}

async function runInTransaction(found: Command, command: Document, number: bigint, session: Session, base: Base) {
	checkTransactional(command, found);
	if (command.startTransaction === true) {
		// Comes before the new transaction is made: it refuses a used number, and it aborts the
		// open transaction while the session still refers to it.
		takeNumber(session, number);
		session.transaction = new Transaction(number, base.deployment.catalog);
	}
	const { transaction } = session;
	// Once a transaction is no longer open, only commands that finish one still get through, and
	// only under its number.
	if (transaction?.number !== number || (transaction.state !== 'open' && !found.finishesTransaction))
		throw new CommandError(
			'NoSuchTransaction',
			`Given transaction number ${number} does not match any in-progress transactions.`,
			transient,
		);
	try {
		return await found.run(command, { ...base, transaction });
	} catch (error) {
		// A failing command ends the whole transaction, unless its state has already changed.
		// Errors from the checks above arise outside the try and leave an open transaction open.
		if (transaction.state === 'open') transaction.abort();
		throw error;
	}
}
