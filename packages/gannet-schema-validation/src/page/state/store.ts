/*
 * Puts the state of the validation tab together from its parts and names the services that its
 * thunks get. Each action passes through one root reducer, which computes the rules first, because
 * whether the samples survive depends on them. The other parts are reduced beside them, some with
 * a look at the state before the action.
 */
import type { DataService } from '@gannet/data-service-types';
import { createFeatureStore, type FeatureThunk } from '@gannet/gannet-app-registry/page';
import type { openToast } from '@gannet/gannet-components/page';
import type { AnalysisServices } from '@gannet/gannet-schema/page';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import type { ValidationAction } from './actions';
import { type EditMode, reduceEditMode } from './edit-mode';
import { type RulesGeneration, reduceGeneration } from './generation';
import { reduceValidation, type Validation } from './rules';
import { initialSamples, reduceSamples, type SampleDocuments } from './sample-documents';

interface ValidationState {
	readonly namespace: string;
	readonly serverVersion: string;
	readonly validation: Validation;
	readonly rulesGeneration: RulesGeneration;
	readonly sampleDocuments: SampleDocuments;
	/** Whether an invitation to write rules stands in place of the editor. */
	readonly isZeroState: boolean;
	/** Whether the rules of the collection are known. */
	readonly isLoaded: boolean;
	readonly editMode: EditMode;
}

interface ValidationServices extends AnalysisServices {
	dataService: Pick<DataService, 'id' | 'collectionInfo' | 'updateCollection' | 'aggregate'>;
	track: TrackFunction;
	openToast: typeof openToast;
	/** Ends with the tab. */
	signal: AbortSignal;
	/**
	 * Changed in place by thunks and kept outside the state, so a new value here renders nothing.
	 */
	current: {
		/** Stops the generation of rules that is under way. */
		generation?: AbortController;
		/** How often the rules were read. */
		reads: number;
	};
}

export type ValidationThunk<Result = void> = FeatureThunk<
	Result,
	ValidationState,
	ValidationServices,
	ValidationAction
>;

/**
 * Gets the state from before the action, so `isChanged` tells whether the user had edits when the
 * answer came.
 */
function reduceZeroState({ isZeroState, validation }: ValidationState, action: ValidationAction): boolean {
	switch (action.type) {
		case 'gannet-schema-validation/validation/ValidationFetched':
			return false;
		case 'gannet-schema-validation/validation/EmptyValidationFetched':
			// After `addRules` the rules count as changed, so a later answer without rules doesn't
			// take the editor away again.
			return !validation.isChanged;
		case 'validation/namespace/IS_ZERO_STATE_CHANGED':
			return action.isZeroState;
		default:
			return isZeroState;
	}
}

/**
 * `satisfies` checks the names against the known actions, while the wider type lets `includes`
 * take any action type.
 */
const loadedTypes: readonly string[] = [
	'gannet-schema-validation/validation/ValidationFetched',
	'gannet-schema-validation/validation/EmptyValidationFetched',
] satisfies ValidationAction['type'][];

export const validationStore = createFeatureStore<ValidationState, ValidationServices, ValidationAction>(
	(state, action) => {
		const validation = reduceValidation(state.validation, action);
		// Typing changes the validator as well, but only an answer from the server may reset the
		// samples here.
		const isLoading = loadedTypes.includes(action.type);
		// Sample documents go when a colleague has changed the rules, for which they were found.
		const hasOtherRules = isLoading && validation.validator !== state.validation.validator;
		// `isLoaded` never goes back to false. While the user has edits, a load leaves the text
		// alone, so the samples stay too.
		return {
			...state,
			validation,
			rulesGeneration: reduceGeneration(state.rulesGeneration, action),
			sampleDocuments: hasOtherRules ? initialSamples : reduceSamples(state.sampleDocuments, action),
			isZeroState: reduceZeroState(state, action),
			isLoaded: state.isLoaded || isLoading,
			editMode: reduceEditMode(state.editMode, action, state.isZeroState),
		};
	},
);
