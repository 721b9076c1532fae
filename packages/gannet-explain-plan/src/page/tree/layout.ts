import { flextree } from 'd3-flextree';
import type { PlanNode } from './plan-nodes';

export interface NodeBox {
	readonly node: PlanNode;
	readonly left: number;
	readonly top: number;
	readonly height: number;
}

/** A line from a stage to one that feeds it. */
export interface Link {
	readonly points: readonly (readonly [x: number, y: number])[];
	readonly width: number;
	/** Points up, at the first point. */
	readonly hasArrow?: boolean;
}

interface PlanLayout {
	readonly width: number;
	readonly height: number;
	readonly boxes: readonly NodeBox[];
	readonly links: readonly Link[];
}

export const nodeWidth = 278;
const verticalGap = 38;
const horizontalGap = 64;

const heightOf = ({ isShard, highlights }: PlanNode) => (isShard ? 6 : 84 + 20 * highlights.length);

/** Finds a place for each stage, from top to bottom, in which none comes too near another one. */
export function layOutPlan(root: PlanNode): PlanLayout {
	const layout = flextree<PlanNode>({
		children: node => node.children,
		nodeSize: ({ data }) => [nodeWidth, heightOf(data) + verticalGap],
		spacing: horizontalGap,
	});
	const tree = layout(layout.hierarchy(root));
	const { left, right, bottom } = tree.extents;
	const boxes = new Map(
		tree
			.descendants()
			.map(({ data, x, y }) => [data, { node: data, left: x - left - nodeWidth / 2, top: y, height: heightOf(data) }]),
	);
	return {
		width: right - left,
		height: bottom,
		boxes: [...boxes.values()],
		links: tree.descendants().flatMap(({ data, parent }) => {
			const [from, to] = [boxes.get(parent?.data as PlanNode), boxes.get(data)];
			return from && to ? linkBoxes(from, to) : [];
		}),
	};
}

/** From the left edge of the plan. */
export const middleOf = ({ left }: NodeBox) => left + nodeWidth / 2;

function linkBoxes(from: NodeBox, to: NodeBox): Link[] {
	const hasShard = from.node.isShard || to.node.isShard;
	const width = hasShard ? 8 : 4;
	const [x, toX] = [middleOf(from), middleOf(to)];
	const start = from.top + from.height / 2;
	if (x === toX) {
		const line: Link = {
			points: [
				[x, start],
				[x, to.top],
			],
			width,
		};
		if (to.node.children.length > 0) return [line];
		const arrowTop = from.top + from.height + verticalGap / 2;
		return [
			line,
			{
				points: [
					[x, arrowTop],
					[x, to.top],
				],
				width: 4,
				hasArrow: true,
			},
		];
	}
	const turn = (from.top + from.height + to.top) / 2;
	return [
		{
			points: [
				[x, start],
				[x, turn],
			],
			width: hasShard ? 24 : 4,
		},
		{
			points: [
				[x, turn],
				[toX, turn],
			],
			width,
		},
		// The line begins half its width higher, so that the corner closes.
		{
			points: [
				[toX, turn - width / 2],
				[toX, to.top],
			],
			width,
		},
	];
}
