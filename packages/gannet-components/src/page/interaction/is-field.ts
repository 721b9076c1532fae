/** Whether somebody types into the element, or chooses in it: nothing may take the focus from there. */
export const isField = (element: EventTarget | null): boolean =>
	element instanceof Element && element.matches('input, textarea, select, [contenteditable=true]');
