import { useCanWrite } from '@gannet/gannet-app-stores/page';
import { isEditable } from '../state/edit-mode';
import { validationStore } from '../state/store';

/** Whether the user may edit rules at all. */
export function useIsEditable(): boolean {
	const canWrite = useCanWrite();
	return validationStore.useSelector(({ editMode }) => isEditable(editMode)) && canWrite;
}
