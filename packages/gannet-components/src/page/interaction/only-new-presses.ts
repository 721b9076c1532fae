import type { KeyboardEvent, MouseEvent } from 'react';

/**
 * For buttons that may come to stand where another one was pressed: the second click of a double click was meant for that one,
 * and so was a key that is still held down.
 */
export const onlyNewPresses = {
	onClickCapture(event: MouseEvent) {
		if (event.detail > 1) event.stopPropagation();
	},
	onKeyDownCapture(event: KeyboardEvent) {
		if (event.repeat && (event.key === 'Enter' || event.key === ' ')) event.preventDefault();
	},
};
