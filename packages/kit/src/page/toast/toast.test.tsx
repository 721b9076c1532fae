/*
 * Checks the toast stack and its card in a real browser, through the functions of `useToast` and
 * through what is drawn. Tests about time call `start`, which freezes the clock, and then move it
 * with `pass`, which also lets React draw. Tests that need real clicks, keys or transitions go
 * back to real timers after `start`. The others render a provider or a single card themselves.
 */
import { act } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { css } from '../foundation/style-instance';
import { Modal } from '../modal/modal';
import { InternalToast, type ToastRecord } from './toast';
import { ToastProvider, useToast } from './toast-provider';

afterEach(() => {
	// `start` leaves fake timers on, and they would carry over into the next test.
	vi.useRealTimers();
});

/** Draws an empty stack with the real pointer away from it and the time standing still. */
async function start() {
	// Cards start 4px from the left and are at most 400px wide, so they end at 404px. The button's
	// margin of 420px keeps it clear of them.
	await page.viewport(800, 600);
	let toasts = {} as ReturnType<typeof useToast>;
	const Reader = () => {
		toasts = useToast();
		return (
			<button type="button" style={{ marginLeft: 420 }}>
				Elsewhere
			</button>
		);
	};
	const screen = await render(
		<ToastProvider>
			<Reader />
		</ToastProvider>,
	);
	// The pointer may still rest where an earlier test left it, and over the pile it would hold up
	// the closing of toasts.
	await screen.getByText('Elsewhere').hover();
	vi.useFakeTimers();
	// The functions are copied once, from the render that has happened by now. Tests go on using
	// them after later renders, so they have to read the current stack and not the one they were
	// made with.
	return { ...toasts, screen };
}

/** Draws what has changed, then lets the time pass. */
async function pass(milliseconds: number) {
	// React accepts `act` without a warning only while this flag is set. It is cleared again at
	// the end because the tests also cause updates outside `act`.
	const environment = globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean };
	environment.IS_REACT_ACT_ENVIRONMENT = true;
	// Updates that are waiting are drawn first, so that timers set by effects exist before the
	// clock moves. That is why `pass(0)` is enough to see a push.
	await act(() => Promise.resolve());
	await act(async () => void (await vi.advanceTimersByTimeAsync(milliseconds)));
	environment.IS_REACT_ACT_ENVIRONMENT = false;
}
const titles = () => Array.from(document.querySelectorAll('[data-testid=toast-title]'), title => title.textContent);
const pile = () => document.querySelector('[data-testid=pal-toast-scroll-container]') as HTMLElement;
/**
 * React derives its enter and leave events from bubbling mouseover and mouseout, with
 * `relatedTarget` as the other side. The body lies outside the pile, so this counts as crossing
 * its edge while the real pointer stays put.
 */
const point = (isAt: boolean) =>
	pile().dispatchEvent(
		new MouseEvent(isAt ? 'mouseover' : 'mouseout', { bubbles: true, relatedTarget: document.body }),
	);

test('a toast of the same id is replaced in its place, whole', async () => {
	const { pushToast, updateToast, popToast, getToast, getStack } = await start();
	expect(pushToast({ id: 'copy', title: 'Copied', description: 'Once' })).toBe('copy');
	expect(pushToast({ title: 'Saved' })).toMatch(/^toast-\d{4,5}$/);
	await pass(300);
	pushToast({ id: 'copy', title: 'Copied again' });
	await pass(0);
	// The newest comes first. "Copied again" was pushed last but keeps the older place of the
	// toast it replaced.
	expect(titles()).toEqual(['Saved', 'Copied again']);
	// The old description is gone and the defaults are filled in: a push replaces the whole
	// record, while the update below changes only the fields it names.
	expect(getToast('copy')).toEqual({
		title: 'Copied again',
		variant: 'note',
		progress: 1,
		timeout: 6000,
		dismissible: true,
	});
	expect(updateToast('copy', { progress: 0.5 })).toMatchObject({ title: 'Copied again', progress: 0.5 });
	// Unknown ids give undefined and leave both toasts in the stack.
	expect([updateToast('gone', {}), popToast('gone'), getStack()?.size]).toEqual([undefined, undefined, 2]);
	expect(popToast('copy')).toMatchObject({ progress: 0.5 });
	await pass(300);
	expect(titles()).toEqual(['Saved']);
});

