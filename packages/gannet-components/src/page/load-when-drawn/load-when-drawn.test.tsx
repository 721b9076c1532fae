/*
 * Checks that a component made by `loadWhenDrawn` stays empty until its code is there, shares that
 * code between its instances, and hands a failed load to the nearest error boundary.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ErrorBoundary } from '../error-boundary/error-boundary';
import { loadWhenDrawn } from './load-when-drawn';

const Greeting = ({ name }: { name: string }) => `Hello ${name}`;

test('the code is loaded once, and nothing is drawn before', async () => {
	// Replaced by the promise's own `resolve` when `load` is called, which lets the test decide
	// when loading ends.
	let finish = (_: typeof Greeting) => {};
	const load = vi.fn(() => new Promise<typeof Greeting>(resolve => (finish = resolve)));
	const Late = loadWhenDrawn(load);
	const screen = await render(<Late name="Ann" />);
	expect(screen.container).toBeEmptyDOMElement();
	finish(Greeting);
	await expect.element(screen.getByText('Hello Ann')).toBeVisible();

	const second = await render(<Late name="Bob" />);
	// Needs no waiting: the second instance finds the code already there at its first render.
	expect(second.container).toHaveTextContent('Hello Bob');
	expect(load).toHaveBeenCalledOnce();
});

test('code that could not be loaded is an error of the part that needs it, and is tried again', async () => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
	// Only the first call fails; the next one gives the component.
	const load = vi.fn(async () => Greeting).mockRejectedValueOnce(new Error('No such file'));
	const Late = loadWhenDrawn(load);
	// Another key mounts a new boundary and a new `Late`. A failure isn't remembered, so the new
	// one calls `load` again.
	const draw = (key: string) => (
		<ErrorBoundary key={key}>
			<Late name="Ann" />
		</ErrorBoundary>
	);
	const screen = await render(draw('first'));
	await expect.element(screen.getByRole('alert')).toHaveTextContent('No such file');
	await screen.rerender(draw('second'));
	await expect.element(screen.getByText('Hello Ann')).toBeVisible();
});
