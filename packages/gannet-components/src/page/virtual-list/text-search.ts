import { useEffect, useSyncExternalStore } from 'react';

let isSearching = false;
const listeners = new Set<() => void>();

function setSearching(value: boolean) {
	isSearching = value;
	for (const listener of listeners) listener();
}

function subscribe(listener: () => void) {
	listeners.add(listener);
	return () => void listeners.delete(listener);
}

/** As long as its caller is shown, lists also draw what is out of view, so that text can be found there. */
export const useTextSearch = () =>
	useEffect(() => {
		let timer: ReturnType<typeof setTimeout>;
		// The caller is drawn first: somebody types into it already.
		const frame = requestAnimationFrame(() => {
			timer = setTimeout(setSearching, 0, true);
		});
		return () => {
			cancelAnimationFrame(frame);
			clearTimeout(timer);
			setSearching(false);
		};
	}, []);

/**
 * How many rows a list draws beyond each edge of the view: as many as usual or, while text is searched, as many as it can draw
 * without holding up the window.
 */
export const useOverscan = (usual: number, searched = 1000) =>
	useSyncExternalStore(subscribe, () => isSearching) ? searched : usual;
