/*
 * Holds the pipeline as the user types it, together with the outcome of parsing it and of its
 * latest preview. An edit passes through the pipeline builder first, then its text, parsed
 * pipeline and syntax errors reach the state in one action, and only then are the preview and the
 * explain requested. The preview actions form a cycle: a fetch starts loading, and success,
 * failure or a skip ends it.
 */
import type { Document as PlainDocument } from '@gannet/bson';
import type { Document } from '@gannet/document-model';
import { fetchExplainForPipeline } from './insights';
import { previewTextPipeline } from './previews';
import type { AggregationsAction, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** A pipeline as one text. */
export interface TextEditor {
	/** Counts the pipelines that were opened: none shares its history of edits with the one before. */
	readonly pipelineNumber: number;
	readonly pipelineText: string;
	/** The last text that could be read. */
	readonly pipeline: PlainDocument[];
	readonly syntaxErrors: readonly Error[];
	/** Why the latest preview has failed. */
	readonly serverError: Error | null;
	readonly isLoading: boolean;
	/**
	 * Null until a preview has succeeded. Later fetches, failures and skips keep the earlier
	 * documents, so there is something to show in the meantime.
	 */
	readonly previewDocs: readonly Document[] | null;
	/** The documents belong to an older text. */
	readonly isPreviewStale: boolean;
	/** The pipeline of the latest preview: the same one isn't previewed twice. */
	readonly previewedPipeline: string | null;
}

type Type<Name extends string> = `gannet-aggregations/pipeline-builder/text-editor-pipeline/${Name}`;

export type TextEditorAction =
	| {
			type: Type<'TextEditorValueChange'>;
			pipelineText: string;
			pipeline: PlainDocument[] | null;
			syntaxErrors: readonly Error[];
	  }
	| { type: Type<'TextEditorPreviewFetch'>; printedPipeline: string }
	| { type: Type<'EditorPreviewFetchSkipped'> }
	| { type: Type<'TextEditorPreviewFetchSuccess'>; previewDocs: readonly Document[] }
	| { type: Type<'TextEditorPreviewFetchError'>; serverError: Error };

export const emptyTextEditor: TextEditor = {
	pipelineNumber: 0,
	pipelineText: '',
	pipeline: [],
	syntaxErrors: [],
	serverError: null,
	isLoading: false,
	previewDocs: null,
	isPreviewStale: false,
	previewedPipeline: null,
};

/**
 * Returns the same object for actions that don't concern the text, so a comparison by reference
 * shows whether anything here has changed.
 */
export function reduceTextEditor(state: TextEditor, action: AggregationsAction): TextEditor {
	// Actions that replace the whole pipeline are recognised by this property, not by their type,
	// so an action that gains a property of this name would reset the editor too.
	if ('stages' in action) {
		const { pipelineText, pipeline, syntaxErrors } = action;
		const pipelineNumber = state.pipelineNumber + 1;
		const content = { pipelineNumber, pipelineText, pipeline: pipeline ?? [], syntaxErrors };
		// Starting from the empty editor drops previews, errors and the loading flag of the former
		// pipeline. Only the number carries on: 3 becomes 4. A null pipeline turns into an empty
		// list here, because the former one belongs to something else.
		return { ...emptyTextEditor, ...content };
	}
	switch (action.type) {
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorValueChange': {
			const { pipelineText, pipeline, syntaxErrors } = action;
			// Unlike a replacement, an edit with a null pipeline keeps the last readable one. If
			// the state holds one $match stage and the user's half-typed second stage arrives with
			// null, the text and errors change while pipeline still has that one stage.
			return { ...state, pipelineText, syntaxErrors, pipeline: pipeline ?? state.pipeline };
		}
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetch':
			return {
				...state,
				isPreviewStale: false,
				serverError: null,
				isLoading: true,
				previewedPipeline: action.printedPipeline,
			};
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/EditorPreviewFetchSkipped':
			// Forgetting the previewed pipeline lets the same one count as new when previews
			// resume.
			return { ...state, serverError: null, isLoading: false, previewedPipeline: null, isPreviewStale: true };
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetchSuccess':
			// The stale flag isn't touched, since the fetch that came before has already cleared
			// it.
			return { ...state, serverError: null, isLoading: false, previewDocs: action.previewDocs };
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetchError':
			return { ...state, serverError: action.serverError, isLoading: false, isPreviewStale: true };
		default:
			return state;
	}
}

export const changePipelineText =
	(pipelineText: string): AggregationsThunk =>
	(dispatch, getState, { pipelineBuilder }) => {
		// Stops before the builder is touched, so an unchanged text causes no new requests.
		if (pipelineText === getState().textEditor.pipelineText) return;
		pipelineBuilder.changeSource(pipelineText);
		// Has to be read after changeSource, or the action would pair the new text with the old
		// text's pipeline and errors.
		const { pipeline, syntaxErrors } = pipelineBuilder;
		const type = 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorValueChange';
		dispatch({ type, pipelineText, pipeline, syntaxErrors });
		// Neither request is given the text, so builder and state must both be up to date by now.
		// They aren't awaited, which keeps typing from waiting for the server.
		void dispatch(previewTextPipeline());
		void dispatch(fetchExplainForPipeline());
	};

/** Counts an edit for the usage statistics when the user leaves the changed text. */
export const reportTextEdit = (): AggregationsThunk => (dispatch, getState) =>
	dispatch(
		trackEvent('Aggregation Edited', {
			num_stages: getState().textEditor.pipeline.length,
			editor_view_type: 'text',
		}),
	);
