/** Whether a dialog takes the keys: what lies below it isn't meant, and what opened there would cover it. */
export const isDialogOpen = (): boolean => document.querySelector('[aria-modal=true]') !== null;
