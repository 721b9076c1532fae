/*
 * Runs the toasts in a real browser and reads what is shown from the document. Most tests render
 * GannetComponentsProvider, then open and close toasts by id through the module's functions. Where
 * time matters, only `setTimeout` and `clearTimeout` are faked, so that animation frames still
 * come; the real ones return before anything is polled.
 */
import { useEffect } from 'react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Modal } from '../modals/modal';
import { GannetComponentsProvider } from '../provider/provider';
import { closeOnceRead } from './close-once-read';
import { tellOfUnreadable } from './tell-of-unreadable';
import { ToastBody } from './toast-body';
import { toastRegionId } from './toast-region';
import { closeToast, openToast } from './toasts';

// The test of Enter ends with faked timers, and one that fails midway may leave them behind as
// well.
afterEach(() => {
	vi.useRealTimers();
});

/**
 * In the order of the document, where the tests expect the newest toast first.
 */
const titles = () => Array.from(document.querySelectorAll('[data-testid=toast-title]'), title => title.textContent);

// The second opening comes at 4000 of the first 5000 ms. At 8999 ms the first time would be long
// over, so a toast that is still there proves that its time began anew; it ends at 9000.
test('a toast opened again shows its new content for the whole of its new time', async () => {
	await render(<GannetComponentsProvider />);
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	const onClose = vi.fn();
	openToast('copied', { title: 'Copied', timeout: 5000, onClose });
	vi.advanceTimersByTime(4000);
	openToast('copied', { title: 'Copied again', timeout: 5000, onClose });
	openToast('stays', { title: 'Stays' });
	vi.advanceTimersByTime(4999);
	// Waiting any other way would move the time on.
	await new Promise(requestAnimationFrame);
	await new Promise(requestAnimationFrame);
	expect(titles()).toEqual(['Stays', 'Copied again']);
	vi.advanceTimersByTime(1);
	// `vi.waitFor` moves faked time on while it polls, which could close toasts by itself.
	vi.useRealTimers();
	await vi.waitFor(() => expect(titles()).toEqual(['Stays']));
	// Neither being opened again nor running out of time counts as a dismissal. Closing an unknown
	// id, as below, must pass without an error.
	expect(onClose).not.toHaveBeenCalled();
	closeToast('unknown');
	closeToast('stays');
	await vi.waitFor(() => expect(titles()).toEqual([]));
});

// Traces the count that `told` keeps: 1 is more than 0 and is told, 1 again is not, 2 is. A
// failure leaves the count alone and is told each time. The map lives as long as its module, so a
// further test in here needs another kind than `queries`.
test('each damaged file among the saved ones is told once, and a folder that can’t be read each time', async () => {
	await render(<GannetComponentsProvider />);
	const find = vi.fn().mockResolvedValue({ count: 1, folder: '/queries' });
	// Closes the old toast first, so that a title found afterwards can only come from the new
	// call. The frame gives a toast time to appear, as its absence can't be waited for.
	const tellAgain = async () => {
		closeToast('unreadable-queries');
		await vi.waitFor(() => expect(titles()).toEqual([]));
		await tellOfUnreadable(['query', 'queries'], find);
		await new Promise(requestAnimationFrame);
		return titles();
	};
	await tellOfUnreadable(['query', 'queries'], find);
	await vi.waitFor(() => expect(titles()).toEqual(['A saved query can’t be read']));
	expect(await tellAgain()).toEqual([]);
	find.mockResolvedValue({ count: 2, folder: '/queries' });
	expect(await tellAgain()).toEqual(['2 saved queries can’t be read']);
	find.mockRejectedValue(new Error('No permission'));
	for (const _ of [1, 2]) expect(await tellAgain()).toEqual(['The saved queries can’t be read']);
	closeToast('unreadable-queries');
});

