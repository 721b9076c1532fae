import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, completionWordPattern, entriesOf, toCompletionResult } from './completion-result';
import { keyPathAt } from './key-path';
import { isInQuotes, stringWordCompletion, tokenBefore } from './tokens';

/** Completes the fields that a search index maps. */
export function createSearchIndexAutocompleter(options: CompleterOptions = {}): CompletionSource {
	const fields = entriesOf(options, ['field:identifier']);
	return context => {
		const word = context.matchBefore(completionWordPattern);
		if (!word) return null;
		const token = tokenBefore(context);
		const path = keyPathAt(token, context.state.doc.toString());
		if (path.at(-1) !== 'fields') return stringWordCompletion(context);
		return toCompletionResult(word, fields, isInQuotes(token, context.state) ? 'never' : 'needed');
	};
}
