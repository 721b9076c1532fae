/*
 * Asks the user before a dialog closes over unsaved input, and returns showConfirmation's result.
 */
import { showConfirmation } from '@gannet/gannet-components/page';

export const confirmClosing = () =>
	showConfirmation({
		title: 'Are you sure you want to close the dialog?',
		description: 'You will lose what you have written if you close it.',
		buttonText: 'Close dialog',
		variant: 'danger',
	});
