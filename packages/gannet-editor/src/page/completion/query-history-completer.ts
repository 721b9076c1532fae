import {
	type CompletionContext,
	type CompletionResult,
	type CompletionSection,
	type CompletionSource,
	closeCompletion,
} from '@codemirror/autocomplete';
import { formatDate } from '@gannet/gannet-components/page';
import { toJSString } from '@gannet/veltodb-query-parser';
import type { EditorTheme } from '../theme/colors';
import type { CompleterOptions } from './completion-result';
import { createQueryAutocompleter } from './query-completer';
import { createQueryPanel, type ShownQuery } from './query-panel';

export interface SavedQuery extends ShownQuery {
	type: 'recent' | 'favorite';
	lastExecuted: Date;
}

interface QueryHistoryOptions {
	/** In rising order of their rank. */
	savedQueries: readonly SavedQuery[];
	/** The option of the query that the editor holds. */
	queryProperty: string;
	/** Gets the whole query that the user has chosen; the editor's text stays as it is. */
	onApply: (query: SavedQuery) => void;
	theme: EditorTheme;
}

/** Offers whole queries that the user ran or kept, as far as they go on from what stands before the cursor. */
export function createQueryHistoryAutocompleter({
	savedQueries,
	queryProperty,
	onApply,
	theme,
}: QueryHistoryOptions): (context: CompletionContext) => CompletionResult | null {
	const boostOf = createBoost(savedQueries);
	return ({ state, pos }) => {
		if (!savedQueries.length) return null;
		const input = normalizeQueryText(state.sliceDoc(0, pos));
		return {
			from: pos,
			to: pos,
			options: savedQueries
				.filter(({ queryProperties }) => matches(input, queryProperties[queryProperty]))
				.map(query => ({
					label: toJSString(query.queryProperties[queryProperty]) ?? '',
					displayLabel: describeQuery(query),
					type: query.type === 'recent' ? 'query-history' : 'favorite',
					detail: formatDate(query.lastExecuted.getTime()),
					boost: boostOf(query.lastExecuted),
					apply(editor) {
						closeCompletion(editor);
						onApply(query);
					},
					info: () => createQueryPanel(query, theme),
				})),
		};
	};
}

const historySection: CompletionSection = {
	name: 'Query History',
	header() {
		const line = document.createElement('li');
		line.style.cssText = 'border-bottom: 1px dashed #ccc; margin: 5px 0';
		return line;
	},
};

/** Completes a query as usual, with saved queries below. An empty one, "{}", is completed with saved queries alone. */
export function createQueryWithHistoryAutocompleter({
	options = {},
	...historyOptions
}: QueryHistoryOptions & { options?: CompleterOptions }): CompletionSource {
	const completeQuery = createQueryAutocompleter(options);
	const completeHistory = createQueryHistoryAutocompleter(historyOptions);
	return async context => {
		const history = completeHistory(context);
		if (context.state.doc.toString() === '{}') return history;
		const query = await completeQuery(context);
		return {
			from: Math.min(query?.from ?? context.pos, history?.from ?? context.pos),
			options: [
				...(query?.options ?? []),
				...(history?.options ?? []).map(option => ({ ...option, section: historySection })),
			],
		};
	};
}

const normalizeQueryText = (text: string) => text.replace(/[\s'"{},]/g, '').toLowerCase();

/** More than anybody types before choosing. */
const maxComparedPairs = 30;

/** Whether a saved value goes on from the input, or holds all of its pairs in another order. */
function matches(input: string, value: unknown): boolean {
	if (!input) return true;
	if (typeof value !== 'object' || value === null) {
		const text = toJSString(value);
		return !!text && normalizeQueryText(text).startsWith(input);
	}
	let rest = input;
	for (const [key, item] of Object.entries(value).slice(0, maxComparedPairs)) {
		const pair = normalizeQueryText(toJSString({ [key]: item }) ?? '');
		if (pair === input) return false;
		if (pair.startsWith(input)) return true;
		rest = rest.replace(pair, '');
	}
	return !rest;
}

/** Ranks by time: from -99 for the first of the list to 99 for the last. */
function createBoost(savedQueries: readonly SavedQuery[]): (lastExecuted: Date) => number {
	const first = savedQueries[0]?.lastExecuted.getTime() ?? 0;
	const span = (savedQueries.at(-1)?.lastExecuted.getTime() ?? 0) - first;
	return lastExecuted => (span ? -99 + (198 * (lastExecuted.getTime() - first)) / span : 0);
}

/** The query in a line: the filter as it is, the other options after their names. */
const describeQuery = ({ queryProperties, texts }: SavedQuery): string =>
	Object.entries(queryProperties)
		.map(([name, value]) => [name, texts?.[name] ?? toJSString(value, 1)])
		.filter(([, text]) => text)
		.map(([name, text]) => (name === 'filter' ? text : `${name}: ${text}`))
		.join(', ');
