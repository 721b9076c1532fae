export type FetchStatus = 'NOT_READY' | 'READY' | 'FETCHING' | 'REFRESHING' | 'POLLING' | 'ERROR';

const statusByReason = { INITIAL_FETCH: 'FETCHING', REFRESH: 'REFRESHING', POLL: 'POLLING' } as const;

export type FetchReason = keyof typeof statusByReason;

/** A list that is fetched again and again. What it held stays while a later fetch runs or fails. */
export interface FetchedList<Item> {
	readonly status: FetchStatus;
	readonly indexes: readonly Item[];
	readonly error: string | null;
	/** How often the user has changed an index. What was asked for before tells nothing of it. */
	readonly changes: number;
}

export const notFetched: FetchedList<never> = { status: 'NOT_READY', indexes: [], error: null, changes: 0 };

export const isInFlight = ({ status }: FetchedList<unknown>) =>
	status === 'FETCHING' || status === 'REFRESHING' || status === 'POLLING';

/** Whether there is anything to show: what was there stays while it is fetched again. */
export const hasContent = ({ status, indexes, error }: FetchedList<unknown>) =>
	error === null && status !== 'NOT_READY' && (status !== 'FETCHING' || indexes.length > 0);

export const startFetch = <List extends FetchedList<unknown>>(list: List, reason: FetchReason): List => ({
	...list,
	status: statusByReason[reason],
});

export const countChange = <List extends FetchedList<unknown>>(list: List): List => ({
	...list,
	changes: list.changes + 1,
});

/** Notes why a list couldn't be fetched. Who sees an older one needn't know. */
export const failFetch = <List extends FetchedList<unknown>>(list: List, error: string): List =>
	list.status === 'FETCHING' || list.error !== null
		? { ...list, status: 'ERROR', error }
		: { ...list, status: 'READY' };
