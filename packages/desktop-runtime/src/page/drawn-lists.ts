/** The row of an open list, if the event is for one. */
const findRow = (event: Event) => {
	const [target] = event.composedPath();
	return target instanceof HTMLOptionElement ? target : undefined;
};

function choose(row: HTMLOptionElement) {
	if (row.selected) return;
	row.selected = true;
	row.closest('select')?.dispatchEvent(new Event('change', { bubbles: true }));
}

/**
 * Lists that the page draws are part of it. As with those of the system, nothing around an open list gets its keys, Tab takes
 * a row as Enter does, and both take the one under the pointer.
 */
export function handleDrawnLists() {
	const handleKey = (event: KeyboardEvent) => {
		const row = findRow(event);
		if (!row) return;
		event.stopPropagation();
		if (event.key === 'Tab' && !event.ctrlKey) choose(row);
	};
	addEventListener('keydown', handleKey, { capture: true });
	// Not when the rows move under a pointer that rests: the arrow keys scroll them.
	addEventListener('pointermove', event => findRow(event)?.focus({ preventScroll: true }));
}
