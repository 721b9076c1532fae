/*
 * Checks in a real browser that the keyboard alone reaches the mark and brings up its explanation.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { InfoSprinkle } from './info-sprinkle';

test('explains itself to whoever reaches it', async () => {
	const screen = await render(
		<InfoSprinkle align="right" triggerProps={{ 'aria-label': 'About reading', className: 'own' }}>
			Which of the members may answer
		</InfoSprinkle>,
	);
	// Finding the button by this name also proves that the caller's label replaces the default
	// "more info".
	const mark = screen.getByRole('button', { name: 'About reading' });
	await userEvent.tab();
	await expect.element(mark).toHaveAccessibleDescription('Which of the members may answer');
	expect(mark.element().classList).toContain('own');
	// The focus ring is drawn as a box shadow, so "none" would mean that it is missing.
	expect(getComputedStyle(mark.element()).boxShadow).not.toBe('none');
});
