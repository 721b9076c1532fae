/*
 * Keeps the validation rules of one collection, as the server has them and as the user edits them,
 * and loads and saves them. Thunks talk to the server and dispatch actions, which
 * `reduceValidation` turns into the next state. Both loading and saving read through `readRules`,
 * which numbers its reads in `current.reads` so that a late answer is not shown. The state holds
 * three sets of rules: the edited ones, the last ones read, and those from before the edit,
 * against which a save checks for changes made elsewhere.
 */
import { confirmReplacement } from '@gannet/gannet-components/page';
import { VALIDATION_TEMPLATE } from '@gannet/query-vocabulary';
import { Namespace } from '@gannet/veltodb-ns';
import isEqual from 'lodash/isEqual';
import type { ValidationAction } from './actions';
import type { ValidationThunk } from './store';
import { printValidator, readValidator } from './validator-text';

export interface Rules {
	/** In the shell's syntax. */
	readonly validator: string;
	readonly validationAction: string;
	readonly validationLevel: string;
}

export interface Validation extends Rules {
	/** Whether the rules differ from those that the collection has. */
	readonly isChanged: boolean;
	/**
	 * True from the start of a save to its end, also while the user is being asked about a
	 * replacement.
	 */
	readonly isSaving: boolean;
	/** Why the text is no document. */
	readonly syntaxError?: Error;
	/** Why the rules couldn't be loaded or saved. */
	readonly error?: Error;
	/** Those that the collection has, as the server tells them. */
	readonly prevValidation?: Rules;
	/** Those that the collection had when the user began to change them. */
	readonly validationBeforeEdit?: Rules;
}

/**
 * Stands for a collection without a validator: edits are compared with it, and a cancel falls back
 * to it when nothing was read yet.
 */
const defaultRules: Rules = { validator: '{}', validationAction: 'error', validationLevel: 'strict' };

/**
 * The empty text is no validator for `readValidator`, so a save before the first load returns
 * without doing anything.
 */
export const initialValidation: Validation = { ...defaultRules, validator: '', isChanged: false, isSaving: false };

/**
 * Leaves out flags and errors, which would make every comparison with `prevValidation` fail.
 */
const rulesOf = ({ validator, validationAction, validationLevel }: Rules): Rules => ({
	validator,
	validationAction,
	validationLevel,
});

/**
 * Applies the changes first and compares afterwards, so a new `prevValidation` counts too. With a
 * stored level of strict, choosing off gives `isChanged: true`, and going back to strict gives
 * false. Validators are compared as text, so different spacing alone is a change.
 */
function change(validation: Validation, changes: Partial<Validation>): Validation {
	const changed = { ...validation, ...changes };
	return { ...changed, isChanged: !isEqual(rulesOf(changed), changed.prevValidation) };
}

/** What the user has changed meanwhile stays, beside the new rules of the collection. */
function receive(validation: Validation, stored: Rules, shown = stored): Validation {
	if (validation.isChanged) return change(validation, { prevValidation: stored });
	// `shown` may differ from `stored`, as a template does from `{}`. `isChanged` stays false all
	// the same, because nothing is compared here.
	return { ...validation, ...shown, prevValidation: stored, syntaxError: undefined, error: undefined };
}

/**
 * Lets `validationBeforeEdit` follow `prevValidation` while nothing is changed and freezes it once
 * something is. If the rules had `a: 0` when the edit began and a later read brings `a: 10`,
 * `prevValidation` moves on to 10 and `validationBeforeEdit` stays at 0, which is how a save
 * notices the difference.
 */
export function reduceValidation(validation: Validation, action: ValidationAction): Validation {
	const next = applyAction(validation, action);
	const { isChanged, prevValidation, validationBeforeEdit } = next;
	// Returns the same object when nothing has to move, so an unrelated action leaves the state
	// identical.
	return isChanged || validationBeforeEdit === prevValidation
		? next
		: { ...next, validationBeforeEdit: prevValidation };
}

function applyAction(validation: Validation, action: ValidationAction): Validation {
	switch (action.type) {
		case 'gannet-schema-validation/validation/ValidatorChanged': {
			const { validator } = action;
			const read = readValidator(validator);
			return change(validation, { validator, syntaxError: 'error' in read ? read.error : undefined, error: undefined });
		}
		case 'gannet-schema-validation/validation/ValidationActionChanged':
			return change(validation, { validationAction: action.validationAction });
		case 'gannet-schema-validation/validation/ValidationLevelChanged':
			return change(validation, { validationLevel: action.validationLevel });
		case 'validation/namespace/IS_ZERO_STATE_CHANGED':
			// Set without a comparison: a template of `{}` equals the default rules and would
			// count as unchanged, which would leave nothing to apply.
			return { ...validation, isChanged: true };
		case 'gannet-schema-validation/validation/ValidationFetchStarted':
			return { ...validation, error: undefined };
		case 'gannet-schema-validation/validation/ValidationFetched':
			return receive(validation, action.rules);
		case 'gannet-schema-validation/validation/EmptyValidationFetched':
			return receive(validation, defaultRules, { ...defaultRules, validator: action.validationTemplate });
		case 'gannet-schema-validation/validation/ValidationFetchErrored':
			return { ...validation, error: action.error };
		case 'gannet-schema-validation/validation/ValidationSaveStarted':
			return { ...validation, error: undefined, isSaving: true };
		case 'gannet-schema-validation/validation/ValidationSaved':
			// The printed rules replace the text as it was typed, and they become the new base of
			// comparison.
			return { ...validation, ...action.rules, prevValidation: action.rules, isChanged: false };
		case 'gannet-schema-validation/validation/ValidationSaveFailed':
			return { ...validation, error: action.error };
		case 'gannet-schema-validation/validation/ValidationSaveEnded':
			return { ...validation, isSaving: false };
		case 'gannet-schema-validation/validation/ValidationCanceled': {
			const { isSaving, prevValidation = defaultRules } = validation;
			// Starts from the stored rules instead of the current state, which drops both errors.
			// Only `isSaving` is carried over, since a cancel doesn't end a save.
			return { ...prevValidation, prevValidation, isSaving, isChanged: false };
		}
		default:
			return validation;
	}
}

