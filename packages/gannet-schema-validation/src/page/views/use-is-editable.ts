import { usePreference } from '@gannet/gannet-preferences-model/page';
import { isEditable } from '../state/edit-mode';
import { validationStore } from '../state/store';

/** Whether the user may edit rules at all. */
export function useIsEditable(): boolean {
	const isReadOnly = usePreference('readOnly');
	return validationStore.useSelector(({ editMode }) => isEditable(editMode)) && !isReadOnly;
}
