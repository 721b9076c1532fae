/*
 * Checks in a real browser what depends on layout and focus: the room around the dismiss button,
 * where the focus goes after dismissal, and the fixed size of a picture.
 */
import { useState } from 'react';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Banner } from './banner';

test('a dismissible banner reports the click and stays, with room for the button', async () => {
	const onClose = vi.fn();
	const screen = await render(
		<Banner dismissible onClose={onClose} data-testid="hint">
			Message
		</Banner>,
	);
	await screen.getByRole('button', { name: 'Close Message' }).click();
	expect(onClose.mock.lastCall?.[0].type).toBe('click');
	// `onClose` changes nothing here, so the banner is still there to be measured after the click.
	const banner = screen.getByTestId('hint').element().getBoundingClientRect();
	const button = screen.getByRole('button').element().getBoundingClientRect();
	const text = screen.getByText('Message').element().getBoundingClientRect();
	expect([button.width, button.height]).toEqual([24, 24]);
	// The button is positioned out of the flow, so only padding and margins keep the text away
	// from it.
	expect(button.left - text.right).toBeGreaterThan(0);
	// The button's offset of 8 counts from inside the border, which adds 1.
	expect(banner.right - button.right).toBe(9);
});

test('whoever dismisses a banner goes on with what follows it', async () => {
	function Page() {
		const [isShown, setIsShown] = useState(true);
		return (
			<>
				<button type="button">Before</button>
				{isShown && <Banner dismissible onClose={() => setIsShown(false)} />}
				<button type="button">Next</button>
			</>
		);
	}
	const screen = await render(<Page />);
	// The focus moves on only if the button has it at the moment it is removed, so it is focused
	// first and pressed by key.
	(screen.getByRole('button', { name: 'Close Message' }).element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByText('Next')).toHaveFocus();
});

test('a picture takes the place of the glyph, in one size', async () => {
	const { container } = await render(
		<Banner variant="danger" image={<img className="own" alt="Leaf" src="data:," />} />,
	);
	expect(container.querySelector('svg')).toBeNull();
	const image = container.querySelector('img');
	// The class of the banner replaces the picture's own, which is why "own" is gone. It also sets
	// the size, whatever the source holds.
	expect([image?.offsetWidth, image?.offsetHeight, image?.classList.contains('own')]).toEqual([32, 32, false]);
});
