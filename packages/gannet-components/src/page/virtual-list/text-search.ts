import { useEffect, useSyncExternalStore } from 'react';

/** As many documents as a page of them can have. */
const wholePage = 100;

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
		// The caller is seen first: somebody types into it already.
		const frame = requestAnimationFrame(() => {
			timer = setTimeout(setSearching, 0, true);
		});
		return () => {
			cancelAnimationFrame(frame);
			clearTimeout(timer);
			setSearching(false);
		};
	}, []);

/** How many rows a list draws beyond each edge of the view: as many as usual, or enough to search a page of documents. */
export const useOverscan = (usual: number) => (useSyncExternalStore(subscribe, () => isSearching) ? wholePage : usual);
