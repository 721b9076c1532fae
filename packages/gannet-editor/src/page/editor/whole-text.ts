import type { Text } from '@codemirror/state';

const known = new WeakMap<Text, string>();

/**
 * The document as one string. A document is a tree that shares with the one before the change all that stayed; so does
 * this string, which is why a key in a large document costs nothing here.
 */
export function textOf(doc: Text): string {
	let text = known.get(doc);
	if (text === undefined) {
		// The parts are added up, since `join` copies.
		text = doc.children?.map(textOf).reduce((before, part) => `${before}\n${part}`) ?? doc.toString();
		known.set(doc, text);
	}
	return text;
}
