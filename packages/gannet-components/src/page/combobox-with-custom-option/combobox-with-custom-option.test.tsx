/*
 * Drives the combobox in a browser as a user would, by typing, pressing keys and clicking, and
 * checks three things: the rows in the popover, the text in the input and the calls to onChange.
 * Some tests wrap it in an owner that stores each value it is told, so that a kept value comes
 * back as a prop. Others set the values from outside and rerender.
 */
import { ComboboxOption } from '@gannet/kit/page';
import { useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ComboboxWithCustomOption } from './combobox-with-custom-option';

const told = vi.fn();
// The mock is shared by the tests, so it is emptied before each one; otherwise the exact call
// lists below would include earlier calls.
beforeEach(() => {
	told.mockClear();
});
const shared = {
	'aria-label': 'Field',
	options: [{ value: 'location' }, { value: 'name' }],
	// The label tells the two states apart: text being typed reads Field: "zip", and once kept it
	// is an ordinary option that reads zip.
	renderOption: ({ value }: { value: string }, index: number, isCustom: boolean) => (
		<ComboboxOption key={index} value={value} displayName={isCustom ? `Field: "${value}"` : value} />
	),
};
const rows = () => [...document.querySelectorAll('[popover] [role=option]')].map(row => row.textContent);

test('offers what is typed, and keeps it when the focus goes', async () => {
	const Example = () => {
		const [value, setValue] = useState('name');
		const change = (next: string) => {
			told(next);
			setValue(next);
		};
		// The button comes after the combobox so that Tab moves the focus to it.
		return (
			<>
				<ComboboxWithCustomOption {...shared} value={value} onChange={change} clearable={false} />
				<button type="button">Next</button>
			</>
		);
	};
	const screen = await render(<Example />);
	const input = screen.getByRole('textbox', { name: 'Field' });
	await input.fill('loc');
	await expect.poll(rows).toEqual(['location']);
	await input.fill('zip');
	await expect.poll(rows).toEqual(['Field: "zip"']);
	await userEvent.tab();
	await expect.element(screen.getByRole('button', { name: 'Next' })).toHaveFocus();
	await expect.element(input).toHaveValue('zip');
	await input.click();
	await expect.poll(rows).toEqual(['location', 'name', 'zip']);
	await userEvent.tab();
	// The second Tab reports nothing: keeping "zip" reset the typed text to empty, so the input's
	// "zip" no longer equals it.
	expect(told.mock.calls).toEqual([['zip']]);
});

test('keeps of several values only those that are chosen', async () => {
	const screen = await render(
		<ComboboxWithCustomOption {...shared} multiselect initialValue={['old']} onChange={told} />,
	);
	const input = screen.getByRole('textbox', { name: 'Field' });
	await input.fill('zip');
	await userEvent.keyboard('{Enter}');
	// Each change rebuilds the custom options from the values still chosen, so deselecting "old"
	// also removes its row.
	await screen.getByRole('button', { name: 'Deselect old' }).click();
	await expect.poll(rows).toEqual(['location', 'name', 'zip']);
	expect(told.mock.lastCall?.[0]).toEqual(['zip']);
});

test('shows each value that its owner sets, also when the options no longer list it', async () => {
	const draw = (field: string, fields: string[], options = shared.options) => (
		<>
			<ComboboxWithCustomOption {...shared} options={options} value={field} onChange={told} />
			<ComboboxWithCustomOption
				{...shared}
				aria-label="Fields"
				options={options}
				multiselect
				value={fields}
				onChange={told}
			/>
		</>
	);
	const screen = await render(draw('zip', ['zip', 'name']));
	// Without exact, the name "Field" would match the "Fields" input as well.
	const input = screen.getByRole('textbox', { name: 'Field', exact: true });
	await screen.rerender(draw('city', ['name', 'city']));
	await expect.element(input).toHaveValue('city');
	await screen.rerender(draw('name', ['name', 'city'], [{ value: 'location' }]));
	await expect.element(input).toHaveValue('name');
	await screen.getByRole('textbox', { name: 'Fields' }).click();
	// Order is the listed options, then the custom ones remembered, then values found in neither.
	// "zip" was remembered at the first render and stays, because only a change made by the user
	// replaces that list.
	await expect.poll(rows).toEqual(['location', 'zip', 'name', 'city']);
	await userEvent.keyboard('{ArrowDown}{Enter}');
	expect(told.mock.lastCall?.[0]).toEqual(['name', 'city', 'location']);
});

// Covers a start without a value and one with a listed option, because the typed text has to
// replace either.
test.each(['', 'name'])('keeps what is typed over "%s" when the next click goes elsewhere', async initial => {
	const Example = () => {
		const [value, setValue] = useState(initial);
		const change = (next: string) => {
			told(next);
			setValue(next);
		};
		return (
			<>
				<button type="button">Next</button>
				<ComboboxWithCustomOption {...shared} value={value || null} onChange={change} clearable={false} />
			</>
		);
	};
	const screen = await render(<Example />);
	const input = screen.getByRole('textbox', { name: 'Field' });
	// "zip" matches no option, while "loc" is part of "location" and so gets no row of its own;
	// both must be kept as typed.
	for (const text of ['zip', 'loc']) {
		await input.fill(text);
		await screen.getByRole('button', { name: 'Next' }).click();
		await expect.element(input).toHaveValue(text);
	}
	expect(told.mock.calls).toEqual([['zip'], ['loc']]);

	// Escape gives up the typed text, so leaving the input afterwards must not store "other".
	await input.fill('other');
	await userEvent.keyboard('{Escape}');
	await input.click();
	await screen.getByRole('button', { name: 'Next' }).click();
	await expect.element(input).toHaveValue('loc');
});
