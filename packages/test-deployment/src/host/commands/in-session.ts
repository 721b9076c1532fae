import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { toWhole } from '../query/numbers';
import { isNumeric } from '../query/values';
import { type Session, Transaction, transient } from '../transaction';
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
async function runOnce({ run, writes }: Command, command: Document, number: bigint, session: Session, base: Base) {
	if (session.lastWrite?.number === number) return session.lastWrite.reply;
	const reply = await run(command, { ...base, transaction: undefined });
	if (writes) session.lastWrite = { number, reply };
	return reply;
}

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
