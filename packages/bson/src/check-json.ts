export interface JSONMistake {
	message: string;
	/** Where in the text, if that is known. */
	position: number | undefined;
}

/** What keeps a text from being JSON, or what in it would be lost. */
export function findJSONMistake(text: string): JSONMistake | undefined {
	try {
		JSON.parse(text);
	} catch (error) {
		const { message } = error as Error;
		const position = /at position (\d+)/.exec(message)?.[1];
		return { message, position: position === undefined ? undefined : Number(position) };
	}
	return findLoss(text);
}

/** Throws when a text that a person has written is no JSON, or would lose something when it is read and stored. */
export function checkJSON(text: string): void {
	JSON.parse(text);
	const loss = findLoss(text);
	if (loss) throw new Error(loss.message);
}

const findLoss = (text: string) => findRepeatedName(text) ?? findHalfCharacter(text);

/** Finds an escape for one half of a character without the other: "\ufffd" would be stored in its place. */
export function findHalfCharacter(text: string): JSONMistake | undefined {
	if (!/\\ud[89a-f]/i.test(text)) return undefined;
	for (const { 0: part, index } of text.matchAll(/\\ud[89ab]..\\ud[c-f]..|\\ud[89a-f]..|\\./gi))
		if (part.length === 6) return { message: `${part} is only half of a character.`, position: index };
}

const [quote, colon, openBrace, closeBrace, backslash] = [...'":{}\\'].map(character => character.charCodeAt(0));
const lastBlank = 32;

/** Finds a field whose name its record has already: of the two only the last would be read. The text has to be JSON. */
export function findRepeatedName(text: string): JSONMistake | undefined {
	const records: Set<string>[] = [];
	for (let at = 0; at < text.length; at++) {
		const code = text.charCodeAt(at);
		if (code === openBrace) records.push(new Set());
		else if (code === closeBrace) records.pop();
		if (code !== quote) continue;
		const position = at;
		do at = text.indexOf('"', at + 1);
		while (isEscaped(text, at));
		let next = at + 1;
		while (text.charCodeAt(next) <= lastBlank) next++;
		if (text.charCodeAt(next) !== colon) continue;
		const quoted = text.slice(position, at + 1);
		const name = quoted.includes('\\') ? JSON.parse(quoted) : quoted.slice(1, -1);
		const names = records.at(-1);
		if (names?.has(name)) return { message: `There is another field "${name}" before this one.`, position };
		names?.add(name);
	}
}

function isEscaped(text: string, place: number): boolean {
	let start = place;
	while (text.charCodeAt(start - 1) === backslash) start--;
	return (place - start) % 2 === 1;
}
