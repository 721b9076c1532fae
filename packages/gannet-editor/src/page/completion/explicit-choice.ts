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

/**
 * Enter leaves these options alone. Words of the text are also offered inside of a value, which is rarely one of them, and in
 * the shell "db.a" can be run although there is a "db.archive".
 */
const isOnlyOffered = (completion: Completion | null) =>
	isWholeQuery(completion) || completion?.type === 'text' || completion?.type === 'command';

/** Takes the choice back that each new list of options begins with, before it shows. */
export const explicitChoice = EditorView.updateListener.of(({ view, state, startState }) => {
	const isNewList = currentCompletions(state) !== currentCompletions(startState);
	if (!isNewList || !isOnlyOffered(selectedCompletion(state))) return;
	queueMicrotask(() => {
		if (isOnlyOffered(selectedCompletion(view.state))) view.dispatch({ effects: setSelectedCompletion(-1) });
	});
});
