/*
 * Manages the forms that sit among the stage cards, and fetches the names that a form can offer. A
 * form exists only in the state's cards; the pipeline builder hears of it when it is applied,
 * which creates a stage there and then swaps the card. The thunks that list collections, fields
 * and search indexes leave the state alone: their results, and their failures, go straight to the
 * caller.
 */
import type { Document } from '@gannet/bson';
import type { CollectionType } from '@gannet/data-service-types';
import { Namespace } from '@gannet/veltodb-ns';
import { createCardId } from '../pipeline/pipeline-stage';
import { layOut } from '../pipeline/stage-texts';
import { getFieldsOfDocuments } from '../wizard/fields';
import type { UseCase } from '../wizard/use-cases';
import { type ListPosition, pipelineIndexOf, type StageItem, toStageItem, type WizardItem } from './cards';
import { followEdit, trackEdit } from './stage-editor';
import type { AggregationsThunk } from './store';
import { trackEvent } from './track-event';

type Type<Name extends string> = `gannet-aggregations/pipeline-builder/stage-wizard/${Name}`;

/**
 * Positions shift as cards come and go, so the thunks that remove or apply a form take its id and
 * look the position up just before they dispatch.
 */
export type WizardAction =
	| { type: Type<'WizardAdded'>; after: ListPosition; wizard: WizardItem }
	| { type: Type<'WizardEdited'>; id: number }
	| { type: Type<'WizardRemoved'>; at: ListPosition }
	| { type: Type<'wizardToStageClicked'>; at: ListPosition; stage: StageItem };

/** Without a position the form comes last. */
export const addWizardAfter =
	(useCase: UseCase, after?: ListPosition): AggregationsThunk =>
	(dispatch, getState) => {
		// With three cards the default position is 2, the last one; with no cards it is -1.
		dispatch({
			type: 'gannet-aggregations/pipeline-builder/stage-wizard/WizardAdded',
			after: after ?? getState().cards.length - 1,
			wizard: { type: 'wizard', id: createCardId(), useCase },
		});
		// A given position counts as a drop, and the test against undefined makes that hold for
		// position 0 as well.
		const properties = { drag_and_drop: after !== undefined, stage_name: useCase.stageOperator };
		dispatch(trackEvent('Aggregation Use Case Added', properties));
	};

export const removeWizard =
	(id: number): AggregationsThunk =>
	(dispatch, getState) => {
		// Both conditions matter: an id that belongs to a stage, or to no card, gives -1 and
		// nothing is dispatched.
		const at = getState().cards.findIndex(card => card.id === id && card.type === 'wizard');
		if (at >= 0) dispatch({ type: 'gannet-aggregations/pipeline-builder/stage-wizard/WizardRemoved', at });
	};

/** Puts a stage with this body in the place of the form. */
export const applyWizard =
	(id: number, body: string): AggregationsThunk =>
	(dispatch, getState, { pipelineBuilder }) => {
		const { cards } = getState();
		const at = cards.findIndex(card => card.id === id);
		const card = cards[at];
		// Covers a missing card too: findIndex then gives -1, and cards[-1] is undefined.
		if (card?.type !== 'wizard') return;
		const { stageOperator } = card.useCase;
		// The position counts forms as well, while the builder holds only stages, so the two
		// numbers can differ once a form comes earlier in the list.
		const index = pipelineIndexOf(cards, at);
		const stage = pipelineBuilder.addStage(index);
		stage.changeOperator(stageOperator);
		stage.changeValue(layOut(body));
		// Comes after the operator and value are set, so that the card is made from the finished
		// stage and the state never runs ahead of the builder.
		dispatch({
			type: 'gannet-aggregations/pipeline-builder/stage-wizard/wizardToStageClicked',
			at,
			stage: toStageItem(stage, index),
		});
		// Statistics count stages from one: index 0 is reported as 1.
		dispatch(trackEdit('stage_added', { stage_name: stageOperator, stage_index: index + 1 }));
		dispatch(trackEvent('Aggregation Use Case Saved', { stage_name: stageOperator }));
		// Takes the position among the cards, not the builder's index, and has to follow the swap,
		// when that position holds the stage.
		dispatch(followEdit(at));
	};

interface OtherCollection {
	readonly name: string;
	readonly type: CollectionType;
}

/** The collections that the documents can be joined with. */
export const listCollections =
	(): AggregationsThunk<Promise<OtherCollection[]>> =>
	async (_dispatch, getState, { dataService }) => {
		const { database } = new Namespace(getState().namespace);
		const collections = await dataService.listCollections(database, {}, { nameOnly: true });
		// Compares by character code, so "Zoo" comes before "apple". The sort works on the array
		// that map has made, not on the service's own.
		return collections.map(({ name, type }) => ({ name, type })).sort((a, b) => (a.name < b.name ? -1 : 1));
	};

/** Read from one document: the newest, where that is quickly found. */
export const listFieldsOf =
	({ name, type }: OtherCollection): AggregationsThunk<Promise<string[]>> =>
	async (_dispatch, getState, { dataService }) => {
		const namespace = `${new Namespace(getState().namespace).database}.${name}`;
		const options = { maxTimeMS: 10_000 };
		// Reading a plain collection backwards in natural order with a limit of one avoids a scan.
		// Other types, such as views, are sampled instead. Either request may take ten seconds at
		// most, and fields that this one document lacks don't appear in the list.
		const documents: Document[] =
			type === 'collection'
				? await dataService.find(namespace, {}, { sort: { $natural: -1 }, limit: 1, ...options })
				: await dataService.sample(namespace, { size: 1 }, options);
		return getFieldsOfDocuments(documents).map(field => field.name);
	};

export const listSearchIndexes =
	(): AggregationsThunk<Promise<string[]>> =>
	async (_dispatch, getState, { dataService }) =>
		(await dataService.getSearchIndexes(getState().namespace)).map(({ name }) => name);
