import { toastRegionId } from './toast-region';

/** Milliseconds */
const readingTime = 6000;

/**
 * Whether the user goes on: by a press of the pointer or, without a mouse, of Enter. An Enter that is held, or accepts a word
 * of an input method, begins nothing new, and other keys are pressed all the time.
 */
const goesOn = (event: Event) =>
	!(event instanceof KeyboardEvent) || (event.key === 'Enter' && !event.repeat && !event.isComposing);

/**
 * Closes a toast at the next press of the pointer or of Enter beside the toasts, once it has been in sight for long enough. By
 * time alone it would go unread while the user is away. Gives the function that ends the waiting.
 */
export function closeOnceRead(close: () => void): () => void {
	const ended = new AbortController();
	const { signal } = ended;
	let timer: ReturnType<typeof setTimeout>;
	const press = (event: Event) => {
		const isInside = event.target instanceof Element && event.target.closest(`#${toastRegionId}`);
		if (!isInside && goesOn(event)) close();
	};
	const leave = () => clearTimeout(timer);
	const read = () => {
		leave();
		timer = setTimeout(() => {
			for (const type of ['pointerdown', 'keydown']) addEventListener(type, press, { capture: true, signal });
		}, readingTime);
	};
	addEventListener('focus', read, { signal });
	addEventListener('blur', leave, { signal });
	signal.addEventListener('abort', leave);
	if (document.hasFocus()) read();
	return () => ended.abort();
}