// The clock starts anew at each change in number. "first" has run 5000ms when "second" arrives, so
// it closes at 5000 + 6000 = 11000ms and not at 6000. Its closing is a change too, so "second"
// gets its full 10000ms from there and closes at 21000ms.
test('toasts close after their time, which starts anew when their number changes', async () => {
	const { pushToast } = await start();
	const closed: string[] = [];
	const push = (title: string, toast: ToastRecord = {}) =>
		pushToast({ title, onClose: event => closed.push(`${title} ${event.type}`), ...toast });
	push('stays', { timeout: null });
	push('runs', { variant: 'progress', progress: 0.4 });
	push('first');
	await pass(5000);
	push('second', { timeout: 10_000 });
	await pass(5999);
	expect(closed).toEqual([]);
	await pass(1);
	expect(closed).toEqual(['first timeout']);
	await pass(9999);
	expect(closed).toHaveLength(1);
	await pass(1);
	expect(closed).toEqual(['first timeout', 'second timeout']);
	await pass(60_000);
	// A null timeout keeps a toast open, and so does the variant "progress", although "runs" was
	// given no timeout of its own.
	expect(titles()).toEqual(['runs', 'stays']);
});

test('nothing closes while the pointer is on the pile', async () => {
	const { pushToast, getStack } = await start();
	pushToast({ title: 'Read me' });
	await pass(5000);
	point(true);
	await pass(10_000);
	expect(getStack()?.size).toBe(1);
	// Leaving the pile gives the whole 6000ms again, not the 1000ms that were left when the
	// pointer came.
	point(false);
	await pass(5999);
	expect(getStack()?.size).toBe(1);
	await pass(1);
	expect(getStack()?.size).toBe(0);
});

test('an owner who keeps a toast is only told', async () => {
	const { pushToast, screen } = await start();
	const onClose = vi.fn();
	pushToast({ id: 'kept', title: 'Kept', isControlled: true, onClose });
	await pass(6000);
	// The timeout event has the toast's own element as its target, so an owner can tell which
	// toast it concerns.
	const { type, target } = onClose.mock.lastCall?.[0] ?? {};
	expect([type, target === document.getElementById('kept')]).toEqual(['timeout', true]);
	vi.useRealTimers();
	await screen.getByRole('button', { name: 'Close Message' }).click();
	expect(onClose.mock.lastCall?.[0].type).toBe('click');
	expect(titles()).toEqual(['Kept']);
});

// Focus on the "more" button fans out the three drawn cards, and pressing it expands the pile to
// all five. These are separate states: Escape ends the second but leaves the first while the focus
// stays.
test('the pile shows three, fans out for the keyboard and expands to all until Escape', async () => {
	const { pushToast, screen } = await start();
	vi.useRealTimers();
	const onOutsideClick = vi.fn();
	screen.getByText('Elsewhere').element().addEventListener('click', onOutsideClick);
	for (const title of ['1', '2', '3', '4', '5']) pushToast({ title, timeout: null });
	await vi.waitFor(() => expect(titles()).toEqual(['5', '4', '3']));
	// The card sets aria-hidden on its content when it is neither in front nor fanned out, so this
	// list tells which cards can be read.
	const isContentHidden = () =>
		Array.from(document.querySelectorAll('[data-testid=pal-toast-content]'), content => content.ariaHidden);
	expect(isContentHidden()).toEqual(['false', 'true', 'true']);

	const more = screen.getByRole('button', { name: '2 more notifications' });
	(more.element() as HTMLElement).focus();
	await vi.waitFor(() => expect(isContentHidden()).toEqual(['false', 'false', 'false']));
	await userEvent.keyboard('{Escape}');
	expect(isContentHidden()).toEqual(['false', 'false', 'false']);

	const region = screen.getByTestId('pal-toast-region');
	// The region is as high as the window only while the pile is expanded.
	const isExpanded = () => region.element().clientHeight === window.innerHeight;
	await userEvent.keyboard('{Enter}');
	await vi.waitFor(() => expect([titles().length, isExpanded()]).toEqual([5, true]));
	await userEvent.keyboard('{Escape}');
	await vi.waitFor(() => expect([titles().length, isExpanded()]).toEqual([3, false]));

	// Works only if Escape left the focus on the button that expands the pile.
	await userEvent.keyboard('{Enter}');
	await vi.waitFor(() => expect([titles().length, isExpanded()]).toEqual([5, true]));
	// The last button belongs to the oldest toast, "1", which is drawn only in the expanded pile.
	await screen.getByRole('button', { name: 'Close Message' }).last().click();
	await vi.waitFor(() => expect(titles()).toEqual(['5', '4', '3', '2']));
	await screen.getByText('Elsewhere').click();
	await vi.waitFor(() => expect([titles().length, isExpanded()]).toEqual([3, false]));
	// The click that folds the pile is used up by that and doesn't reach the button under it.
	expect(onOutsideClick).not.toHaveBeenCalled();
});

