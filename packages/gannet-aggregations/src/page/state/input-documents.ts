/*
 * Loads the first documents of the collection and keeps them, or the error, for the display of
 * what goes into the pipeline. A fetch reports its start, asks the server through the shared
 * aggregate call and reports its end, unless a later fetch or the closing of the tab has stopped
 * it.
 */
import { Document } from '@gannet/document-model';
import { aggregatePipeline } from './aggregate-pipeline';
import { refreshPreviews } from './previews';
import type { AggregationsAction, AggregationsThunk } from './store';

/** What the first stage gets, or at least the beginning of it. */
export interface InputDocuments {
	readonly documents: readonly Document[];
	readonly error: Error | null;
	readonly isExpanded: boolean;
	readonly isLoading: boolean;
}

export type InputDocumentsAction =
	| { type: 'aggregations/input-documents/CollapseToggled' | 'aggregations/input-documents/DocumentsFetchStarted' }
	| {
			type: 'aggregations/input-documents/DocumentsFetchFinished';
			documents: readonly Document[];
			error: Error | null;
	  };

export const noInputDocuments: InputDocuments = { documents: [], error: null, isExpanded: true, isLoading: false };

export function reduceInputDocuments(state: InputDocuments, action: AggregationsAction): InputDocuments {
	switch (action.type) {
		case 'aggregations/input-documents/CollapseToggled':
			return { ...state, isExpanded: !state.isExpanded };
		case 'aggregations/input-documents/DocumentsFetchStarted':
			// Earlier documents and an earlier error stay until the new answer replaces them.
			return { ...state, isLoading: true };
		case 'aggregations/input-documents/DocumentsFetchFinished':
			return { ...state, documents: action.documents, error: action.error, isLoading: false };
		default:
			return state;
	}
}

export const refreshInputDocuments =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { calls }) => {
		// Starting a call of this kind aborts the one before, whose signal then silences its
		// `finish`.
		const signal = calls.start('inputDocuments');
		const finish = (documents: readonly Document[], error: Error | null) => {
			// A late answer must not replace that of a newer fetch, nor end its loading state.
			if (signal.aborted) return;
			dispatch({ type: 'aggregations/input-documents/DocumentsFetchFinished', documents, error });
		};
		dispatch({ type: 'aggregations/input-documents/DocumentsFetchStarted' });
		try {
			// With no stages, the limit alone is sent: 10 gives `[{ $limit: 10 }]`. The collation
			// has to be null, since undefined would bring in the one set for the tab.
			const found = await dispatch(aggregatePipeline([], { signal, collation: null, limit: getState().options.limit }));
			finish(
				found.map(document => new Document(document)),
				null,
			);
		} catch (error) {
			// A failure also empties the list, so that old documents don't stand beside the new
			// error.
			finish([], error as Error);
		}
	};

/** Shows anew what others have written, from the documents of the collection down to the last stage. */
export const showChanges = (): AggregationsThunk => dispatch => {
	dispatch({ type: 'gannet-aggregations/PreviewsRenewed' });
	// Not awaited, so the previews needn't wait for the documents; a failed fetch ends in the
	// state.
	void dispatch(refreshInputDocuments());
	dispatch(refreshPreviews());
};
