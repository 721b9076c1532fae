import { toastRegionId } from './toast-region';

/** Milliseconds */
const readingTime = 6000;

/**
 * Closes a toast at the next press of the pointer beside the toasts, once it has been in sight for long enough. By time alone
 * it would go unread while the user is away. Gives the function that ends the waiting.
 */
export function closeOnceRead(close: () => void): () => void {
	const ended = new AbortController();
	const { signal } = ended;
	let timer: ReturnType<typeof setTimeout>;
	const press = ({ target }: PointerEvent) => {
		if (!(target instanceof Element && target.closest(`#${toastRegionId}`))) close();
	};
	const leave = () => clearTimeout(timer);
	const read = () => {
		leave();
		timer = setTimeout(() => addEventListener('pointerdown', press, { capture: true, signal }), readingTime);
	};
	addEventListener('focus', read, { signal });
	addEventListener('blur', leave, { signal });
	signal.addEventListener('abort', leave);
	if (document.hasFocus()) read();
	return () => ended.abort();
}
