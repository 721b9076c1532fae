/*
 * Measures the sidebar on the page while its handle is moved by made-up pointer events or by the
 * keyboard. One helper draws it and gives the tests the handle, the present width and a way to
 * send events.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ResizableSidebar, type ResizableSidebarProps } from './resizable-sidebar';

async function draw(props: ResizableSidebarProps = {}) {
	const screen = await render(<ResizableSidebar data-testid="panel" {...props} />);
	const panel = screen.getByTestId('panel').element();
	const handle = screen.getByRole('slider', { name: 'sidebar' }).element() as HTMLElement;
	const send = (type: string, clientX: number) =>
		handle.dispatchEvent(
			new PointerEvent(type, { pointerId: 1, isPrimary: true, button: 0, clientX, bubbles: true, cancelable: true }),
		);
	return { width: () => panel.getBoundingClientRect().width, handle, send };
}

test('the edge follows the mouse within its limits', async () => {
	const { width, handle, send } = await draw();
	// The browser throws when asked to capture a pointer that isn't active, and pointer 1 exists
	// only in these events.
	handle.setPointerCapture = () => {};
	expect(width()).toBe(300);
	send('pointerdown', 299);
	// Each move counts from the press at 299 with a width of 300, so 349 gives 350. 1000 would
	// give 1001 and 10 would give 11, which are held to 600 and 210. Overshooting leaves nothing
	// behind: 259 gives 260.
	for (const [position, expected] of [
		[349, 350],
		[1000, 600],
		[10, 210],
		[259, 260],
	] as const) {
		send('pointermove', position);
		await expect.poll(width).toBe(expected);
	}
	send('lostpointercapture', 259);
	send('pointermove', 400);
	await new Promise(requestAnimationFrame);
	expect(width()).toBe(260);
});

test('the arrow keys move it, too', async () => {
	const { width, handle } = await draw({ initialWidth: 100 });
	expect(width()).toBe(210);
	handle.focus();
	// The state is still 100, but the range input holds it at its minimum of 210, so two steps end
	// at 212.
	await userEvent.keyboard('{ArrowRight}{ArrowRight}');
	await expect.poll(width).toBe(212);
});

test('a least width above the greatest one holds', async () => {
	const { width, handle } = await draw({ minWidth: 700 });
	handle.focus();
	// Both limits are 700 here, which leaves the slider no other value to go to.
	await userEvent.keyboard('{ArrowRight}{PageDown}');
	expect(width()).toBe(700);
});
