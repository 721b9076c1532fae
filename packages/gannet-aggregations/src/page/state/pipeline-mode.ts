import type { Document } from '@gannet/bson';
import { showConfirmation } from '@gannet/gannet-components/page';
import type { SavedPipeline } from '@gannet/my-queries-storage/page';
import type { PipelineBuilder } from '../pipeline/pipeline-builder';
import type { PipelineStage } from '../pipeline/pipeline-stage';
import { stageOperatorOf } from '../pipeline/stage-table';
import { hasEditedForm, isStageItem } from './cards';
import { refreshPreviews } from './previews';
import type { AggregationsAction, AggregationsState, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** By stages, or as one text. */
export type PipelineMode = 'builder-ui' | 'as-text';

interface PipelineContent {
	stages: readonly PipelineStage[];
	pipelineText: string;
	/** Null when the text can't be read. */
	pipeline: Document[] | null;
	syntaxErrors: readonly Error[];
}

/** Another pipeline, or the same in the other form, takes the place of everything that was there. */
export type PipelineReplacement = PipelineContent &
	(
		| { type: 'gannet-aggregations/pipelineModeToggled'; mode: PipelineMode }
		| { type: 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed'; id: string }
		| { type: 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline'; id: string }
		| { type: 'aggregations/saved-pipeline/RESTORE_PIPELINE'; storedOptions: SavedPipeline }
	);

export const contentOf = ({ stages, source, pipeline, syntaxErrors }: PipelineBuilder): PipelineContent => ({
	stages,
	pipelineText: source,
	pipeline,
	syntaxErrors,
});

/** Only as text can a pipeline be shown that can't be read. */
export const modeFor = ({ syntaxErrors }: Pick<PipelineContent, 'syntaxErrors'>, mode: PipelineMode) =>
	syntaxErrors.length > 0 ? 'as-text' : mode;

export function reducePipelineMode(mode: PipelineMode, action: AggregationsAction): PipelineMode {
	if (!('stages' in action)) return mode;
	return action.type === 'gannet-aggregations/pipelineModeToggled' ? action.mode : modeFor(action, mode);
}

/** The pipeline as the user sees it. Fails while it has errors. */
export const pipelineForMode = ({ pipelineMode }: AggregationsState, builder: PipelineBuilder): Document[] =>
	pipelineMode === 'builder-ui' ? builder.getPipelineFromStages() : builder.getPipelineFromSource();

export const pipelineTextForMode = ({ pipelineMode }: AggregationsState, builder: PipelineBuilder): string =>
	pipelineMode === 'builder-ui' ? builder.getPipelineStringFromStages() : builder.getPipelineStringFromSource();

/** The operators of all stages that take part; an empty text where a stage has none. */
export const stageOperatorsForMode = ({ pipelineMode, cards, textEditor }: AggregationsState): string[] =>
	pipelineMode === 'builder-ui'
		? cards.filter(isStageItem).flatMap(({ disabled, stageOperator }) => (disabled ? [] : stageOperator))
		: textEditor.pipeline.map(stageOperatorOf);

/** Whether the pipeline can't be read, whatever the server says of it. */
export const hasSyntaxErrors = ({ pipelineMode, cards, textEditor }: AggregationsState): boolean =>
	pipelineMode === 'builder-ui'
		? cards.some(card => isStageItem(card) && !card.empty && !card.disabled && card.syntaxError)
		: textEditor.syntaxErrors.length > 0;

/** Why a server can't be asked to run the pipeline as the user has written it. */
export function findError(state: AggregationsState): string | undefined {
	if (hasSyntaxErrors(state)) return 'The pipeline has errors.';
	if (!state.options.collationString.isValid) return 'The collation has errors.';
}

/** How usage events call what the user edits the pipeline with. */
export const editorViewTypeOf = ({ pipelineMode, focusMode }: AggregationsState) =>
	focusMode.id !== null ? 'focus' : pipelineMode === 'builder-ui' ? 'stage' : 'text';

/** Goes on with the same pipeline in the other form. One that can't be read stays as it is. */
export const changePipelineMode =
	(mode: PipelineMode): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineBuilder }) => {
		if (mode === getState().pipelineMode || hasSyntaxErrors(getState())) return;
		const question = {
			title: 'Are you sure you want to edit the pipeline as text?',
			description: 'What you have filled in in the Stage Wizard, but not applied, will be lost.',
			buttonText: 'Edit as text',
		};
		if (hasEditedForm(getState().cards) && !(await showConfirmation(question))) return;
		if (mode === 'as-text') pipelineBuilder.stagesToSource();
		else pipelineBuilder.sourceToStages();
		dispatch({ type: 'gannet-aggregations/pipelineModeToggled', mode, ...contentOf(pipelineBuilder) });
		dispatch(
			trackEvent('Editor Type Changed', {
				num_stages: stageOperatorsForMode(getState()).length,
				editor_view_type: editorViewTypeOf(getState()),
			}),
		);
		dispatch(refreshPreviews());
	};
