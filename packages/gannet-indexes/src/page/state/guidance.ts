/*
 * Keeps what the dialog for new indexes knows about a query and works out an index that would
 * serve it. Opening the dialog resets this state and, if a query came with it and the preferences
 * allow, starts a suggestion at once. A suggestion samples documents, derives a schema from them,
 * and hands the parsed query to an engine that is loaded on demand. The reducer shares its actions
 * with the one for the form, which holds the error text and the fields.
 */
import type { Document } from '@gannet/bson';
import type { IndexKeyPair } from '@gannet/data-service-types';
import { isPlainRecord } from '@gannet/gannet-utils';
import { parse } from '@gannet/shell-literal-parser';
import { Namespace } from '@gannet/veltodb-ns';
import type { IndexesAction, IndexesThunk } from './store';

/** Whether the user begins with the fields of an index or with a query that needs one. */
export type GuidanceFlow = 'IndexFlow' | 'QueryFlow';

/** What the dialog for new indexes knows about queries. */
export interface GuidanceState {
	/**
	 * Also decides what is created: submitIndex takes the suggestion in 'QueryFlow' and the fields
	 * of the form otherwise.
	 */
	readonly currentTab: GuidanceFlow;
	readonly query: string;
	/** The text of the query that the dialog was opened for. */
	readonly initialQuery: string;
	/** The query was changed after the last suggestion. */
	readonly hasQueryChanges: boolean;
	/**
	 * More than a display state: suggestIndexFor delivers its answer only while this is
	 * 'fetching'.
	 */
	readonly fetchingSuggestionsState: 'initial' | 'fetching' | 'success' | 'error';
	readonly indexSuggestions: readonly IndexKeyPair[] | null;
	/** Null until the first suggestion. */
	readonly sampleDocs: readonly Document[] | null;
	/** The fields for which examples are shown. */
	readonly coveredFields: readonly string[] | null;
	/** The fields were changed after that. */
	readonly hasIndexFieldChanges: boolean;
}

export type GuidanceAction =
	| { type: 'gannet-indexes/create-index/guidance-opened'; initialQuery: string; currentTab: GuidanceFlow }
	| { type: 'gannet-indexes/create-index/tab-updated'; currentTab: GuidanceFlow }
	| { type: 'gannet-indexes/create-index/suggested-indexes-requested' }
	| {
			type: 'gannet-indexes/create-index/suggested-indexes-fetched';
			query: string;
			indexSuggestions: readonly IndexKeyPair[] | null;
			sampleDocs: readonly Document[];
	  }
	| { type: 'gannet-indexes/create-index/clear-has-query-changes'; query: string }
	| { type: 'gannet-indexes/create-index/covered-queries-fetched'; fields: readonly string[] };

export const noGuidance: GuidanceState = {
	currentTab: 'IndexFlow',
	query: '',
	initialQuery: '',
	hasQueryChanges: false,
	fetchingSuggestionsState: 'initial',
	indexSuggestions: null,
	sampleDocs: null,
	coveredFields: null,
	hasIndexFieldChanges: false,
};

