export type FetchStatus = 'NOT_READY' | 'READY' | 'FETCHING' | 'REFRESHING' | 'POLLING' | 'ERROR';

const statusByReason = { INITIAL_FETCH: 'FETCHING', REFRESH: 'REFRESHING', POLL: 'POLLING' } as const;

export type FetchReason = keyof typeof statusByReason;

/** What the server was asked to do to an index */
export interface IndexChange {
	readonly name: string;
	readonly change: 'hiding' | 'unhiding' | 'dropping';
	/** The answer is there, so that only the list lags behind. */
	readonly isDone?: boolean;
}

/** A list that is fetched again and again. What it held stays while a later fetch runs or fails. */
export interface FetchedList<Item> {
	readonly status: FetchStatus;
	readonly indexes: readonly Item[];
	readonly error: string | null;
	/** How often the user has changed an index. What was asked for before tells nothing of it. */
	readonly changes: number;
	/** The changes that the list doesn't show yet */
	readonly pending: readonly IndexChange[];
}

export const notFetched: FetchedList<never> = {
	status: 'NOT_READY',
	indexes: [],
	error: null,
	changes: 0,
	pending: [],
};

export const isInFlight = ({ status }: FetchedList<unknown>) =>
	status === 'FETCHING' || status === 'REFRESHING' || status === 'POLLING';

/** Whether there is anything to show: what was there stays while it is fetched again. */
export const hasContent = ({ status, indexes, error }: FetchedList<unknown>) =>
	error === null && status !== 'NOT_READY' && (status !== 'FETCHING' || indexes.length > 0);

export const startFetch = <List extends FetchedList<unknown>>(list: List, reason: FetchReason): List => ({
	...list,
	status: statusByReason[reason],
});

export const startChange = <List extends FetchedList<unknown>>(list: List, change: IndexChange): List => ({
	...list,
	pending: [...list.pending, change],
});

export const countChange = <List extends FetchedList<unknown>>(list: List, name?: string): List => ({
	...list,
	changes: list.changes + 1,
	pending: list.pending.map(change => (change.name === name ? { ...change, isDone: true } : change)),
});

const withoutDone = ({ pending }: FetchedList<unknown>) => ({ pending: pending.filter(({ isDone }) => !isDone) });

export const endFetch = <List extends FetchedList<unknown>>(list: List, indexes: List['indexes']): List => ({
	...list,
	...withoutDone(list),
	status: 'READY',
	error: null,
	indexes,
});

/** Notes why a list couldn't be fetched. Who sees an older one needn't know. */
export const failFetch = <List extends FetchedList<unknown>>(list: List, error: string): List =>
	list.status === 'FETCHING' || list.error !== null
		? { ...list, ...withoutDone(list), status: 'ERROR', error }
		: { ...list, ...withoutDone(list), status: 'READY' };
