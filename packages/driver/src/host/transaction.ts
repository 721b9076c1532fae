/*
 * Keeps the settings and current state of a session's transaction and refuses state changes that
 * are out of order. The constructor turns loose options into concern and preference objects once.
 * After that only `state` and `recoveryToken` change. Callers move on through `transition`, which
 * consults the `transitions` table; the getters derive their answers from `state`. Assigning
 * `state` directly skips the table.
 */
import type { Document } from '@gannet/bson';
import { VeltoRuntimeError, VeltoTransactionError } from '../errors';
import { ReadPreference, type ReadPreferenceLike } from '../read-preference';
import { TxnState } from '../topology-constants';
import { ReadConcern, type ReadConcernLike, WriteConcern, type WriteConcernLike } from './concerns';

export interface TransactionOptions {
	readConcern?: ReadConcernLike;
	writeConcern?: WriteConcernLike;
	readPreference?: ReadPreferenceLike;
	maxCommitTimeMS?: number;
	/** How long `withTransaction` goes on trying. */
	maxTimeMS?: number;
	timeoutMS?: number;
}

/**
 * Each key lists the states that may follow it. A commit may be repeated, as TRANSACTION_COMMITTED
 * lists itself, but TRANSACTION_ABORTED doesn't, so a second abort throws. After an empty commit a
 * new start must pass through NO_TRANSACTION first.
 */
const transitions: { [from in TxnState]: readonly TxnState[] } = {
	NO_TRANSACTION: ['NO_TRANSACTION', 'STARTING_TRANSACTION'],
	STARTING_TRANSACTION: [
		'TRANSACTION_IN_PROGRESS',
		'TRANSACTION_COMMITTED',
		'TRANSACTION_COMMITTED_EMPTY',
		'TRANSACTION_ABORTED',
	],
	TRANSACTION_IN_PROGRESS: ['TRANSACTION_IN_PROGRESS', 'TRANSACTION_COMMITTED', 'TRANSACTION_ABORTED'],
	TRANSACTION_COMMITTED: [
		'TRANSACTION_COMMITTED',
		'TRANSACTION_COMMITTED_EMPTY',
		'STARTING_TRANSACTION',
		'NO_TRANSACTION',
	],
	TRANSACTION_ABORTED: ['STARTING_TRANSACTION', 'NO_TRANSACTION'],
	TRANSACTION_COMMITTED_EMPTY: ['TRANSACTION_COMMITTED_EMPTY', 'NO_TRANSACTION'],
};

/** The transaction of a session, or the absence of one. */
export class Transaction {
	state: TxnState = TxnState.NO_TRANSACTION;
	readonly readConcern?: ReadConcern;
	readonly writeConcern?: WriteConcern;
	/** A transaction runs on a primary, whatever the client reads from otherwise. */
	readonly readPreference: ReadPreference;
	readonly maxCommitTimeMS?: number;
	/** By this a router finds the transaction that another router has begun. */
	recoveryToken?: Document;

	constructor(options: TransactionOptions = {}) {
		this.readConcern = ReadConcern.from(options.readConcern);
		this.writeConcern = WriteConcern.from(options.writeConcern);
		this.readPreference = ReadPreference.from(options.readPreference ?? 'primary');
		this.maxCommitTimeMS = options.maxCommitTimeMS;
		// With `w: 0` the server sends no answer, so nobody would learn whether the writes or the
		// commit succeeded.
		if (this.writeConcern?.w === 0) {
			throw new VeltoTransactionError('A transaction must be acknowledged');
		}
	}

	get isActive(): boolean {
		return this.state === 'STARTING_TRANSACTION' || this.state === 'TRANSACTION_IN_PROGRESS';
	}

	get isStarting(): boolean {
		return this.state === 'STARTING_TRANSACTION';
	}

	get isCommitted(): boolean {
		return this.state === 'TRANSACTION_COMMITTED' || this.state === 'TRANSACTION_COMMITTED_EMPTY';
	}

	transition(next: TxnState): void {
		// The check comes before the assignment, so a refused change leaves the old state in
		// place.
		if (!transitions[this.state].includes(next)) {
			throw new VeltoRuntimeError(`A transaction doesn’t go from ${this.state} to ${next}`);
		}
		this.state = next;
	}
}
