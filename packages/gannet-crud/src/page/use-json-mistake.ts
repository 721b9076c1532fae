import { findJSONMistake, type JSONMistake } from '@gannet/bson';
import { useEffect, useMemo, useState } from 'react';

/** In characters. */
const longText = 100_000;
const pauseMS = 400;

/** What keeps a text from being JSON. One that takes long to read is judged when the user pauses. */
export function useJSONMistake(text: string): JSONMistake | undefined {
	const isLong = text.length > longText;
	const [checked, setChecked] = useState(text);
	useEffect(() => {
		if (!isLong) return;
		const timer = setTimeout(() => setChecked(text), pauseMS);
		return () => clearTimeout(timer);
	}, [text, isLong]);
	const judged = isLong ? checked : text;
	return useMemo(() => findJSONMistake(judged), [judged]);
}
