import type { TransactionSpec } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { nextTask } from '@gannet/gannet-utils';

/** An editor refuses changes while it updates or measures, and has no public sign of it. */
const isBusy = (editor: EditorView) => ((editor as unknown as { updateState?: number }).updateState ?? 0) > 0;

/**
 * Dispatches changes as soon as the editor takes them; what they are is asked then, as its text may have changed.
 * Tells whether it did; it doesn't when the signal aborts while it waits.
 */
export async function dispatchWhenIdle(
	editor: EditorView,
	makeChanges: () => TransactionSpec,
	signal?: AbortSignal,
): Promise<boolean> {
	while (isBusy(editor)) {
		await nextTask();
		if (signal?.aborted) return false;
	}
	editor.dispatch(makeChanges());
	return true;
}
