import { type AcceptedAnswer, type AiContent, UnusableAnswerError } from '@gannet/gannet-generative-ai/page';
import type { FromQuery } from './hand-over';
import { contentOf, stageOperatorsForMode } from './pipeline-mode';
import { refreshPreviews } from './previews';
import { createId, hasOwnChanges, leavePipeline } from './saved-pipelines';
import type { AggregationsThunk } from './store';

/** Puts a generated pipeline in the place of the present one, if the user gives up what isn't saved. */
export const acceptGeneratedPipeline =
	({ aggregation }: AiContent): AggregationsThunk<Promise<AcceptedAnswer | undefined>> =>
	async (dispatch, getState, { pipelineBuilder }) => {
		if (!aggregation?.pipeline) {
			throw new UnusableAnswerError(
				'empty_pipeline_error',
				'No pipeline was returned. Please try again with a different prompt.',
			);
		}
		const isConfirmed = await dispatch(
			leavePipeline(
				'confirm_new_pipeline_modal',
				{
					title: 'Are you sure you want to load the generated pipeline?',
					description: 'Loading this pipeline will abandon unsaved changes to the current pipeline.',
					// The question comes while somebody may be typing, whose next key presses the focused button.
					variant: 'danger',
				},
				hasOwnChanges,
			),
		);
		if (!isConfirmed) return undefined;
		pipelineBuilder.reset(aggregation.pipeline);
		const content = contentOf(pipelineBuilder);
		const type = 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline';
		dispatch({ type, id: createId(), ...content });
		dispatch(refreshPreviews());
		const shape = stageOperatorsForMode(getState());
		const properties = { syntax_errors: content.syntaxErrors.length > 0 };
		return { shape, isEmpty: shape.length === 0 && !properties.syntax_errors, properties };
	};

/** Shows what the query bar was asked for, with the question. */
export const takeFromQuery =
	({ userInput, aggregation, requestId }: FromQuery): AggregationsThunk<Promise<void>> =>
	async (dispatch, _getState, { aiPrompt }) => {
		if (await dispatch(acceptGeneratedPipeline({ aggregation })))
			aiPrompt?.showGeneratedFromQuery(userInput, requestId);
	};
