import type { ComponentPropsWithRef } from 'react';
import { palette } from '../foundation/palette';
import { css, cx } from '../foundation/style-instance';
import { logoLabel } from './logo-label';

export interface ProductMarkProps extends ComponentPropsWithRef<'svg'> {
	/** Pixels. Up to 10 the mark has flat colours. */
	size?: number;
	/** Draws everything in a single colour: black, or white in dark mode. */
	knockout?: boolean;
	darkMode?: boolean;
}

interface Gradient {
	id: string;
	/** Offset and colour. */
	stops: [number, string][];
}

interface Shape {
	d: string;
	flat: string;
	/** A colour, or the id of a gradient. */
	large: string;
}

const unshrinkable = css({ flexShrink: 0 });

function defineMark(name: string, label: string, gradients: Gradient[], shapes: Shape[]) {
	const ids = new Set(gradients.map(({ id }) => id));
	const Mark = ({
		size = 18,
		knockout = false,
		darkMode = false,
		role = 'img',
		'aria-label': ownLabel = label,
		className,
		...rest
	}: ProductMarkProps) => {
		const fillOf = ({ flat, large }: Shape) => {
			if (knockout) return darkMode ? palette.white : palette.black;
			if (size <= 10) return flat;
			// Every mark brings the same gradients, and the browser takes the first in the page: when that one is hidden,
			// the flat colour steps in.
			return ids.has(large) ? `url(#${large}) ${flat}` : large;
		};
		return (
			// biome-ignore lint/a11y/noSvgWithoutTitle: its role brings the label
			<svg
				{...logoLabel(role, ownLabel)}
				x="0px"
				y="0px"
				viewBox="0 0 18 18"
				width={size}
				height={size}
				{...rest}
				className={cx(unshrinkable, className)}
			>
				<defs>
					{gradients.map(({ id, stops }) => (
						<linearGradient key={id} id={id} x1="0" y1="1" x2="1" y2="0">
							{stops.map(([offset, color]) => (
								<stop key={offset} offset={offset} stopColor={color} />
							))}
						</linearGradient>
					))}
				</defs>
				{shapes.map(shape => (
					<path key={shape.d} d={shape.d} className={css({ fill: fillOf(shape) })} />
				))}
			</svg>
		);
	};
	Mark.displayName = name;
	return Mark;
}

const greens: Gradient['stops'] = [
	[0, '#0D6149'],
	[0.3697, '#03AA4F'],
	[0.6496, '#00D057'],
	[0.9118, '#5FD891'],
	[1, '#80DBA5'],
];
const pinks: Gradient['stops'] = [
	[0, '#AF478B'],
	[0.22, '#C66191'],
	[0.53, '#EC8C9A'],
	[0.66, '#EE99A2'],
	[0.88, '#F3BCB6'],
	[1, '#F6D0C2'],
];

/** Layers that float above one another. */
export const SkyloftLogoMark = defineMark(
	'SkyloftLogoMark',
	'Skyloft LogoMark',
	['skyloft-path-0001', 'skyloft-path-0002', 'skyloft-path-0003', 'skyloft-path-4'].map(id => ({ id, stops: greens })),
	[
		{ d: 'M9 1 2 5l7 4Z', flat: '#03aa4f', large: 'skyloft-path-0001' },
		{ d: 'm9 1 7 4-7 4Z', flat: '#03aa4f', large: 'skyloft-path-0002' },
		{ d: 'm2 7 7 4v3L2 10Z', flat: '#00804b', large: 'skyloft-path-0003' },
		{ d: 'm16 7-7 4v3l7-4Z', flat: '#00804b', large: 'skyloft-path-4' },
		{ d: 'm2 11.5 7 4V17l-7-4Z', flat: '#80dba5', large: '#00804b' },
		{ d: 'm16 11.5-7 4V17l7-4Z', flat: '#80dba5', large: '#00804b' },
	],
);

/** The columns of a chart. */
export const PlotwellLogoMark = defineMark(
	'PlotwellLogoMark',
	'Plotwell LogoMark',
	[
		{
			id: 'plotwell-logo-gradient',
			stops: [
				[0.1533896, '#B9EACD'],
				[1, '#007DAF'],
			],
		},
	],
	[
		{ d: 'M12.5 2H16v14h-3.5Z', flat: '#2F9FC5', large: 'plotwell-logo-gradient' },
		{ d: 'M7.25 6h3.5v10h-3.5Z', flat: '#2F9FC5', large: '#2F9FC5' },
		{ d: 'M2 10h3.5v6H2Z', flat: '#1A567E', large: '#1A567E' },
	],
);

/** Waves. */
export const TidewayLogoMark = defineMark(
	'TidewayLogoMark',
	'Tideway LogoMark',
	['tideway-path-0001', 'tideway-path-0002', 'tideway-path-0003'].map(id => ({ id, stops: pinks })),
	[
		{ d: 'M1 5q4-4 8 0t8 0v2.5q-4 4-8 0t-8 0Z', flat: '#ef8c9b', large: 'tideway-path-0001' },
		{ d: 'M1 9q4-4 8 0t8 0v2.5q-4 4-8 0t-8 0Z', flat: '#b2458d', large: 'tideway-path-0002' },
		{ d: 'M1 13q4-4 8 0v2.5q-4-4-8 0Z', flat: '#6e60f7', large: '#6e60f2' },
		{ d: 'M9 13q4 4 8 0v2.5q-4 4-8 0Z', flat: '#f9d2c3', large: 'tideway-path-0003' },
	],
);
