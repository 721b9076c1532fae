/*
 * Checks `Chip` in a browser: what its dismiss button is called and when it answers, and how a
 * long label is cut and revealed.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Chip, type ChipProps } from './chip';

test.each<[string, Partial<ChipProps>]>([
	['Deselect apples', {}],
	['Deselect', { label: <b>apples</b> }],
	['Take away', { dismissButtonAriaLabel: 'Take away' }],
])('its button is called "%s"', async (name, props) => {
	const onDismiss = vi.fn();
	const screen = await render(<Chip label="apples" onDismiss={onDismiss} {...props} />);
	const button = screen.getByRole('button', { name, exact: true });
	await button.click();
	expect(onDismiss).toHaveBeenCalledOnce();
	await screen.rerender(<Chip label="apples" onDismiss={onDismiss} {...props} disabled />);
	// `force` skips the wait for an enabled button, which would time out here; the count must stay
	// at the one earlier call.
	await button.click({ force: true });
	expect(onDismiss).toHaveBeenCalledOnce();
});

test('a label that is too long shows itself whole to pointer and keyboard', async () => {
	// The limit counts characters, not UTF-16 units: five letters, a space and the emoji make 7,
	// though the emoji takes two units.
	const screen = await render(<Chip label="naïve 👩 people" chipCharacterLimit={7} disabled />);
	await expect.element(screen.container).toHaveTextContent('naïve 👩…');
	await userEvent.keyboard('{Tab}');
	await expect.element(screen.getByRole('tooltip')).toHaveTextContent('naïve 👩 people');
	await screen.rerender(<Chip label="naïve 👩 people" chipCharacterLimit={7} chipTruncationLocation="none" />);
	await expect.element(screen.container).toHaveTextContent(/^naïve 👩 people$/);
});
