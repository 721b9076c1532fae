/*
 * Keeps two views of one pipeline in step: the mutable stages of the pipelineBuilder and the
 * immutable list of cards in the store, which may also hold wizard cards. An edit of the pipeline
 * changes the builder first, then dispatches an action that reduceCards turns into a new list, and
 * most edits end in followEdit, which renews previews and explain output from the edited position
 * on. Positions count all cards, while idxInPipeline counts stages only, so the two must not be
 * mixed.
 */
import type { Document } from '@gannet/document-model';
import isMatch from 'lodash/isMatch';
import type { PipelineStage } from '../pipeline/pipeline-stage';
import { defaultStageText } from '../pipeline/stage-table';
import {
	type Card,
	copyStage,
	isStageItem,
	type ListPosition,
	pipelineIndexOf,
	type StageItem,
	toStageItem,
} from './cards';
import { fetchExplainForPipeline } from './insights';
import { editorViewTypeOf } from './pipeline-mode';
import { previewStagesFrom } from './previews';
import type { AggregationsAction, AggregationsThunk } from './store';
import { trackEvent } from './track-event';

type Type<Name extends string> = `gannet-aggregations/pipeline-builder/stage-editor/${Name}`;

export type StageEditorAction =
	| { type: Type<'StagePreviewFetch' | 'StagePreviewFetchSkipped'>; ids: readonly number[] }
	| { type: Type<'StageRun'>; id: number }
	| { type: Type<'StagePreviewFetchSuccess' | 'StageRunSuccess'>; id: number; previewDocs: readonly Document[] }
	| { type: Type<'StagePreviewFetchError' | 'StageRunError'>; id: number; error: Error }
	| { type: Type<'StageValueChange' | 'StageOperatorChange'>; id: number; stage: PipelineStage }
	| { type: Type<'StageDisabledChange'>; id: number; disabled: boolean }
	| { type: Type<'StageCollapsedChange'>; id: number; collapsed: boolean }
	| { type: Type<'StageAdded'>; after: ListPosition; stage: StageItem }
	| { type: Type<'StageRemoved'>; at: ListPosition }
	| { type: Type<'StageMoved'>; from: ListPosition; to: ListPosition };

export function reduceCards(cards: readonly Card[], action: AggregationsAction): readonly Card[] {
	// Any action that carries stages replaces the whole list, wizard cards included. The array
	// index that map passes becomes the second argument of toStageItem, as in addStageAfter.
	if ('stages' in action) return action.stages.map(toStageItem);
	// Ids without a stage card are passed over, so an answer that comes after its stage was
	// removed does nothing. A card that has the values already stays the same object.
	const update = (ids: readonly number[], changes: Partial<StageItem>) =>
		cards.map(card =>
			isStageItem(card) && ids.includes(card.id) && !isMatch(card, changes) ? { ...card, ...changes } : card,
		);
	switch (action.type) {
		case 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetch':
			// The old documents stay while new ones load. A skipped preview drops them instead, as
			// no answer will replace them.
			return update(action.ids, { serverError: null, loading: true });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchSkipped':
			return update(action.ids, { serverError: null, loading: false, previewDocs: null });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRun':
			return update([action.id], { serverError: null, loading: true });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchSuccess':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRunSuccess':
			return update([action.id], { serverError: null, loading: false, previewDocs: action.previewDocs });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StagePreviewFetchError':
			// Failed previews can arrive in any order, so the whole list is looked through after
			// each one, not only the card that failed.
			return keepFirstError(update([action.id], { serverError: action.error, loading: false, previewDocs: null }));
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRunError':
			// Unlike a failed preview, a failed run leaves the errors of other stages alone and
			// the previewDocs of its own.
			return update([action.id], { serverError: action.error, loading: false });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageValueChange':
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageOperatorChange':
			// The documents came from the former text or operator, so they go at once and not only
			// when the next preview arrives.
			return update([action.id], { ...copyStage(action.stage), previewDocs: null });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageDisabledChange':
			return update([action.id], { disabled: action.disabled, serverError: null, previewDocs: null });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageCollapsedChange':
			return update([action.id], { collapsed: action.collapsed });
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageAdded':
			// The new card goes behind the given position, so -1 puts it first. Every stage behind
			// it then moves up by one in the pipeline and needs a new number.
			return numberStages(cards.toSpliced(action.after + 1, 0, action.stage));
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageRemoved':
			return numberStages(cards.toSpliced(action.at, 1));
		case 'gannet-aggregations/pipeline-builder/stage-editor/StageMoved':
			return numberStages(moveCard(cards, action.from, action.to));
		case 'gannet-aggregations/pipeline-builder/stage-wizard/WizardAdded':
			// Wizard cards have no place in the pipeline, so adding or removing one leaves the
			// numbers of the stages as they are.
			return cards.toSpliced(action.after + 1, 0, action.wizard);
		case 'gannet-aggregations/pipeline-builder/stage-wizard/WizardEdited':
			return cards.map(card => (card.id === action.id && card.type === 'wizard' ? { ...card, isEdited: true } : card));
		case 'gannet-aggregations/pipeline-builder/stage-wizard/WizardRemoved':
			return cards.toSpliced(action.at, 1);
		case 'gannet-aggregations/pipeline-builder/stage-wizard/wizardToStageClicked':
			// The wizard card gives its place to a stage, which does count in the pipeline, so
			// here the numbers must be renewed.
			return numberStages(cards.toSpliced(action.at, 1, action.stage));
		default:
			return cards;
	}
}

