import { setTimeout } from 'node:timers/promises';
import { raceWithAbort } from '@gannet/gannet-utils';
import { isRetryableReadError, isRetryableWriteError, VELTODB_ERROR_CODES } from '../error-codes';
import {
	VeltoCompatibilityError,
	VeltoError,
	VeltoExpiredSessionError,
	VeltoInvalidArgumentError,
	VeltoNetworkError,
	VeltoNotConnectedError,
	VeltoRuntimeError,
	VeltoServerError,
	VeltoTransactionError,
	VeltoUnexpectedServerResponseError,
	VeltoWriteConcernError,
} from '../errors';
import { ReadPreference } from '../read-preference';
import { type FailedWrite, noteEffect, noteRepetition } from '../write-effect';
import type { VeltoClient } from './client';
import { AbstractOperation } from './operations/operation';
import type { ClientSession } from './session';
import { TimeoutContext } from './timeout-context';
import type { Server } from './topology/server';
import {
	readPreferenceServerSelector,
	sameServerSelector,
	secondaryWritableServerSelector,
} from './topology/server-selection';
import type { Topology } from './topology/topology';

/** Runs an operation: connects if need be, finds a session and a server, and tries again where that is safe. */
export async function executeOperation<Result>(
	client: VeltoClient,
	operation: AbstractOperation<Result>,
	timeoutContext?: TimeoutContext,
): Promise<Result> {
	if (!(operation instanceof AbstractOperation)) {
		throw new VeltoRuntimeError('This method requires a valid operation instance');
	}
	const topology = client.topology ?? (await connectFirst(client, operation.options.signal));

	let { session } = operation;
	let owner: symbol | undefined;
	if (!session) {
		owner = Symbol();
		session = client.startSession({ owner, explicit: false });
	} else if (session.hasEnded && !operation.bypassPinningCheck) {
		throw new VeltoExpiredSessionError('Use of expired sessions is not permitted');
	} else if (session.client !== client) {
		throw new VeltoInvalidArgumentError('ClientSession must be from the same VeltoClient');
	}

	try {
		const readPreference = operation.readPreference ?? ReadPreference.primary;
		const mustReadPrimary = operation.hasAspect('READ_OPERATION') || operation.commandName === 'runCommand';
		if (session.inTransaction() && readPreference.mode !== 'primary' && mustReadPrimary) {
			throw new VeltoTransactionError(`Read preference in a transaction must be primary, not: ${readPreference.mode}`);
		}
		if (!operation.bypassPinningCheck) session.leaveEndedTransaction();
		const { serverSelectionTimeoutMS, waitQueueTimeoutMS, socketTimeoutMS } = client.options;
		const context =
			timeoutContext ??
			new TimeoutContext({
				serverSelectionTimeoutMS,
				waitQueueTimeoutMS,
				socketTimeoutMS,
				timeoutMS: operation.options.timeoutMS ?? session.defaultTimeoutMS,
			});
		return await tryOperation(operation, { topology, session, readPreference, timeoutContext: context });
	} catch (error) {
		// None of the hosts belongs to the set, so nobody can name another one. They may belong to it later.
		if (client.topology === topology && !topology.description.servers.size) client.topology = undefined;
		// A transaction stores nothing before its commit, so what fails within it has no effect.
		if (session.inTransaction()) delete (error as FailedWrite).effect;
		else if (operation.writing) noteEffect(error as Error, operation.writing);
		throw error;
	} finally {
		if (owner && session.owner === owner) await session.endSession();
	}
}

/** Opens a client whose caller hasn't connected it yet. One that was closed stays closed. */
async function connectFirst(client: VeltoClient, signal: AbortSignal | undefined): Promise<Topology> {
	signal?.throwIfAborted();
	if (client.closed) throw new VeltoNotConnectedError('Client must be connected before running operations');
	const opened = client.open();
	return signal ? raceWithAbort(opened, signal) : opened;
}

interface Surroundings {
	topology: Topology;
	session: ClientSession;
	readPreference: ReadPreference;
	timeoutContext: TimeoutContext;
}

