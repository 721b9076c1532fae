/*
 * Registers the key handling once for a small menu, then sends key presses through the page. Two
 * results count: the labels of the chosen items, and whether the event's default was prevented,
 * which keeps the key from the browser. The listeners and the list of chosen labels are shared, so
 * each test empties the list first.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { MenuEntry } from '../protocol';
import { handleKeys } from './keys';

const createItem = (label: string, accelerator: string, more: Partial<MenuEntry> = {}): MenuEntry => ({
	id: 0,
	label,
	accelerator,
	enabled: true,
	isNative: false,
	isSeparator: false,
	...more,
});

const menu = createItem('Menu', '', {
	submenu: [
		createItem('Refresh', 'CmdOrCtrl+R'),
		createItem('Reload', 'CmdOrCtrl+Shift+R'),
		createItem('Zoom In', 'CmdOrCtrl+='),
		createItem('Zoom Out', 'CmdOrCtrl+-'),
		createItem('Actual Size', 'CmdOrCtrl+0'),
		createItem('Settings', 'CmdOrCtrl+,'),
		createItem('Share', 'Alt+CmdOrCtrl+S'),
		createItem('Help', 'F1'),
		createItem('Undo', 'Command+Z', { isNative: true }),
		createItem('Later', 'CmdOrCtrl+L', { enabled: false }),
	],
});
const chosen: string[] = [];
handleKeys(
	() => [menu],
	item => chosen.push(item.label),
);

/** Presses "Ctrl+Shift+R" and the like on an element; tells whether the browser would still act on it. */
function press(keys: string, target: EventTarget = document.body) {
	const names = keys.split('+');
	// "Ctrl+Shift++" splits into Ctrl, Shift and two empty strings; the empty last one stands for
	// the plus key itself.
	const key = names.pop() || '+';
	const [ctrlKey, shiftKey, altKey, metaKey] = ['Ctrl', 'Shift', 'Alt', 'Cmd'].map(name => names.includes(name));
	// dispatchEvent returns false once a listener has called preventDefault, so false means that
	// the browser is kept out.
	return target.dispatchEvent(
		new KeyboardEvent('keydown', { key, ctrlKey, shiftKey, altKey, metaKey, bubbles: true, cancelable: true }),
	);
}

test.each([
	['Ctrl+r', 'Refresh'],
	['Ctrl+Shift+R', 'Reload'],
	['Ctrl+=', 'Zoom In'],
	['Ctrl+Shift++', 'Zoom In'],
	['F1', 'Help'],
])('%s chooses %s', (keys, label) => {
	chosen.length = 0;
	expect(press(keys)).toBe(false);
	expect(chosen).toEqual([label]);
});

// What Chromium tells of these keys.
test.each<[string, KeyboardEventInit, string[]]>([
	['Russian', { key: 'к', code: 'KeyR', keyCode: 82 }, ['Refresh']],
	['Russian', { key: 'б', code: 'Comma', keyCode: 188 }, ['Settings']],
	['Dvorak', { key: ',', code: 'KeyW', keyCode: 188 }, ['Settings']],
	['Dvorak', { key: 'p', code: 'KeyR', keyCode: 80 }, []],
	['French', { key: 'à', code: 'Digit0', keyCode: 48 }, ['Actual Size']],
	['French', { key: '-', code: 'Digit6', keyCode: 54 }, ['Zoom Out']],
	['Turkish', { key: '-', code: 'Equal', keyCode: 189 }, ['Zoom Out']],
	['German', { key: '+', code: 'BracketRight', keyCode: 187 }, ['Zoom In']],
	['Polish', { key: 's', code: 'KeyS', keyCode: 83, altKey: true }, ['Share']],
	['Polish', { key: 'ś', code: 'KeyS', keyCode: 83, altKey: true, modifierAltGraph: true }, []],
])('%s keyboard: Ctrl and %o', (_layout, pressed, labels) => {
	chosen.length = 0;
	// keyCode decides when it is that of a letter: Dvorak's "p" has 80 and stays "p", though it
	// sits on the place of R, so nothing is chosen. For the French "à", which is not ASCII, the
	// code Digit0 gives the name "0".
	document.body.dispatchEvent(new KeyboardEvent('keydown', { ...pressed, ctrlKey: true, bubbles: true }));
	expect(chosen).toEqual(labels);
});

test('no key of the browser reaches it, also when somebody stops the event', () => {
	chosen.length = 0;
	const stop = (event: Event) => event.stopPropagation();
	const keys = ['w', 'n', 't', 'p', 'l', 'h', 'j', 'd', 'Tab', 'Shift+Delete', 'Shift+T', 'Shift+N', 'Shift+A'];
	for (const key of [
		...keys.map(key => `Ctrl+${key}`),
		'F5',
		'F11',
		'F12',
		'Alt+ArrowLeft',
		'Alt+Home',
		'Shift+Escape',
	]) {
		expect(press(key), key).toBe(false);
		// This listener runs between the capturing one on the window and the bubbling one there,
		// which the stopped event never reaches. The default is prevented all the same, because
		// the capturing listener has replaced the event's stop methods.
		document.body.addEventListener('keydown', stop, { once: true });
		expect(press(key), key).toBe(false);
	}
	// Ctrl+L belongs to the disabled item Later, so it is kept from the browser without choosing
	// anything.
	expect(chosen).toEqual([]);
});

test('editing and typing stay with the browser, and what others handle stays with them', () => {
	chosen.length = 0;
	for (const key of [
		'a',
		'Ctrl+c',
		'Ctrl+z',
		'Ctrl+Shift+Z',
		'Ctrl+Backspace',
		'Ctrl+Shift+ArrowLeft',
		'Enter',
		'Tab',
		'Shift+F10',
	])
		expect(press(key), key).toBe(true);
	// Though added later, this runs before the accelerators, since every key press first moves
	// their listener to the end. They then find the default prevented and leave Ctrl+R alone.
	addEventListener('keydown', event => event.preventDefault(), { once: true });
	press('Ctrl+r');
	expect(chosen).toEqual([]);
});

test('on a Mac Ctrl edits texts, and Cmd gives commands to the program', () => {
	// The platform is looked up at each key press, so the listeners registered above follow this
	// change at once.
	vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Macintosh');
	onTestFinished(() => void vi.restoreAllMocks());
	chosen.length = 0;
	// Ctrl+Cmd+Space is left to the system, as is Cmd+H; Cmd+C is editing.
	for (const key of ['Ctrl+e', 'Ctrl+k', 'Cmd+h', 'Cmd+c', 'Ctrl+Cmd+ ']) expect(press(key), key).toBe(true);
	for (const key of ['Cmd+w', 'Cmd+t', 'Cmd+r']) expect(press(key), key).toBe(false);
	expect(chosen).toEqual(['Refresh']);
});