/** A mistake in one stage lets the previews of all that follow fail, too. */
function keepFirstError(cards: readonly Card[]): readonly Card[] {
	// First means first in the list, not first to arrive. If stage 3 fails and then stage 1, the
	// error of stage 3 is cleared; a later failure of stage 2 is cleared as well.
	const first = cards.find(card => isStageItem(card) && card.serverError);
	return cards.map(card =>
		isStageItem(card) && card.serverError && card !== first ? { ...card, serverError: null } : card,
	);
}

/**
 * The target is an index in the list without the moved card. From [A, B, C], moving 0 to 2 gives
 * [B, C] and then [B, C, A].
 */
const moveCard = (cards: readonly Card[], from: ListPosition, to: ListPosition) =>
	cards.toSpliced(from, 1).toSpliced(to, 0, cards[from]);

/**
 * Sets idxInPipeline to the number of stages before each one, disabled stages counted too: stage,
 * wizard, stage become 0, none, 1. Cards whose number is right keep their identity.
 */
function numberStages(cards: readonly Card[]): readonly Card[] {
	let index = 0;
	return cards.map(card => {
		if (!isStageItem(card)) return card;
		const idxInPipeline = index++;
		return card.idxInPipeline === idxInPipeline ? card : { ...card, idxInPipeline };
	});
}

/**
 * The stages are counted when this is dispatched, so its place before or after the list action
 * decides whether num_stages includes a removed or added stage.
 */
export const trackEdit =
	(stageAction: string, properties: Record<string, unknown>): AggregationsThunk =>
	(dispatch, getState) =>
		dispatch(
			trackEvent('Aggregation Edited', {
				num_stages: getState().cards.filter(isStageItem).length,
				stage_action: stageAction,
				editor_view_type: editorViewTypeOf(getState()),
				...properties,
			}),
		);

/** Shows what an edit of the pipeline has changed. */
export const followEdit =
	(position: ListPosition): AggregationsThunk =>
	dispatch => {
		// The position is looked up in the list as it is now, so the action that changes the cards
		// must be dispatched before this.
		dispatch(previewStagesFrom(position));
		void dispatch(fetchExplainForPipeline());
	};

/**
 * The item is the card as the store had it when the edit began, while the stage is the builder's
 * own mutable object.
 */
interface FoundStage {
	position: ListPosition;
	item: StageItem;
	stage: PipelineStage;
}

/** Runs an edit, unless the stage is gone by now. */
const editStage =
	<Result>(id: number, edit: (found: FoundStage) => AggregationsThunk<Result>): AggregationsThunk<Result | undefined> =>
	(dispatch, getState, { pipelineBuilder }) => {
		const { cards } = getState();
		// An unknown id gives -1 and thus no item, and the edit gives undefined.
		const position = cards.findIndex(card => card.id === id);
		const item = cards[position];
		// The builder knows nothing of wizard cards, so the stage is taken by idxInPipeline and
		// not by position.
		if (isStageItem(item)) return dispatch(edit({ position, item, stage: pipelineBuilder.stages[item.idxInPipeline] }));
	};

/** Counts an edit for the usage statistics when the user leaves a stage with a changed body. */
export const reportStageEdit = (id: number) =>
	editStage(id, ({ position, item }) =>
		trackEdit('stage_content_changed', { stage_index: position + 1, stage_name: item.stageOperator }),
	);

