import { useEffect } from 'react';
import { useCrudActions, useCrudState } from '../crud-context';
import { hasOpenDialog } from '../store/crud-state';

/** Milliseconds before others' changes show: what has become of the user's own work is to be seen first. */
const pauseAfterWork = 2000;

const ends = ['Document::EditingFinished', 'Document::DeletionFinished'] as const;

/** Shows what others have written, at once or when the user has done their work here. A tab in the background waits. */
export function useNewer(): void {
	const { showNewer } = useCrudActions();
	const hasNewer = useCrudState(state => state.hasNewer);
	const lacksOwnWrite = useCrudState(state => state.lacksOwnWrite);
	const docs = useCrudState(state => state.docs);
	const table = useCrudState(state => state.table);
	const hasDialog = useCrudState(hasOpenDialog);
	useEffect(() => {
		if (hasNewer || lacksOwnWrite) void showNewer();
	}, [hasNewer, lacksOwnWrite, showNewer]);
	// The newer documents come after the user's work, which each of these events may end.
	useEffect(() => {
		if (!hasNewer) return;
		let timer: ReturnType<typeof setTimeout>;
		const wait = () => {
			clearTimeout(timer);
			timer = setTimeout(showNewer, pauseAfterWork);
		};
		wait();
		for (const doc of docs) for (const event of ends) doc.on(event, wait);
		return () => {
			clearTimeout(timer);
			for (const doc of docs) for (const event of ends) doc.removeListener(event, wait);
		};
	}, [hasNewer, docs, table, hasDialog, showNewer]);
}
