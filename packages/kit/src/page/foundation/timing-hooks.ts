import debounce from 'lodash/debounce';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/** Calls the newest callback once a burst of calls is over; not at all when the component goes before. */
export function useDebouncedCallback<Args extends unknown[]>(callback: (...args: Args) => void, wait: number) {
	const latest = useRef(callback);
	useLayoutEffect(() => {
		latest.current = callback;
	});
	const [debounced] = useState(() => debounce((...args: Args) => latest.current(...args), wait));
	useEffect(() => debounced.cancel, [debounced]);
	return debounced;
}
