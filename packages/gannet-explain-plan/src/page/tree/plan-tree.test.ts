/*
 * Takes a sharded plan through buildPlanNodes and layOutPlan, and checks the times, the places of
 * the boxes and the points of the lines as exact numbers.
 */
import { expect, test } from 'vitest';
import { layOutPlan } from './layout';
import { buildPlanNodes } from './plan-nodes';

const scan = (time: number) => ({ stage: 'COLLSCAN', docsExamined: 5, executionTimeMillisEstimate: time });

test('stages of shards stand side by side below their shard, and each shard takes as long as its slowest stage', () => {
	const root = buildPlanNodes({
		stage: 'SHARD_MERGE',
		executionTimeMillis: 9,
		shards: [
			{ shardName: 'a', executionStages: scan(4) },
			{ shardName: 'b', executionTimeMillis: 8, executionStages: scan(6) },
		],
	});
	const { width, height, boxes, links } = layOutPlan(root);
	// The second column starts at 278 + 64 = 342, so the plan is 620 wide and its root starts at
	// (620 - 278) / 2 = 171. Downwards, the rows start at 84 + 38 = 122 and 122 + 6 + 38 = 166.
	expect(boxes.map(({ node, left, top, height }) => [node.id, node.name, left, top, height])).toEqual([
		['stage-0', 'SHARD_MERGE', 171, 0, 84],
		['stage-1', 'a', 0, 122, 6],
		['stage-3', 'b', 342, 122, 6],
		['stage-2', 'COLLSCAN', 0, 166, 104],
		['stage-4', 'COLLSCAN', 342, 166, 104],
	]);
	expect([width, height]).toEqual([620, 308]);
	expect(root).toMatchObject({ prevStageExecTimeMS: 6, curStageExecTimeMS: 9 });
	// The 8 ms that the shard gives for itself do not count, only the 6 ms of its child.
	expect(root.children[1]).toMatchObject({ isShard: true, curStageExecTimeMS: 6 });

	const [down, across] = links;
	expect(down).toEqual({
		points: [
			[310, 42],
			[310, 103],
		],
		width: 24,
	});
	expect(across).toEqual({
		points: [
			[310, 103],
			[139, 103],
		],
		width: 8,
	});
	expect(links.filter(({ hasArrow }) => hasArrow)).toHaveLength(2);
});
