/*
 * Draws a query plan as a tree of cards joined by lines, inside an area that scrolls and zooms.
 * The stages are turned into nodes and placed once for each plan; scrolling, zooming and opening a
 * card only choose which boxes are drawn and how large they look. Box positions stay in unscaled
 * pixels throughout, and the scale is applied by a CSS transform and in the test for what is in
 * sight. The lines are drawn apart from the cards, in one SVG behind them.
 */
import { css, Icon, IconButton, palette, spacing, useDarkMode, useMergeRefs } from '@gannet/gannet-components/page';
import groupBy from 'lodash/groupBy';
import { memo, useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { Stage } from '../..';
import { type Link, layOutPlan, middleOf, type NodeBox, nodeWidth } from './layout';
import { buildPlanNodes } from './plan-nodes';
import { ShardCard, StageCard } from './stage-card';
import { useVisibleArea } from './use-visible-area';

const { gray } = palette;

const frameStyle = css({ display: 'flex', flexDirection: 'column', gap: spacing[200], height: '100%' });
const scrollerStyle = css({ flex: 1, minHeight: 0, overflow: 'auto' });
/**
 * A transform does not change the space that an element takes up, so this outer box gets the
 * scaled size and the scrollbars fit what is seen.
 */
const zoomStyle = css({ transition: 'width 0.1s linear, height 0.1s linear' });
const drawingStyle = css({ position: 'relative', transformOrigin: '0 0', transition: 'transform 0.1s linear' });
const linksStyle = css({ position: 'absolute', inset: 0, overflow: 'visible' });
const linkColors = { light: css({ stroke: gray.light2 }), dark: css({ stroke: gray.dark2 }) };
const arrowColors = { light: css({ stroke: gray.dark1 }), dark: css({ stroke: gray.light1 }) };
const boxStyle = css({ position: 'absolute', width: nodeWidth });

const leastScale = 0.2;

/**
 * Gives undefined when a stage cannot be read, and PlanTree then draws nothing. The root is done
 * last, so its time serves as the total for all clocks.
 */
function preparePlan(executionStages: Stage) {
	try {
		const root = buildPlanNodes(executionStages);
		return { ...layOutPlan(root), totalTime: root.curStageExecTimeMS };
	} catch {
		// A server of another make may have stages of another form. They can still be read as JSON.
	}
}

/** Draws the stages that were carried out; nothing without any. */
export function PlanTree({ executionStages }: { executionStages: Stage | undefined }) {
	const plan = useMemo(() => executionStages && preparePlan(executionStages), [executionStages]);
	const [scale, setScale] = useState(1);
	const [openId, setOpenId] = useState<string | null>(null);
	// A focused box must stay in the document when it is scrolled out of sight, or the keyboard
	// focus would be lost with it.
	const [focusedId, setFocusedId] = useState<string | null>(null);
	// Keeps its identity between renders, so that the memoized cards are not drawn again for a new
	// function.
	const toggle = useCallback((id: string) => setOpenId(current => (current === id ? null : id)), []);
	const [areaRef, isVisible] = useVisibleArea();
	const scroller = useRef<HTMLDivElement>(null);
	const scrollerRef = useMergeRefs([scroller, areaRef]);
	// Runs before the browser paints, so the plan is not first seen at its left edge. The root is
	// the first box because descendants() starts with it.
	useLayoutEffect(() => {
		// Wide plans have their root far from the left edge.
		if (plan && scroller.current)
			scroller.current.scrollLeft = middleOf(plan.boxes[0]) - scroller.current.clientWidth / 2;
	}, [plan]);
	// Has to come after the hooks, which must run in the same order on every render.
	if (!plan) return;

	const { width, height, boxes, links, totalTime } = plan;
	// Rounding to one decimal keeps errors from adding up: 0.7 + 0.1 is 0.7999999999999999 in
	// floating point and becomes 0.8. Zooming out stops at 0.2.
	const zoom = (change: number) => setScale(current => Math.max(leastScale, Number((current + change).toFixed(1))));
	// Of hundreds of nodes those in sight are drawn, and those in use wherever the user scrolls.
	const isDrawn = ({ node, left, top, height }: NodeBox) =>
		node.id === openId ||
		node.id === focusedId ||
		isVisible({
			left: left * scale,
			top: top * scale,
			right: (left + nodeWidth) * scale,
			bottom: (top + height) * scale,
		});
	return (
		<div className={frameStyle} data-testid="explain-tree">
			<div>
				<IconButton aria-label="Zoom in" title="Zoom in" onClick={() => zoom(0.1)}>
					<Icon glyph="Plus" />
				</IconButton>
				<IconButton aria-label="Zoom out" title="Zoom out" onClick={() => zoom(-0.1)}>
					<Icon glyph="Minus" />
				</IconButton>
			</div>
			{/* biome-ignore lint/a11y: the keyboard scrolls it */}
			<div ref={scrollerRef} tabIndex={0} className={scrollerStyle}>
				<div className={zoomStyle} style={{ width: width * scale, height: height * scale }}>
					<div className={drawingStyle} style={{ width, height, transform: `scale(${scale})` }}>
						<Links links={links} />
						{boxes.filter(isDrawn).map(({ node, left, top, height }) => (
							// biome-ignore lint/a11y/noStaticElementInteractions: it only hears where the focus is
							<div
								key={node.id}
								className={boxStyle}
								style={{ left, top, height, zIndex: node.id === openId ? 1 : undefined }}
								onFocus={() => setFocusedId(node.id)}
							>
								{node.isShard ? (
									<ShardCard name={node.name} />
								) : (
									<StageCard node={node} totalTime={totalTime} isOpen={node.id === openId} onToggle={toggle} />
								)}
							</div>
						))}
					</div>
				</div>
			</div>
		</div>
	);
}

/** Half the width and the height of an arrowhead. */
const arrowhead = 6;

/**
 * Joining the points puts a comma within each pair, so a line from 139,147 to 139,166 reads
 * M139,147L139,166. An arrow adds M133 153L139 147L145 153, with its tip at the first point.
 */
function drawLink({ points, hasArrow }: Link): string {
	const line = `M${points.join('L')}`;
	if (!hasArrow) return line;
	const [[x, y]] = points as [[number, number]];
	return `${line}M${x - arrowhead} ${y + arrowhead}L${x} ${y}L${x + arrowhead} ${y + arrowhead}`;
}

/** Lines that look alike are one path. */
const Links = memo(function Links({ links }: { links: readonly Link[] }) {
	const theme = useDarkMode() ? 'dark' : 'light';
	// Arrows need a group of their own, since they share the width 4 with plain lines but not the
	// colour. Within a group all widths are equal, so the first one can stand for the rest.
	const lines = Object.entries(groupBy(links, ({ width, hasArrow }) => (hasArrow ? 'arrow' : width)));
	return (
		<svg className={linksStyle} width="100%" height="100%" aria-hidden>
			{lines.map(([look, alike]) => (
				<path
					key={look}
					d={alike.map(drawLink).join('')}
					fill="none"
					strokeWidth={alike[0].width}
					className={(look === 'arrow' ? arrowColors : linkColors)[theme]}
				/>
			))}
		</svg>
	);
});