/** Asks the server. An answer that has been overtaken by another one changes nothing on the screen. */
const readRules =
	(): ValidationThunk<Promise<Rules>> =>
	async (dispatch, getState, { dataService, preferences, current }) => {
		// Taken before the wait and compared after it: when a second read starts meanwhile, the
		// counter is 2 and the first read, with 1, knows that it is late.
		const read = ++current.reads;
		const { database, collection } = new Namespace(getState().namespace);
		const info = await dataService.collectionInfo(database, collection);
		// A collection that isn't listed may have rules all the same, which others would replace.
		if (!info) throw new Error('The server does not list this collection for you.');
		// The server may leave out the action and the level, so the defaults are filled in here.
		// An empty document still counts as a validator, as it is truthy.
		const { validator, validationAction = 'error', validationLevel = 'strict' } = info.validation ?? {};
		const rules = validator
			? { validator: printValidator(validator), validationAction, validationLevel }
			: defaultRules;
		// The caller gets its rules even when they come too late for the screen, because a save
		// compares with them.
		if (read !== current.reads) return rules;
		if (validator) dispatch({ type: 'gannet-schema-validation/validation/ValidationFetched', rules });
		else {
			const validationTemplate = preferences.getPreferences().enableExportSchema ? VALIDATION_TEMPLATE : '{}';
			dispatch({ type: 'gannet-schema-validation/validation/EmptyValidationFetched', validationTemplate });
		}
		return rules;
	};

export const fetchValidation = (): ValidationThunk<Promise<void>> => async dispatch => {
	dispatch({ type: 'gannet-schema-validation/validation/ValidationFetchStarted' });
	try {
		await dispatch(readRules());
	} catch (error) {
		// The failure ends up in the state and the promise still resolves, so callers needn't
		// catch anything.
		dispatch({ type: 'gannet-schema-validation/validation/ValidationFetchErrored', error: error as Error });
	}
};

/** Begins with the template, without asking the server. */
export const addRules =
	(): ValidationThunk =>
	(dispatch, _getState, { track }) => {
		track('Schema Validation Added', {});
		dispatch({ type: 'validation/edit-mode/ENABLE_EDIT_RULES' });
		dispatch({ type: 'validation/namespace/IS_ZERO_STATE_CHANGED', isZeroState: false });
	};

export const saveValidation =
	(): ValidationThunk<Promise<void>> =>
	async (dispatch, getState, { dataService, track, openToast, signal }) => {
		// The state is read once, before any wait. What is compared, sent and stored below is what
		// the editor held at this moment.
		const { namespace, validation } = getState();
		const { validationAction, validationLevel } = validation;
		const read = readValidator(validation.validator);
		if ('error' in read) return;
		track('Schema Validation Updated', { validation_action: validationAction, validation_level: validationLevel });
		dispatch({ type: 'gannet-schema-validation/validation/ValidationSaveStarted' });
		try {
			const { validator } = read;
			// Printed in the same way as the rules from the server, so that equal documents have
			// equal texts in the comparison.
			const rules = { validator: printValidator(validator), validationAction, validationLevel };
			let stored: Rules | undefined;
			// `known` is not `prevValidation`, because `read` dispatches what it finds and so
			// moves `prevValidation` on. Each call of `read` also overwrites `stored`, which
			// leaves the latest answer for the comparison below.
			const isConfirmed = await confirmReplacement({
				known: validation.validationBeforeEdit,
				wanted: rules,
				async read() {
					stored = await dispatch(readRules());
					return stored;
				},
				question: {
					title: 'Are you sure you want to replace the rules?',
					description:
						'They were changed elsewhere since you began to edit them. To see the new ones first, cancel here and then in the editor.',
					buttonText: 'Replace',
					signal,
				},
			});
			if (!isConfirmed) return;
			// A change of the level alone replaces no rules, not even those that are stored at this moment.
			const changed = validation.validator === stored?.validator ? {} : { validator };
			// With the level changed from strict to off and the text untouched, only the action
			// and the level are sent. A text that was merely reformatted differs from the stored
			// one, so its validator goes along.
			await dataService.updateCollection(namespace, { ...changed, validationAction, validationLevel });
			// Has to come before the new fetch: it resets `isChanged`, without which `receive`
			// would keep the text in the editor instead of showing the server's answer.
			dispatch({ type: 'gannet-schema-validation/validation/ValidationSaved', rules });
			dispatch({ type: 'validation/edit-mode/DISABLE_EDIT_RULES' });
			openToast('schema-validation-update', {
				title: 'New validation rules applied',
				variant: 'success',
				timeout: 5000,
			});
			void dispatch(fetchValidation());
		} catch (error) {
			// The edits and `isChanged` stay as they are, so the user can try again. A failed read
			// during the confirmation ends here too.
			dispatch({ type: 'gannet-schema-validation/validation/ValidationSaveFailed', error: error as Error });
		} finally {
			// Also reached when the user declines the replacement; otherwise the editor would stay
			// locked.
			dispatch({ type: 'gannet-schema-validation/validation/ValidationSaveEnded' });
		}
	};
