import type { PathSegment } from './field-path';

/** The place of a list that a text in brackets stands for; undefined where it is only text. */
function readIndex(token: string): number | undefined {
	const index = token === '' ? Number.NaN : Number(token);
	return Number.isSafeInteger(index) && index >= 0 ? index : undefined;
}

/**
 * Reads the header of a column, such as tags[0] or address.city, as the path where its values belong. A dot at the end, as in
 * "No.", leads nowhere.
 */
export function parseHeaderPath(header: string): PathSegment[] {
	const segments: PathSegment[] = [];
	let token = '';
	let isInBrackets = false;
	let isAfterIndex = false;
	let isAfterTextInBrackets = false;

	const addField = (name: string) => segments.push({ type: 'field', name });
	/** Ends the field before a dot or a bracket. Directly behind brackets there is none. */
	function endField() {
		if (token || !(isAfterIndex || isAfterTextInBrackets)) addField(token);
		token = '';
	}
	/** Brackets that hold no number belong to the name. */
	function addText(text: string) {
		const last = segments.at(-1);
		if (last?.type === 'field') last.name += text;
		else addField(text);
	}
	function endBrackets(closing: string) {
		const index = readIndex(token);
		if (index === undefined) addText(`[${token}${closing}`);
		else segments.push({ type: 'index', index });
		isAfterIndex = index !== undefined;
		isAfterTextInBrackets = index === undefined;
		token = '';
		isInBrackets = false;
	}

	for (const character of header) {
		if (isInBrackets) {
			if (character === ']') endBrackets(']');
			else token += character;
			continue;
		}
		if (character === '[') {
			endField();
			isInBrackets = true;
			isAfterIndex = false;
		} else if (character === '.') endField();
		else token += character;
		isAfterTextInBrackets = false;
	}
	if (token && isInBrackets) endBrackets('');
	else if (token || !segments.length) addField(token);
	return segments;
}
