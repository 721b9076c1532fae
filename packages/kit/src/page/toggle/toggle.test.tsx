/*
 * Checks in a real browser that the toggle reports clicks without changing itself, and that it
 * follows its owner's `checked`.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { Label } from '../typography/typography';
import { Toggle } from './toggle';

test('asks its owner for the other state', async () => {
	const onChange = vi.fn();
	const Example = ({ checked = false, disabled = false }) => (
		<>
			<Label htmlFor="preview">Preview</Label>
			<Toggle id="preview" checked={checked} disabled={disabled} onChange={isOn => onChange(isOn)} />
		</>
	);
	const screen = await render(<Example />);
	const toggle = screen.getByRole('switch', { name: 'Preview' });
	// The knob is the first span inside the button.
	const knobLeft = () => toggle.element().querySelector('span')?.getBoundingClientRect().left ?? 0;
	const left = knobLeft();
	await toggle.click();
	await expect.element(toggle).not.toBeChecked();
	await screen.rerender(<Example checked />);
	await expect.element(toggle).toBeChecked();
	// The default size moves its knob by 24px. The position is polled because the move is
	// animated.
	await expect.poll(knobLeft).toBe(left + 24);
	await toggle.click();
	expect(onChange.mock.calls.flat()).toEqual([true, false]);
	await screen.rerender(<Example checked disabled />);
	// Forcing skips the wait for an enabled button, so the click is really tried.
	await toggle.click({ force: true });
	expect(onChange).toHaveBeenCalledTimes(2);
});
