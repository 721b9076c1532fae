import { isMac } from '@gannet/desktop-runtime/page';

/** A chord as users read it: "mod+shift+]" is "Ctrl + Shift + ]", or "⌘ + Shift + ]" on macOS. */
export function formatHotkey(chord: string): string {
	const named = isMac()
		? chord
				.toLowerCase()
				.replace(/\bmeta\b/, '⌘')
				.replace(/\balt\b/, 'option')
				.replace(/\bmod\b/, '⌘')
		: chord.toLowerCase().replace(/\bmod\b/, 'ctrl');
	return named
		.replaceAll('+', ' + ')
		.replace(/\s+/g, ' ')
		.replace('arrowup', '↑')
		.replace('arrowdown', '↓')
		.replace(/\b[a-z]/g, letter => letter.toUpperCase())
		.trim();
}
