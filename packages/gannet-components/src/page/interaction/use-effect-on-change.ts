import { type EffectCallback, useEffect, useRef } from 'react';

/** Runs the effect when one of the values has changed, not after the first render. Gives the first value or values. */
export function useEffectOnChange<T>(effect: EffectCallback, values: T) {
	const list: unknown[] = Array.isArray(values) ? values : [values];
	const first = useRef(values);
	const last = useRef(list);
	useEffect(() => {
		if (list.every((value, index) => Object.is(value, last.current[index]))) return;
		last.current = list;
		return effect();
	}, list);
	return first;
}
