import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, entriesOf, toCompletionResult } from './completion-result';
import { createTokenCompleter, stringWordCompletion } from './tokens';

/** Completes query operators, value constructors and fields. */
export function createQueryAutocompleter(options: CompleterOptions = {}): CompletionSource {
	const entries = entriesOf(options, options.meta ?? ['query', 'bson', 'field:identifier']);
	return createTokenCompleter({
		String: stringWordCompletion,
		IdentifierLike: (_, word) => toCompletionResult(word, entries),
	});
}
