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
	let isWheeled = false;
	const handleKey = (event: KeyboardEvent) => {
		isWheeled = false;
		const row = findRow(event);
		if (!row) return;
		event.stopPropagation();
		if (event.key === 'Tab' && !event.ctrlKey) choose(row);
	};
	addEventListener('keydown', handleKey, { capture: true });
	const follow = (event: PointerEvent) => findRow(event)?.focus({ preventScroll: true });
	addEventListener('pointermove', follow);
	// Rows also move under a pointer that rests. They count when the wheel has moved them, not the arrow keys.
	const noteWheel = (event: Event) => {
		isWheeled = findRow(event) !== undefined;
	};
	addEventListener('wheel', noteWheel, { capture: true, passive: true });
	addEventListener('pointerover', event => isWheeled && follow(event));
}
