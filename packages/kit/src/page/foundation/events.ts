import type { SyntheticEvent } from 'react';

/** The `key` of a key event. */
export const keyNames = {
	ArrowUp: 'ArrowUp',
	ArrowDown: 'ArrowDown',
	ArrowLeft: 'ArrowLeft',
	ArrowRight: 'ArrowRight',
	Backspace: 'Backspace',
	BracketLeft: '[',
	Delete: 'Delete',
	Enter: 'Enter',
	Escape: 'Escape',
	Space: ' ',
	Tab: 'Tab',
} as const;

/** Escape, unless it only ends what an input method has begun to write. */
export const isEscape = (event: KeyboardEvent): boolean => event.key === keyNames.Escape && !event.isComposing;

/** What a disabled control does with a click: it stays focusable, so that its tooltip can say why it is disabled. */
export function ignoreClick(event: SyntheticEvent): void {
	event.preventDefault();
	event.stopPropagation();
}

/** Dresses a native event that was never dispatched as one of React's, so that handlers can be called with it. */
export function wrapNativeEvent<E extends Event, T extends Element>(event: E, target: T): SyntheticEvent<T, E> {
	Object.defineProperty(event, 'target', { value: target, writable: false });
	let defaultPrevented = event.defaultPrevented;
	let propagationStopped = false;
	return {
		...event,
		nativeEvent: event,
		currentTarget: target,
		target,
		bubbles: event.bubbles,
		cancelable: event.cancelable,
		defaultPrevented: event.defaultPrevented,
		eventPhase: event.eventPhase,
		isTrusted: event.isTrusted,
		timeStamp: event.timeStamp,
		type: event.type,
		preventDefault() {
			defaultPrevented = true;
			event.preventDefault();
		},
		isDefaultPrevented: () => defaultPrevented,
		stopPropagation() {
			propagationStopped = true;
			event.stopPropagation();
		},
		isPropagationStopped: () => propagationStopped,
		persist() {},
	};
}
