/*
 * Tests the tooltip in a real browser, partly with real input and partly with synthetic events on
 * a fake clock. `draw` renders one trigger with a paragraph beside it, and `isOpen` and `bubble`
 * read the outcome from the document. Tests that count milliseconds render first, then switch to
 * fake timers and go through `pass`, so that React has finished before they look.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { Button } from '../button/button';
import { Icon } from '../icon/icon';
import { placeNotch } from './notch';
import { Tooltip, type TooltipProps } from './tooltip';

/**
 * Can still find an element after `isOpen` has turned false, as the bubble leaves the document
 * later than the state changes.
 */
const bubble = () => document.querySelector('[role=tooltip]');
/**
 * Reads the trigger's description, which is set exactly while the tooltip is shown and so doesn't
 * wait for a transition.
 */
const isOpen = () => screen().getAttribute('aria-describedby') !== null;
const screen = () => document.querySelector('button') as HTMLButtonElement;

/**
 * The given properties come after the default trigger, so a test can replace it.
 */
const draw = (props: Partial<TooltipProps> = {}) =>
	render(
		<>
			<Tooltip trigger={<button type="button">Save</button>} {...props}>
				Saves everything
			</Tooltip>
			<p style={{ marginTop: 100 }}>Elsewhere</p>
		</>,
	);

// The pointer keeps its place between tests and could otherwise already rest on the next trigger.
beforeEach(() => userEvent.hover(document.body, { position: { x: 300, y: 1 } })); // beside the trigger
afterEach(() => {
	vi.useRealTimers();
});

/** Does something, lets the fake clock run on, and has React draw all that follows of it. */
async function pass(milliseconds: number, action?: () => void) {
	// React expects this flag while `act` is in use. It is on only during `pass`, as the other
	// tests wait for the browser in real time.
	const isActing = (IS_REACT_ACT_ENVIRONMENT: boolean) => Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT });
	isActing(true);
	await act(async () => {
		action?.();
		await vi.advanceTimersByTimeAsync(milliseconds);
	});
	isActing(false);
}

/**
 * React derives `onMouseEnter` from the bubbling `mouseover`; a dispatched `mouseenter` wouldn't
 * reach it.
 */
const enter = () => screen().dispatchEvent(new MouseEvent('mouseover', { bubbles: true }));
/**
 * The related target tells React that the pointer went outside the trigger and not to one of its
 * children.
 */
const leave = () => screen().dispatchEvent(new MouseEvent('mouseout', { bubbles: true, relatedTarget: document.body }));

test('opens when the pointer rests, closes when it leaves', async () => {
	const onClose = vi.fn();
	await draw({ onClose });
	vi.useFakeTimers();
	// The debounce ends at 35 ms and the tooltip would open at 535. Leaving at 400 cancels that,
	// yet `onClose` still counts one call, as a leave asks to close whether or not anything is
	// open.
	await pass(400, enter);
	await pass(1000, leave);
	expect([isOpen(), onClose.mock.calls.length]).toEqual([false, 1]);

	// 35 ms of debounce and 500 of delay make 535: one millisecond earlier it is still closed.
	await pass(534, enter);
	expect(isOpen()).toBe(false);
	await pass(1);
	expect(isOpen()).toBe(true);
	await pass(35, leave);
	expect([isOpen(), onClose.mock.calls.length]).toEqual([false, 2]);
});

test('opens at once for the keyboard, and Escape closes it', async () => {
	const onClose = vi.fn();
	const page = await draw({ onClose });
	await userEvent.tab();
	await expect.element(page.getByRole('tooltip')).toBeVisible();
	expect(screen().getAttribute('aria-describedby')).toBe(bubble()?.id);
	await userEvent.keyboard('{Escape}');
	expect(isOpen()).toBe(false);
	expect(onClose).toHaveBeenCalledOnce();
	// The closed bubble is removed with a delay, so its absence has to be waited for.
	await vi.waitFor(() => expect(bubble()).toBeNull());
});

test('what Escape has closed stays closed, though the pointer has just come', async () => {
	const page = await draw();
	await page.getByText('Elsewhere').hover(); // where the bubble won't be
	vi.useFakeTimers();
	// This hover would open the tooltip at 535 ms. The focus opens it at 100 and Escape comes at
	// 200; the 1000 ms that follow show that the waiting timer was cancelled too.
	await pass(100, enter);
	await pass(100, () => screen().focus());
	expect(isOpen()).toBe(true);
	await pass(1000, () => document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' })));
	expect(isOpen()).toBe(false);
});

test('its owner can keep it open', async () => {
	await draw({ shouldClose: () => false });
	await userEvent.tab();
	await userEvent.keyboard('{Escape}');
	// Moves the focus away, so the blur asks to close as well and is refused like Escape.
	await userEvent.tab();
	expect(isOpen()).toBe(true);
});

test('by click: the trigger opens and closes it, the bubble does not', async () => {
	const onClick = vi.fn();
	const page = await draw({
		triggerEvent: 'click',
		trigger: <Button leftGlyph={<Icon glyph="Save" />} onClick={onClick} />,
	});
	await page.getByRole('button', { name: 'Save Icon' }).click();
	expect([isOpen(), onClick.mock.calls.length]).toEqual([true, 1]);
	await page.getByText('Saves everything').click();
	expect(isOpen()).toBe(true);
	// Closing here shows that the trigger isn't taken for the backdrop: closing and toggling on
	// one click could cancel out.
	await userEvent.click(screen());
	expect([isOpen(), onClick.mock.calls.length]).toEqual([false, 2]);
	await userEvent.click(screen());
	await page.getByText('Elsewhere').click();
	expect(isOpen()).toBe(false);
});

test('is never shown while it is not enabled', async () => {
	await draw({ enabled: false });
	await userEvent.tab();
	expect([isOpen(), bubble()]).toEqual([false, null]);
});

// For 20 px the ideal distance is 20 / 2 - 26 / 2 = -3, raised to 16: the minimum width is 2 * 16
// + 26 = 58 and the bubble moves by 16 + 3 = 19. For 200 px the ideal 87 is cut to 48, giving 122
// and no move. Beside the trigger the limit is 32, so a height of 100 gives 2 * 32 + 26 = 90.
test.each([
	[
		'narrow',
		'top',
		'start',
		{ width: 20 },
		{ minWidth: 58, transform: 'translateX(-19px)' },
		{ left: 16, right: 'auto' },
	],
	[
		'wide',
		'bottom',
		'end',
		{ width: 200 },
		{ minWidth: 122, transform: 'translateX(0px)' },
		{ left: 'auto', right: 48 },
	],
	['low', 'left', 'end', { height: 20 }, { minWidth: 58, transform: 'translateY(19px)' }, { top: 'auto', bottom: 16 }],
	['middle', 'right', 'middle', { height: 100 }, { minWidth: 90 }, {}],
] as const)('the notch points at the trigger: %s', (_, side, justify, size, ofBubble, ofNotch) => {
	// `placeNotch` reads only width and height, so the edges may stay at zero.
	const trigger = { top: 0, bottom: 0, left: 0, right: 0, width: 0, height: 0, ...size };
	expect(placeNotch(side, justify, trigger)).toEqual({ bubble: ofBubble, notch: ofNotch });
});

test('a glyph is reported as trigger, as it draws no children', async () => {
	const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
	await render(<Tooltip trigger={<Icon glyph="Lock" />}>Locked</Tooltip>);
	expect(warn.mock.lastCall?.[0]).toMatch('Using a PalisadeUI Icon or Glyph component as a trigger');
});
