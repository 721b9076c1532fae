/*
 * Runs both text fields in a browser page and checks what they share: who keeps the text, when
 * validation runs and what is reported for a missing name. Clicks on the box are tried on the
 * input, the default text on the text area. Console output is caught by spies that start empty in
 * each test, so exact lists of messages can be compared.
 */
import { createRef } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TextArea } from './text-area';
import { TextInput } from './text-input';

const print = { error: vi.spyOn(console, 'error'), warn: vi.spyOn(console, 'warn') };
beforeEach(() => {
	// The reset drops the empty implementation too, so it is set again to keep the console quiet.
	for (const spy of Object.values(print)) spy.mockReset().mockImplementation(() => {});
});

test.each([TextInput, TextArea])('%o keeps its own text, or shows what its owner keeps', async Field => {
	const onChange = vi.fn();
	const screen = await render(
		<>
			<Field label="Own" />
			<Field label="Owned" value="abc" onChange={onChange} />
		</>,
	);
	// Without exact, Own would also match the label Owned.
	await screen.getByLabelText('Own', { exact: true }).fill('typed');
	await expect.element(screen.getByLabelText('Own', { exact: true })).toHaveValue('typed');
	await userEvent.type(screen.getByLabelText('Owned'), 'd');
	expect(onChange).toHaveBeenCalledOnce();
	// The owner never passes the change back, so the typed letter is taken away again.
	await expect.element(screen.getByLabelText('Owned')).toHaveValue('abc');
});

test.each([TextInput, TextArea])('%o is checked once it was left, then at every change', async Field => {
	const handleValidation = vi.fn();
	const screen = await render(<Field label="Name" handleValidation={handleValidation} />);
	await userEvent.type(screen.getByLabelText('Name'), 'ab');
	expect(handleValidation).not.toHaveBeenCalled();
	await userEvent.tab();
	await userEvent.type(screen.getByLabelText('Name'), 'c');
	// Typing ab calls nothing, leaving the field gives the first call, and the c then gives the
	// second without leaving again.
	expect(handleValidation.mock.calls).toEqual([['ab'], ['abc']]);
});

test('a click anywhere in the box reaches the input, unless it is disabled', async () => {
	const screen = await render(
		<>
			<TextInput label="Name" optional />
			<TextInput label="Off" disabled state="error" errorMessage="Wrong" />
		</>,
	);
	await screen.getByText('Optional').click();
	const [name, off] = [screen.getByLabelText('Name'), screen.getByLabelText('Off')];
	await expect.element(name).toHaveFocus();
	await expect.element(name).not.toBeRequired();
	// Two levels up from the input and near the corner, so the click is aimed at the box and not
	// at the input.
	await userEvent.click(off.element().parentElement?.parentElement as Element, { position: { x: 3, y: 3 } });
	await expect.element(off).not.toHaveFocus();
	for (const [attribute, value] of Object.entries({ autocomplete: 'off', readonly: '', 'aria-disabled': 'true' })) {
		await expect.element(off).toHaveAttribute(attribute, value);
	}
	// A disabled field hides its error even though state and message are given.
	expect(document.body.textContent).not.toContain('Wrong');
});

test('a text area starts with its default text and hands out its element', async () => {
	const ref = createRef<HTMLTextAreaElement>();
	await render(<TextArea label="Notes" defaultValue="x" ref={ref} />);
	expect(ref.current?.value).toBe('x');
	expect(ref.current?.id).toMatch(/^textarea-\d+$/);
});

test('missing names are reported', async () => {
	await render(<TextInput />);
	await render(<TextArea />);
	await render(<TextInput type="search" />);
	// A search input is asked for its aria-label only, hence one message for each of the three
	// fields.
	expect(print.error.mock.calls.flat()).toEqual([
		'For screen-reader accessibility, label or aria-labelledby must be provided to TextInput.',
		'For screen-reader accessibility, label or aria-labelledby must be provided to TextArea.',
		'For screen-reader accessibility, aria-label must be provided to TextInput.',
	]);
	expect(print.warn).toHaveBeenCalledWith('We recommend using the Palisade SearchInput for `type="search"` inputs.');
});
