import type { Document } from '@gannet/bson';
import { ExplainPlan, type Stage } from '../..';

/** A stage of a plan as it is drawn. */
export interface PlanNode {
	readonly id: string;
	readonly name: string;
	readonly nReturned: number | undefined;
	/** Stands for a shard, whose stages are below it. */
	readonly isShard: boolean;
	/** Milliseconds until the stages below it were done, and until it was done itself. */
	readonly prevStageExecTimeMS: number;
	readonly curStageExecTimeMS: number;
	readonly details: Document;
	readonly highlights: readonly (readonly [label: string, value: string])[];
	readonly children: readonly PlanNode[];
}

const readIndexScan = ({ indexName, isMultiKey }: Stage): [string, unknown][] => [
	['Index Name', indexName],
	['Multi Key Index', isMultiKey],
];

const highlightReaders: { readonly [Name in string]?: (stage: Stage) => [label: string, value: unknown][] } = {
	IXSCAN: readIndexScan,
	EXPRESS_IXSCAN: readIndexScan,
	DISTINCT_SCAN: readIndexScan,
	PROJECTION: ({ transformBy }) => [['Transform by', transformBy && JSON.stringify(transformBy)]],
	COLLSCAN: ({ docsExamined }) => [['Documents Examined', docsExamined]],
};

const print = (value: unknown) => (typeof value === 'boolean' ? (value ? 'yes' : 'no') : String(value));

/** The tree of stages below the root, which is the last one to be done. */
export function buildPlanNodes(root: Stage): PlanNode {
	let count = 0;
	const build = (stage: Stage): PlanNode => {
		const id = `stage-${count++}`;
		const { inputStage: _, inputStages: __, shards: ___, executionStages: ____, ...details } = stage;
		const children = ExplainPlan.getChildStages(stage).map(build);
		const isShard = Boolean(stage.shardName);
		const prevStageExecTimeMS = Math.max(0, ...children.map(child => child.curStageExecTimeMS));
		const ownTime = isShard ? undefined : (stage.executionTimeMillisEstimate ?? stage.executionTimeMillis);
		return {
			id,
			name: stage.stage ?? stage.shardName,
			nReturned: stage.nReturned,
			isShard,
			prevStageExecTimeMS,
			curStageExecTimeMS: ownTime ?? prevStageExecTimeMS,
			details,
			highlights: (highlightReaders[stage.stage]?.(stage) ?? [])
				.filter(([, value]) => value !== undefined && value !== null)
				.map(([label, value]) => [label, print(value)]),
			children,
		};
	};
	return build(root);
}
