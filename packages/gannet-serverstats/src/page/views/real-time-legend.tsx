import { css, cx, focusRing, spacing } from '@gannet/gannet-components/page';
import type { ChartData } from '../core/chart-store';
import { bubbleWidth } from './chart-geometry';
import { formatSI } from './format-si';

const legendStyle = css({ display: 'flex', gap: spacing[200] });
const itemStyle = css({
	display: 'flex',
	gap: spacing[100],
	padding: 0,
	border: 'none',
	color: 'inherit',
	background: 'none',
	font: 'inherit',
	fontSize: 10,
	lineHeight: '12px',
	textAlign: 'left',
	cursor: 'pointer',
});
const boxStyle = css({ flex: 'none', transition: 'fill-opacity 100ms' });
const nameStyle = css({ display: 'block', textTransform: 'uppercase', whiteSpace: 'nowrap' });
const countStyle = css({ display: 'block', minHeight: 12, fontWeight: 'bold' });

interface RealTimeLegendProps {
	className: string;
	sets: ChartData['dataSets'];
	colors: readonly string[];
	/** Of the point whose values are shown. */
	index: number;
	hidden: readonly string[];
	onToggle: (line: string) => void;
}

/** Names the lines and tells their values. A click hides a line or shows it again. */
export const RealTimeLegend = ({ className, sets, colors, index, hidden, onToggle }: RealTimeLegendProps) => (
	<div className={cx(className, legendStyle)}>
		{sets.map(({ line, count }, place) => (
			<button
				key={line}
				type="button"
				aria-pressed={!hidden.includes(line)}
				className={cx('legend-item', focusRing, itemStyle)}
				onClick={() => onToggle(line)}
			>
				<svg width={bubbleWidth + 2} height={bubbleWidth + 2} aria-hidden className={boxStyle}>
					<rect
						className="legend-box"
						x={1}
						y={1}
						width={bubbleWidth}
						height={bubbleWidth}
						rx={bubbleWidth / 5}
						fill={colors[place]}
						fillOpacity={hidden.includes(line) ? 0 : 1}
						stroke={colors[place]}
					/>
				</svg>
				<span className="legend-text">
					<span className={cx('legend-linename', nameStyle)}>{line}</span>
					<span className={cx('legend-count', countStyle)} data-testid={`performance-${line}`}>
						{formatSI(count[index])}
					</span>
				</span>
			</button>
		))}
	</div>
);