// The warning is there for contrast: it has to outlast the click that closes the success.
test('a success that has been read goes with the next click, which does what it does anyway', async () => {
	const click = vi.fn();
	const screen = await render(
		<GannetComponentsProvider>
			<button type="button" onClick={click}>
				Work
			</button>
		</GannetComponentsProvider>,
	);
	await screen.getByRole('button', { name: 'Work' }).click();
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	openToast('failure', { title: 'Failed', variant: 'warning' });
	openToast('done', { title: 'Done', variant: 'success' });
	const press = (element: Element) => element.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
	// The press comes after the time has passed. The one at 5000 ms is too early, and `blur` then
	// stops the clock, so the next 10,000 ms count for nothing. `focus` starts the 6000 ms anew:
	// the press at 5999 still closes nothing, and 1 ms later the listeners are in place.
	const pass = (time: number) => {
		vi.advanceTimersByTime(time);
		press(document.body);
	};
	pass(5000);
	window.dispatchEvent(new Event('blur'));
	pass(10_000);
	window.dispatchEvent(new Event('focus'));
	pass(5999);
	vi.advanceTimersByTime(1);
	vi.useRealTimers();
	await vi.waitFor(() => expect(titles()).toEqual(['Done', 'Failed']));
	// A press inside the region of the toasts is passed over, even after the reading time.
	press(screen.getByTestId('toast-done').element());
	expect(screen.getByTestId('toast-done').element()).toBeVisible();
	await screen.getByRole('button', { name: 'Work' }).click();
	await vi.waitFor(() => expect(titles()).toEqual(['Failed']));
	// Once before the toasts and once with the press that closed one: closing doesn't swallow the
	// click.
	expect(click).toHaveBeenCalledTimes(2);
	closeToast('failure');
});

// No provider is needed: a button with the region's id is enough for closeOnceRead to take it for
// the toasts.
test('a success that has been read also goes with Enter, but not with one among the toasts or with another key', async () => {
	const screen = await render(
		<button type="button" id={toastRegionId}>
			Show file
		</button>,
	);
	const close = vi.fn();
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	// The waiting begins here at once; what is registered is the function that ends it, so the
	// window's listeners go even if the test fails.
	onTestFinished(closeOnceRead(close));
	// Starts the reading time whether or not the page really has the focus.
	window.dispatchEvent(new Event('focus'));
	const press = (key: KeyboardEventInit = {}, element: Element = document.body) =>
		element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, ...key }));
	vi.advanceTimersByTime(5999);
	press();
	vi.advanceTimersByTime(1);
	// Another key, a held Enter and one that accepts a word each fail in `goesOn`; the Enter after
	// them fails by its place instead.
	for (const key of [{ key: 'Tab' }, { key: ' ' }, { repeat: true }, { isComposing: true }]) press(key);
	press({}, screen.getByRole('button').element());
	expect(close).not.toHaveBeenCalled();
	press();
	expect(close).toHaveBeenCalledOnce();
});

test('the owner is told once when the user dismisses a toast, who then is back where they were', async () => {
	const screen = await render(
		<GannetComponentsProvider>
			<input aria-label="Work" />
		</GannetComponentsProvider>,
	);
	await screen.getByLabelText('Work').click();
	const onClose = vi.fn();
	// The time is long enough not to run out during the test, so the one call of `onClose` comes
	// from the dismissal.
	openToast('note', { title: 'Dismiss me', timeout: 60_000, onClose });
	// By key, as the card still moves to its place.
	const dismiss = screen.getByTestId('toast-note').getByRole('button', { name: 'Close Message' });
	await vi.waitFor(() => (dismiss.element() as HTMLElement).focus());
	await userEvent.keyboard('{Enter}');
	await vi.waitFor(() => expect(titles()).toEqual([]));
	expect(onClose).toHaveBeenCalledOnce();
	expect(document.activeElement).toBe(screen.getByLabelText('Work').element());
});

