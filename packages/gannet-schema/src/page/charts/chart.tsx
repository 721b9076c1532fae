/*
 * Gives the charts of a field their common ground: an SVG drawing, its colours and one tooltip.
 * explainBars turns bars into data attributes, and Chart reads these back when the pointer enters
 * an element, so drawn parts need no handlers of their own. The same explain function reaches the
 * children through the context, which lets Choices show a hint when the arrow keys move. useFill
 * takes the id of the stripe pattern from that context too, so partly selected bars are striped
 * only inside a Chart.
 */
import { css, cx, fontFamilies, palette, spacing, Tooltip, useDarkMode } from '@gannet/gannet-components/page';
import { createContext, type ReactNode, useContext, useId, useMemo, useState } from 'react';
import { type Bar, type Coverage, countAll } from './bars';
import { createPercentFormat } from './percentages';

const { blue, gray, green, white } = palette;

const chartStyle = css({ position: 'relative' });
const drawingStyle = css({
	display: 'block',
	overflow: 'visible',
	fontFamily: fontFamilies.default,
	fontSize: 11,
	userSelect: 'none',
	'& text': { fill: 'currentColor' },
});
const tooltipStyle = css({ overflowWrap: 'anywhere', whiteSpace: 'pre-wrap' });
const shareStyle = css({ marginTop: spacing[50] });

/** Colours that stand out from both grounds, and on which black text can be read. */
export const chartColors = { plain: blue.light1, yes: green.dark1, no: gray.base };
export const lineColors = { light: css({ stroke: gray.light2 }), dark: css({ stroke: gray.dark2 }) };
export const groundColors = { light: css({ fill: gray.light3 }), dark: css({ fill: gray.dark3 }) };
export const outlineColors = { light: css({ stroke: white }), dark: css({ stroke: palette.black }) };

/**
 * Both texts are read from the element's attributes when it is explained; the element itself is
 * what the tooltip is placed at.
 */
interface Hint {
	element: Element;
	label: string;
	share: string;
}

interface ChartContextValue {
	/** Shows what an element of the chart stands for, or nothing. */
	explain: (element: Element | null) => void;
	/**
	 * Comes from useId, so that several charts on one page don't refer to each other's pattern.
	 */
	stripesId: string;
}
const ChartContext = createContext<ChartContextValue>({ explain() {}, stripesId: '' });
export const useChart = () => useContext(ChartContext);

/** Elements with these two attributes have a tooltip. */
export function explainBars(bars: readonly Bar[], total = countAll(bars)) {
	// With nothing counted the divisor is 1, which makes the shares 0 instead of NaN.
	const toShare = (count: number) => (count / (total || 1)) * 100;
	// The 0 keeps Math.max from giving -Infinity when there are no bars, and 100 replaces a
	// largest share of 0. Counts of 3 and 1 are shares of 75 and 25, written as 75% and 25%.
	const format = createPercentFormat(Math.max(...bars.map(({ count }) => toShare(count)), 0) || 100);
	return bars.map(({ label, count }) => ({ 'data-label': shorten(label), 'data-share': format(toShare(count)) }));
}

/**
 * A longer label becomes 499 characters and the ellipsis, 500 together.
 */
const shorten = (label: string) => (label.length > 500 ? `${label.slice(0, 499)}…` : label);

/** The fill of a bar, given how much of it the filter selects; nothing is marked where it says nothing. */
export function useFill() {
	const { stripesId } = useChart();
	return (coverage: Coverage | undefined) =>
		coverage === 'partial' ? `url(#${stripesId})` : chartColors[coverage ?? 'plain'];
}

/** The ground of a chart, with one tooltip for all that is drawn on it. */
export function Chart({ width, height, children }: { width: number; height: number; children: ReactNode }) {
	const [hint, explain] = useHint();
	const stripesId = useId();
	// A new hint renders Chart again, but this value stays the same object, so components that
	// read the context are not rendered because of it.
	const context = useMemo(() => ({ explain, stripesId }), [explain, stripesId]);
	return (
		<div className={chartStyle}>
			{/* biome-ignore lint/a11y/noSvgWithoutTitle: what stands in it has names */}
			<svg
				width={width}
				height={height}
				className={drawingStyle}
				onPointerOver={({ target }) => explain((target as Element).closest('[data-label]'))}
				onPointerLeave={() => explain(null)}
				onBlur={() => explain(null)}
			>
				<defs>
					<pattern id={stripesId} width={4} height={4} patternUnits="userSpaceOnUse" patternTransform="rotate(45)">
						<rect width={4} height={4} fill={chartColors.no} />
						<rect width={2.5} height={4} fill={chartColors.yes} />
					</pattern>
				</defs>
				<ChartContext value={context}>{children}</ChartContext>
			</svg>
			{hint && (
				<Tooltip
					open
					key={`${hint.label} ${hint.share}`}
					refEl={{ current: hint.element }}
					align="top"
					justify="middle"
					spacing={9}
					setOpen={() => explain(null)}
				>
					<div className={tooltipStyle}>{hint.label}</div>
					<div className={shareStyle}>{hint.share}</div>
				</Tooltip>
			)}
		</div>
	);
}

function useHint() {
	const [hint, setHint] = useState<Hint>();
	const explain = useMemo(
		() => (element: Element | null) => {
			const { label, share } = (element as SVGElement | null)?.dataset ?? {};
			setHint(current => {
				// The pointer can enter several parts of one bar in turn; returning the same
				// object lets React skip the update.
				if (element && current?.element === element) return current;
				// An element that lacks either attribute clears the hint, just as null does.
				return element && label !== undefined && share !== undefined ? { element, label, share } : undefined;
			});
		},
		[],
	);
	return [hint, explain] as const;
}

/**
 * Calls the hook useDarkMode, so it has to follow the rules of hooks itself.
 */
export const useThemed = (styles: { light: string; dark: string }, ...others: string[]) =>
	cx(styles[useDarkMode() ? 'dark' : 'light'], ...others);
