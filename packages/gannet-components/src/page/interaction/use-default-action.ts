import type { KeyboardEvent, MouseEvent } from 'react';

type ActionEvent = MouseEvent<HTMLElement> | KeyboardEvent<HTMLElement>;

/** Makes an element that is no button answer the mouse, Enter and Space as one does. */
export function useDefaultAction(callback: (event: ActionEvent) => void) {
	return {
		onClick(event: MouseEvent<HTMLElement>) {
			event.stopPropagation();
			callback(event);
		},
		onKeyDown(event: KeyboardEvent<HTMLElement>) {
			// Keys pressed in a control inside the element are that control's.
			if (event.target !== event.currentTarget || (event.key !== ' ' && event.key !== 'Enter')) return;
			event.preventDefault();
			event.stopPropagation();
			callback(event);
		},
	};
}