async function tryOperation<Result>(
	operation: AbstractOperation<Result>,
	{ topology, session, readPreference, timeoutContext }: Surroundings,
): Promise<Result> {
	const { commandName: operationName, options } = operation;
	const { signal, staysAtServer } = options;
	const selector = operation.hasAspect('MUST_SELECT_SAME_SERVER')
		? sameServerSelector((operation.server as Server).description)
		: operation.trySecondaryWrite
			? secondaryWritableServerSelector(readPreference)
			: readPreferenceServerSelector(readPreference);
	const selection = { session, operationName, timeoutContext, signal, staysAtServer };
	let server = await topology.selectServer(selector, selection);
	if (session.snapshotEnabled && !topology.supportsSnapshotReads) {
		throw new VeltoCompatibilityError('Snapshot reads require VeltoDB 5.0 or later');
	}

	const isRead = operation.hasAspect('READ_OPERATION');
	const isWrite = operation.hasAspect('WRITE_OPERATION');
	const mayRetryRead = isRead && topology.retryReads && !session.inTransaction() && operation.canRetryRead;
	const mayRetryWrite =
		isWrite &&
		topology.retryWrites &&
		!session.inTransaction() &&
		supportsRetryableWrites(server) &&
		operation.canRetryWrite;
	const willRetry = operation.hasAspect('RETRYABLE') && (mayRetryRead || mayRetryWrite);
	if (mayRetryWrite) {
		options.willRetryWrite = true;
		options.txnNumber = session.incrementTransactionNumber();
	}

	let attemptsLeft = willRetry ? (timeoutContext.timeoutMS ? Number.POSITIVE_INFINITY : 2) : 1;
	const selectionEnd = performance.now() + (timeoutContext.selectionLimitMS || Number.POSITIVE_INFINITY);
	let failures = 0;
	let lastError: VeltoError | undefined;
	/** The last failure after which the write may be stored. Only the server's answer to a repetition tells whether it is. */
	let unsureFailure: VeltoError | undefined;
	while (true) {
		attemptsLeft--;
		if (willRetry) options.hasAttemptsLeft = attemptsLeft > 0;
		try {
			return await operation.execute(server, session, timeoutContext);
		} catch (error) {
			if (!(error instanceof VeltoError)) throw error;
			if (lastError && error.hasErrorLabel('NoWritesPerformed')) throw unsureFailure ?? lastError;
			lastError = error;
		}

		const previousServer = server.description;
		if (isWrite && mayBeDone(lastError)) unsureFailure = lastError;
		const isWaiting = isUnsent(lastError) && !lastError.hasErrorLabel('HandshakeError');
		if (!isWaiting) failures++;
		// A router that carries a transaction isn't waited for: it may never come back, and others can end the transaction.
		if (!session.inTransaction() && !session.isPinned && !operation.runsOthers) {
			// Waiting for a connection costs no attempt. An operation whose own connection failed gets a second attempt.
			if (isWaiting && performance.now() < selectionEnd) attemptsLeft++;
			else if (isUnsent(lastError) && failures === 1) attemptsLeft = Math.max(attemptsLeft, 1);
		}
		if (attemptsLeft <= 0 || !(isUnsent(lastError) || mayRepeat(operation, lastError, isWrite))) {
			const isAnswer = lastError instanceof VeltoServerError && !isRetryableWriteError(lastError);
			if (unsureFailure && unsureFailure !== lastError) noteRepetition(lastError);
			throw (!isAnswer && unsureFailure) || lastError;
		}

		// Without a pause, a server that fails at once would be asked thousands of times a second.
		if (failures > 1) await setTimeout(Math.min(2 ** failures * 5, longestPauseMS), undefined, { signal });
		if (lastError instanceof VeltoNetworkError && operation.hasAspect('CURSOR_CREATING') && session.isPinned) {
			if (!session.inTransaction()) session.unpin({ force: true, forceClear: true });
		}
		server = await topology.selectServer(selector, { ...selection, previousServer }).catch(error => {
			throw (error instanceof VeltoError && unsureFailure) || error;
		});
		if (mayRetryWrite && !supportsRetryableWrites(server)) {
			throw (
				unsureFailure ?? new VeltoUnexpectedServerResponseError('Selected server does not support retryable writes')
			);
		}
		if (operation.hasAspect('COMMAND_BATCHING')) operation.resetBatch();
	}
}

const longestPauseMS = 500;

/** Whether the command was never sent, so that it may be tried again whatever it does. */
const isUnsent = (error: VeltoError): boolean => error.hasErrorLabel('PoolRequestedRetry');

/** Whether a write may be stored although it failed with this error. */
const mayBeDone = (error: VeltoError): boolean =>
	error instanceof VeltoNetworkError ? !isUnsent(error) : error instanceof VeltoWriteConcernError;

/** Whether the last failure allows another attempt. */
function mayRepeat(operation: AbstractOperation, error: VeltoError, isWrite: boolean): boolean {
	const isAboutRetries =
		error.code === VELTODB_ERROR_CODES.IllegalOperation && /transaction number/i.test(error.message);
	if (isWrite && isAboutRetries) {
		const message =
			'This VeltoDB deployment does not support retryable writes. Please add retryWrites=false to your connection string.';
		throw new VeltoServerError({ message, errmsg: message, originalError: error });
	}
	if (operation.hasAspect('COMMAND_BATCHING') && !operation.canRetryWrite) return false;
	return isWrite ? isRetryableWriteError(error) : isRetryableReadError(error);
}

/** Standalone servers keep no record of writes by which they would know a repetition. */
const supportsRetryableWrites = ({ description, loadBalanced }: Server): boolean =>
	loadBalanced || (description.logicalSessionTimeoutMinutes !== null && description.type !== 'Standalone');
