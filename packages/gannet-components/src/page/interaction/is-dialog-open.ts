/** The dialog that was opened last. */
export const findTopDialog = (): Element | undefined => [...document.querySelectorAll('[aria-modal=true]')].at(-1);

/** Whether a dialog takes the keys: what lies below it isn't meant, and what opened there would cover it. */
export const isDialogOpen = (): boolean => findTopDialog() !== undefined;
