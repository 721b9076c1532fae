import type { ValidationAction } from './actions';

/** Why rules can't be edited here, and whether the user is editing them. */
export interface EditMode {
	readonly collectionTimeSeries: boolean;
	readonly collectionReadOnly: boolean;
	/** The server takes no writes, or none from this user. */
	readonly writeStateStoreReadOnly: boolean;
	/** Why it takes none: it may be a secondary, or be lost. */
	readonly writeStateDescription: string;
	readonly oldServerReadOnly: boolean;
	readonly isEditingEnabledByUser: boolean;
}

/** `hadNoRules` tells whether the collection had none before the action. */
export function reduceEditMode(mode: EditMode, action: ValidationAction, hadNoRules: boolean): EditMode {
	switch (action.type) {
		case 'validation/edit-mode/EDIT_MODE_CHANGED':
			return { ...mode, ...action.editMode };
		case 'validation/edit-mode/ENABLE_EDIT_RULES':
		case 'gannet-schema-validation/validation/EmptyValidationFetched':
			return { ...mode, isEditingEnabledByUser: true };
		case 'gannet-schema-validation/validation/ValidationFetched':
			// Nobody here has asked to edit the first rules, which somebody else has made.
			return hadNoRules ? { ...mode, isEditingEnabledByUser: false } : mode;
		case 'validation/edit-mode/DISABLE_EDIT_RULES':
		case 'gannet-schema-validation/validation/ValidationCanceled':
			return { ...mode, isEditingEnabledByUser: false };
		default:
			return mode;
	}
}

/** Whether rules can be edited, as far as the collection and its server go. */
export const isEditable = (mode: EditMode) =>
	!(mode.collectionTimeSeries || mode.collectionReadOnly || mode.writeStateStoreReadOnly || mode.oldServerReadOnly);
