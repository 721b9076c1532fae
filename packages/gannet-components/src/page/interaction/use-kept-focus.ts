import { type FocusEvent, useEffect, useRef } from 'react';

/**
 * For an element whose content changes at the press of a button in it. When the button has gone with the focus, the
 * element itself takes it, and Tab leads on into the new content.
 */
export function useKeptFocus<E extends HTMLElement>() {
	const ref = useRef<E>(null);
	const focused = useRef<Element>(null);
	useEffect(() => {
		const observer = new MutationObserver(() => {
			const isLost = focused.current?.isConnected === false && document.activeElement === document.body;
			if (isLost) ref.current?.focus({ preventScroll: true });
		});
		if (ref.current) observer.observe(ref.current, { childList: true, subtree: true });
		return () => observer.disconnect();
	}, []);
	const onFocus = ({ target }: FocusEvent) => {
		focused.current = target;
	};
	return { ref, tabIndex: -1, onFocus, style: { outline: 'none' } };
}
