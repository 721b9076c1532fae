/*
 * Offers index fields while the key path at the cursor ends in `fields`; elsewhere it offers words
 * of the text, and those only inside a string. The field entries are looked up once, when the
 * source is created.
 */
import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, entriesOf, toCompletionResult } from './completion-result';
import { keyPathAt } from './key-path';
import { isInQuotes, stringWordCompletion, wordBefore } from './tokens';

/** Completes the fields that a search index maps. */
export function createSearchIndexAutocompleter(options: CompleterOptions = {}): CompletionSource {
	const fields = entriesOf(options, ['field:identifier']);
	return context => {
		const found = wordBefore(context);
		if (!found) return null;
		const { word, token } = found;
		const path = keyPathAt(token, context.state.doc.toString());
		if (path.at(-1) !== 'fields') return stringWordCompletion(context);
		// A token that already starts with a quote must not get a second pair.
		return toCompletionResult(word, fields, isInQuotes(token, context.state) ? 'never' : 'needed');
	};
}
