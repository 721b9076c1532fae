import type { CompletionSource } from '@codemirror/autocomplete';
import type { EditorState } from '@codemirror/state';
import { STAGE_OPERATOR_NAMES } from '@gannet/query-vocabulary';
import type { SyntaxNode } from '@lezer/common';
import memoize from 'lodash/memoize';
import { type CompleterOptions, type CompletionEntry, entriesOf, toCompletionResult } from './completion-result';
import { type LinkParams, operatorDocLink } from './info-panel';
import { createStageAutocompleter } from './stage-completer';
import { createTokenCompleter, isPropertyName } from './tokens';

/** Completes a whole pipeline: the names of its stages, and in each stage what belongs there. */
export function createAggregationAutocompleter({
	utmSource,
	utmMedium,
	...options
}: CompleterOptions & LinkParams = {}): CompletionSource {
	const params = { utmSource, utmMedium };
	const stages = entriesOf(options, ['stage']).map(entry => ({
		...entry,
		describe: () => [[operatorDocLink(entry.value, params), ' pipeline stage'], ...(entry.describe?.() ?? [])],
	}));
	const stageCompleterOf = memoize((stageOperator: string) =>
		createStageAutocompleter({ ...options, ...params, stageOperator }),
	);
	return createTokenCompleter({
		IdentifierLike(context, word, token) {
			const stageOperator = stageAround(token, context.state);
			if (stageOperator) return stageCompleterOf(stageOperator)(context);
			const isKey = isPropertyName(token) || token.parent?.name === 'Property';
			// Only the name is replaced where the stage has a body.
			const hasBody = token.nextSibling?.name === ':';
			return toCompletionResult(
				word,
				stages.map(stage => (hasBody ? { ...stage, snippet: undefined } : withStageSnippet(stage, isKey))),
			);
		},
	});
}

/** The innermost stage whose body the token is in. */
function stageAround(token: SyntaxNode, state: EditorState): string | undefined {
	for (let node: SyntaxNode | null = token; node; node = node.parent) {
		const key = node.name === 'Property' && node.firstChild;
		if (!key || key.from === token.from) continue;
		const name = state.sliceDoc(key.from, key.to).replace(/^(['"])(.*)\1$/, '$2');
		if (STAGE_OPERATOR_NAMES.includes(name)) return name;
	}
}

/** Where a key is being typed the stage's name and body, elsewhere an object around them. */
function withStageSnippet({ snippet, ...stage }: CompletionEntry, isKey: boolean): CompletionEntry {
	if (!snippet) return stage;
	const property = `${stage.value}: ${snippet}`;
	return { ...stage, snippet: isKey ? property : `{\n${property.replace(/^/gm, '  ')}\n}` };
}
