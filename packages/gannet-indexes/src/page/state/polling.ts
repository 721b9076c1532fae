/*
 * Fetches a list of indexes at once and then every five seconds, with one timer for each view in
 * the shared `pollers` map. Starting a view that already has a timer does nothing, and stopping it
 * deletes the entry so that it can start again. Refreshing and refetching leave the timers alone
 * and dispatch the same fetches directly.
 */
import type { FetchReason } from './fetching';
import { fetchIndexes } from './regular-indexes';
import { fetchSearchIndexes } from './search-indexes';
import type { IndexesThunk, IndexView } from './store';

/** Milliseconds between two fetches of the list in sight. */
const pollingInterval = 5000;

const fetchView = (view: IndexView, reason: FetchReason) =>
	view === 'regular-indexes' ? fetchIndexes(reason) : fetchSearchIndexes(reason);

/** Keeps a list current for as long as it is on the screen. */
export const startPolling =
	(view: IndexView): IndexesThunk =>
	(dispatch, getState, { pollers }) => {
		if (pollers.has(view)) return;
		const { regularIndexes, searchIndexes } = getState();
		const { status } = view === 'regular-indexes' ? regularIndexes : searchIndexes;
		// After NOT_READY or ERROR this counts as a first fetch; a list that was fetched before is
		// only polled when its view comes back.
		void dispatch(fetchView(view, status === 'NOT_READY' || status === 'ERROR' ? 'INITIAL_FETCH' : 'POLL'));
		pollers.set(
			view,
			setInterval(() => void dispatch(fetchView(view, 'POLL')), pollingInterval),
		);
	};

export const stopPolling =
	(view: IndexView): IndexesThunk =>
	(_dispatch, _getState, { pollers }) => {
		clearInterval(pollers.get(view));
		pollers.delete(view);
	};

export const refreshView = (): IndexesThunk<Promise<void>> => (dispatch, getState) =>
	dispatch(fetchView(getState().indexView, 'REFRESH'));

/** Fetches again whatever somebody has already looked at. */
export const refetch = (): IndexesThunk => (dispatch, getState) => {
	const { regularIndexes, searchIndexes } = getState();
	if (regularIndexes.status !== 'NOT_READY') void dispatch(fetchIndexes('INITIAL_FETCH'));
	if (searchIndexes.status !== 'NOT_READY') void dispatch(fetchSearchIndexes('INITIAL_FETCH'));
};
