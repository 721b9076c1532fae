/*
 * Types into real fields and checks which texts undo and redo bring back. The listeners are
 * installed once on the window and serve both tests, while each test makes new fields, whose
 * histories begin empty. Within a test the steps build on one another, since a field keeps its
 * history from one key press to the next.
 */
import { expect, onTestFinished, test } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { keepUndoInField } from './undo';

keepUndoInField();

test('undo and redo change the field that has the focus, word by word, and no other', async () => {
	document.body.innerHTML = '<input><input><button>Button</button>';
	onTestFinished(() => {
		document.body.innerHTML = '';
	});
	const [first, second] = document.querySelectorAll('input') as unknown as [HTMLInputElement, HTMLInputElement];
	const button = document.querySelector('button') as HTMLButtonElement;
	// Keeps the key from bubbling to the window, so undo works here only through the listener of
	// the capture phase.
	for (const element of [second, button]) element.addEventListener('keydown', event => event.stopPropagation());
	const texts = () => [first.value, second.value];
	const undo = '{Control>}z{/Control}';
	const redo = '{Control>}{Shift>}z{/Shift}{/Control}';
	const press = async (element: HTMLElement, keys: string) => {
		element.focus();
		await userEvent.keyboard(keys);
		expect(document.activeElement).toBe(element);
	};

	await press(first, 'one two');
	await press(second, undo);
	await press(button, undo);
	expect(texts()).toEqual(['one two', '']);
	await press(second, `x${undo}${undo}`);
	expect(texts()).toEqual(['one two', '']);
	await press(second, redo);
	expect(texts()).toEqual(['one two', 'x']);
	// The key has another letter on it in Russian.
	second.dispatchEvent(new KeyboardEvent('keydown', { key: 'я', keyCode: 90, ctrlKey: true, bubbles: true }));
	expect(texts()).toEqual(['one two', '']);
	await press(second, redo);
	// The redo before has cleared the last change, so y is a step of its own and a later undo
	// stops at 'x'.
	await press(second, 'y');
	second.select();
	await press(second, `new${undo}`);
	expect(texts()).toEqual(['one two', 'xy']);
	await press(second, undo);

	// An input method turns keys into a word, which the user accepts.
	const { send } = cdp() as unknown as { send(method: string, params: object): Promise<void> };
	const compose = (text: string) =>
		send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
	// The interim texts of a word join into one step; the end of the composition clears the last
	// change, so the next word can't join it.
	for (const word of ['日本', '語']) {
		for (const text of ['n', 'に', 'にほん', word]) await compose(text);
		await send('Input.insertText', { text: word });
	}
	expect(second.value).toBe('x日本語');
	await press(second, undo);
	expect(second.value).toBe('x日本');
	await press(second, undo);
	expect(second.value).toBe('x');

	const told: string[] = [];
	first.addEventListener('input', () => told.push(first.value));
	// The space is a step too: the texts are '', 'one', 'one ' and 'one two'. The fourth undo
	// finds nothing earlier and raises no event.
	await press(first, `${undo}${undo}${undo}${undo}${redo}`);
	expect(told).toEqual(['one ', 'one', '', 'one']);
	expect(texts()).toEqual(['one', 'x']);
	// A text set by the program doesn't match the noted one, so the history starts afresh from it.
	first.value = 'others';
	await press(first, undo);
	expect(texts()).toEqual(['others', 'x']);
});

test('undo takes back one place at a time, and the next letter lands there', async () => {
	document.body.innerHTML = '<textarea></textarea><input type="number"><input>';
	onTestFinished(() => {
		document.body.innerHTML = '';
	});
	const undo = '{Control>}z{/Control}';
	const redo = '{Control>}y{/Control}';
	const [text, number, digits] = document.body.children as unknown as [
		HTMLTextAreaElement,
		HTMLInputElement,
		HTMLInputElement,
	];
	text.focus();
	await userEvent.keyboard('a book{Enter}Really');
	text.setSelectionRange(4, 4);
	await userEvent.keyboard(`o${undo}`);
	expect(text.value).toBe('a book\nReally');
	await userEvent.keyboard(`${redo}-`);
	expect(text.value).toBe('a boo-ok\nReally');
	text.setSelectionRange(2, 6);
	// Undo selects 2 to 6 again, as before the Delete, so 'cat' replaces 'boo-'.
	await userEvent.keyboard(`{Delete}${undo}cat`);
	expect(text.value).toBe('a catok\nReally');

	number.focus();
	// A number field tells no selection, so the texts are compared: '312' doesn't begin with '12',
	// and the 3 is its own step.
	await userEvent.keyboard('12{Home}3');
	expect(number.value).toBe('312');
	await userEvent.keyboard(undo);
	expect(number.value).toBe('12');

	// Runs before the window's listener, which then finds '12' unchanged and notes no step for the
	// x.
	digits.addEventListener('input', () => {
		digits.value = digits.value.replace(/\D/g, '');
	});
	digits.focus();
	await userEvent.keyboard(`12x${undo}`);
	expect(digits.value).toBe('');
});
