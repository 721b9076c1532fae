/*
 * Checks what a reader of the page gets from the logos: the colour that is really painted, and the
 * attributes that assistive technology relies on.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Logo } from './logo';
import { PlotwellLogoMark } from './product-mark';

/** The colour in the middle of an element, as it is painted. */
async function colorOf(element: Element) {
	// The screenshot arrives as base64 and is drawn on a canvas, because only there can a pixel be
	// read. The slice drops the alpha value.
	const picture = await page.screenshot({ element, save: false });
	const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${picture}`)).blob());
	const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
	context?.drawImage(image, 0, 0);
	return [...(context?.getImageData(image.width / 2, image.height / 2, 1, 1).data ?? [])].slice(0, 3);
}

// The view box shows only a part of the first column, whose gradient shares its id with the hidden
// mark. The expected colour is that column's flat one, #2F9FC5.
test('a mark after a hidden one is painted all the same', async () => {
	const screen = await render(
		<>
			<div style={{ display: 'none' }}>
				<PlotwellLogoMark />
			</div>
			<PlotwellLogoMark size={100} viewBox="13 3 3 3" aria-label="Shown" />
		</>,
	);
	expect(await colorOf(screen.getByRole('img', { name: 'Shown' }).element())).toEqual([0x2f, 0x9f, 0xc5]);
});

test('is decoration for any role but "img"', async () => {
	const screen = await render(<Logo role="button" data-testid="logo" />);
	const logo = screen.getByTestId('logo').element();
	expect([logo.getAttribute('role'), logo.getAttribute('aria-hidden'), logo.getAttribute('aria-label')]).toEqual([
		'presentation',
		'true',
		null,
	]);
	await screen.rerender(<Logo />);
	await expect.element(screen.getByRole('img', { name: 'VeltoDB Logo' })).toBeVisible();
});
