import { useLayoutEffect, useRef } from 'react';

/** Gives the focus a place when the editing starts: the button that was pressed for it has gone. */
export function useFocusOnEdit(editing: boolean, takeFocus: () => void): void {
	const wasEditing = useRef(editing);
	useLayoutEffect(() => {
		if (wasEditing.current === editing) return;
		wasEditing.current = editing;
		if (editing && document.activeElement === document.body) takeFocus();
	});
}
