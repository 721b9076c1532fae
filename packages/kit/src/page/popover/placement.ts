/*
 * Translates between the popover's own terms and Floating UI's placements, and derives the opening
 * animation. `placementOf` gives the placement to ask for, `splitPlacement` takes apart the one
 * that came out, and `animationOrigin` turns the latter into CSS.
 */
import type { Placement } from '@floating-ui/react';

/** Side of the reference element. The centres lie over it. */
export const Align = {
	Top: 'top',
	Bottom: 'bottom',
	Left: 'left',
	Right: 'right',
	CenterVertical: 'center-vertical',
	CenterHorizontal: 'center-horizontal',
} as const;
export type Align = (typeof Align)[keyof typeof Align];

/** Where along that side. */
export const Justify = { Start: 'start', Middle: 'middle', End: 'end' } as const;
export type Justify = (typeof Justify)[keyof typeof Justify];

export type Side = 'top' | 'bottom' | 'left' | 'right';

export function placementOf(align: Align, justify: Justify): Placement {
	// A centre has no placement of its own, so it borrows a side: `center-horizontal` with `start`
	// becomes `right-start`. The caller's offset has to pull the popover back over the reference.
	const side = align === 'center-horizontal' ? 'right' : align === 'center-vertical' ? 'bottom' : align;
	return justify === 'middle' ? side : `${side}-${justify}`;
}

export function splitPlacement(placement: Placement): { align: Side; justify: Justify } {
	// Placements carry no suffix for the middle: `top` gives `top` and `middle`.
	const [align, justify = 'middle'] = placement.split('-') as [Side, Justify?];
	return { align, justify };
}

/**
 * Each shift points back towards the reference. The trailing space separates it from the scale
 * that follows.
 */
const slides = {
	top: (spacing: number) => `translateY(${spacing}px) `,
	bottom: (spacing: number) => `translateY(-${spacing}px) `,
	left: (spacing: number) => `translateX(${spacing}px) `,
	right: (spacing: number) => `translateX(-${spacing}px) `,
	center: () => '',
};

const origins: Record<string, string> = {
	top: 'bottom',
	'top-start': 'bottom left',
	'top-end': 'bottom right',
	bottom: 'top',
	'bottom-start': 'top left',
	'bottom-end': 'top right',
	left: 'right',
	'left-start': 'right top',
	'left-end': 'right bottom',
	right: 'left',
	'right-start': 'left top',
	'right-end': 'left bottom',
	center: 'center',
	'center-start': 'top',
	'center-end': 'bottom',
};

/** Where a popover comes from when it opens: its final placement decides, not the one asked for. */
export function animationOrigin(align: Align, placement: Placement, spacing: number) {
	const reported = splitPlacement(placement);
	let origin: string = placement;
	let side: Side | 'center' = reported.align;
	if (align === 'center-horizontal') {
		side = 'center';
		origin = reported.justify === 'middle' ? 'center' : `center-${reported.justify}`;
	} else if (align === 'center-vertical') {
		// `bottom-start` lines up the left edges, so the popover grows from the left, like one
		// that stands on the right.
		side = ({ start: 'right', end: 'left', middle: 'center' } as const)[reported.justify];
		origin = side;
	}
	return { transformOrigin: origins[origin], transform: `${slides[side](spacing)}scale(0.8)` };
}
