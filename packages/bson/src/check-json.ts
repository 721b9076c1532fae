export interface JSONMistake {
	message: string;
	/** Where in the text, if that is known. */
	position: number | undefined;
}

/** What keeps a text from being JSON, or which of its fields would be lost. */
export function findJSONMistake(text: string): JSONMistake | undefined {
	try {
		JSON.parse(text);
	} catch (error) {
		const { message } = error as Error;
		const position = /at position (\d+)/.exec(message)?.[1];
		return { message, position: position === undefined ? undefined : Number(position) };
	}
	return findRepeatedName(text);
}

/**
 * For texts that a person has written, before they are read: throws when one is no JSON, or would lose a field. A text
 * that has been read already needs no more than `checkNames`.
 */
export function checkJSON(text: string): void {
	JSON.parse(text);
	checkNames(text);
}

/** Throws when a record in a text that is JSON has two fields with one name. */
export function checkNames(text: string): void {
	const repeated = findRepeatedName(text);
	if (repeated) throw new Error(repeated.message);
}

const colon = /\s*:/y;

/** Of two fields with one name only the last would be read. */
function findRepeatedName(text: string): JSONMistake | undefined {
	const records: Set<string>[] = [];
	let at = 0;
	while (at < text.length) {
		const position = at++;
		const character = text[position];
		if (character === '{') records.push(new Set());
		else if (character === '}') records.pop();
		if (character !== '"') continue;
		for (; text[at] !== '"'; at++) if (text[at] === '\\') at++;
		colon.lastIndex = ++at;
		if (!colon.test(text)) continue;
		const quoted = text.slice(position, at);
		const name = quoted.includes('\\') ? JSON.parse(quoted) : quoted.slice(1, -1);
		const names = records.at(-1);
		if (names?.has(name)) return { message: `There is another field "${name}" before this one.`, position };
		names?.add(name);
	}
}
