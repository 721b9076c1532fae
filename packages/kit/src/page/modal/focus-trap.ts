import { createFocusTrap, type FocusTrap } from 'focus-trap';
import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';

export interface FocusTrapSettings {
	active: boolean;
	/** What gets the focus first: a selector, looked up in the whole document. */
	initialFocus?: string;
	/** What gets it when nothing inside can: a selector, too. */
	fallbackFocus: string;
	/** Whether a click outside ends the trap and takes the focus with it, instead of only getting through. */
	endsOnOutsideClick?: (event: Event) => boolean;
}

/** What had the focus before each trap, by the trap's element. */
const openers = new WeakMap<Element, HTMLElement | null>();

const isThere = (element: HTMLElement) => element.checkVisibility() && !element.closest('[inert]');

/** The opener, or what had opened the dialog that it leaves the page with. */
function findRemaining(opener: HTMLElement | null | undefined): HTMLElement | undefined {
	if (!opener || opener === document.body) return undefined;
	if (isThere(opener)) return opener;
	let around: HTMLElement | null = opener;
	while (around && !openers.has(around)) around = around.parentElement;
	return around ? findRemaining(openers.get(around)) : undefined;
}

/** The tab that is shown, for whoever was led to it with the dialog. */
function findTab(): HTMLElement | null {
	const panel = [...document.querySelectorAll<HTMLElement>('[role=tabpanel]')].findLast(isThere);
	return panel ? document.querySelector(`[role=tab][aria-controls="${CSS.escape(panel.id)}"]`) : null;
}

/** Where the user goes on after something that was opened from there, or from what has gone since. */
export const findWayBack = (opener: HTMLElement | null | undefined) => findRemaining(opener) ?? findTab();

/**
 * Keeps the keyboard inside an element and gives the focus back afterwards to what had it before, or to where the user goes
 * on without that. Clicks outside pass, and the focus may enter popovers that lie over the element, such as context menus.
 */
export function useFocusTrap(
	container: RefObject<HTMLElement | null>,
	{ active, initialFocus, fallbackFocus, endsOnOutsideClick }: FocusTrapSettings,
): RefObject<FocusTrap | null> {
	const current = useRef<FocusTrap>(null);
	// The opener is read at the first render, before a field inside focuses itself.
	const [opener] = useState(() => document.activeElement as HTMLElement | null);
	const canEnd = endsOnOutsideClick !== undefined;
	const isEnd = useEffectEvent((event: Event) => endsOnOutsideClick?.(event) ?? false);

	useEffect(() => {
		const element = container.current;
		if (!active || !element) return;
		// A menu has given the focus from its item to its trigger by now.
		const before = document.activeElement as HTMLElement;
		openers.set(element, before === document.body || element.contains(before) ? opener : before);
		let hasStarted = false;
		const trap = createFocusTrap(element, {
			initialFocus: () => (hasStarted ? undefined : initialFocus),
			// The outer one of two dialogs gets the focus back even when both have just left the page.
			fallbackFocus: () => document.querySelector<HTMLElement>(fallbackFocus) ?? document.body,
			setReturnFocus: () => {
				const { activeElement } = document;
				// What the dialog has led to has taken the focus by itself.
				const isTaken = activeElement !== document.body && !element.contains(activeElement);
				return (!isTaken && findWayBack(openers.get(element))) || false;
			},
			onPostActivate: () => {
				hasStarted = true;
			},
			escapeDeactivates: false,
			allowOutsideClick: true,
			clickOutsideDeactivates: event => isEnd(event),
			returnFocusOnDeactivate: !canEnd,
		});
		// The listener is on the window, to be ahead of the trap's own on the document.
		const follow = ({ target }: FocusEvent) => {
			const isInPopover = target instanceof Element && target.closest('[popover]') && !element.contains(target);
			if (isInPopover) trap.pause();
			else trap.unpause();
		};
		trap.activate();
		current.current = trap;
		window.addEventListener('focusin', follow, true);
		return () => {
			window.removeEventListener('focusin', follow, true);
			current.current = null;
			trap.deactivate({ returnFocus: true });
		};
	}, [active, container, initialFocus, fallbackFocus, canEnd, opener]);

	return current;
}
