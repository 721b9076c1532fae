import type { Document as PlainDocument } from '@gannet/bson';
import { Document } from '@gannet/document-model';
import { abortableWait, isCancelError } from '@gannet/gannet-utils';
import { toJSString } from '@gannet/veltodb-query-parser';
import { buildPreviewPipeline, isEndless, withoutOutputStage } from '../pipeline/stage-table';
import { aggregatePipeline } from './aggregate-pipeline';
import { isStageItem, isUsable, type ListPosition, type StageItem } from './cards';
import type { AggregationsThunk } from './store';

/** Milliseconds in which further edits may follow. */
const pause = 700;

/** Gives the first results of a pipeline. */
const fetchPreview =
	(pipeline: readonly PlainDocument[], signal: AbortSignal): AggregationsThunk<Promise<Document[]>> =>
	async (dispatch, getState) => {
		const { options, collectionStats } = getState();
		const preview = buildPreviewPipeline(pipeline, {
			previewSize: options.limit,
			sampleSize: options.largeLimit,
			totalDocumentCount: collectionStats.document_count,
		});
		const found = await dispatch(aggregatePipeline(preview, { signal }));
		signal.throwIfAborted();
		// The answer is cut, since some first stages can't be limited.
		return found.slice(0, options.limit).map(document => new Document(document));
	};

/** Shows anew what the stages give, from this card on. */
export const previewStagesFrom =
	(from: ListPosition): AggregationsThunk =>
	(dispatch, getState, { previews, pipelineBuilder }) => {
		const { cards, options } = getState();
		const obstacle = cards.findIndex(card => isStageItem(card) && !isUsable(card));
		const first = pipelineBuilder.stages.find(stage => !stage.disabled && !stage.isEmpty);
		const end = obstacle < 0 ? cards.length : obstacle;
		const isShown = (card: StageItem, position: ListPosition) =>
			options.autoPreview && !card.disabled && position < end && first?.operator !== '$changeStream';

		const shown: number[] = [];
		const skipped: number[] = [];
		for (const [position, card] of cards.entries()) {
			if (position < from || !isStageItem(card)) continue;
			previews.stop(card.id);
			(isShown(card, position) ? shown : skipped).push(card.id);
		}
		if (skipped.length > 0) {
			dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchSkipped', ids: skipped });
		}
		if (shown.length === 0) return;
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetch', ids: shown });
		void dispatch(previewWaitingStages());
	};

/** Waits for the last of several edits, and starts all previews together. */
const previewWaitingStages =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { previews }) => {
		try {
			await abortableWait(pause, previews.start('pause'));
		} catch {
			return; // another edit has followed
		}
		for (const card of getState().cards) {
			if (isStageItem(card) && card.loading && isUsable(card) && !previews.has(card.id)) {
				void dispatch(previewStage(card.id));
			}
		}
	};

const previewStage =
	(id: number): AggregationsThunk<Promise<void>> =>
	async (dispatch, _getState, { previews, pipelineBuilder }) => {
		const signal = previews.start(id);
		const { stages } = pipelineBuilder;
		const end = stages.findIndex(stage => stage.id === id) + 1;
		try {
			const pipeline = pipelineBuilder.getPipelineFromStages(stages.slice(0, end));
			const previewDocs = await dispatch(fetchPreview(pipeline, signal));
			const type = 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchSuccess';
			dispatch({ type, id, previewDocs });
		} catch (error) {
			if (signal.aborted || isCancelError(error)) return;
			const type = 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchError';
			dispatch({ type, id, error: error as Error });
		}
	};

/** Shows what the pipeline in the text editor gives, unless that is what is shown. An output stage is left out. */
export const previewTextPipeline =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { previews, pipelineBuilder }) => {
		const { textEditor, options } = getState();
		if (textEditor.syntaxErrors.length > 0) return; // the preview of the last whole text stays
		const pipeline = withoutOutputStage(pipelineBuilder.getPipelineFromSource());
		// Pipelines are compared as texts, since the order of fields matters.
		const printedPipeline = toJSString(pipeline) ?? '';
		if (textEditor.previewedPipeline === printedPipeline) return;
		previews.stop('text');
		if (!options.autoPreview || isEndless(pipeline)) {
			dispatch({ type: 'gannet-aggregations/pipeline-builder/text-editor-pipeline/EditorPreviewFetchSkipped' });
			return;
		}
		const signal = previews.start('text');
		dispatch({
			type: 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetch',
			printedPipeline,
		});
		try {
			await abortableWait(pause, signal);
			const previewDocs = await dispatch(fetchPreview(pipeline, signal));
			const type = 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetchSuccess';
			dispatch({ type, previewDocs });
		} catch (error) {
			if (signal.aborted || isCancelError(error)) return;
			const type = 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorPreviewFetchError';
			dispatch({ type, serverError: error as Error });
		}
	};

/** Shows everything anew, also what hasn't changed; later, while the results of a run stand in its place. */
export const refreshPreviews =
	(): AggregationsThunk =>
	(dispatch, getState, { previews }) => {
		const { workspace, pipelineMode } = getState();
		previews.stopAll();
		if (workspace === 'results') {
			dispatch({ type: 'gannet-aggregations/PreviewsOutdated' });
			return;
		}
		if (pipelineMode === 'builder-ui') {
			dispatch(previewStagesFrom(0));
			return;
		}
		dispatch({ type: 'gannet-aggregations/pipeline-builder/text-editor-pipeline/EditorPreviewFetchSkipped' });
		void dispatch(previewTextPipeline());
	};
