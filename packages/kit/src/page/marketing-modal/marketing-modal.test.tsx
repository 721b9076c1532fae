/*
 * Checks that each way out of the dialog calls its own handler, and that the shape is drawn only
 * behind a centred graphic.
 */
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { MarketingModal } from './marketing-modal';

test('tells which way the user takes', async () => {
	const told: string[] = [];
	const screen = await render(
		<MarketingModal
			open
			title="Welcome"
			graphic={<img alt="" className="own" />}
			buttonText="Start"
			onButtonClick={() => told.push('button')}
			linkText="More"
			onLinkClick={() => told.push('link')}
			onClose={() => told.push('close')}
		/>,
	);
	await expect.element(screen.getByRole('dialog', { name: 'Welcome' })).toBeVisible();
	await screen.getByRole('button', { name: 'Start' }).click();
	await screen.getByRole('button', { name: 'More' }).click();
	await userEvent.keyboard('{Escape}');
	await screen.getByRole('button', { name: 'Close modal' }).click();
	// Escape and the close button both count as closing. The dialog stays up in between because
	// its open prop never changes, so one rendering is enough for all four steps.
	expect(told).toEqual(['button', 'link', 'close', 'close']);
	expect(document.querySelector('img')?.classList).toContain('own');
});

test.each([
	['center', true, 1],
	['center', false, 0],
	['fill', true, 0],
] as const)(
	'with the graphic style "%s" and a shape asked for (%s) it draws %i',
	async (graphicStyle, showBlob, count) => {
		const props = {
			open: true,
			title: 'Welcome',
			buttonText: 'Start',
			graphic: <img alt="" />,
			graphicStyle,
			showBlob,
		};
		const screen = await render(<MarketingModal {...props} />);
		// The picture is awaited first, as a count of 0 would also be met before the dialog has
		// been drawn.
		await vi.waitFor(() => expect(document.querySelector('img')).toBeTruthy());
		expect(screen.getByTestId('svg-blob').elements()).toHaveLength(count);
	},
);
