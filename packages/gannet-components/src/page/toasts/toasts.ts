import type { ToastRecord } from '@gannet/kit/page';
import { closeOnceRead } from './close-once-read';

/** What has gone wrong stays until it is closed: whoever was away must still read it. */
type Lifetime =
	| { variant: 'warning' | 'important'; timeout?: never }
	| { variant?: 'success' | 'note' | 'progress'; timeout?: number };

export type ToastProperties = Omit<ToastRecord, 'id' | 'variant' | 'timeout'> & Lifetime;

/** Draws the window's toasts. */
interface ToastView {
	push(toast: ToastRecord): void;
	pop(id: string): void;
}

/** The open toasts, each with what ends its waiting to close by itself. */
const toasts = new Map<string, () => void>();
let view: ToastView | undefined;

export const hasOpenToasts = (): boolean => toasts.size > 0;

function waitToClose(id: string, { timeout, variant }: ToastProperties): () => void {
	const close = () => closeToast(id);
	if (!timeout) return variant === 'success' ? closeOnceRead(close) : () => {};
	const timer = setTimeout(close, timeout);
	return () => clearTimeout(timer);
}

/**
 * Shows a toast, in place of the one with the same id. Without a `timeout` it stays until it is closed; that of a success
 * goes when the user has read it and goes on.
 */
export function openToast(id: string, properties: ToastProperties): void {
	toasts.get(id)?.();
	toasts.set(id, waitToClose(id, properties));
	const { onClose, ...toast } = properties;
	view?.push({
		...toast,
		id,
		'data-testid': `toast-${id}`,
		// The kit's timer is off: a toast's time runs here, whether or not the pointer rests on it.
		timeout: null,
		onClose(event) {
			closeToast(id);
			onClose?.(event);
		},
	});
}

/**
 * Whoever tells a failure by a toast closes it when the user's next attempt begins, after its question. Not when one succeeds:
 * it may have been told by another, slower attempt.
 */
export function closeToast(id: string): void {
	toasts.get(id)?.();
	toasts.delete(id);
	view?.pop(id);
}

/** Toasts are shown from now on; the returned function closes them all. */
export function showToastsIn(newView: ToastView): () => void {
	view = newView;
	return () => {
		for (const id of toasts.keys()) closeToast(id);
		view = undefined;
	};
}
