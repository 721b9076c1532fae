/*
 * Offers known field names where a key is typed, and words of the text elsewhere. The token before
 * the cursor decides between the two, and the names are narrowed here, not by the editor.
 */
import type { CompletionSource } from '@codemirror/autocomplete';
import { wrapField } from '@gannet/query-vocabulary';
import type { SyntaxNode } from '@lezer/common';
import { languageOf } from '../editor/languages';
import { isPropertyName, stringWordCompletion, tokenBefore } from './tokens';

/** Completes the keys of a document with the names of known fields. */
export function createDocumentAutocompleter(fields: readonly string[]): CompletionSource {
	return context => {
		const token = tokenBefore(context);
		if (!isKeyPosition(token)) return stringWordCompletion(context);
		const { state, pos } = context;
		// The token includes its opening quote, which no name starts with: `"Fi` is compared as
		// `fi`.
		const typed = state.sliceDoc(token.from, pos).replace(/^['"]/, '').toLowerCase();
		const isQuoted = languageOf(state) === 'json';
		return {
			from: token.from,
			to: token.to,
			filter: false,
			options: fields
				.filter(name => name.toLowerCase().startsWith(typed))
				.map(name => ({ label: wrapField(name, isQuoted), type: 'property', detail: 'field' })),
		};
	};
}

function isKeyPosition(token: SyntaxNode): boolean {
	if (isPropertyName(token)) return true;
	let previous = token.prevSibling;
	if (token.parent?.name === 'Property') return !previous || previous.name === '[';
	// Looks past a comma to the pair before it, so that an unfinished word in `{"a": 1, n}` counts
	// as a key.
	if (previous?.name === ',') previous = previous.prevSibling;
	return token.type.isError && (previous?.name === 'Property' || previous?.name === '{');
}
