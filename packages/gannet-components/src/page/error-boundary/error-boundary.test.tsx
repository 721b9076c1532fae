/*
 * Tests what the boundary shows, whom it tells, and the ways out of a failure: a new `key`, a new
 * `subject` or the button. The children fail on demand, through a prop or a variable that the test
 * changes between draws.
 */
import { setBootRecord } from '@gannet/desktop-runtime';
import { beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { ErrorBoundary } from './error-boundary';

// React logs the errors that boundaries catch, which would fill the output of tests that fail on
// purpose.
beforeEach(() => {
	vi.spyOn(console, 'error').mockImplementation(() => {});
});

function Part({ isBroken }: { isBroken: boolean }) {
	if (isBroken) throw new Error('Out of order');
	return 'Works';
}

test('a failure stays inside, is reported once, and is over with a new key', async () => {
	const onError = vi.fn();
	const draw = (isBroken: boolean, key: string) => (
		<>
			<p>Rest</p>
			<ErrorBoundary key={key} displayName="Sidebar" className="narrow" onError={onError}>
				<Part isBroken={isBroken} />
			</ErrorBoundary>
		</>
	);
	const screen = await render(draw(true, 'first'));
	await expect.element(screen.getByText('Rest')).toBeVisible();
	await expect.element(screen.getByRole('alert')).toHaveTextContent(/Sidebar.*Out of order/);
	await expect.element(screen.getByRole('alert')).toHaveClass('narrow');
	expect(onError).toHaveBeenCalledOnce();
	expect(onError.mock.calls[0]).toMatchObject([{ message: 'Out of order' }, { componentStack: expect.any(String) }]);

	// The child would work now, but with the same key and subject the boundary keeps its error and
	// doesn't try.
	await screen.rerender(draw(false, 'first'));
	await expect.element(screen.getByRole('alert')).toBeVisible();
	await screen.rerender(draw(false, 'second'));
	await expect.element(screen.getByText('Works')).toBeVisible();
});

test('the user tries again, and goes on where the failure stood', async () => {
	// Given to the outer boundary only: the inner one has none of its own and must find this
	// through the context.
	const onError = vi.fn();
	let isBroken = true;
	const Flaky = () => <Part isBroken={isBroken} />;
	const screen = await render(
		<section tabIndex={-1} aria-label="Place">
			<ErrorBoundary onError={onError}>
				<ErrorBoundary>
					<Flaky />
				</ErrorBoundary>
			</ErrorBoundary>
		</section>,
	);
	const button = screen.getByRole('button', { name: 'Try again' });
	await button.click();
	// Reaches the button only if the focus came back to it after the click had failed again.
	await userEvent.keyboard('{Enter}');
	await expect.element(button).toHaveFocus();
	// One failure from the first draw, one from the click and one from Enter.
	expect(onError).toHaveBeenCalledTimes(3);
	isBroken = false;
	await userEvent.keyboard('{Enter}');
	await expect.element(screen.getByRole('region', { name: 'Place' })).toHaveTextContent('Works');
	// The button is gone for good, so the focus goes to the nearest element around it with a
	// `tabindex`, here the section.
	await expect.element(screen.getByRole('region', { name: 'Place' })).toHaveFocus();
});

test('another subject is tried by itself', async () => {
	const onError = vi.fn();
	const draw = (subject: string) => (
		<ErrorBoundary subject={subject} onError={onError}>
			<Part isBroken={subject.startsWith('bad')} />
		</ErrorBoundary>
	);
	const screen = await render(draw('good'));
	// From `bad` to `bad too` the boundary tries again and fails again. That makes three reports
	// in all, as `good` gives none.
	for (const subject of ['bad', 'bad too', 'good', 'bad']) {
		await screen.rerender(draw(subject));
		const text = subject === 'good' ? 'Works' : "This part of the window can't be shown.";
		await expect.element(screen.getByText(text)).toBeVisible();
	}
	expect(onError).toHaveBeenCalledTimes(3);
});

// Nothing here sets the boot record back, so a test placed after this one would run without
// boundaries too.
test('it lets failures through when the environment says so', async () => {
	setBootRecord({
		application: { name: 'Gannet', version: '1.0.0', storagePath: '' },
		preferences: {},
		environment: { GANNET_DISABLE_ERROR_BOUNDARY: 'true' },
	});
	const broken = (
		<ErrorBoundary>
			<Part isBroken />
		</ErrorBoundary>
	);
	await expect(render(broken)).rejects.toThrow('Out of order');
});
