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

export function reduceEditMode(mode: EditMode, action: ValidationAction): EditMode {
	switch (action.type) {
		case 'validation/edit-mode/EDIT_MODE_CHANGED':
			return { ...mode, ...action.editMode };
		case 'validation/edit-mode/ENABLE_EDIT_RULES':
		case 'gannet-schema-validation/validation/EmptyValidationFetched':
			return { ...mode, isEditingEnabledByUser: true };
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
