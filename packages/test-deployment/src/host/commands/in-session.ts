import type { Document } from '@gannet/bson';
import { CommandError, transient } from '../errors';
import { toNumber, toWhole } from '../query/numbers';
import { isNumeric } from '../query/values';
import { type Session, Transaction } from '../transaction';
import type { Command, Context } from './context';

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
	if (!id) return found.run(command, { ...base, transaction: undefined });

	const session = deployment.sessions.get(id) ?? { lastUsedAt: 0 };
	deployment.sessions.set(id, session);
	session.lastUsedAt = deployment.now().getTime();
	if (number === undefined) return found.run(command, { ...base, transaction: undefined });
	return command.autocommit === false
		? runInTransaction(found, command, number, session, base)
		: runOnce(found, command, number, session, base);
}

/** A client that lost the reply to a write sends it again, under the same number. */
async function runOnce({ run }: Command, command: Document, number: bigint, session: Session, base: Base) {
	checkNumbered(command);
	const { lastWrite } = session;
	if (lastWrite?.number === number && lastWrite.reply) return lastWrite.reply;
	if (lastWrite && number < lastWrite.number)
		throw new CommandError(
			'TransactionTooOld',
			`Retryable write with txnNumber ${number} is prohibited because a newer one has number ${lastWrite.number}.`,
		);
	const reply = run(command, { ...base, transaction: undefined });
	const write: Session['lastWrite'] = { number, reply };
	session.lastWrite = write;
	try {
		return await reply;
	} catch (error) {
		write.reply = undefined;
		throw error;
	}
}

/** Only writes that change one document with each statement can be recognised when they come again. */
function checkNumbered(command: Document) {
	const name = Object.keys(command)[0] as string;
	if (!repeatable.has(name))
		throw new CommandError(
			50768,
			`txnNumber may only be provided for multi-document transactions and retryable write commands. '${name}' is neither.`,
		);
	const statements: Document[] = command.updates ?? command.deletes ?? command.ops ?? [];
	if (statements.some(({ multi, limit }) => multi || (limit !== undefined && !toNumber(limit))))
		throw new CommandError('InvalidOptions', 'Cannot use retryable writes with multi=true or limit=0');
}

const repeatable = new Set(['insert', 'update', 'delete', 'findAndModify', 'findandmodify', 'bulkWrite']);

async function runInTransaction(found: Command, command: Document, number: bigint, session: Session, base: Base) {
	const { run, outsideTransactions, finishesTransaction = false } = found;
	if (command.startTransaction === true) {
		session.transaction?.abort();
		session.transaction = new Transaction(number, base.deployment.catalog);
	}
	const { transaction } = session;
	if (transaction?.number !== number || (transaction.state !== 'open' && !finishesTransaction))
		throw new CommandError(
			'NoSuchTransaction',
			`Given transaction number ${number} does not match any in-progress transactions.`,
			transient,
		);
	if (outsideTransactions)
		throw new CommandError(
			'OperationNotSupportedInTransaction',
			`Cannot run '${Object.keys(command)[0]}' in a multi-document transaction.`,
		);
	try {
		return await run(command, { ...base, transaction });
	} catch (error) {
		if (transaction.state === 'open') transaction.abort();
		throw error;
	}
}
