/*
 * Checks in a browser which box is chosen and who hears of a change. `renderGroup` puts three
 * boxes into a form and lets box, group and form write into one list, `told`. The tests then
 * compare that list and the checked inputs with what a click or an arrow key brings about.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { RadioBox } from './radio-box';
import { RadioBoxGroup, type RadioBoxGroupProps } from './radio-box-group';

const chosen = () => [...document.querySelectorAll('input')].filter(input => input.checked).map(input => input.value);

async function renderGroup(props: RadioBoxGroupProps) {
	// Keeps the order of the calls; `form` would turn up here if a change got past the group.
	const told: string[] = [];
	const screen = await render(
		<form onChange={() => told.push('form')}>
			<RadioBoxGroup {...props} onChange={({ target }) => told.push(`group ${target.value}`)}>
				<RadioBox value="a" default onChange={() => told.push('box')}>
					A
				</RadioBox>
				<RadioBox value="b" onChange={() => told.push('box')}>
					B
				</RadioBox>
				<RadioBox value="c" disabled onChange={() => told.push('box')}>
					C
				</RadioBox>
			</RadioBoxGroup>
		</form>,
	);
	return { screen, told };
}

test('shows the default box until another one is chosen', async () => {
	const { screen, told } = await renderGroup({});
	expect(chosen()).toEqual(['a']);
	await screen.getByText('B').click();
	await expect.poll(chosen).toEqual(['b']);
	// The pointer is still on it.
	await expect
		.poll(() => getComputedStyle(screen.getByText('B').element()).boxShadow)
		.toBe('rgb(0, 163, 92) 0px 0px 0px 3px');
	await screen.getByText('C').click({ force: true });
	// The click has moved the focus to C without choosing it, so the arrow goes on from there and
	// wraps round to A.
	await userEvent.keyboard('{ArrowRight}');
	await expect.poll(chosen).toEqual(['a']);
	expect(told).toEqual(['box', 'group b', 'box', 'group a']);
	expect(screen.getByRole('group').element().hasAttribute('aria-label')).toBe(false);
});

test('or the one that its owner says', async () => {
	const { screen, told } = await renderGroup({ value: 'b', name: 'Letter' });
	await screen.getByText('A').click();
	await expect.poll(() => told).toEqual(['box', 'group a']);
	// The owner never passes a new `value`, so the report of `a` changes nothing on the page.
	expect(chosen()).toEqual(['b']);
	await expect.element(screen.getByRole('group', { name: 'Letter' })).toBeVisible();
});
