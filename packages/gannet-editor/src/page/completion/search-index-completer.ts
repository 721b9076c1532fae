import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, completionWordPattern, entriesOf, toCompletionResult } from './completion-result';
import { keyPathAt } from './key-path';
import { stringWordCompletion, tokenBefore } from './tokens';

/** Completes the fields that a search index maps. */
export function createSearchIndexAutocompleter(options: CompleterOptions = {}): CompletionSource {
	const fields = entriesOf(options, ['field:identifier']);
	return context => {
		const word = context.matchBefore(completionWordPattern);
		if (!word) return null;
		const path = keyPathAt(tokenBefore(context), context.state.doc.toString());
		return path.at(-1) === 'fields' ? toCompletionResult(word, fields) : stringWordCompletion(context);
	};
}