export const changeStageValue = (id: number, value: string) =>
	editStage(id, ({ position, stage }) => dispatch => {
		// Setting the same text again must not clear the documents or start new previews.
		if (stage.value === value) return;
		stage.changeValue(value);
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageValueChange', id, stage });
		dispatch(followEdit(position));
	});

/** Gives the template of the new operator, unless the stage has a text of the user's own. */
export const changeStageOperator = (id: number, operator: string) =>
	editStage(
		id,
		({ position, item, stage }): AggregationsThunk<string | undefined> =>
			(dispatch, getState) => {
				if (stage.operator === operator) return;
				const { env, options } = getState();
				const { comments } = options;
				// This has to come before changeOperator, because afterwards stage.operator names
				// the new one and the old template can't be told any more.
				const oldTemplate = defaultStageText(stage.operator, { env, comments }).trim();
				stage.changeOperator(operator);
				const stageIndex = item.idxInPipeline + 1;
				dispatch(trackEdit('stage_renamed', { stage_name: operator, stage_index: stageIndex }));
				dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageOperatorChange', id, stage });
				dispatch(followEdit(position));
				// Blank space around the text doesn't make it the user's own. The new template is
				// only returned, with its tab stops, and the caller has to put it into the stage.
				const isUntouched = ['', oldTemplate].includes(stage.value.trim());
				return isUntouched ? defaultStageText(operator, { env, comments, keepsStops: true }) : undefined;
			},
	);

export const setStageDisabled = (id: number, disabled: boolean) =>
	editStage(id, ({ position, stage }) => dispatch => {
		stage.disabled = disabled;
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageDisabledChange', id, disabled });
		dispatch(followEdit(position));
	});

export const removeStage = (id: number) =>
	editStage(id, ({ position, item }) => (dispatch, _getState, { pipelineBuilder, previews }) => {
		// A preview under way is stopped before its card goes.
		previews.stop(id);
		pipelineBuilder.removeStage(item.idxInPipeline);
		const properties = { stage_name: item.stageOperator, stage_index: item.idxInPipeline + 1 };
		// Sent before the card leaves the list, so num_stages still includes the removed stage.
		dispatch(trackEdit('stage_deleted', properties));
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageRemoved', at: position });
		// The position now belongs to the card that came after the removed one, the first whose
		// input has changed.
		dispatch(followEdit(position));
	});

/** Gives the id of the new stage, which comes last without a position. It is empty, so the pipeline stays the same. */
export const addStageAfter =
	(after?: ListPosition): AggregationsThunk<number> =>
	(dispatch, getState, { pipelineBuilder }) => {
		const { cards } = getState();
		// An empty list gives -1, and the stage is then inserted at 0.
		const position = after ?? cards.length - 1;
		// Wizard cards before the new stage take up positions but no pipeline index, so the
		// position can't be used for the builder.
		const index = pipelineIndexOf(cards, position + 1);
		const stage = toStageItem(pipelineBuilder.addStage(index), index);
		dispatch(trackEdit('stage_added', { stage_index: index + 1 }));
		dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-editor/StageAdded', after: position, stage });
		return stage.id;
	};

/** Moves a card to the place of another one. Wizard cards are no part of the pipeline, so that may stay as it is. */
export const moveCardTo =
	(from: ListPosition, to: ListPosition): AggregationsThunk =>
	(dispatch, getState, { pipelineBuilder }) => {
		if (from === to) return;
		const { cards } = getState();
		const card = cards[from];
		// The index is read from the list after the move. With stage A, a wizard and stage B,
		// moving A from 0 to 1 leaves it at index 0, while moving it to 2 gives 1.
		const newIndex = pipelineIndexOf(moveCard(cards, from, to), to);
		const moved = { type: 'gannet-aggregations/pipeline-builder/stage-editor/StageMoved', from, to } as const;
		// The order of the stages is unchanged here, so the list alone is updated, without
		// tracking, previews or explain.
		if (!isStageItem(card) || card.idxInPipeline === newIndex) {
			dispatch(moved);
			return;
		}
		const { idxInPipeline, stageOperator } = card;
		dispatch(trackEdit('stage_reordered', { stage_name: stageOperator, stage_index: idxInPipeline + 1 }));
		pipelineBuilder.moveStage(idxInPipeline, newIndex);
		dispatch(moved);
		// Moving a card changes the input of the stages between both places, in either direction,
		// so previews start at the lower one.
		dispatch(followEdit(Math.min(from, to)));
	};
