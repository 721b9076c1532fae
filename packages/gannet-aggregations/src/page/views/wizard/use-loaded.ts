import { useEffect, useState } from 'react';
import { type AggregationsThunk, aggregationsStore } from '../../state/store';

export interface Loaded<Value> {
	status: 'loading' | 'unset' | 'error';
	value: readonly Value[];
}

/** Loads a list when the component appears and whenever the key changes. Without a key there is nothing to load. */
export function useLoaded<Value>(
	load: () => AggregationsThunk<Promise<Value[]>>,
	key: string | undefined,
): Loaded<Value> {
	const dispatch = aggregationsStore.useDispatch();
	const [loaded, setLoaded] = useState<Loaded<Value> & { key?: string }>({ status: 'unset', value: [] });
	useEffect(() => {
		if (key === undefined) return;
		let isWanted = true;
		dispatch(load()).then(
			value => isWanted && setLoaded({ status: 'unset', value, key }),
			() => isWanted && setLoaded({ status: 'error', value: [], key }),
		);
		return () => {
			isWanted = false;
		};
	}, [key]);
	return key !== undefined && loaded.key !== key ? { status: 'loading', value: [] } : loaded;
}
