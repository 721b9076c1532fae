/*
 * Runs the cue in a real browser and checks its placement, focus, keys and the order of its
 * callbacks. `Example` holds the open state and writes each call of the cue into `told`, which the
 * tests compare as one string through `names`. The list is emptied before each test, but not
 * between two renders inside one.
 */
import { useRef, useState } from 'react';
import { beforeEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GuideCue, type GuideCueProps } from './guide-cue';

/**
 * The time is kept for the tour test, which measures the gap between closing and going on.
 */
let told: [what: string, when: number][];
beforeEach(() => {
	told = [];
});
const tell = (what: string) => told.push([what, performance.now()]);
const names = () => told.map(([what]) => what).join();

function Example({ isOpen = true, ...props }: Partial<GuideCueProps> & { isOpen?: boolean }) {
	const [open, setOpen] = useState(isOpen);
	const target = useRef<HTMLButtonElement>(null);
	return (
		<>
			<GuideCue
				open={open}
				setOpen={next => {
					// Only what the cue itself asks for is noted; the target's button calls
					// `setOpen` directly and leaves no entry.
					tell(`open ${next}`);
					setOpen(next);
				}}
				refEl={target}
				numberOfSteps={1}
				title="New"
				tooltipAlign="bottom"
				onPrimaryButtonClick={() => tell('primary')}
				onDismiss={() => tell('dismiss')}
				data-cueid="hints"
				{...props}
			>
				Hints for slow queries
			</GuideCue>
			<button ref={target} type="button" style={{ margin: '0 200px' }} onClick={() => setOpen(!open)}>
				Target
			</button>
			<input aria-label="Elsewhere" />
		</>
	);
}

test('alone it says its piece beside the element, and is done with one button', async () => {
	const screen = await render(<Example />);
	const dialog = screen.getByRole('dialog', { name: 'New' });
	await expect.element(dialog).toHaveAttribute('data-cueid', 'hints');
	const button = screen.getByRole('button', { name: 'Got it' });
	await expect.element(button).toHaveFocus();
	const target = screen.getByText('Target').element().getBoundingClientRect();
	const { left, right, top } = dialog.element().getBoundingClientRect();
	// The centres are compared with some room for rounding to whole pixels.
	expect(Math.abs((left + right) / 2 - (target.left + target.right) / 2)).toBeLessThan(2);
	expect(top).toBeGreaterThan(target.bottom);
	expect(screen.getByRole('button', { name: 'Close Tooltip' }).elements()).toEqual([]);
	await button.click();
	// The button closes first and tells `primary` afterwards, hence the polling.
	await expect.poll(names).toBe('open false,primary');
	await expect.element(dialog).not.toBeInTheDocument();
});

test('Escape counts as the button, or for a tour as leaving it', async () => {
	const screen = await render(<Example />);
	await expect.element(screen.getByRole('dialog')).toBeVisible();
	await userEvent.keyboard('{Escape}');
	// With Escape the order is the reverse of a click on the button: `primary` comes before the
	// closing, and both are there without polling.
	expect(names()).toBe('primary,open false');
	await screen.unmount();
	await render(<Example numberOfSteps={2} />);
	await expect.element(screen.getByRole('dialog')).toBeVisible();
	await userEvent.keyboard('{Escape}');
	// The first two entries are still those of the cue before; the tour adds `dismiss` in place of
	// `primary`.
	expect(names()).toBe('primary,open false,dismiss,open false');
});

test('a step of a tour tells where it stands, and goes on once it has closed', async () => {
	const screen = await render(<Example numberOfSteps={3} currentStep={2} />);
	await expect.element(screen.getByText('2 of 3')).toBeVisible();
	await screen.getByRole('button', { name: 'Next' }).click();
	await expect.poll(names).toBe('open false,primary');
	// The first entry is the closing, the second the primary callback, which has to wait for more
	// than 390 ms after it.
	expect(told[1][1] - told[0][1]).toBeGreaterThan(390);
	// The cue is closed by now, so the target's toggle opens it again for the close button to be
	// tried.
	await screen.getByText('Target').click();
	await screen.getByRole('button', { name: 'Close Tooltip' }).click();
	await expect.poll(names).toBe('open false,primary,open false,dismiss');
});

test('closed at once, a step never shows its dialog', async () => {
	const screen = await render(<Example numberOfSteps={2} isOpen={false} />);
	const target = screen.getByText('Target');
	await target.click();
	// The second click closes the cue again before its dialog has shown. The wait that follows
	// gives a late dialog the time to appear, so that the check can't pass too early.
	await target.click();
	await new Promise(resolve => setTimeout(resolve, 500));
	expect(screen.getByRole('dialog').elements()).toEqual([]);
});

test('keeps the keyboard until the user clicks elsewhere, and waits while it is hidden', async () => {
	const screen = await render(<Example />);
	await expect.element(screen.getByRole('button', { name: 'Got it' })).toHaveFocus();
	// The cue has a single button, so Tab comes back to it instead of moving on to the target or
	// the input.
	await userEvent.tab();
	await expect.element(screen.getByRole('button', { name: 'Got it' })).toHaveFocus();
	await screen.getByLabelText('Elsewhere').click();
	await userEvent.keyboard('a');
	await expect.element(screen.getByLabelText('Elsewhere')).toHaveValue('a');

	const style = document.createElement('style');
	style.textContent = '.out-of-sight { display: none !important }';
	document.head.append(style);
	// The new key mounts a fresh cue. The input that had the focus goes with the old one, which
	// leaves the focus on the body unless the hidden cue takes it.
	await screen.rerender(<Example key="hidden" tooltipClassName="out-of-sight" />);
	await new Promise(resolve => setTimeout(resolve, 300));
	expect(document.activeElement).toBe(document.body);
	// The same key keeps this cue mounted: it is the waiting one that must take the focus once it
	// can be seen.
	await screen.rerender(<Example key="hidden" />);
	await expect.element(screen.getByRole('button', { name: 'Got it' })).toHaveFocus();
	style.remove();
});
