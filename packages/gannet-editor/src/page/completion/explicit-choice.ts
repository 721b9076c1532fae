import {
	type Completion,
	currentCompletions,
	selectedCompletion,
	setSelectedCompletion,
} from '@codemirror/autocomplete';
import { EditorView } from '@codemirror/view';

/** Whole queries take the place of what the user types: only an arrow key or a click chooses one. */
export const isWholeQuery = (completion: Completion | null) =>
	completion?.type === 'query-history' || completion?.type === 'favorite';

/** Takes the choice back that each new list of options begins with, before it shows. */
export const explicitChoice = EditorView.updateListener.of(({ view, state, startState }) => {
	const isNewList = currentCompletions(state) !== currentCompletions(startState);
	if (!isNewList || !isWholeQuery(selectedCompletion(state))) return;
	queueMicrotask(() => {
		if (isWholeQuery(selectedCompletion(view.state))) view.dispatch({ effects: setSelectedCompletion(-1) });
	});
});
