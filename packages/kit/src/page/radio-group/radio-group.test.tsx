/*
 * Checks which button a group shows as chosen when the group, its owner or the buttons themselves
 * decide, and what it reports. `Example` marks two buttons as `default` and has a line between
 * them, so the starting value and the numbering of ids are tested as well.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Radio } from './radio';
import { RadioGroup, type RadioGroupProps } from './radio-group';

const chosen = () => [...document.querySelectorAll('input')].filter(input => input.checked).map(input => input.value);

const Example = (props: RadioGroupProps) => (
	<RadioGroup {...props}>
		<Radio value="a" default>
			A
		</Radio>
		<hr />
		<Radio value="b" default>
			B
		</Radio>
		<Radio value="c" disabled description="Not now">
			C
		</Radio>
	</RadioGroup>
);

test('keeps its own value, and leaves it alone when a disabled button is clicked', async () => {
	const changes: string[] = [];
	const screen = await render(<Example name="letter" onChange={event => changes.push(event.target.value)} />);
	// Both A and B are `default`; the last one wins.
	expect(chosen()).toEqual(['b']);
	await screen.getByText('A').click();
	await expect.poll(chosen).toEqual(['a']);
	await userEvent.keyboard('{ArrowDown}');
	await screen.getByText('C').click({ force: true });
	await expect.poll(chosen).toEqual(['b']);
	// The click on the disabled C is missing here, since it is never reported.
	expect(changes).toEqual(['a', 'b']);
	// The index counts every child, so the line between A and B takes 1 and B gets `letter-2`.
	expect([...document.querySelectorAll('input')].map(({ id, name }) => `${id} ${name}`)).toEqual([
		'letter-0 letter',
		'letter-2 letter',
		'letter-3 letter',
	]);
	await expect.element(screen.getByRole('group', { name: 'letter' })).toBeVisible();
	await expect.element(screen.getByRole('radio', { name: 'C' })).toHaveAccessibleDescription('Not now');
});

test('or shows that of its owner, or of the buttons', async () => {
	const onChange = vi.fn();
	const screen = await render(<Example value="a" onChange={onChange} />);
	await screen.getByText('B').click();
	await expect.poll(chosen).toEqual(['a']);
	expect(onChange).toHaveBeenCalledOnce();
	await screen.rerender(
		<RadioGroup>
			<Radio value="a" checked={false}>
				A
			</Radio>
			<Radio value="b" checked>
				B
			</Radio>
		</RadioGroup>,
	);
	// There is no `value` any more, but `checked` on the buttons also makes the group a controlled
	// one.
	expect(chosen()).toEqual(['b']);
});
