/*
 * Ends sessions, running operations and transactions on request. Killing sessions works on lists
 * that other commands share: the operations of the deployment, the cursors of the server and the
 * sessions themselves. Commit and abort act on the transaction in their context, and its state
 * decides between going on and an error.
 */
import { type Document, UUID } from '@gannet/bson';
import { CommandError, transient } from '../errors';
import { toNumber } from '../query/numbers';
import { isNumeric } from '../query/values';
import type { Command, Commands, Context } from './context';

/** Stops what the sessions run on this server: commands, cursors and transactions. The other members don't hear of it. */
function killSessions(ids: string[], { deployment, connection: { server }, operation }: Context) {
	const isKilled = (id: string | undefined) => id !== undefined && ids.includes(id);
	// The killing command may belong to one of these sessions itself, and is left out so that it
	// doesn't stop itself.
	for (const running of deployment.operations)
		if (running !== operation && running.server === server && isKilled(running.sessionId)) running.stop();
	for (const [id, cursor] of server.cursors) if (isKilled(cursor.opener.sessionId)) server.cursors.delete(id);
	// The sessions belong to the whole deployment, so a server that isn't writable must leave them
	// alone: ending one there would abort its transaction for all.
	if (!deployment.isWritable(server)) return;
	for (const id of ids) {
		deployment.sessions.get(id)?.transaction?.abort();
		deployment.sessions.delete(id);
	}
}

const killing = (name: string): Command => ({
	run(command, context) {
		killSessions(
			(command[name] as Document[]).map(({ id }) => String(id)),
			context,
		);
		return {};
	},
});

function finishTransaction({ transaction }: Context) {
	if (transaction) return transaction;
	throw new CommandError('InvalidOptions', 'A transaction is finished by the session that runs it');
}

export const sessionCommands: Commands = {
	startSession: { run: () => ({ id: { id: new UUID() }, timeoutMinutes: 30 }) },
	endSessions: killing('endSessions'),
	killSessions: killing('killSessions'),
	killOp: {
		action: 'killop',
		on: 'cluster',
		run({ op }, { deployment }) {
			// Text that is no number becomes NaN, which equals no id, so nothing is stopped. The
			// reply is the same either way.
			const id = isNumeric(op) ? toNumber(op) : Number(op);
			for (const running of deployment.operations) if (running.id === id) running.stop();
			return { info: 'attempting to kill op' };
		},
	},
	commitTransaction: {
		finishesTransaction: true,
		run(_, context) {
			const transaction = finishTransaction(context);
			if (transaction.state === 'aborted')
				throw new CommandError('NoSuchTransaction', `Transaction ${transaction.number} has been aborted.`, transient);
			// A transaction that is already committed falls through to success, so a client that
			// lost the first reply can send the commit again.
			if (transaction.state === 'open') transaction.commit();
			return {};
		},
	},
	abortTransaction: {
		finishesTransaction: true,
		run(_, context) {
			const transaction = finishTransaction(context);
			// Unlike a commit, an abort can't be repeated: the second one ends here.
			if (transaction.state === 'aborted')
				throw new CommandError('NoSuchTransaction', `Transaction ${transaction.number} has been aborted.`);
			if (transaction.state === 'committed')
				throw new CommandError('TransactionCommitted', `Transaction ${transaction.number} has been committed.`);
			transaction.abort();
			return {};
		},
	},
};
