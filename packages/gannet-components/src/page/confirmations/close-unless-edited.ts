import { showConfirmation } from './confirmations';

/**
 * For the `shouldClose` of a dialog: asks before something that was written there gets lost. The Cancel button says what it
 * does, but Escape may have been meant for something else.
 */
export function closeUnlessEdited(isEdited: boolean, close: () => void): boolean {
	if (!isEdited) return true;
	const question = showConfirmation({
		title: 'Are you sure you want to close the dialog?',
		description: 'You will lose what you have written if you close it.',
		buttonText: 'Close dialog',
		variant: 'danger',
	});
	void question.then(isConfirmed => isConfirmed && close());
	return false;
}
