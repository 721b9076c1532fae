/*
 * Checks how chords are written for the user, which key presses match them, and where in a page
 * they count. The system is feigned through the user agent, which can change within a test because
 * it is asked for at each call. The matching is tested on bare keyboard events, the listening with
 * real key presses in a rendered area.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { formatHotkey } from './format-hotkey';
import { KeyboardShortcut } from './keyboard-shortcut';
import { type HotkeyOptions, isChord, useHotkeys } from './use-hotkeys';

// Without this the feigned system would carry over into the next test.
afterEach(() => {
	vi.restoreAllMocks();
});
const useSystem = (name: string) => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(name);

test.each([
	['mod+shift+[', 'Ctrl + Shift + [', '⌘ + Shift + ['],
	['alt + arrowdown', 'Alt + ↓', 'Option + ↓'],
	['ctrl  +  `', 'Ctrl + `', 'Ctrl + `'],
	['Shift+Enter', 'Shift + Enter', 'Shift + Enter'],
])('%s is shown as %s, on macOS as %s', (chord, elsewhere, onMac) => {
	useSystem('X11; Linux x86_64');
	expect(formatHotkey(chord)).toBe(elsewhere);
	useSystem('Macintosh; Intel Mac OS X');
	expect(formatHotkey(chord)).toBe(onMac);
});

// A key counts by what it types ("A" on the place KeyQ), or by its keyCode where it types no Latin
// letter ("ц" with 87, which is W). The modifiers have to match exactly: one Shift or Ctrl too
// many makes it another press.
test.each<[string, KeyboardEventInit, boolean]>([
	['mod + shift + ]', { ctrlKey: true, shiftKey: true, key: '}', code: 'BracketRight' }, true],
	['mod+shift+9', { ctrlKey: true, shiftKey: true, key: '(', code: 'Digit9' }, true],
	['mod+shift+a', { ctrlKey: true, shiftKey: true, key: 'A', code: 'KeyQ' }, true],
	['mod + w', { ctrlKey: true, key: 'ц', code: 'KeyW', keyCode: 87 }, true],
	['mod + w', { ctrlKey: true, key: "'", code: 'KeyW', keyCode: 87 }, true], // Hebrew
	// The settings on a Dvorak keyboard.
	['mod + w', { ctrlKey: true, key: ',', code: 'KeyW', keyCode: 188 }, false],
	// Undo on a French keyboard: the key has the place of W.
	['mod + w', { ctrlKey: true, key: 'z', code: 'KeyW' }, false],
	['mod + w', { ctrlKey: true, shiftKey: true, key: 'W', code: 'KeyW' }, false],
	['ctrl + `', { ctrlKey: true, key: '`', code: 'Backquote' }, true],
	['esc', { key: 'Escape', code: 'Escape' }, true],
	['enter', { key: 'Enter', code: 'Enter', ctrlKey: true }, false],
])('%s and %o: %s', (chord, pressed, isMeant) => {
	expect(isChord(chord, new KeyboardEvent('keydown', pressed))).toBe(isMeant);
});

test('mod is the command key on macOS', () => {
	useSystem('Macintosh; Intel Mac OS X');
	expect(isChord('mod + t', new KeyboardEvent('keydown', { metaKey: true, key: 't', code: 'KeyT' }))).toBe(true);
	// Each modifier is compared on its own, so Ctrl fails twice here: Command is missing, and Ctrl
	// is not in the chord.
	expect(isChord('mod + t', new KeyboardEvent('keydown', { ctrlKey: true, key: 't', code: 'KeyT' }))).toBe(false);
});

test('keys count everywhere but in fields, unless they are asked for', async () => {
	const pressed = vi.fn();
	function Area(options: HotkeyOptions) {
		useHotkeys('shift + enter', () => pressed(), options);
		return (
			<>
				<button type="button">Button</button>
				<input aria-label="Line" />
				<textarea aria-label="Lines" />
				{/* biome-ignore lint/a11y/useSemanticElements: editors are like this. */}
				<div role="textbox" tabIndex={0} aria-label="Editor" contentEditable suppressContentEditableWarning />
			</>
		);
	}
	const screen = await render(<Area />);
	async function countWhere() {
		const names = [];
		for (const element of screen.container.querySelectorAll<HTMLElement>('button, [aria-label]')) {
			// The count starts afresh for each element, so a name is listed only if the press in
			// that very element got through.
			pressed.mockClear();
			element.focus();
			await userEvent.keyboard('{Shift>}{Enter}{/Shift}');
			if (pressed.mock.calls.length > 0) names.push(element.ariaLabel ?? element.textContent);
		}
		return names;
	}
	expect(await countWhere()).toEqual(['Button']);
	// The tag frees the input alone; the textarea is not named, and editable content is refused
	// whatever the tags say.
	await screen.rerender(<Area enableOnFormTags={['INPUT']} />);
	expect(await countWhere()).toEqual(['Button', 'Line']);
	await screen.rerender(<Area enabled={false} />);
	expect(await countWhere()).toEqual([]);
});

test('a shortcut is drawn key by key', async () => {
	useSystem('X11; Linux x86_64');
	const { container } = await render(<KeyboardShortcut hotkey="mod + shift + ]" />);
	// The text "Ctrl + Shift + ]" is split at each plus and trimmed, which gives three keys.
	expect(Array.from(container.querySelectorAll('code'), key => key.textContent)).toEqual(['Ctrl', 'Shift', ']']);
});
