import { type Dispatch, type SetStateAction, useEffect, useState } from 'react';

interface PersistedStateStorage {
	getItem(key: string): string | null | undefined;
	setItem(key: string, value: string): void;
}

function parse(text: string) {
	try {
		return JSON.parse(text);
	} catch (error) {
		throw new Error(
			`Failed to parse stored value, usePersistedState only supports serializeable values. ${(error as Error).message}`,
			{ cause: error },
		);
	}
}

/** State that outlives the window. The key and the storage of the first render count. */
export function usePersistedState<T>(
	key: string,
	initial: T | (() => T),
	storage: PersistedStateStorage = localStorage,
): [T, Dispatch<SetStateAction<T>>] {
	const [place] = useState({ key, storage });
	const [value, setValue] = useState<T>(() => {
		const text = storage.getItem(key);
		if (text) return parse(text);
		return initial instanceof Function ? initial() : initial;
	});
	useEffect(() => {
		// An empty text stands for undefined, which JSON has no text for.
		place.storage.setItem(place.key, JSON.stringify(value) ?? '');
	}, [place, value]);
	return [value, setValue];
}
