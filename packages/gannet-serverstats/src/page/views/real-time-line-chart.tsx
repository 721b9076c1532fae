import { useStoreState } from '@gannet/gannet-app-registry/page';
import { css, cx, palette, spacing } from '@gannet/gannet-components/page';
import xor from 'lodash/xor';
import { useState } from 'react';
import type { ChartData, ChartStore } from '../core/chart-store';
import { getIndex } from '../core/hover-store';
import {
	bubbleWidth,
	chartHeight,
	chartWidth,
	plotHeight,
	plotWidth,
	surfaceHeight,
	surfaceWidth,
} from './chart-geometry';
import { formatSI } from './format-si';
import { MultiLineGraph } from './multi-line-graph';
import { usePerformance } from './performance-context';
import { RealTimeLegend } from './real-time-legend';
import { RealTimeOverlay } from './real-time-overlay';

const { blue, gray, green, purple, red, yellow } = palette;

const colors = [green.dark1, blue.light1, blue.base, red.light1, purple.base, yellow.light2];

const containerStyle = css({ position: 'relative', flex: 'none', width: chartWidth, height: chartHeight });
const titleStyle = css({ margin: 0, paddingLeft: 55, fontSize: 12, fontWeight: 'bold', textTransform: 'uppercase' });
const rowStyle = css({ display: 'flex', alignItems: 'flex-start' });
const labelStyle = css({ flex: 'none', fontSize: 10, lineHeight: '12px' });
const leftLabelStyle = css({ width: 51, textAlign: 'right' });
const rightLabelStyle = css({ width: 36 });
const surfaceStyle = css({ flex: 'none', overflow: 'visible' });
const legendsStyle = css({
	display: 'flex',
	justifyContent: 'space-between',
	gap: spacing[200],
	margin: `${spacing[100]}px 40px 0 55px`,
});

/** Draws a chart from its first point on. */
export function ChartComponent({ store }: { store: ChartStore }) {
	const data = useStoreState(store);
	return data.localTime.length > 0 ? <RealTimeLineChart data={data} /> : <div className={containerStyle} />;
}

function RealTimeLineChart({ data }: { data: ChartData }) {
	const { position } = useStoreState(usePerformance().hoverStore);
	const [hidden, setHidden] = useState<readonly string[]>([]);
	const toggle = (line: string) => setHidden(xor(hidden, [line]));

	const { dataSets, labels, secondScale, yDomain } = data;
	const [, max] = yDomain;
	const index = getIndex(data, position);
	const first = { sets: dataSets, colors, hidden };
	const second = secondScale && { sets: [secondScale], colors: colors.slice(dataSets.length), hidden };
	return (
		<div className={containerStyle}>
			<p className={cx('serverstats-chart-title', titleStyle)}>{labels.title}</p>
			<div className={cx('serverstats-chart-row', rowStyle)}>
				<div className={cx('serverstats-y-axis-label', labelStyle, leftLabelStyle)}>
					<span className="serverstats-max-y-value">{formatSI(max)}</span>
					<span className="serverstats-max-y-units"> {labels.yAxis}</span>
				</div>
				{/* biome-ignore lint/a11y/noSvgWithoutTitle: what it has for screen readers is the slider */}
				<svg className={cx('serverstats-chart', surfaceStyle)} width={surfaceWidth} height={surfaceHeight}>
					<g className="serverstats-chart-group" transform={`translate(${bubbleWidth / 2} ${bubbleWidth / 2})`}>
						<rect className="serverstats-chart-background" width={plotWidth} height={plotHeight} fill={gray.dark3} />
						<MultiLineGraph {...first} className="chart-line-group-container" data={data} max={max} />
						{second && (
							<MultiLineGraph
								{...second}
								className="chart-line-group-container-2"
								data={data}
								max={secondScale.currentMax}
							/>
						)}
					</g>
					<RealTimeOverlay data={data} index={index} />
				</svg>
				<div className={cx('serverstats-y2-axis-label', labelStyle, rightLabelStyle)}>
					{secondScale && (
						<>
							<span className="serverstats-max-y2-value">{formatSI(secondScale.currentMax)}</span>
							<span className="serverstats-max-y2-units"> {secondScale.units}</span>
						</>
					)}
				</div>
			</div>
			<div className={cx('serverstats-legend-container', legendsStyle)}>
				<RealTimeLegend {...first} className="serverstats-legend" index={index} onToggle={toggle} />
				{second && <RealTimeLegend {...second} className="serverstats-legend-2" index={index} onToggle={toggle} />}
			</div>
		</div>
	);
}