test('a card takes the clicks also while it still comes in', async () => {
	const { pushToast, screen } = await start();
	vi.useRealTimers();
	// With a transition of an hour the card is still near the start of its way in when it is
	// clicked.
	pushToast({ title: 'Slow', timeout: null, style: { transitionDuration: '3600s' } });
	const region = screen.getByTestId('pal-toast-region');
	await expect.element(region).toHaveStyle({ opacity: '1' });
	// A card is at least 54px high, so above 50 the region has made room for it.
	await expect.poll(() => region.element().clientHeight).toBeGreaterThan(50);
	await screen.getByRole('button', { name: 'Close Message' }).click();
	await vi.waitFor(() => expect(titles()).toEqual([]));
});

test('a toast over an open dialog can be dismissed', async () => {
	const onClose = vi.fn();
	const screen = await render(
		<ToastProvider initialValue={new Map([['note', { title: 'Done', onClose }]])} portalClassName={css({ zIndex: 1 })}>
			<Modal open>
				<h2>Dialog</h2>
			</Modal>
		</ToastProvider>,
	);
	await screen.getByTestId('pal-toast-dismiss-button').click();
	expect(onClose).toHaveBeenCalledOnce();
	await vi.waitFor(() => expect(titles()).toEqual([]));
});

test('whoever dismisses a toast is where they were before, also when they came past the end of the page', async () => {
	const { pushToast, screen } = await start();
	vi.useRealTimers();
	pushToast({ title: 'Done', timeout: null });
	const elsewhere = screen.getByText('Elsewhere').element() as HTMLElement;
	// Focus followed by blur leaves nothing focused, as when the keyboard comes back from the
	// browser's own controls. The toast must still remember the button as the last place.
	elsewhere.focus();
	elsewhere.blur();
	const dismiss = screen.getByRole('button', { name: 'Close Message' });
	await expect.element(dismiss).toBeVisible();
	(dismiss.element() as HTMLElement).focus();
	await userEvent.keyboard('{Enter}');
	await vi.waitFor(() => expect(document.activeElement).toBe(elsewhere));
});

test('progress is drawn between nothing and all', async () => {
	const drawnValue = async (progress: number) => {
		const screen = await render(<InternalToast variant="progress" progress={progress} />);
		const value = screen.getByRole('progressbar').element().ariaValueNow;
		// Each card is removed before the next is drawn, so that the query finds a single
		// progressbar.
		await screen.unmount();
		return value;
	};
	expect([await drawnValue(1.7), await drawnValue(-0.2), await drawnValue(0.4)]).toEqual(['100', '0', '40']);
});

test('outside a provider toasts go nowhere, with a warning', async () => {
	const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
	// The component returns what `pushToast` gives back, so an id handed out here would show up as
	// text.
	const Outside = () => useToast().pushToast({ title: 'Lost' });
	const { container } = await render(<Outside />);
	expect(container.textContent).toBe('');
	expect(warn).toHaveBeenCalledWith('`useToast` hook must be used within a `ToastProvider` context');
});
