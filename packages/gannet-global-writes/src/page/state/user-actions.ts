/*
 * Carries out what the user asks of the cloud service: shard the collection, cancel that, or end
 * or resume its management. A request passes the same steps: nothing else may be under way, the
 * toast of an earlier failure is closed, the start is dispatched, and then comes either the finish
 * or a logged or shown failure that clears the action. Resuming is a submission with the data of
 * the existing key. A submission, like a cancel that has failed, goes over into the poll.
 */
import { showConfirmation } from '@gannet/gannet-components/page';
import type { CreateShardKeyData } from '../sharding';
import { pollForShardKey } from './status';
import type { GlobalWritesThunk } from './store';

/** What the log says of an action that comes while another one is under way. */
const duplicates = {
	SubmittingForSharding: 1_001_000_337,
	CancelSharding: 1_001_000_335,
	UnmanageNamespace: 1_001_000_336,
};

/** False while the cloud service is still busy with what the user wanted before. */
const mayBegin =
	(name: keyof typeof duplicates): GlobalWritesThunk<boolean> =>
	(_dispatch, getState, { logger: { log, veltoLogId } }) => {
		// Set by the actions that report a start, and gone as soon as the request has ended in
		// either way.
		const { userActionInProgress } = getState();
		if (!userActionInProgress) return true;
		const message = `${name} triggered while another action is in progress - ${userActionInProgress}`;
		log.warn(veltoLogId(duplicates[name]), 'Global writes duplicate action', message);
		return false;
	};

/**
 * The id lets the next attempt close this toast before it begins.
 */
const tellFailure =
	(id: string, title: string, error: unknown): GlobalWritesThunk =>
	(_dispatch, _getState, { openToast }) =>
		openToast(id, {
			variant: 'important',
			title: `${title}: ${(error as Error).message}`,
		});

/** Has the collection sharded. That can't be undone. */
export const createShardKey =
	(data: CreateShardKeyData): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, connectionInfoRef, closeToast, logger: { log, veltoLogId } }) => {
		// Nothing is awaited between this check and the start below, so of two quick clicks the
		// second already finds the first one in progress.
		if (!dispatch(mayBegin('SubmittingForSharding'))) return;
		const { namespace } = getState();
		// Contains connection and namespace, so an attempt on one collection doesn't close the
		// toast of another.
		const failureId = `global-writes-create-shard-key-error-${connectionInfoRef.current.id}-${namespace}`;
		closeToast(failureId);
		dispatch({ type: 'global-writes/SubmittingForShardingStarted' });
		try {
			const managedNamespace = await globalWritesService.manageNamespace(namespace, data);
			dispatch({ type: 'global-writes/SubmittingForShardingFinished', managedNamespace });
		} catch (error) {
			log.error(veltoLogId(1_001_000_331), 'SkyloftFetchError', 'Error creating cluster shard key', {
				error: (error as Error).message,
				data,
			});
			dispatch(tellFailure(failureId, 'Failed to create shard key', error));
			// Without this the action would count as running for good, and each later one would be
			// refused.
			dispatch({ type: 'global-writes/SubmittingForShardingErrored' });
			return;
		}
		// The promise therefore resolves when the sharding has ended, not when the request has
		// been accepted.
		await dispatch(pollForShardKey());
	};

/** Has the documents placed by the key that the collection already has. */
export const resumeManagedNamespace = (): GlobalWritesThunk<Promise<void>> => async (dispatch, getState) => {
	const state = getState();
	const shardKey = 'shardKey' in state ? state.shardKey : undefined;
	// INCOMPLETE_SHARDING_SETUP comes with a key; in a status without one there is nothing to
	// resume, and the promise is rejected.
	if (!shardKey) throw new Error('Cannot resume managed namespace without a shardKey');
	// The first field is the location, which isn't part of the user's choice. From { location: 1,
	// customerId: "hashed" } this takes customerId and hashed. A second field exists, because a
	// key without one is classed as invalid.
	const [, { name, type }] = shardKey.fields;
	await dispatch(
		createShardKey({
			customShardKey: name,
			isShardKeyUnique: shardKey.isUnique,
			isCustomShardKeyHashed: type === 'HASHED',
			presplitHashedZones: false,
			numInitialChunks: null,
		}),
	);
};

export const cancelSharding =
	(): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, closeToast, logger: { log, veltoLogId }, pollRef, signal }) => {
		// Asked before anything is marked as in progress, so the poll goes on while the user
		// thinks.
		const isConfirmed = await showConfirmation({
			title: 'Confirmation',
			description: 'Are you sure you want to cancel the sharding request?',
			signal,
		}).catch(() => false); // taken back with the tab
		// Another action may have begun while the question was open, so this is checked after the
		// answer. If the user says no, it isn't checked, and nothing is logged.
		if (!isConfirmed || !dispatch(mayBegin('CancelSharding'))) return;
		const { namespace, status } = getState();
		// The collection may have got its key while the question was open, and there is nothing left to cancel.
		if (status !== 'SHARDING' && status !== 'SHARDING_ERROR') return;
		const failureId = 'global-writes-cancel-sharding-error';
		closeToast(failureId);
		// Has to precede the request: an answer of the poll that is still under way would
		// otherwise be taken for news.
		pollRef.current?.abort();
		dispatch({ type: 'global-writes/CancellingShardingStarted' });
		try {
			await globalWritesService.unmanageNamespace(namespace);
			dispatch({ type: 'global-writes/CancellingShardingFinished' });
		} catch (error) {
			const { message } = error as Error;
			log.error(veltoLogId(1_001_000_334), 'SkyloftFetchError', 'Error cancelling the sharding process', {
				error: message,
			});
			dispatch(tellFailure(failureId, 'Failed to cancel the sharding process', error));
			dispatch({ type: 'global-writes/CancellingShardingErrored' });
			// The poll was stopped above, so it has to be started again. If the status is
			// SHARDING_ERROR, it ends at once.
			await dispatch(pollForShardKey());
		}
	};

/** Leaves the collection as it is, but its documents aren't placed by their location any more. */
export const unmanageNamespace =
	(): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, connectionInfoRef, closeToast }) => {
		if (!dispatch(mayBegin('UnmanageNamespace'))) return;
		const { namespace } = getState();
		const failureId = `global-writes-unmanage-namespace-error-${connectionInfoRef.current.id}-${namespace}`;
		closeToast(failureId);
		// There is no poll to stop here, as the collection already has its key and isn't in
		// SHARDING.
		dispatch({ type: 'global-writes/UnmanagingNamespaceStarted' });
		try {
			await globalWritesService.unmanageNamespace(namespace);
			// The key is still known, so this leads to INCOMPLETE_SHARDING_SETUP, from where the
			// management can be resumed.
			dispatch({ type: 'global-writes/UnmanagingNamespaceFinished' });
		} catch (error) {
			dispatch(tellFailure(failureId, 'Failed to unmanage namespace', error));
			dispatch({ type: 'global-writes/UnmanagingNamespaceErrored' });
		}
	};
