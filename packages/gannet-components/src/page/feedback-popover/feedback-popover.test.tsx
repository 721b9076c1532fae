/*
 * Runs the same typing through each way to end the popover, and checks that the text arrives
 * exactly once.
 */
import { useRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { FeedbackPopover } from './feedback-popover';

/**
 * Shared by all the cases, so each clears it first.
 */
const submitted = vi.fn();

function Example() {
	const button = useRef<HTMLButtonElement>(null);
	const [open, setOpen] = useState(false);
	return (
		<>
			<button type="button" ref={button} onClick={() => setOpen(true)}>
				Rate
			</button>
			<p style={{ marginTop: 300 }}>Elsewhere</p>
			<FeedbackPopover
				label="What was wrong?"
				refEl={button}
				open={open}
				setOpen={setOpen}
				onSubmitFeedback={submitted}
			/>
		</>
	);
}

// The last column is the text expected: submitting gives what was typed, while leaving by Escape
// or a click elsewhere gives an empty one.
test.each<[string, (screen: Awaited<ReturnType<typeof render>>) => Promise<void>, string]>([
	['its button', screen => screen.getByRole('button', { name: 'Submit' }).click(), 'a\nb'],
	['Enter', () => userEvent.keyboard('{Enter}'), 'a\nb'],
	['Escape', () => userEvent.keyboard('{Escape}'), ''],
	['a click elsewhere', screen => screen.getByText('Elsewhere').click(), ''],
])('ended by %s it tells its text once', async (_, end, text) => {
	submitted.mockClear();
	const screen = await render(<Example />);
	await screen.getByRole('button', { name: 'Rate' }).click();
	await screen.getByRole('textbox', { name: 'What was wrong?' }).click();
	// Enter with Shift breaks the line and doesn't submit, hence `a\nb`.
	await userEvent.keyboard('a{Shift>}{Enter}{/Shift}b');
	expect(submitted).not.toHaveBeenCalled();
	await end(screen);
	await expect.poll(() => submitted.mock.calls).toEqual([[text]]);
	// The poll ends at the first call; this leaves time for a second one, such as from the popover
	// losing the focus.
	await new Promise(resolve => setTimeout(resolve, 50));
	expect(submitted).toHaveBeenCalledOnce();
});
