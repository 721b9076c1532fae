/*
 * Tries the interaction hooks and helpers in a real browser, mostly through a small component
 * written for the test. Real key presses and pointer moves matter here, because much of what is
 * checked is how a hook gets along with the browser's own handling of keys, focus and styles. Each
 * test has its own component and mocks.
 */
import { css, palette } from '@gannet/kit/page';
import { useState } from 'react';
import { mergeProps } from 'react-aria';
import { expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useFocusRing } from './focus-ring';
import { rafraf } from './rafraf';
import { useDefaultAction } from './use-default-action';
import { useEffectOnChange } from './use-effect-on-change';
import { useFocusInPlace } from './use-focus-in-place';
import { useHoverState } from './use-hover-state';

test('a row answers the mouse, Enter and Space, but not the keys of a field inside it', async () => {
	const act = vi.fn();
	const around = vi.fn();
	function Row() {
		return (
			// biome-ignore lint/a11y/noStaticElementInteractions: it only watches.
			// biome-ignore lint/a11y/useKeyWithClickEvents: it only watches.
			<div onClick={around}>
				{/* biome-ignore lint/a11y/useSemanticElements: rows hold fields. */}
				<div role="button" tabIndex={0} aria-label="Row" {...useDefaultAction(act)}>
					<input aria-label="Field" />
				</div>
			</div>
		);
	}
	const screen = await render(<Row />);
	await screen.getByRole('textbox').fill('a');
	// Both keys go to the field. The space has to arrive in its text, so the row may neither act
	// on the key nor prevent its default.
	await userEvent.keyboard(' {Enter}');
	await expect.element(screen.getByRole('textbox')).toHaveValue('a ');
	expect(act).not.toHaveBeenCalled();

	const row = screen.getByRole('button').element() as HTMLElement;
	row.focus();
	const keys: KeyboardEvent[] = [];
	// Catches the event on its way down, before the row has seen it, and keeps the object;
	// defaultPrevented is read later, when the row has answered. Only the first key, Space, is
	// recorded.
	window.addEventListener('keydown', event => keys.push(event), { once: true, capture: true });
	await userEvent.keyboard(' {Enter}');
	expect(act).toHaveBeenCalledTimes(2);
	expect(keys[0]?.defaultPrevented, 'Space would scroll').toBe(true);
	row.click();
	expect(act).toHaveBeenCalledTimes(3);
	// The row keeps its clicks to itself, so the element around it hears of none.
	expect(around).toHaveBeenCalledTimes(0);
});

test('the ring is grey under the pointer, and blue as soon as the keyboard is there', async () => {
	function Card() {
		const [hover, isHovered] = useHoverState();
		return (
			<button
				type="button"
				{...mergeProps(useFocusRing({ hover: true }), hover, {
					className: css({ '&::after': { transition: 'none' } }),
				})}
			>
				{isHovered ? 'Hovered' : 'Alone'}
			</button>
		);
	}
	const screen = await render(<Card />);
	const card = screen.getByRole('button');
	// The ring is drawn by the pseudo-element, not by the button. Its transition is turned off
	// above, so the colour read here is the final one and not a step on the way.
	const ring = () => getComputedStyle(card.element(), '::after').boxShadow;
	// Computed styles give colours as decimal numbers: "#0a1020" becomes "rgb(10, 16, 32)".
	const rgb = (color: string) =>
		`rgb(${[1, 3, 5].map(start => Number.parseInt(color.slice(start, start + 2), 16)).join(', ')})`;
	await card.hover();
	await expect.element(card).toHaveTextContent('Hovered');
	expect(ring()).toContain(rgb(palette.gray.light2));
	// The pointer is still on the card, so the hover and focus rules both apply, and blue has to
	// win.
	await userEvent.tab();
	expect(ring()).toContain(rgb(palette.blue.light1));
	await card.unhover();
	await expect.element(card).toHaveTextContent('Alone');
});

test('an effect runs for changes only, also for the change back, and is cleaned up', async () => {
	const effect = vi.fn();
	const cleanUp = vi.fn();
	function Value() {
		const [value, setValue] = useState('a');
		const first = useEffectOnChange(() => {
			effect(value);
			return cleanUp;
		}, value);
		return (
			<button type="button" onClick={() => setValue(value === 'a' ? 'b' : 'a')}>
				{first.current}
			</button>
		);
	}
	const screen = await render(<Value />);
	const button = screen.getByRole('button');
	expect(effect).not.toHaveBeenCalled();
	await button.click();
	await button.click();
	expect(effect.mock.calls).toEqual([['b'], ['a']]);
	// The clean-up of the first run comes before the second run; that of the second is still due.
	expect(cleanUp).toHaveBeenCalledOnce();
	await expect.element(button).toHaveTextContent('a');
});

test('a cancelled callback is not called in the second frame', async () => {
	const called = vi.fn();
	const cancel = rafraf(() => called('cancelled'));
	// Requested after rafraf's own first frame, so it runs in that same frame but later. By then
	// the second frame has been requested, and the cancelling has to work all the same.
	requestAnimationFrame(cancel);
	// The promise hands its resolve function to rafraf as the callback, so this waits two frames.
	await new Promise(rafraf);
	rafraf(() => called('kept'));
	await new Promise(rafraf);
	expect(called.mock.calls).toEqual([['kept']]);
});

test('the focus goes on to the control that takes the place of another, unless it is elsewhere by then', async () => {
	// The key makes each label a new button element, so the focus would be lost with the old one.
	function Place({ children: label }: { children?: string }) {
		const focusInPlace = useFocusInPlace();
		return (
			<>
				<input />
				{label && (
					<button type="button" key={label} ref={focusInPlace}>
						{label}
					</button>
				)}
			</>
		);
	}
	const screen = await render(<Place>Count</Place>);
	const button = screen.getByRole('button');
	const show = (label?: string) => screen.rerender(<Place>{label}</Place>);
	await show('Edit');
	// The old button didn't have the focus, so its successor must not take it.
	await expect.element(button).not.toHaveFocus();
	(button.element() as HTMLElement).focus();
	await show('Save');
	await expect.element(button).toHaveFocus();
	await show();
	// The place stood empty for one render in between, and the focus still comes back.
	await show('Edit');
	await expect.element(button).toHaveFocus();
	await show();
	// The user has gone on to the field by now, so the button that appears next leaves the focus
	// there.
	await screen.getByRole('textbox').click();
	await show('Save');
	await expect.element(screen.getByRole('textbox')).toHaveFocus();
});
