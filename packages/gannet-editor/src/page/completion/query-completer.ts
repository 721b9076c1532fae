import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, type CompletionEntry, entriesOf, toCompletionResult } from './completion-result';
import { createTokenCompleter, stringWordCompletion } from './tokens';

/** Completes query operators, value constructors and fields. */
export function createQueryAutocompleter(options: CompleterOptions = {}): CompletionSource {
	// Made for the first word: an editor is given many completers before its user types.
	let entries: CompletionEntry[] | undefined;
	const getEntries = () => {
		entries ??= entriesOf(options, options.meta ?? ['query', 'bson', 'field:identifier']);
		return entries;
	};
	return createTokenCompleter({
		String: stringWordCompletion,
		IdentifierLike: (_, word) => toCompletionResult(word, getEntries()),
	});
}
