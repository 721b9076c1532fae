import type { Document } from '@gannet/document-model';
import type { PipelineStage } from '../pipeline/pipeline-stage';
import { isOutputStage } from '../pipeline/stage-table';
import type { UseCase } from '../wizard/use-cases';

declare const counted: unique symbol;
/** Where a card stands in the list, wizard cards included. */
export type ListPosition = number & { readonly [counted]?: 'cards' };
/** Where a stage stands in the pipeline, which knows nothing of wizard cards. */
type PipelineIndex = number & { readonly [counted]?: 'stages' };

/** What the list shows of a stage. */
export interface StageItem {
	readonly type: 'stage';
	/** That of the stage. */
	readonly id: number;
	readonly idxInPipeline: PipelineIndex;
	readonly stageOperator: string;
	readonly value: string;
	readonly syntaxError: Error | null;
	readonly disabled: boolean;
	/** The user has yet to write it. */
	readonly empty: boolean;
	/** Why its latest preview or run has failed. */
	readonly serverError: Error | null;
	readonly loading: boolean;
	/** What it gives, null while that isn't known. */
	readonly previewDocs: readonly Document[] | null;
	readonly collapsed: boolean;
}

/** A form that becomes a stage once the user applies it. */
export interface WizardItem {
	readonly type: 'wizard';
	readonly id: number;
	readonly useCase: UseCase;
	/** The user has chosen something there. */
	readonly isEdited?: boolean;
}

export type Card = StageItem | WizardItem;

/** The part of a card that follows its stage. */
export const copyStage = ({ operator, value, syntaxError, disabled, isEmpty }: PipelineStage) => ({
	stageOperator: operator,
	value,
	syntaxError,
	disabled,
	empty: isEmpty,
});

/** Whether something was chosen in a form that isn't a stage yet. */
export const hasEditedForm = (cards: readonly Card[]): boolean =>
	cards.some(card => card.type === 'wizard' && card.isEdited);

export const toStageItem = (stage: PipelineStage, idxInPipeline: PipelineIndex): StageItem => ({
	type: 'stage',
	id: stage.id,
	idxInPipeline,
	...copyStage(stage),
	serverError: null,
	loading: false,
	previewDocs: null,
	collapsed: false,
});

export const isStageItem = (card: Card | undefined): card is StageItem => card?.type === 'stage';

/** How many stages stand before a position, which is the index of a stage that comes there. */
export const pipelineIndexOf = (cards: readonly Card[], position: ListPosition): PipelineIndex =>
	cards.slice(0, position).filter(isStageItem).length;

/** Whether a pipeline that goes on behind this card can be shown or, with output stages allowed, be run. */
export const isUsable = ({ disabled, syntaxError, stageOperator, value }: StageItem, allowsOutput = false): boolean =>
	disabled || (!syntaxError && value !== '' && stageOperator !== '' && (allowsOutput || !isOutputStage(stageOperator)));
