/*
 * Runs pipelines that write, either up to one stage card or as the whole text of the editor. Both
 * ways check the state and the preferences, fix the pipeline and the collation, ask for
 * confirmation and only then report a start and write. The outcome arrives as an action: a card's
 * run is reported with its id, while the state kept here follows the text editor's run alone. A
 * failed write is dispatched as an error and doesn't reject the thunk.
 */
import type { Document as PlainDocument } from '@gannet/bson';
import { Document } from '@gannet/document-model';
import { parseShellLiteral } from '../pipeline/source';
import { getDestinationNamespace } from '../pipeline/stage-table';
import { writeWithPipeline } from './aggregate-pipeline';
import { isStageItem, isUsable, type StageItem } from './cards';
import { closeFocusMode } from './focus-mode';
import type { AggregationsAction, AggregationsThunk } from './store';
import { confirmWrite } from './write-confirmation';

/** The run of a pipeline that writes, from the text editor of an edition without a general run. */
export interface OutputStage {
	readonly isLoading: boolean;
	readonly isComplete: boolean;
	readonly serverError: Error | null;
}

type Type<Name extends string> = `gannet-aggregations/pipeline-builder/text-editor-output-stage/${Name}`;
/** The name of the action is spelt like this. */
const fetchSucceededType = 'gannet-aggregations/pipeline-builder/text-editor-output-stage/FetchSucceded';

export type OutputStageAction =
	{ type: Type<'FetchStarted'> | typeof fetchSucceededType } | { type: Type<'FetchFailed'>; error: Error };

export const idleOutputStage: OutputStage = { isLoading: false, isComplete: false, serverError: null };

export function reduceOutputStage(state: OutputStage, action: AggregationsAction): OutputStage {
	// Actions that carry `stages` replace the pipeline or its form, so the outcome of an earlier
	// run no longer belongs to what is shown.
	if ('stages' in action) return idleOutputStage;
	switch (action.type) {
		case 'gannet-aggregations/pipeline-builder/text-editor-output-stage/FetchStarted':
			// Starting from the idle state clears the last outcome, so loading, completion and an
			// error never appear together.
			return { ...idleOutputStage, isLoading: true };
		case fetchSucceededType:
			return { ...idleOutputStage, isComplete: true };
		case 'gannet-aggregations/pipeline-builder/text-editor-output-stage/FetchFailed':
			return { ...idleOutputStage, serverError: action.error };
		case 'gannet-aggregations/pipeline-builder/text-editor-pipeline/TextEditorValueChange':
			return idleOutputStage;
		default:
			return state;
	}
}

/** The stage as a document, undefined while its text can't be read. */
export function readStageItem({ stageOperator, value }: StageItem): PlainDocument | undefined {
	try {
		// The line break before the brace matters when the value ends in a line comment: in `5 //
		// top five` the brace would otherwise become part of the comment.
		return parseShellLiteral(`{ ${stageOperator}: ${value}\n}`);
	} catch {
		return undefined;
	}
}

/** Whether this edition leaves runs that write to the output stages themselves. */
const canWriteHere = (preferences: { enableAggregationBuilderRunPipeline: boolean; readOnly: boolean }) =>
	!preferences.enableAggregationBuilderRunPipeline && !preferences.readOnly;

/** Runs the pipeline up to this stage. */
export const runOutputStage =
	(id: number): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineBuilder, preferences }) => {
		const { cards, options } = getState();
		const position = cards.findIndex(card => card.id === id);
		const item = cards[position];
		// Includes the stage itself and leaves out wizard cards. For an unknown id the position is
		// -1, which gives an empty list and no item, and the next check returns.
		const stages = cards.slice(0, position + 1).filter(isStageItem);
		// A disabled stage counts as usable, which is right for those before this one; the stage
		// to be run therefore needs its own check. Passing `true` lets output stages through.
		if (!isStageItem(item) || item.disabled || !stages.every(stage => isUsable(stage, true))) return;
		if (!options.collationString.isValid || !canWriteHere(preferences.getPreferences())) return;
		// The builder knows no wizard cards, so the index in the pipeline counts here, not the
		// position. With a stage, a form and then `$out`, the position is 2 but the index 1, and
		// the slice takes two stages.
		const pipeline = pipelineBuilder.getPipelineFromStages(pipelineBuilder.stages.slice(0, item.idxInPipeline + 1));
		// Taken before the question, like the pipeline, so that changes made while it is open
		// don't alter what gets written. Null is passed on as null and doesn't fall back to the
		// tab's present collation.
		const collation = options.collationString.value;
		// Declining leaves the card untouched, as the run is reported only afterwards.
		if (!(await dispatch(confirmWrite(pipeline)))) return;
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageRun', id });
		try {
			const previewDocs = (await dispatch(writeWithPipeline(pipeline, { collation }))).map(
				document => new Document(document),
			);
			dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageRunSuccess', id, previewDocs });
		} catch (error) {
			const type = 'gannet-aggregations/pipeline-builder/stage-editor/StageRunError';
			dispatch({ type, id, error: error as Error });
		}
	};

/** Runs the whole pipeline of the text editor. */
export const saveCollection =
	(): AggregationsThunk<Promise<void>> =>
	async (dispatch, getState, { pipelineBuilder, preferences }) => {
		const { options, textEditor } = getState();
		// Syntax errors have to be ruled out first: reading the pipeline from the source fails on
		// them, and that happens outside the `try` below.
		const isReady = options.autoPreview && options.collationString.isValid && textEditor.syntaxErrors.length === 0;
		if (!isReady || !canWriteHere(preferences.getPreferences())) return;
		const pipeline = pipelineBuilder.getPipelineFromSource();
		const collation = options.collationString.value;
		if (!(await dispatch(confirmWrite(pipeline)))) return;
		dispatch({ type: 'gannet-aggregations/pipeline-builder/text-editor-output-stage/FetchStarted' });
		try {
			// The returned documents are dropped; the text editor's state records only that the
			// write has finished.
			await dispatch(writeWithPipeline(pipeline, { collation }));
			dispatch({ type: fetchSucceededType });
		} catch (error) {
			const type = 'gannet-aggregations/pipeline-builder/text-editor-output-stage/FetchFailed';
			dispatch({ type, error: error as Error });
		}
	};

/** Shows the collection that a stage writes to, in a tab of its own. */
export const openOutputCollection =
	(stage: PlainDocument | undefined): AggregationsThunk =>
	(dispatch, getState, { workspaces, connectionInfoRef }) => {
		// Comes first and so happens even when no destination is found, in which case no tab
		// opens.
		dispatch(closeFocusMode());
		const destination = getDestinationNamespace(getState().namespace, stage);
		if (destination) workspaces.openCollectionWorkspace(connectionInfoRef.current.id, destination, { newTab: true });
	};
