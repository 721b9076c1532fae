/*
 * Checks the two waits of the placeholder from both sides of their limits, by moving a faked
 * clock. Content is made ready by a rerender with a changed flag, as a parent would do it, and the
 * steps between are counted in milliseconds from there.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { FadeInPlaceholder } from './fade-in-placeholder';

beforeEach(() => {
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
});
afterEach(() => {
	vi.useRealTimers();
});

/**
 * Shared by the tests, and nothing here resets its calls: the test that expects none stands first.
 */
const fallback = vi.fn(() => 'Loading');
const draw = (isContentReady: boolean) => (
	<FadeInPlaceholder
		data-testid="place"
		isContentReady={isContentReady}
		content={() => 'Content'}
		fallback={fallback}
	/>
);

test('content that is ready within 30 ms shows at once, without a placeholder or an animation', async () => {
	const screen = await render(draw(false));
	const place = screen.getByTestId('place');
	vi.advanceTimersByTime(29);
	await expect.element(place).toHaveTextContent('');
	await screen.rerender(draw(true));
	await expect.element(place).toHaveTextContent('Content');
	// Runs whatever timer is left, to show that the one for the fallback was cleared and can't
	// bring it up late.
	vi.runAllTimers();
	await expect.element(place).toHaveTextContent('Content');
	expect(fallback).not.toHaveBeenCalled();
	expect(place.element().getAnimations({ subtree: true })).toEqual([]);
});

test('a placeholder stays for 200 ms after the content is ready, which then fades in', async () => {
	const screen = await render(draw(false));
	const place = screen.getByTestId('place');
	vi.advanceTimersByTime(30);
	await expect.element(place).toHaveTextContent('Loading');
	vi.advanceTimersByTime(1000);
	await screen.rerender(draw(true));
	// The 200 ms count from the moment the content is ready. The 1000 ms that the placeholder has
	// already stood don't shorten them.
	vi.advanceTimersByTime(199);
	await expect.element(place).toHaveTextContent('Loading');
	vi.advanceTimersByTime(1);
	await expect.element(place).toHaveTextContent('Content');
	expect(getComputedStyle(place.element().firstElementChild as Element).animationDuration).toBe('0.16s');
});
