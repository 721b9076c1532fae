/*
 * Generates validation rules from a sample of the collection and keeps track of how far that has
 * come. generateValidationRules samples, formats the result as text and dispatches it to the
 * editor; stopRulesGeneration aborts it through the controller in current, which both share.
 * reduceGeneration turns the actions into progress, an error and the mark of a generated text. The
 * rules are not stored on the server here.
 */
import { type AnalysisError, analyzeSchema, maxSampleSize, toAnalysisError } from '@gannet/gannet-schema/page';
import type { ValidationAction } from './actions';
import type { ValidationThunk } from './store';

export interface RulesGeneration {
	readonly isInProgress: boolean;
	/** Whether the text is still the one that was generated. */
	readonly isGenerated: boolean;
	readonly error?: AnalysisError;
}

export const initialGeneration: RulesGeneration = { isInProgress: false, isGenerated: false };

export function reduceGeneration(generation: RulesGeneration, action: ValidationAction): RulesGeneration {
	switch (action.type) {
		case 'schema-validation/rules-generation/generationStarted':
			return { ...generation, isInProgress: true, error: undefined };
		case 'schema-validation/rules-generation/generationFinished':
			return { ...generation, isInProgress: false, isGenerated: true };
		case 'schema-validation/rules-generation/generationStopped':
			return { ...generation, isInProgress: false };
		case 'schema-validation/rules-generation/generationFailed':
			return { ...generation, isInProgress: false, error: toAnalysisError(action.error) };
		case 'schema-validation/rules-generation/generationErrorCleared':
			return { ...generation, error: undefined };
		case 'gannet-schema-validation/validation/ValidatorChanged':
		case 'gannet-schema-validation/validation/ValidationSaveEnded':
		case 'gannet-schema-validation/validation/ValidationCanceled':
			// An edit, an ended save or a cancel takes the mark away. Without a mark the same
			// object comes back, so typing doesn't change this part of the state.
			return generation.isGenerated ? { ...generation, isGenerated: false } : generation;
		default:
			return generation;
	}
}

/** Writes rules into the editor that a sample of the collection keeps. */
export const generateValidationRules = (): ValidationThunk<Promise<void>> => async (dispatch, getState, services) => {
	const { track, current } = services;
	// One run at a time: a second would overwrite the controller, and the first could no longer be
	// stopped.
	if (current.generation) return;
	const controller = new AbortController();
	const { signal } = controller;
	current.generation = controller;
	dispatch({ type: 'schema-validation/rules-generation/generationStarted' });
	try {
		const sample = { query: {}, size: maxSampleSize };
		const analysis = await analyzeSchema(services, getState().namespace, sample, { signal });
		const validator = await analysis.format('veltoDBJSON', signal).finally(analysis.release);
		// A stop may still come while the analysis is being released. From here on the dispatches
		// follow without an await, so a stopped run doesn't reach the editor.
		signal.throwIfAborted();
		const validationLevel = 'moderate';
		dispatch({ type: 'gannet-schema-validation/validation/ValidationLevelChanged', validationLevel });
		dispatch({ type: 'gannet-schema-validation/validation/ValidatorChanged', validator });
		dispatch({ type: 'validation/edit-mode/ENABLE_EDIT_RULES' });
		// After ValidatorChanged, which would take isGenerated away again.
		dispatch({ type: 'schema-validation/rules-generation/generationFinished' });
		dispatch({ type: 'validation/namespace/IS_ZERO_STATE_CHANGED', isZeroState: false });
		const { variable_type_count, optional_field_count } = analysis.metadata;
		const properties = { variable_type_count, optional_field_count };
		track('Schema Validation Generated', properties);
	} catch (error) {
		// The signal decides, not the error, so a stop isn't shown as a failure, whatever was
		// thrown.
		dispatch(
			signal.aborted
				? { type: 'schema-validation/rules-generation/generationStopped' }
				: { type: 'schema-validation/rules-generation/generationFailed', error },
		);
	} finally {
		// Lets the next run start, and makes a later stop do nothing.
		current.generation = undefined;
	}
};

export const stopRulesGeneration =
	(): ValidationThunk =>
	(_dispatch, _getState, { current }) =>
		current.generation?.abort(new Error('Operation cancelled'));

/** Back to the rules that the collection has. */
export const cancelValidation = (): ValidationThunk => dispatch => {
	// Without the stop, a running generation could put its rules into the editor after the user
	// has gone back.
	dispatch(stopRulesGeneration());
	dispatch({ type: 'gannet-schema-validation/validation/ValidationCanceled' });
};
