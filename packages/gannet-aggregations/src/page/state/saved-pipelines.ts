import { ObjectId } from '@gannet/bson';
import { ConfirmationModalVariant, confirmReplacement, showConfirmation } from '@gannet/gannet-components/page';
import type { SavedPipeline } from '@gannet/my-queries-storage/page';
import omit from 'lodash/omit';
import { hasEditedForm } from './cards';
import {
	contentOf,
	editorViewTypeOf,
	pipelineForMode,
	pipelineTextForMode,
	stageOperatorsForMode,
} from './pipeline-mode';
import { refreshPreviews } from './previews';
import { editPipeline } from './results';
import type { AggregationsAction, AggregationsState, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

/** Under which name the pipeline is kept. */
export interface SavedState {
	/** Empty until the pipeline has an id. */
	readonly id: string;
	/** Empty until the pipeline is saved. */
	readonly name: string;
	/** There are edits that would be lost. */
	readonly isModified: boolean;
	/** Whether the pipeline was generated, and the user hasn't changed it since. */
	readonly isGenerated?: boolean;
	/** What this tab has read or written last. Others may have saved something else since. */
	readonly stored?: SavedPipeline;
	/** All that are kept for this collection; null before somebody asks for them. */
	readonly pipelines: readonly SavedPipeline[] | null;
}

export type SavedAction =
	/** What the user sees is kept, except for what they changed meanwhile. */
	| {
			type: 'aggregations/saving-pipeline/APPLY';
			id: string;
			name: string;
			isModified: boolean;
			stored?: SavedPipeline;
	  }
	| { type: 'aggregations/saved-pipeline/ADD'; pipelines: readonly SavedPipeline[] };

export const unsavedPipeline: SavedState = { id: '', name: '', isModified: false, pipelines: null };

export function reduceSaved(state: SavedState, action: AggregationsAction): SavedState {
	switch (action.type) {
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageAdded':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageMoved':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageDisabledChange':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageOperatorChange':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRemoved':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageValueChange':
		case 'gannet-aggregations/pipeline-builder/stage-wizard/wizardToStageClicked':
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorValueChange':
		case 'aggregations/collation/COLLATION_STRING_CHANGED':
			return { ...state, isModified: true, isGenerated: false };
		case 'aggregations/saving-pipeline/APPLY': {
			const { type: _, ...saved } = action;
			return { ...state, ...saved };
		}
		case 'aggregations/saved-pipeline/ADD':
			return { ...state, pipelines: action.pipelines };
		case 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed':
			return { ...state, id: action.id, name: '', isModified: false };
		case 'gannet-aggregations/pipeline-builder/pipeline-ai/LoadGeneratedPipeline':
			return { ...state, id: action.id, name: '', isModified: true, isGenerated: true };
		case 'aggregations/saved-pipeline/RESTORE_PIPELINE': {
			const { storedOptions: stored } = action;
			return { ...state, id: stored.id, name: stored.name, stored, isModified: false };
		}
		default:
			return state;
	}
}

export const createId = () => new ObjectId().toHexString();

/** Whether something would be lost with the pipeline. */
export const hasUnsavedChanges = ({ saved, cards }: AggregationsState): boolean =>
	saved.isModified || hasEditedForm(cards);

/** Whether there is more to lose than what was generated, in whose place comes what is generated next. */
export const hasOwnChanges = ({ saved, cards }: AggregationsState): boolean =>
	(saved.isModified && !saved.isGenerated) || hasEditedForm(cards);

/** Makes room for another pipeline. Asks before unsaved edits are lost, and only then. */
export const leavePipeline =
	(
		screen: string,
		question: Parameters<typeof showConfirmation>[0],
		hasChanges = hasUnsavedChanges,
	): AggregationsThunk<Promise<boolean>> =>
	async (dispatch, getState) => {
		if (hasChanges(getState())) {
			dispatch(trackEvent('Screen', { name: screen }));
			if (!(await showConfirmation(question))) return false;
		}
		if (getState().workspace === 'results') dispatch(editPipeline());
		return true;
	};

/** Begins anew, if the user gives up what isn't saved. */
export const createNewPipeline =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, _getState, { pipelineBuilder }) => {
		const isConfirmed = await dispatch(
			leavePipeline('confirm_new_pipeline_modal', {
				title: 'Are you sure you want to create a new pipeline?',
				description: 'Creating this pipeline will abandon unsaved changes to the current pipeline.',
			}),
		);
		if (!isConfirmed) return;
		pipelineBuilder.reset();
		const type = 'gannet-aggregations/is-new-pipeline-confirm/newPipelineConfirmed';
		dispatch({ type, id: createId(), ...contentOf(pipelineBuilder) });
		dispatch(refreshPreviews());
	};

/** Goes on with a saved pipeline. One that can't be read is shown as text. */
export const restorePipeline =
	(storedOptions: SavedPipeline): AggregationsThunk =>
	(dispatch, _getState, { pipelineBuilder, openToast, closeToast }) => {
		const { name, pipelineText } = storedOptions;
		const failureId = 'restore-pipeline-with-errors';
		closeToast(failureId);
		pipelineBuilder.reset(pipelineText);
		const content = contentOf(pipelineBuilder);
		dispatch({ type: 'aggregations/saved-pipeline/RESTORE_PIPELINE', storedOptions, ...content });
		if (content.syntaxErrors.length === 0) return;
		const shortName = name.length > 20 ? `${name.slice(0, 20)}…` : name;
		openToast(failureId, {
			variant: 'warning',
			title: "Can't parse pipeline source to stages",
			description: `Loaded pipeline "${shortName}" contains syntax errors`,
		});
	};

