import { getKeyNames, isMac } from '@gannet/desktop-runtime/page';
import { useEffect, useLayoutEffect, useRef } from 'react';

export interface HotkeyOptions {
	enabled?: boolean;
	/** Names of form elements ("INPUT", "TEXTAREA", "SELECT") in which the keys count, too. */
	enableOnFormTags?: readonly string[];
	/** For keys that type and edit nothing: they also count in fields and editors, unless these take them. */
	whileTyping?: boolean;
}

/** Names that a key goes by in chords, where `KeyboardEvent.key` has another. */
const keyAliases: Record<string, string> = {
	esc: 'escape',
	return: 'enter',
	space: ' ',
	up: 'arrowup',
	down: 'arrowdown',
	left: 'arrowleft',
	right: 'arrowright',
};

/** Whether a key press is the chord, such as "mod + shift + ]". */
export function isChord(chord: string, event: KeyboardEvent): boolean {
	const keys = chord
		.toLowerCase()
		.split('+')
		.map(key => key.trim());
	const key = keys.pop() ?? '';
	const withMod = keys.includes('mod');
	return (
		getKeyNames(event).includes(keyAliases[key] ?? key) &&
		event.shiftKey === keys.includes('shift') &&
		event.altKey === keys.includes('alt') &&
		event.ctrlKey === (keys.includes('ctrl') || (withMod && !isMac())) &&
		event.metaKey === (keys.includes('meta') || (withMod && isMac()))
	);
}

function isFieldOfItsOwn({ target }: Event, enabledTags: readonly string[]): boolean {
	if (!(target instanceof HTMLElement)) return false;
	return (
		target.isContentEditable ||
		(target.matches('input, textarea, select') && !enabledTags.some(tag => tag.toUpperCase() === target.tagName))
	);
}

/** Calls back whenever the keys are pressed anywhere in the window; where the user is typing, only if the options say so. */
export function useHotkeys(
	chord: string,
	callback: (event: KeyboardEvent) => void,
	{ enabled = true, enableOnFormTags = [], whileTyping = false }: HotkeyOptions = {},
): void {
	const latest = useRef({ callback, enableOnFormTags });
	useLayoutEffect(() => {
		latest.current = { callback, enableOnFormTags };
	});
	useEffect(() => {
		if (!enabled) return;
		function handleKey(event: KeyboardEvent) {
			if (event.isComposing) return;
			if (whileTyping ? event.defaultPrevented : isFieldOfItsOwn(event, latest.current.enableOnFormTags)) return;
			if (isChord(chord, event)) latest.current.callback(event);
		}
		document.addEventListener('keydown', handleKey);
		return () => document.removeEventListener('keydown', handleKey);
	}, [chord, enabled, whileTyping]);
}