export function reduceGuidance(state: GuidanceState, action: IndexesAction): GuidanceState {
	switch (action.type) {
		case 'gannet-indexes/create-index/guidance-opened': {
			const { initialQuery, currentTab } = action;
			// Starting from noGuidance drops the old sample, so each opening takes a new one. An
			// empty initialQuery lets the text in the state stand; hiding the dialog empties that
			// text, but submitting the form doesn't.
			return { ...noGuidance, currentTab, initialQuery, query: initialQuery || state.query };
		}
		case 'gannet-indexes/create-index/create-index-hidden':
			return { ...state, query: '' };
		case 'gannet-indexes/create-index/tab-updated':
			return { ...state, currentTab: action.currentTab };
		case 'gannet-indexes/create-index/suggested-indexes-requested':
			// The old suggestion goes at once, so that it can't be taken for the answer to the new
			// request.
			return { ...state, fetchingSuggestionsState: 'fetching', indexSuggestions: null };
		case 'gannet-indexes/create-index/suggested-indexes-fetched': {
			const { query, indexSuggestions, sampleDocs } = action;
			// Null stands both for a query that failed and for one that yielded no index.
			const fetchingSuggestionsState = indexSuggestions ? 'success' : 'error';
			// The text may have changed while the answer was on its way. An answer for "{a: 1}" is
			// up to date if the text is now "{a: 1} ", but not if it is "{a: 2}".
			const hasQueryChanges = state.query.trim() !== query.trim();
			return { ...state, fetchingSuggestionsState, indexSuggestions, sampleDocs, hasQueryChanges };
		}
		case 'gannet-indexes/create-index/clear-has-query-changes':
			// Raises the flag, whatever the action's name says; the next answer sets it anew by
			// comparing the texts.
			return { ...state, query: action.query, hasQueryChanges: true };
		case 'gannet-indexes/create-index/covered-queries-fetched':
			return { ...state, coveredFields: action.fields, hasIndexFieldChanges: false };
		case 'gannet-indexes/create-index/fields/field-added':
		case 'gannet-indexes/create-index/fields/field-removed':
		case 'gannet-indexes/create-index/fields/field-type-updated':
		case 'gannet-indexes/create-index/fields/fields-changed':
			// The examples in coveredFields stay, but are marked as older than the form.
			return { ...state, hasIndexFieldChanges: true };
		default:
			return state;
	}
}

/** Prepares a dialog that has just opened. */
export const openGuidance =
	(query?: Document): IndexesThunk =>
	(dispatch, _getState, { preferences }) => {
		const { enableIndexesGuidanceExp, showIndexesGuidanceVariant } = preferences.getPreferences();
		const initialQuery = query ? JSON.stringify(query, null, 2) : '';
		const hasSuggestions = Boolean(query && enableIndexesGuidanceExp && showIndexesGuidanceVariant);
		// Has to come before the suggestion: it resets the state, and would wipe out 'fetching'
		// and so lose the answer.
		dispatch({
			type: 'gannet-indexes/create-index/guidance-opened',
			initialQuery,
			currentTab: hasSuggestions ? 'QueryFlow' : 'IndexFlow',
		});
		if (hasSuggestions) void dispatch(suggestIndexFor(initialQuery));
	};

const sampleSize = 50;
const parsingError = 'Error parsing query. Please follow query structure.';

/** Finds the index that would serve a query. */
export const suggestIndexFor =
	(query: string): IndexesThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, track }) => {
		const { namespace, createIndex } = getState();
		dispatch({ type: 'gannet-indexes/create-index/suggested-indexes-requested' });
		// One sample serves all suggestions of an opening. If sampling fails, the suggestion goes
		// on with no documents, and the empty list is kept as the sample.
		const sampleDocs =
			getState().guidance.sampleDocs ?? (await dataService.sample(namespace, { size: sampleSize }).catch(() => []));
		let indexSuggestions: readonly IndexKeyPair[] | null = null;
		let error = parsingError;
		try {
			const filter = parse(query, { mode: 'loose' });
			// Text such as "[1]" or "5" can be parsed and still be no filter.
			if (!isPlainRecord(filter)) throw new Error('A query is a document.');
			// Inside the try block, so that a failure to load the engine is reported like one of
			// the query.
			const { analyzeNamespace, parseQuery, suggestIndex } = await import('@gannet/veltodb-vql-engines');
			const schema = analyzeNamespace(new Namespace(namespace), sampleDocs);
			const { index } = await suggestIndex([parseQuery(filter, schema)]);
			if (index.length > 0) indexSuggestions = index;
		} catch (cause) {
			track('Error parsing query', { context: 'Create Index Modal' });
			error = `${parsingError} ${(cause as Error).message}`.trim();
		}
		// Read again, since the state from before the awaits may be out of date.
		const { guidance, createIndex: current } = getState();
		// The dialog was opened anew, or the user has asked about another query meanwhile.
		if (current.indexId !== createIndex.indexId || guidance.fetchingSuggestionsState !== 'fetching') return;
		dispatch({ type: 'gannet-indexes/create-index/suggested-indexes-fetched', query, indexSuggestions, sampleDocs });
		// The reducer above notes only that there was an error; the text goes to the form's state.
		// Requesting a suggestion clears it there.
		if (!indexSuggestions) dispatch({ type: 'gannet-indexes/create-index/error-encountered', error });
	};
