import type { Document } from '@gannet/bson';
import sumBy from 'lodash/sumBy';
import {
	getStageCursorKey,
	isAggregationExplain,
	isShardedAggregationExplain,
	isShardedFindExplain,
} from './convert-explain-compat';
import type { Stage } from './stages';

export interface UsedIndex {
	index: string | null;
	shard: string | null;
	/** The key of the index. */
	fields: Document;
}

/** What the first stage of a pipeline tells of the find that feeds it. */
function getCursor({ stages: [first] }: Document): Document {
	const key = getStageCursorKey(first);
	if (!key) throw new Error('Can not find a cursor stage.');
	return first[key];
}

const listIndexes = ({ stages = [] }: Document, shard: string | null): UsedIndex[] =>
	stages.flatMap(({ indexesUsed = [] }: Document) =>
		indexesUsed.map((index: string) => ({ index, shard, fields: {} })),
	);

/** The stages of a pipeline inside another one, which a cluster explains shard by shard. */
function readInnerPipeline(explain: Document): Document[] {
	if (Array.isArray(explain)) return explain;
	if (isShardedAggregationExplain(explain)) return Object.values<Document>(explain.shards).flatMap(readInnerPipeline);
	return explain.stages ?? [{ $cursor: explain }];
}

/** The stages of a pipeline with those inside them. */
export const flattenPipeline = (stages: Document[]): Document[] =>
	stages.flatMap(stage => {
		const inner = [...Object.values<Document>(stage.$facet ?? {}), stage.$unionWith?.pipeline ?? []];
		return [stage, ...flattenPipeline(inner.flatMap(readInnerPipeline))];
	});

const countExamined = (stages: Document[], field: 'totalDocsExamined' | 'totalKeysExamined') =>
	sumBy(flattenPipeline(stages), stage => {
		const cursor = stage[getStageCursorKey(stage) ?? ''];
		return Number(cursor?.executionStats?.[field] ?? stage[field] ?? 0);
	});

/** The later stages of a pipeline as part of the plan: each is fed by the one before it. */
const addPipelineStages = (cursorStages: Stage, later: Document[]) =>
	later.reduce<Stage>(
		(inputStage, stage) => ({ stage: Object.keys(stage).find(name => name.startsWith('$')), ...stage, inputStage }),
		cursorStages,
	);

function getPipelineStats(explain: Document): Document {
	const { executionStats } = getCursor(explain);
	const { stages } = explain;
	const last = stages.at(-1);
	const cursorStages = executionStats?.executionStages;
	return {
		...executionStats,
		nReturned: last.nReturned,
		stageIndexes: listIndexes(explain, null),
		// The time of each stage includes that of the stages before it.
		executionTimeMillis: Math.max(executionStats?.executionTimeMillis ?? 0, last.executionTimeMillisEstimate ?? 0),
		totalKeysExamined: countExamined(stages, 'totalKeysExamined'),
		totalDocsExamined: countExamined(stages, 'totalDocsExamined'),
		executionStages: cursorStages && addPipelineStages(cursorStages, stages.slice(1)),
	};
}

/** What the cluster does with the documents of its shards without changing their number. */
const keepsNumber = ({ $mergeCursors, $sort }: Document) => Boolean($mergeCursors ?? ($sort && !$sort.limit));

/** Makes statistics of all shards, in the form in which the server gives them for a find. */
function getShardedPipelineStats({ shards: byName, splitPipeline }: Document): Document {
	const entries = Object.entries<Document>(byName);
	const shards = entries.map(([shardName, explain]) => ({
		shardName,
		...(explain.stages ? getPipelineStats(explain) : explain.executionStats),
	}));
	const sumUp = (field: string) => sumBy(shards, (shard: Document) => Number(shard[field] ?? 0));
	const merging: Document[] = splitPipeline?.mergerPart ?? [];
	const totals = {
		// The number is unknown when the cluster goes on working with what the shards return.
		nReturned: merging.every(keepsNumber) ? sumUp('nReturned') : undefined,
		// Shards work side by side.
		executionTimeMillis: Math.max(0, ...shards.map((shard: Document) => Number(shard.executionTimeMillis ?? 0))),
		totalKeysExamined: sumUp('totalKeysExamined'),
		totalDocsExamined: sumUp('totalDocsExamined'),
	};
	return {
		...totals,
		allPlansExecution: [],
		executionSuccess: true,
		stageIndexes: entries.flatMap(([shardName, explain]) => listIndexes(explain, shardName)),
		executionStages: { stage: shards.length === 1 ? 'SINGLE_SHARD' : 'SHARD_MERGE', ...totals, shards },
	};
}

/** What the server says of a query that it couldn't carry out, on any shard. */
export function listFailures(stats: Document | undefined): string[] {
	const parts: Document[] = [stats ?? {}, ...(stats?.executionStages?.shards ?? [])];
	const messages = parts
		.filter(({ executionSuccess }) => executionSuccess === false)
		.map(({ errorMessage = 'The server gives no reason.', shardName }) =>
			shardName ? `${shardName}: ${errorMessage}` : errorMessage,
		);
	return [...new Set(messages)];
}

/** Nothing when the query was only planned. */
export function getExecutionStats(explain: Document): Document | undefined {
	if (isShardedAggregationExplain(explain)) return getShardedPipelineStats(explain);
	return isAggregationExplain(explain) ? getPipelineStats(explain) : explain.executionStats;
}

/** What the planner says, for the first shard if there are several. */
export function getPlannerInfo(explain: Document): Document {
	if (isShardedAggregationExplain(explain)) {
		const [first = {}] = Object.values<Document>(explain.shards);
		return first.stages ? getCursor(first).queryPlanner : first.queryPlanner;
	}
	if (isAggregationExplain(explain)) return getCursor(explain).queryPlanner;
	return isShardedFindExplain(explain) ? explain.queryPlanner.winningPlan.shards[0] : explain.queryPlanner;
}
