import type { MenuEntry } from '../protocol';

export const isMac = () => navigator.userAgent.includes('Mac');

/** What the browser does with these beside Ctrl, or Command, is editing, and so it stays with them. */
const movingKeys = ['arrowleft', 'arrowright', 'arrowup', 'arrowdown', 'home', 'end', 'backspace'];
const editingKeys = new Set([...movingKeys, 'a', 'c', 'v', 'x', 'y', 'z', 'delete', 'insert', 'enter']);
const editingKeysWithShift = new Set([...movingKeys, 'v', 'z']);
/** Hides the program and shows its next window. */
const systemKeysOfMac = ['h', '`'];

/** What is written on these keys: with Shift, or on another layout, they type something else. */
const punctuation: Record<string, string> = {
	Backquote: '`',
	Minus: '-',
	Equal: '=',
	BracketLeft: '[',
	BracketRight: ']',
	Backslash: '\\',
	Semicolon: ';',
	Quote: "'",
	Comma: ',',
	Period: '.',
	Slash: '/',
};

/** The names, in lower case, by which a command can mean the pressed key. */
export function getKeyNames({ key, code, keyCode, shiftKey }: KeyboardEvent): string[] {
	// The letter of the layout or, where that has no Latin ones, of the key's place. Only the browser knows: on the key of W,
	// a Hebrew layout has an apostrophe, and Dvorak a comma.
	if (keyCode >= 65 && keyCode <= 90) return [String.fromCharCode(keyCode).toLowerCase()];
	const typed = key.toLowerCase();
	// What is typed says what is meant: a Turkish "-" stands where others have "=".
	if (/^[a-z]$/.test(typed) || (/^[ -~]$/.test(typed) && !shiftKey)) return [typed];
	const written = punctuation[code] ?? /^Digit(\d)$/.exec(code)?.[1];
	return written ? [typed, written] : [typed];
}

/** Whether the browser could take a key press for one of its own commands. */
function isBrowserKey(event: KeyboardEvent) {
	const { key } = event;
	if (event.getModifierState('AltGraph')) return false; // types a character
	if (key === 'F10' && event.shiftKey) return false; // opens the context menu of what has the focus
	if (/^F\d+$/.test(key)) return !event.altKey;
	// On a Mac, Ctrl moves within texts, as Ctrl+E does, and beside Cmd it belongs to the system, as for its list of emojis.
	if (isMac() ? event.metaKey && !event.ctrlKey : event.ctrlKey || event.metaKey) {
		const [name = ''] = getKeyNames(event);
		return !(
			(event.shiftKey ? editingKeysWithShift : editingKeys).has(name) ||
			(isMac() && systemKeysOfMac.includes(name))
		);
	}
	return key.startsWith('Browser') || (key === 'Escape' && event.shiftKey) || (event.altKey && !isMac());
}

/** Whether a key press is what an item's accelerator names, such as "CmdOrCtrl+Shift+R". */
function isAccelerator(accelerator: string, event: KeyboardEvent) {
	const keys = accelerator.split('+');
	const key = keys.pop()?.toLowerCase() ?? '';
	const control = keys.includes('CmdOrCtrl') || keys.includes('Command');
	return (
		(isMac() ? event.metaKey : event.ctrlKey) === control &&
		event.altKey === keys.includes('Alt') &&
		// "+" and "=" share a key, and whoever zooms in doesn't care which is written on it.
		((getKeyNames(event).includes(key) && event.shiftKey === keys.includes('Shift')) ||
			(key === '=' && event.key === '+'))
	);
}

const findItem = (menu: MenuEntry[], event: KeyboardEvent): MenuEntry | undefined =>
	menu
		.flatMap(({ submenu = [] }) => submenu)
		.find(({ accelerator, isNative }) => accelerator && !isNative && isAccelerator(accelerator, event));

/**
 * Runs the menu's accelerators, and keeps from the browser every key press that it would act on: Ctrl+W would close the
 * window, F5 load it again. Whatever else listens to keys comes first.
 */
export function handleKeys(getMenu: () => MenuEntry[], choose: (item: MenuEntry) => void) {
	function handleLast(event: KeyboardEvent) {
		// AltGr types a character. To Windows it is the same as Ctrl and Alt, which begin some of the accelerators.
		const isTyping = event.isComposing || event.getModifierState('AltGraph');
		if (event.defaultPrevented || isTyping) return;
		const item = findItem(getMenu(), event);
		if (item || isBrowserKey(event)) event.preventDefault();
		if (item?.enabled && !event.repeat) choose(item);
	}
	function handleFirst(event: KeyboardEvent) {
		// Moves the other listener behind those that were added since.
		removeEventListener('keydown', handleLast);
		addEventListener('keydown', handleLast);
		// Whoever stops the event has dealt with it, but the browser would still act on it.
		if (!isBrowserKey(event)) return;
		for (const method of ['stopPropagation', 'stopImmediatePropagation'] as const)
			event[method] = () => {
				event.preventDefault();
				Event.prototype[method].call(event);
			};
	}
	addEventListener('keydown', handleFirst, { capture: true });
}
