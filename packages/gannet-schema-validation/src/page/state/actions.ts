/*
 * Builds the union of the actions that the reducers and thunks of the validation state exchange.
 * Each type is a prefix and a name joined by a template type, so a switch over the written-out
 * string narrows to the right payload.
 */
import type { Document } from '@gannet/bson';
import type { EditMode } from './edit-mode';
import type { Rules } from './rules';

/**
 * These prefixes have to keep their literal types: annotated as string, typeof would give string,
 * and a misspelt prefix would compile.
 */
const rules = 'gannet-schema-validation/validation';
const editMode = 'validation/edit-mode';
const namespace = 'validation/namespace';
const generation = 'schema-validation/rules-generation';

/** They stand together because the parts of the state answer each other's. */
export type ValidationAction =
	| { type: `${typeof rules}/ValidatorChanged`; validator: string }
	| { type: `${typeof rules}/ValidationActionChanged`; validationAction: string }
	| { type: `${typeof rules}/ValidationLevelChanged`; validationLevel: string }
	| { type: `${typeof rules}/ValidationFetchStarted` }
	| { type: `${typeof rules}/EmptyValidationFetched`; validationTemplate: string }
	| { type: `${typeof rules}/ValidationFetchErrored`; error: Error }
	| { type: `${typeof rules}/${'ValidationFetched' | 'ValidationSaved'}`; rules: Rules }
	| { type: `${typeof rules}/ValidationSaveFailed`; error: Error }
	| { type: `${typeof rules}/${'ValidationCanceled' | 'ValidationSaveStarted' | 'ValidationSaveEnded'}` }
	| { type: `${typeof editMode}/EDIT_MODE_CHANGED`; editMode: Partial<EditMode> }
	| { type: `${typeof editMode}/${'ENABLE_EDIT_RULES' | 'DISABLE_EDIT_RULES'}` }
	| { type: `${typeof namespace}/IS_ZERO_STATE_CHANGED`; isZeroState: boolean }
	| { type: `${typeof namespace}/CLEAR_SAMPLE_DOCUMENTS` }
	| { type: `${typeof namespace}/FETCHING_SAMPLE_DOCUMENTS`; request: number }
	| {
			/**
			 * Two types with the same payload; request is the number from
			 * FETCHING_SAMPLE_DOCUMENTS, by which an answer to an earlier preview can be told
			 * apart.
			 */
			type: `${typeof namespace}/${'FETCHED_VALID_DOCUMENT' | 'FETCHED_INVALID_DOCUMENT'}`;
			request: number;
			/**
			 * Absent when no document was found.
			 */
			document?: Document;
	  }
	| {
			type: `${typeof namespace}/${'FETCHING_VALID_DOCUMENT_FAILED' | 'FETCHING_INVALID_DOCUMENT_FAILED'}`;
			request: number;
			error: Error;
	  }
	| { type: `${typeof generation}/${'generationStarted' | 'generationFinished' | 'generationStopped'}` }
	| { type: `${typeof generation}/generationFailed`; error: unknown }
	| { type: `${typeof generation}/generationErrorCleared` };
