import type { Document } from '@gannet/bson';
import {
	getStageCursorKey,
	isAggregationExplain,
	isShardedAggregationExplain,
	isShardedFindExplain,
} from './convert-explain-compat';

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

function getPipelineStats(explain: Document): Document {
	const { executionStats } = getCursor(explain);
	const last = explain.stages.at(-1);
	return {
		...executionStats,
		nReturned: last.nReturned,
		stageIndexes: listIndexes(explain, null),
		executionTimeMillis: executionStats?.executionTimeMillis ?? last.executionTimeMillisEstimate ?? 0,
	};
}

/** Makes statistics of all shards, in the form in which the server gives them for a find. */
function getShardedPipelineStats({ shards: byName }: Document): Document {
	const entries = Object.entries<Document>(byName);
	const shards = entries.map(([shardName, explain]) => ({
		shardName,
		...(explain.stages ? getPipelineStats(explain) : explain.executionStats),
	}));
	const sum = (field: string) => shards.reduce((total, shard: Document) => total + Number(shard[field] ?? 0), 0);
	const totals = {
		nReturned: sum('nReturned'),
		executionTimeMillis: sum('executionTimeMillis'),
		totalKeysExamined: sum('totalKeysExamined'),
		totalDocsExamined: sum('totalDocsExamined'),
	};
	return {
		...totals,
		allPlansExecution: [],
		executionSuccess: true,
		stageIndexes: entries.flatMap(([shardName, explain]) => listIndexes(explain, shardName)),
		executionStages: { stage: shards.length === 1 ? 'SINGLE_SHARD' : 'SHARD_MERGE', ...totals, shards },
	};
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