// The effect of Opener runs on mounting, which works because ToastArea connects itself in a layout
// effect, and those run before ordinary effects.
test('toasts lie above dialogs, are there from the first effect on, and go with their area', async () => {
	const Opener = () => {
		useEffect(() => openToast('early', { title: 'Early' }), []);
		return null;
	};
	const screen = await render(
		<GannetComponentsProvider stackedElementsZIndex={20}>
			<GannetComponentsProvider>
				<Opener />
			</GannetComponentsProvider>
		</GannetComponentsProvider>,
	);
	await vi.waitFor(() => expect(titles()).toEqual(['Early']));
	const region = screen.getByTestId('pal-toast-region').element();
	// The 20 of the provider and the 1 that ToastArea adds for toasts that lie above dialogs.
	expect(getComputedStyle(region.parentElement as Element).zIndex).toBe('21');
	// Unmounts the area; a fresh one must not bring the old toast back.
	await screen.rerender(null);
	await render(<GannetComponentsProvider />);
	expect(titles()).toEqual([]);
});

test('a toast lies below a dialog that opens later, and is seen again when that has closed', async () => {
	const draw = (open: boolean) => (
		<GannetComponentsProvider>
			<Modal open={open} isEdited={false} setOpen={() => {}}>
				<h1>Update</h1>
			</Modal>
		</GannetComponentsProvider>
	);
	const screen = await render(draw(false));
	openToast('early', { title: 'Early', variant: 'warning' });
	await expect.element(screen.getByTestId('toast-early')).toBeVisible();
	// Asks what is drawn on top at a point 10 pixels below the region's upper edge, in its middle.
	// If that element isn't within the toasts' `status` element, something lies over them.
	const isCovered = () => {
		const { left, top, width } = screen.getByTestId('pal-toast-region').element().getBoundingClientRect();
		return document.elementFromPoint(left + width / 2, top + 10)?.closest('[role=status]') === null;
	};
	await expect.poll(isCovered).toBe(false);
	await screen.rerender(draw(true));
	await expect.poll(isCovered).toBe(true);
	openToast('early', { title: 'Going on', variant: 'progress' });
	// Waits until the progress is drawn, as the check below would otherwise pass before it could
	// have raised the toasts. Only the warning after it does that.
	await expect.element(screen.getByText('Going on')).toBeInTheDocument();
	expect(isCovered()).toBe(true);
	openToast('late', { title: 'Late', variant: 'warning' });
	await expect.poll(isCovered).toBe(false);
	await screen.rerender(draw(false));
	await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull();
	expect(isCovered()).toBe(false);
});

// The lower field is fixed where the toasts appear, and its height stays well under the 100 pixels
// up to which an element counts as a control to make room for.
test('toasts move away from what the user types into, and back', async () => {
	const screen = await render(
		<GannetComponentsProvider>
			<input aria-label="Above" />
			<input aria-label="Below" style={{ position: 'fixed', bottom: 20, left: 100, height: 30 }} />
		</GannetComponentsProvider>,
	);
	openToast('stays', { title: 'Stays' });
	const card = screen.getByTestId('toast-stays');
	// Compares heights only: the two overlap if each begins above the other's end.
	const isCovered = () => {
		const field = screen.getByLabelText('Below').element().getBoundingClientRect();
		const { top, bottom } = card.element().getBoundingClientRect();
		return top < field.bottom && bottom > field.top;
	};
	await expect.poll(isCovered).toBe(true);
	await screen.getByLabelText('Above').click();
	// Tab reaches the lower field although the toast lies over it; going back with Shift lets the
	// toast sink again.
	await userEvent.tab();
	await expect.poll(isCovered).toBe(false);
	await userEvent.tab({ shift: true });
	await expect.poll(isCovered).toBe(true);
});

test('a toast offers its action', async () => {
	const action = vi.fn();
	const screen = await render(
		<>
			<ToastBody statusMessage="Imported" actionHandler={action} actionText="view" />
			<ToastBody statusMessage="Exported" />
		</>,
	);
	await screen.getByTestId('toast-action-view').click();
	expect(action).toHaveBeenCalledOnce();
	// The second body has no handler and so adds no button.
	expect(screen.getByRole('button').elements()).toHaveLength(1);
});
