import { type RefCallback, useCallback, useLayoutEffect, useRef } from 'react';

const isLost = () => document.activeElement === document.body;

/**
 * For controls that take each other's place, at once or after a while: gives the ref of each. When one goes that has the
 * focus, the next one gets it, unless the user has gone on elsewhere.
 */
export function useFocusInPlace(): RefCallback<HTMLElement> {
	const hadFocus = useRef(false);
	return useCallback((control: HTMLElement | null) => {
		if (hadFocus.current && isLost()) control?.focus({ preventScroll: true });
		return () => {
			hadFocus.current = control?.contains(document.activeElement) ?? false;
		};
	}, []);
}

/** The same where they stand in different components: `takeFocus` is called when the state has changed and the focus is lost. */
export function useFocusOnChange<State>(state: State, takeFocus: () => void, before = state): void {
	const known = useRef(before);
	useLayoutEffect(() => {
		if (known.current === state) return;
		known.current = state;
		if (isLost()) takeFocus();
	});
}
