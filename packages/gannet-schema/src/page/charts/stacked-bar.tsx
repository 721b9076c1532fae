/*
 * Draws a few values side by side as parts of one bar, each as wide as its share. The spans
 * computed here serve both the rectangles and Choices, which finds the part under the pointer from
 * them, so the two can't drift apart.
 */
import { css, lighten, palette } from '@gannet/gannet-components/page';
import { useMemo } from 'react';
import { type Bar, countAll } from './bars';
import { chartColors, explainBars, outlineColors, useFill, useThemed } from './chart';
import { Choices, type FieldCondition } from './choices';

interface StackedBarProps extends FieldCondition {
	bars: readonly Bar[];
	width: number;
	height: number;
}

const barHeight = 25;
/**
 * Higher than the bar, so that presses just above and below it count too.
 */
const bandHeight = 80;
/**
 * The doubled selector outweighs the text colour that Chart sets for its whole drawing.
 */
const labelStyle = css({ '&&': { fill: palette.black }, pointerEvents: 'none' });

/** A few values as parts of one bar. */
export function StackedBar({ bars, width, height, ...condition }: StackedBarProps) {
	const outline = useThemed(outlineColors);
	const getFill = useFill();
	const hints = useMemo(() => explainBars(bars), [bars]);
	const spans = useMemo(() => {
		// Counts of 3 and 1 at a width of 200 give 0 to 150 and 150 to 200.
		const total = countAll(bars) || 1;
		let count = 0;
		return bars.map(bar => {
			const start = (count / total) * width;
			count += bar.count;
			return { start, end: (count / total) * width };
		});
	}, [bars, width]);
	const y = (height - barHeight) / 2;
	return (
		<Choices {...condition} bars={bars} spans={spans} width={width} top={(height - bandHeight) / 2} height={bandHeight}>
			{getProps =>
				bars.map(({ label }, index) => {
					const { start, end } = spans[index];
					const { coverage, option } = getProps(index);
					// Parts grow lighter up to the sixth; later ones share its shade.
					const shade = lighten(0.075 * Math.min(index, 5), chartColors.plain);
					// Leaves 10 pixels before the label and 2 after; the inner svg clips what is
					// longer.
					const room = Math.max(end - start - 12, 0);
					return (
						<g key={label} {...(option as object)} {...hints[index]}>
							<rect
								className={outline}
								x={start}
								y={y}
								width={end - start}
								height={barHeight}
								strokeWidth={end > start ? 2 : 0}
								fill={coverage ? getFill(coverage) : shade}
							/>
							<svg x={start + 10} y={y} width={room} height={barHeight} aria-hidden>
								<text className={labelStyle} y={barHeight / 2} dominantBaseline="central">
									{label}
								</text>
							</svg>
						</g>
					);
				})
			}
		</Choices>
	);
}
