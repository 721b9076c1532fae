/** The row of an open list, if the event is for one. */
const findRow = (event: Event) => {
	const [target] = event.composedPath();
	return target instanceof HTMLOptionElement ? target : undefined;
};

/**
 * Lists that the page draws are part of it. As with those of the system, nothing around an open list gets its keys, and Enter
 * takes the row under the pointer.
 */
export function handleDrawnLists() {
	addEventListener('keydown', event => findRow(event) && event.stopPropagation(), { capture: true });
	// Not when the rows move under a pointer that rests: the arrow keys scroll them.
	addEventListener('pointermove', event => findRow(event)?.focus({ preventScroll: true }));
}