export const openPipeline =
	(pipeline: SavedPipeline): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState) => {
		const isConfirmed = await dispatch(
			leavePipeline('restore_pipeline_modal', {
				title: 'Are you sure you want to open this pipeline?',
				description: 'Opening this project will abandon unsaved changes to the current pipeline you are building.',
				buttonText: 'Open Pipeline',
			}),
		);
		if (!isConfirmed) return;
		const properties = { id: pipeline.id, editor_view_type: editorViewTypeOf(getState()), screen: 'aggregations' };
		dispatch(trackEvent('Aggregation Opened', properties));
		dispatch(restorePipeline(pipeline));
		dispatch(refreshPreviews());
	};

export const loadPipelines =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineStorage }) => {
		const { namespace } = getState();
		const pipelines = (await pipelineStorage?.loadMany(pipeline => pipeline.namespace === namespace)) ?? [];
		dispatch({ type: 'aggregations/saved-pipeline/ADD', pipelines });
	};

/** Tells everybody that the saved pipelines are others now. */
const announceChange =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { globalAppRegistry }) => {
		await dispatch(loadPipelines());
		globalAppRegistry.emit('agg-pipeline-saved', { name: getState().saved.name });
	};

const getFailureId = ({ namespace }: { namespace: string }) => `saved-pipeline-failure--${namespace}`;

const reportFailure =
	(action: string, error: unknown): AggregationsThunk =>
	(_dispatch, getState, { openToast }) =>
		openToast(getFailureId(getState()), {
			variant: 'warning',
			title: `The pipeline could not be ${action}`,
			description: (error as Error).message,
		});

/** What its users have made, without when and where. */
const getOwnFields = (pipeline: Partial<SavedPipeline>): object => omit(pipeline, 'lastModified', 'host');

/** Asks when somebody else has saved this pipeline since this tab has read or written it. */
const confirmOverwriting =
	(wanted: Omit<SavedPipeline, 'lastModified'>): AggregationsThunk<Promise<boolean>> =>
	(_dispatch, getState, { pipelineStorage }) => {
		const { name, stored: known } = getState().saved;
		return confirmReplacement({
			known: known && getOwnFields(known),
			wanted: getOwnFields(wanted),
			async read() {
				const stored = await pipelineStorage?.loadOne(wanted.id);
				return stored && getOwnFields(stored);
			},
			question: {
				title: 'Are you sure you want to replace the saved pipeline?',
				description: `"${name}" was saved elsewhere since you opened it. To keep both, choose "Save as".`,
				buttonText: 'Replace Pipeline',
			},
		});
	};

/** Keeps the pipeline under this name: in place of what was kept before, or beside it as a copy. */
export const savePipeline =
	(givenName: string, isCopy = false): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineBuilder, pipelineStorage, dataService, closeToast }) => {
		const { saved, namespace, options, editViewName } = getState();
		const id = (!isCopy && saved.id) || createId();
		const name = isCopy && givenName === saved.name ? `${givenName} (copy)` : givenName;
		const pipelineText = pipelineTextForMode(getState(), pipelineBuilder);
		const { comments, autoPreview, collationString } = options;
		const pipeline = {
			id,
			name,
			namespace,
			comments,
			autoPreview,
			collationString: collationString.text,
			pipelineText,
			host: dataService.getConnectionString().hosts.join(),
		};
		let stored: SavedPipeline | undefined;
		try {
			if (!(await dispatch(confirmOverwriting(pipeline)))) return;
			closeToast(getFailureId(getState()));
			stored = await pipelineStorage?.createOrUpdate(id, pipeline);
		} catch (error) {
			dispatch(reportFailure('saved', error));
			return;
		}
		// The user may have gone on, even to another pipeline.
		if (getState().saved.id === saved.id) {
			const isModified = editViewName
				? getState().saved.isModified // The view still lacks the changes.
				: pipelineTextForMode(getState(), pipelineBuilder) !== pipelineText ||
					getState().options.collationString.text !== collationString.text;
			dispatch({ type: 'aggregations/saving-pipeline/APPLY', id, name, isModified, stored });
		}
		dispatch(
			trackEvent('Aggregation Saved', {
				id,
				num_stages: stageOperatorsForMode(getState()).length,
				editor_view_type: editorViewTypeOf(getState()),
			}),
		);
		await dispatch(announceChange());
	};

export const deletePipeline =
	(id: string): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineStorage, closeToast }) => {
		dispatch(trackEvent('Screen', { name: 'delete_pipeline_modal' }));
		const isConfirmed = await showConfirmation({
			title: 'Are you sure you want to delete this pipeline?',
			description: 'Deleting this pipeline will remove it from your saved pipelines.',
			buttonText: 'Delete Pipeline',
			variant: ConfirmationModalVariant.Danger,
		});
		if (!isConfirmed) return;
		closeToast(getFailureId(getState()));
		const properties = { id, editor_view_type: editorViewTypeOf(getState()), screen: 'aggregations' };
		dispatch(trackEvent('Aggregation Deleted', properties));
		try {
			if (!(await pipelineStorage?.delete(id)) && (await pipelineStorage?.loadOne(id)))
				throw new Error('It is still among your saved pipelines.');
		} catch (error) {
			dispatch(reportFailure('deleted', error));
		}
		await dispatch(announceChange());
	};

/** Opens the dialog that makes a view of the pipeline. */
export const createView =
	(): AggregationsThunk =>
	(_dispatch, getState, { pipelineBuilder, connectionScopedAppRegistry }) =>
		connectionScopedAppRegistry.emit('open-create-view', {
			source: getState().namespace,
			pipeline: pipelineForMode(getState(), pipelineBuilder),
			collation: getState().options.collationString.value,
		});
