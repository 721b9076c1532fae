import { type RefObject, useLayoutEffect, useRef, useState } from 'react';
import { mergeProps, useFocus, useFocusVisible, useFocusWithin } from 'react-aria';

/** Where the focus is, seen from one element, and whether it shows because the keyboard is in use. */
export const FocusState = {
	NoFocus: 'NoFocus',
	FocusVisible: 'FocusVisible',
	Focus: 'Focus',
	FocusWithinVisible: 'FocusWithinVisible',
	FocusWithin: 'FocusWithin',
} as const;
export type FocusState = (typeof FocusState)[keyof typeof FocusState];

/** The handlers for the element, its state, and a ref to read the newest state from in later callbacks. */
export function useFocusState() {
	const [isFocused, setIsFocused] = useState(false);
	const [hasFocusWithin, setHasFocusWithin] = useState(false);
	const { focusProps } = useFocus({ onFocusChange: setIsFocused });
	const { focusWithinProps } = useFocusWithin({ onFocusWithinChange: setHasFocusWithin });
	const { isFocusVisible } = useFocusVisible();

	let state: FocusState = FocusState.NoFocus;
	if (isFocused) state = isFocusVisible ? FocusState.FocusVisible : FocusState.Focus;
	else if (hasFocusWithin) state = isFocusVisible ? FocusState.FocusWithinVisible : FocusState.FocusWithin;

	const current: RefObject<FocusState> = useRef(state);
	useLayoutEffect(() => {
		current.current = state;
	});
	return [mergeProps(focusProps, focusWithinProps), state, current] as const;
}
