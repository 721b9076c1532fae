import { css } from '@gannet/kit/page';
import { toastRegionId } from './toast-region';
import { hasOpenToasts } from './toasts';

const lift = '--toasts-lift';

/** For the element around the region of the toasts */
export const liftedStyle = css({ '& > [role=status]': { marginBottom: `var(${lift}, 0px)` } });

/** Pixels */
const gap = 8;
const highestControl = 100;

/** Where the user is by keyboard: the control that has the focus, in a text the line with the caret. */
function findFocus(): Pick<DOMRect, 'left' | 'top' | 'bottom'> | undefined {
	const focused = document.activeElement;
	if (!focused?.matches(':focus-visible')) return undefined;
	const box = focused.getBoundingClientRect();
	const caret = focused.matches('[contenteditable=true]') && getSelection()?.focusNode;
	const text = caret && (caret instanceof Element ? caret : caret.parentElement);
	const { top, bottom, height } = text && text !== focused ? text.getBoundingClientRect() : box;
	// Larger elements are areas that scroll.
	return height < highestControl ? { left: box.left, top, bottom } : undefined;
}

/**
 * Toasts may stay until they are closed. Those that lie over what the user types into move up above it. Gives the function
 * that ends that.
 */
export function keepToastsOffFocus(): () => void {
	const region = document.getElementById(toastRegionId);
	if (!region) return () => {};
	const move = () => {
		// Toasts don't move away from somebody who wants to click them.
		if (!hasOpenToasts() || region.matches(':hover, :focus-within')) return;
		const { offsetLeft, offsetWidth, offsetHeight } = region;
		const bottom = innerHeight - Number.parseFloat(getComputedStyle(region).bottom);
		const focus = findFocus();
		const isCovered =
			focus &&
			focus.left < offsetLeft + offsetWidth &&
			focus.top < bottom &&
			focus.bottom + gap > bottom - offsetHeight;
		region.parentElement?.style.setProperty(lift, isCovered ? `${bottom - focus.top + gap}px` : '0px');
	};
	// The region's size is followed: it grows with the first toast.
	const observer = new ResizeObserver(move);
	observer.observe(region);
	const events = ['focusin', 'focusout', 'selectionchange'] as const;
	for (const name of events) document.addEventListener(name, move);
	return () => {
		observer.disconnect();
		for (const name of events) document.removeEventListener(name, move);
	};
}
