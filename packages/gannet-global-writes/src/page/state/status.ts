/*
 * Finds the status of a collection by asking the cloud service, and follows it while the
 * collection is being sharded. The managed namespace is fetched first, because it decides what a
 * missing shard key means; then error and key are fetched together, and the poll repeats that
 * second question. Once there is a key, the zones are fetched as well. Failures that arrive after
 * the signal has been aborted are dropped, neither logged nor shown.
 */
import { waitWithAbort } from '@gannet/gannet-utils';
import type { GlobalWritesThunk } from './store';

/** Milliseconds between an answer and the next question. */
const pollingInterval = 5000;

/** Finds out where the collection stands, and follows it from there. */
export const fetchManagedNamespace =
	(): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, logger: { log, veltoLogId }, signal }) => {
		try {
			const managedNamespace = await globalWritesService.getManagedNamespace(getState().namespace, signal);
			dispatch({ type: 'global-writes/ManagedNamespaceFetched', managedNamespace });
		} catch (thrown) {
			// Closing the tab makes the request fail too, and that is no error to report.
			if (signal.aborted) return;
			const { message } = thrown as Error;
			log.error(veltoLogId(1_001_000_330), 'SkyloftFetchError', 'Error fetching cluster sharding data', message);
			dispatch({
				type: 'global-writes/LoadingFailed',
				error: `Failed to fetch sharding information: ${message}`,
			});
			// Without knowing whether the collection is managed, a missing key couldn't be
			// interpreted, so the second question isn't asked.
			return;
		}
		// Awaited, because the poll looks at the status that this leaves behind and ends at once
		// unless it is SHARDING.
		await dispatch(fetchNamespaceShardKey(signal));
		await dispatch(pollForShardKey());
	};

/** For somebody whose last attempt has failed. */
export const fetchAgain = (): GlobalWritesThunk<Promise<void>> => dispatch => {
	// Has to come first: the reducer accepts a fetched managed namespace in NOT_READY alone, and
	// would ignore the answer in LOADING_ERROR.
	dispatch({ type: 'global-writes/LoadingStarted' });
	return dispatch(fetchManagedNamespace());
};

/** What comes after the signal counts no more. */
const fetchNamespaceShardKey =
	(signal: AbortSignal): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, logger: { log, veltoLogId } }) => {
		const { namespace, managedNamespace } = getState();
		try {
			const [error, shardKey] = await Promise.all([
				globalWritesService.getShardingError(namespace, signal),
				globalWritesService.getShardingKeys(namespace, signal),
			]);
			// A cancel aborts the poll while an answer may still be under way. Without this check,
			// that answer could bring back the status that the user has just left.
			if (signal.aborted) return;
			// A key counts more than an error. Without a key, an unmanaged collection is
			// UNSHARDED; a managed one is in SHARDING_ERROR if there is an error text, and
			// otherwise still SHARDING.
			if (shardKey || !managedNamespace) {
				dispatch({ type: 'global-writes/NamespaceShardKeyFetched', shardKey });
				if (shardKey) void dispatch(fetchShardingZones());
			} else if (error !== undefined) dispatch({ type: 'global-writes/NamespaceShardingErrorFetched', error });
			else dispatch({ type: 'global-writes/SubmittingForShardingFinished' });
		} catch (thrown) {
			if (signal.aborted) return;
			const { message } = thrown as Error;
			const event = 'Error fetching shard key / deployment status';
			log.error(veltoLogId(1_001_000_333), 'SkyloftFetchError', event, message);
			dispatch({
				type: 'global-writes/LoadingFailed',
				error: `Failed to fetch shard key or deployment status: ${message}`,
			});
		}
	};

/** Asks again and again for as long as the collection is being sharded. */
export const pollForShardKey =
	(): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { pollRef, signal: tabSignal }) => {
		// Ends an earlier poll before starting this one, so two loops never ask side by side.
		pollRef.current?.abort();
		pollRef.current = new AbortController();
		// Either the closing of the tab or the end of this one poll stops the loop.
		const signal = AbortSignal.any([tabSignal, pollRef.current.signal]);
		while (getState().status === 'SHARDING' && !signal.aborted) {
			// Waits before asking, since the status is fresh when the poll starts. A wait that is
			// cut short is no failure; the next line checks the signal.
			await waitWithAbort(pollingInterval, signal).catch(() => {});
			if (!signal.aborted) await dispatch(fetchNamespaceShardKey(signal));
		}
	};

const fetchShardingZones =
	(): GlobalWritesThunk<Promise<void>> =>
	async (dispatch, getState, { globalWritesService, connectionInfoRef, openToast, closeToast, signal }) => {
		// Zones that have been fetched are kept for the life of the store.
		if (getState().shardZones.length > 0) return;
		const failureId = `global-writes-fetch-sharding-zones-error-${connectionInfoRef.current.id}`;
		closeToast(failureId);
		try {
			const shardZones = await globalWritesService.getShardingZones(signal);
			dispatch({ type: 'global-writes/ShardZonesFetched', shardZones });
		} catch (error) {
			if (signal.aborted) return;
			// The status stays as it is, because the key is known even without the zones.
			openToast(failureId, {
				variant: 'important',
				title: `Failed to fetch sharding zones: ${(error as Error).message}`,
			});
		}
	};
