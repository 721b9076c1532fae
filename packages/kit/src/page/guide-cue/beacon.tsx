/*
 * Draws a breathing circle in a box of 24 pixels, with two rings that spread from it and fade.
 * `look` makes the classes for one colour and runs once for each theme as the module loads, so
 * `Beacon` merely picks a ready set.
 */
import { transparentize } from 'polished';
import type { Ref } from 'react';
import { palette } from '../foundation/palette';
import type { Theme } from '../foundation/provider';
import { css, cx, keyframes } from '../foundation/style-instance';

const boxStyle = css({ position: 'relative', width: 24, height: 24 });
const circleStyle = css({ width: 24, height: 24, borderRadius: '50%', transformOrigin: 'center' });

const ring = (width: number, color: string) => `0px 0px 0px ${width}px ${color}`;

function look(color: string) {
	// `transparentize` takes away opacity, hence the inversion: `visible(0.3)` removes 0.7 and
	// leaves an opaque colour at 0.3.
	const visible = (opacity: number) => transparentize(1 - opacity, color);
	// The ring grows to `width` pixels until `end` percent of the cycle, then rests unseen.
	// `pulse(15, 40)` is over after 0.92 of the 2.3 seconds.
	const pulse = (width: number, end: number) =>
		keyframes({
			'10%': { boxShadow: ring(0, visible(0.05)), opacity: 1 },
			[`${end}%, 100%`]: { transform: 'scale(1)', boxShadow: ring(width, visible(0.3)), opacity: 0 },
		});
	// Runs for 2.3s like both rings; another duration would let them drift apart.
	const breathe = keyframes({ '40%': { transform: 'scale(1.3)' }, '73%, 100%': { transform: 'scale(1)' } });
	return {
		rings: css({
			'&::before, &::after': {
				content: '""',
				position: 'absolute',
				inset: 0,
				borderRadius: '50%',
				opacity: 0,
				transform: 'scale(0.9)',
			},
			'&::before': { animation: `${pulse(15, 40)} 2.3s cubic-bezier(0.42, 0, 0.61, 0.69) infinite` },
			'&::after': { animation: `${pulse(18, 35)} 2.3s cubic-bezier(0.42, 0, 0.46, 0.72) infinite` },
			'@media (prefers-reduced-motion: reduce)': { '&::before, &::after': { animation: 'none' } },
		}),
		circle: css({
			backgroundColor: visible(0.5),
			animation: `${breathe} 2.3s cubic-bezier(0.42, 0, 0.58, 0.72) infinite`,
			'@media (prefers-reduced-motion: reduce)': { animation: 'none', boxShadow: ring(4, visible(0.17)) },
		}),
	};
}
const looks = { light: look(palette.blue.base), dark: look(palette.blue.light2) };

/** The pulsing spot on the element that a step of a tour is about. */
export const Beacon = ({ theme, ref }: { theme: Theme; ref: Ref<HTMLDivElement> }) => (
	<div ref={ref} className={cx(boxStyle, looks[theme].rings)}>
		<div className={cx(circleStyle, looks[theme].circle)} />
	</div>
);
