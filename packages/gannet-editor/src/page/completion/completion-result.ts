import { type Completion, type CompletionResult, snippet } from '@codemirror/autocomplete';
import { type CompletionOptions, getFilteredCompletions, type KindPattern, wrapField } from '@gannet/query-vocabulary';
import { createInfoPanel, type Paragraph } from './info-panel';

export type CompleterOptions = CompletionOptions;

/** Everything that an operator, a field or a value is written with. */
export const completionWordPattern = /[a-zA-Z0-9_$\-\u00A2-\u2000\u2070-\uFFFF]+/;

/** These are values as they stand, and the list for their first letters goes. */
const unfinishedWordPattern = new RegExp(`(?!(?:null|true|false)$)${completionWordPattern.source}`);

/** A range of the text that completion replaces. */
export interface Range {
	from: number;
	to: number;
}

export interface CompletionEntry {
	value: string;
	meta: string;
	snippet?: string;
	/** Made when the option is selected. */
	describe?: () => readonly Paragraph[];
}

/** The words of some kinds that the options let through. */
export const entriesOf = (options: CompleterOptions, meta: readonly KindPattern[]): CompletionEntry[] =>
	getFilteredCompletions({ ...options, meta }).map(({ value, meta, snippet, description }) => ({
		value,
		meta,
		snippet,
		...(description && { describe: () => [[description]] }),
	}));

/** Quotes that the user has typed around the word are no part of a snippet: it takes their place, too. */
function insertSnippet(template: string): Completion['apply'] {
	const insert = snippet(template);
	return (editor, option, from, to) => {
		const quotes = /^(['"]).*\1$/.test(editor.state.sliceDoc(from - 1, to + 1)) ? 1 : 0;
		insert(editor, option, from - quotes, to + quotes);
	};
}

/** Which values are written in quotes: all, none, or those that can't stand as a key without. */
export type Quoting = 'always' | 'never' | 'needed';

function toOption({ value, meta, snippet: template, describe }: CompletionEntry, quoting: Quoting): Completion {
	const isField = meta.startsWith('field:');
	const text = quoting === 'never' ? value : wrapField(value, quoting === 'always');
	return {
		label: value,
		apply: template ? insertSnippet(template) : text,
		detail: isField ? 'field' : meta,
		type: isField ? 'field' : 'method',
		...(describe && { info: () => createInfoPanel(describe()) }),
	};
}

export const toCompletionResult = (
	{ from, to }: Range,
	entries: readonly CompletionEntry[],
	quoting: Quoting = 'needed',
): CompletionResult => ({
	from,
	to,
	options: entries.map(entry => toOption(entry, quoting)),
	validFor: unfinishedWordPattern,
});
