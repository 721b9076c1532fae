import type { ToastRecord } from '@gannet/kit/page';

export type ToastProperties = Omit<ToastRecord, 'id'>;

/** Draws the window's toasts. */
interface ToastView {
	push(toast: ToastRecord): void;
	pop(id: string): void;
}

/** The open toasts, with the timers of those that close by themselves. */
const timers = new Map<string, ReturnType<typeof setTimeout> | undefined>();
let view: ToastView | undefined;

export const hasOpenToasts = (): boolean => timers.size > 0;

/** Shows a toast, in place of the one with the same id. Without a `timeout` it stays until it is closed. */
export function openToast(id: string, { timeout, onClose, ...toast }: ToastProperties): void {
	clearTimeout(timers.get(id));
	timers.set(id, timeout ? setTimeout(() => closeToast(id), timeout) : undefined);
	view?.push({
		...toast,
		id,
		'data-testid': `toast-${id}`,
		// Its time runs here, whether or not the pointer rests on the toasts.
		timeout: null,
		onClose(event) {
			closeToast(id);
			onClose?.(event);
		},
	});
}

export function closeToast(id: string): void {
	clearTimeout(timers.get(id));
	timers.delete(id);
	view?.pop(id);
}

/** Toasts are shown from now on; the returned function closes them all. */
export function showToastsIn(newView: ToastView): () => void {
	view = newView;
	return () => {
		for (const id of timers.keys()) closeToast(id);
		view = undefined;
	};
}
