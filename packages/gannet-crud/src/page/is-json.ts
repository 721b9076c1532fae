import { useEffect, useMemo, useState } from 'react';

interface Mistake {
	message: string;
	/** Where in the text, if that is known. */
	position: number | undefined;
}

function findMistake(text: string): Mistake | undefined {
	try {
		JSON.parse(text);
	} catch (error) {
		const { message } = error as Error;
		const position = /at position (\d+)/.exec(message)?.[1];
		return { message, position: position === undefined ? undefined : Number(position) };
	}
}

/** In characters. */
const longText = 100_000;
const pauseMS = 400;

/** What keeps a text from being JSON. One that takes long to read is judged when the user pauses. */
export function useJSONMistake(text: string): Mistake | undefined {
	const isLong = text.length > longText;
	const [checked, setChecked] = useState(text);
	useEffect(() => {
		if (!isLong) return;
		const timer = setTimeout(() => setChecked(text), pauseMS);
		return () => clearTimeout(timer);
	}, [text, isLong]);
	const judged = isLong ? checked : text;
	return useMemo(() => findMistake(judged), [judged]);
}
