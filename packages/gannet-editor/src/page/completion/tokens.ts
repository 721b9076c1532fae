import { type CompletionContext, type CompletionSource, completeAnyWord } from '@codemirror/autocomplete';
import { syntaxTree } from '@codemirror/language';
import type { EditorState } from '@codemirror/state';
import type { SyntaxNode } from '@lezer/common';
import { completionWordPattern, type Range } from './completion-result';

type Answer = ReturnType<CompletionSource>;

/** The innermost part of the text that ends at the cursor or around it. */
export const tokenBefore = ({ state, pos }: CompletionContext): SyntaxNode => syntaxTree(state).resolveInner(pos, -1);

/** JSON and shell syntax have different names for the same things. */
export const isObject = (node?: SyntaxNode | null) => node?.name === 'ObjectExpression' || node?.name === 'Object';
export const isArray = (node?: SyntaxNode | null) => node?.name === 'ArrayExpression' || node?.name === 'Array';
export const isPropertyName = (node: SyntaxNode) => node.name === 'PropertyDefinition' || node.name === 'PropertyName';

/** Whether a token stands in quotes: what takes its place needs none of its own. */
export const isInQuotes = ({ from }: SyntaxNode, state: EditorState) => /['"]/.test(state.sliceDoc(from, from + 1));

/** Offers the words of the whole text, but only inside a string. */
export const stringWordCompletion = (context: CompletionContext): Answer =>
	tokenBefore(context).name === 'String' ? completeAnyWord(context) : null;

type Word = Range & { text: string };

/**
 * Nothing is offered for these. Enter would take the first name that has them in it: "$log10" for 10, "$ifNull" for null, or
 * "items" for the flag of a pattern such as /name/i.
 */
const finished = new Set([
	...['LineComment', 'BlockComment', 'Number', 'RegExp'],
	...['BooleanLiteral', 'null'],
	...['True', 'False', 'Null'],
]);

/** The word before the cursor that can be completed, and the part of the text that it is in. */
export function wordBefore(context: CompletionContext): { word: Word; token: SyntaxNode } | null {
	const word = context.matchBefore(completionWordPattern);
	const token = tokenBefore(context);
	return word && !finished.has(token.name) ? { word, token } : null;
}

type Handler = (context: CompletionContext, word: Word, token: SyntaxNode) => Answer;

/** A source that answers for the word before the cursor. */
export function createTokenCompleter(handlers: { String?: Handler; IdentifierLike: Handler }): CompletionSource {
	return context => {
		const found = wordBefore(context);
		if (!found) return null;
		const { word, token } = found;
		const handle = (token.name === 'String' && handlers.String) || handlers.IdentifierLike;
		return handle(context, word, token);
	};
}
