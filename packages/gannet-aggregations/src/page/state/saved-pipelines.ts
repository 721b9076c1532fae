import { ObjectId } from '@gannet/bson';
import { showConfirmation } from '@gannet/gannet-components/page';
import { contentOf } from './pipeline-mode';
import { refreshPreviews } from './previews';
import type { AggregationsAction, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** Under which name the pipeline is kept. */
export interface SavedState {
	/** Empty until it has got one. */
	readonly id: string;
	/** Empty until it is saved. */
	readonly name: string;
	/** There are edits that would be lost. */
	readonly isModified: boolean;
}

export interface SavedAction {
	/** What the user sees is kept. */
	type: 'gannet-aggregations/PipelineSaved';
}

export const unsavedPipeline: SavedState = { id: '', name: '', isModified: false };

export function reduceSaved(state: SavedState, action: AggregationsAction): SavedState {
	switch (action.type) {
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageAdded':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageMoved':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageDisabledChange':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageOperatorChange':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRemoved':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageValueChange':
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorValueChange':
			return { ...state, isModified: true };
		case 'gannet-aggregations/PipelineSaved':
			return { ...state, isModified: false };
		case 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed':
			return { ...unsavedPipeline, id: action.id };
		case 'aggregations/saved-pipeline/RESTORE_PIPELINE': {
			const { id, name } = action.storedOptions;
			return { id, name, isModified: false };
		}
		default:
			return state;
	}
}

/** Begins anew, if the user gives up what isn't saved. */
export const createNewPipeline =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineBuilder }) => {
		if (getState().saved.isModified) {
			dispatch(trackEvent('Screen', { name: 'confirm_new_pipeline_modal' }));
			const isConfirmed = await showConfirmation({
				title: 'Are you sure you want to create a new pipeline?',
				description: 'Creating this pipeline will abandon unsaved changes to the current pipeline.',
			});
			if (!isConfirmed) return;
		}
		pipelineBuilder.reset();
		const id = new ObjectId().toHexString();
		const type = 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed';
		dispatch({ type, id, ...contentOf(pipelineBuilder) });
		dispatch(refreshPreviews());
	};
