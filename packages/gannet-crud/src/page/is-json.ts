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
	return findRepeatedName(text);
}

const tokens = /("[^"\\]*(?:\\.[^"\\]*)*")(\s*:)?|[{}]/g;

/** Of two fields with one name only the last would be saved. */
function findRepeatedName(text: string): Mistake | undefined {
	const records: Set<string>[] = [];
	for (const { 0: token, 1: quoted, 2: colon, index } of text.matchAll(tokens)) {
		if (token === '{') records.push(new Set());
		else if (token === '}') records.pop();
		else if (colon) {
			const names = records.at(-1);
			const name = JSON.parse(quoted);
			if (names?.has(name)) return { message: `There is another field "${name}" before this one.`, position: index };
			names?.add(name);
		}
	}
}

/** Throws when a text is no JSON, or would lose a field. */
export function checkJSON(text: string): void {
	const mistake = findMistake(text);
	if (mistake) throw new Error(mistake.message);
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
