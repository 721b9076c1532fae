/*
 * Puts an element with the `overflowShadow` class into the page for each side, once inside and
 * once outside, and compares the computed style of the pseudo-element that carries the shadow.
 */
import { expect, test } from 'vitest';
import { overflowShadow } from './overflow-shadow';
import { overflowShadowSides } from './tokens';

test('an overflow shadow stands at its edge and falls into the element or away from it', () => {
	const shadowOf = (isInside: boolean, side: (typeof overflowShadowSides)[keyof typeof overflowShadowSides]) => {
		const element = document.createElement('div');
		element.className = overflowShadow({ isInside, side, theme: 'dark' });
		document.body.append(element);
		const { boxShadow, zIndex, ...style } = getComputedStyle(
			element,
			side === 'top' || side === 'left' ? '::before' : '::after',
		);
		// The distance is read from the very edge under test, and the colour is cut off so that
		// only offsets, blur and spread remain to compare.
		return [style[side], zIndex, boxShadow.replace('rgba(0, 30, 43, 0.3) ', '')];
	};
	// Inside, the top shadow starts 36 px beyond its edge and falls 16 px down into the element;
	// outside, it starts at the edge, lies behind at -1 and falls 16 px up.
	expect(Object.values(overflowShadowSides).map(side => [side, shadowOf(true, side), shadowOf(false, side)])).toEqual([
		['top', ['-36px', 'auto', '0px 16px 16px 0px'], ['0px', '-1', '0px -16px 16px 0px']],
		['left', ['-36px', 'auto', '16px 0px 16px 0px'], ['0px', '-1', '-16px 0px 16px 0px']],
		['right', ['-36px', 'auto', '-16px 0px 16px 0px'], ['0px', '-1', '16px 0px 16px 0px']],
		['bottom', ['-36px', 'auto', '0px -16px 16px 0px'], ['0px', '-1', '0px 16px 16px 0px']],
	]);
});
