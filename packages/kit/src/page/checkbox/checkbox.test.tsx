/*
 * Checks a checkbox in a browser: what value it shows after clicks, what it reports, and how far
 * the clicks travel. The table runs one scenario over four sets of props; the second test uses
 * Tab, Space and the label.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Checkbox, type CheckboxProps } from './checkbox';

// The number in around counts clicks that reach the parent: two clicks give 2, except in the mixed
// state, where the checkbox stops them. With an owner's value of true each click reports false and
// is then put back.
test.each<[string, CheckboxProps, { checked: (string | null)[]; changes: boolean[]; around: number }]>([
	['keeps its own value', {}, { checked: ['false', 'true', 'false'], changes: [true, false], around: 2 }],
	['or its owner’s', { checked: true }, { checked: ['true', 'true', 'true'], changes: [false, false], around: 2 }],
	['or none while disabled', { disabled: true }, { checked: ['false', 'false', 'false'], changes: [], around: 2 }],
	[
		'tells once of a click in the mixed state',
		{ indeterminate: true },
		{ checked: ['mixed', 'mixed', 'mixed'], changes: [true, false], around: 0 },
	],
])('%s', async (_, props, expected) => {
	const changes: boolean[] = [];
	const around = vi.fn();
	const screen = await render(
		// biome-ignore lint/a11y: stands for a clickable row
		<div onClick={around}>
			<Checkbox label="All" {...props} onChange={event => changes.push(event.target.checked)} />
		</div>,
	);
	const input = screen.getByRole('checkbox', { name: 'All', exact: true }).element() as HTMLInputElement;
	const checked = [input.ariaChecked];
	for (const _click of [1, 2]) {
		input.click();
		// The browser clears indeterminate on a click, so this waits until the component has
		// restored it.
		await vi.waitFor(() => expect(input.indeterminate).toBe(props.indeterminate ?? false));
		checked.push(input.ariaChecked);
	}
	expect({ checked, changes, around: around.mock.calls.length }).toEqual(expected);
});

test('is reached and checked by key and by its label', async () => {
	const screen = await render(<Checkbox label="All" description="Every one" name="all" />);
	const input = screen.getByRole('checkbox');
	await userEvent.tab();
	await userEvent.keyboard(' ');
	await expect.element(input).toBeChecked();
	await screen.getByText('All').click();
	await expect.element(input).not.toBeChecked();
	// Nothing passes bold here: the description turns it on.
	expect(getComputedStyle(screen.getByText('All').element()).fontWeight).toBe('700');
});
