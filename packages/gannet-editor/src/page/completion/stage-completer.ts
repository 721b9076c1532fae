/*
 * Chooses what to offer in a stage's body by the token at the cursor. Strings get field references
 * or words of the text; anything else gets query completions in `$match` and expressions, types
 * and fields in other stages. The lists are built when the source is created, so another stage
 * operator needs a new source.
 */
import type { CompletionSource } from '@codemirror/autocomplete';
import { type CompleterOptions, entriesOf, toCompletionResult } from './completion-result';
import { type LinkParams, operatorDocLink } from './info-panel';
import { createQueryAutocompleter } from './query-completer';
import { createTokenCompleter, stringWordCompletion } from './tokens';

interface StageCompleterOptions extends CompleterOptions, LinkParams {
	/** Such as "$match". */
	stageOperator?: string;
}

const stagesWithAccumulators = ['$project', '$group'];

/** Completes the body of one stage of an aggregation. */
export function createStageAutocompleter({
	stageOperator = '',
	utmSource,
	utmMedium,
	...options
}: StageCompleterOptions = {}): CompletionSource {
	const completeQuery = createQueryAutocompleter(options);
	const fieldReferences = entriesOf(options, ['field:reference']);
	const expressions = entriesOf(options, [
		'expr:*',
		'conv',
		'bson',
		'field:identifier',
		...(stagesWithAccumulators.includes(stageOperator) ? (['accumulator', 'accumulator:*'] as const) : []),
	]).map(entry =>
		entry.meta.startsWith('expr:')
			? {
					...entry,
					// The link is made only when the description is asked for; entries of other
					// kinds keep their own.
					describe: () => [[operatorDocLink(entry.value, { utmSource, utmMedium }), ' pipeline operator']],
				}
			: entry,
	);
	return createTokenCompleter({
		// This goes first in `$match` too, so a word in a string token there doesn't reach the
		// query completer.
		String: (context, word) =>
			word.text.startsWith('$') ? toCompletionResult(word, fieldReferences, 'never') : stringWordCompletion(context),
		IdentifierLike: (context, word) =>
			stageOperator === '$match' ? completeQuery(context) : toCompletionResult(word, expressions),
	});
}
