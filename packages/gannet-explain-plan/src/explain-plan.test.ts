/*
 * Feeds small hand-made explain results to ExplainPlan and compares the facts it derives from
 * them. Helpers build finds, sharded finds and pipelines with few fields, and the tests go from
 * plain finds over shards and pipelines to failures and plans that carry a queryPlan. Fixtures can
 * be shared between tests because the constructor works on a copy. toMatchObject leaves fields
 * that aren't named unchecked, so the expected objects list what matters to the case.
 */
import type { Document } from '@gannet/bson';
import { expect, test } from 'vitest';
import { ExplainPlan, listFailures } from '.';

const planner = { namespace: 'shop.orders', parsedQuery: { a: { $eq: 1 } } };
/**
 * Version 1 passes the conversion unchanged. Without statistics the field is left out altogether,
 * so the plan counts as not carried out; with them, winningPlan also serves as the executed stages
 * unless the caller gives others.
 */
const explainFind = (winningPlan: Document, executionStats?: Document) => ({
	explainVersion: '1',
	queryPlanner: { ...planner, winningPlan },
	...(executionStats && { executionStats: { executionStages: winningPlan, ...executionStats } }),
});
/**
 * The index name is also the field of the key, so index a is expected with the fields { a: 1 }.
 */
const indexScan = (indexName: string) => ({ stage: 'IXSCAN', indexName, keyPattern: { [indexName]: 1 } });
const fetch = (inputStage: Document) => ({ stage: 'FETCH', inputStage });

test('a find that was only planned tells whether it reads the whole collection', () => {
	const plan = new ExplainPlan(explainFind({ stage: 'SORT', inputStage: { stage: 'COLLSCAN' } }));
	expect(plan).toMatchObject({ isCollectionScan: true, inMemorySort: true, isSharded: false, executionSuccess: false });
	expect(plan.nReturned).toBeUndefined();
});

// Each row holds a title, the stages, the statistics and the expected facts. Zero examined
// documents don't make a query covered by themselves: a FETCH above the scan, an IDHACK or
// projectionCovered: false still gives INDEX. A collection scan outside a cluster lists no index
// at all, so indexType ends at UNAVAILABLE before it comes to COLLSCAN.
test.each<[string, Document, Document, Partial<ExplainPlan>]>([
	['fetches no document', fetch(indexScan('a')), { totalDocsExamined: 0 }, { indexType: 'INDEX', isCovered: false }],
	[
		'is answered by the index',
		{ stage: 'PROJECTION_COVERED', inputStage: indexScan('a') },
		{ totalDocsExamined: 0 },
		{ indexType: 'COVERED', usedIndexes: [{ index: 'a', shard: null, fields: { a: 1 } }] },
	],
	['reads everything', { stage: 'COLLSCAN' }, { totalDocsExamined: 5 }, { indexType: 'UNAVAILABLE', isCovered: false }],
	['reads by the clustered key', { stage: 'CLUSTERED_IXSCAN' }, {}, { indexType: 'CLUSTERED', usedIndexes: [] }],
	[
		'looks for an _id',
		{ stage: 'IDHACK' },
		{ totalDocsExamined: 1 },
		{ indexType: 'INDEX', usedIndexes: [{ index: '_id_', shard: null, fields: { _id: 1 } }] },
	],
	['finds no _id', { stage: 'IDHACK' }, { totalDocsExamined: 0 }, { indexType: 'INDEX' }],
	[
		'finds nothing in two indexes',
		fetch({ stage: 'OR', inputStages: [indexScan('a'), indexScan('b')] }),
		{ totalDocsExamined: 0 },
		{ indexType: 'INDEX' },
	],
	[
		'finds nothing by the quick way',
		{ stage: 'EXPRESS_IXSCAN', indexName: 'a', keyPattern: '{ a: 1 }', projectionCovered: false },
		{ totalDocsExamined: 0 },
		{ indexType: 'INDEX' },
	],
	[
		'skips from value to value of the index',
		{ stage: 'PROJECTION_COVERED', inputStage: { ...indexScan('a'), stage: 'DISTINCT_SCAN' } },
		{ totalDocsExamined: 0 },
		{ indexType: 'COVERED', usedIndexes: [{ index: 'a', shard: null, fields: { a: 1 } }] },
	],
	[
		'has the key of its index as a text',
		{ stage: 'EXPRESS_IXSCAN', indexName: 'a', keyPattern: '{ a: 1 }' },
		{},
		{ usedIndexes: [{ index: 'a', shard: null, fields: { a: 1 } }] },
	],
	[
		'has an unreadable key',
		{ stage: 'EXPRESS_IXSCAN', indexName: 'a', keyPattern: '{ a: ' },
		{},
		{ usedIndexes: [{ index: 'a', shard: null, fields: {} }] },
	],
	[
		'uses an index twice',
		fetch({ stage: 'OR', inputStages: [indexScan('a'), indexScan('b'), indexScan('a')] }),
		{ totalDocsExamined: 2 },
		{
			usedIndexes: [
				{ index: 'a', shard: null, fields: { a: 1 } },
				{ index: 'b', shard: null, fields: { b: 1 } },
			],
		},
	],
])('a find that %s', (_, stages, stats, expected) => {
	expect(new ExplainPlan(explainFind(stages, stats))).toMatchObject(expected);
});

/**
 * A shard is named by its position, s0, s1 and so on, and stands both in the planner's list and
 * among the executed stages. Without an explainVersion the conversion goes ahead, but finds no
 * queryPlan and changes nothing.
 */
function explainShardedFind(...shards: Document[]) {
	const named = shards.map((executionStages, index) => ({ shardName: `s${index}`, executionStages }));
	return {
		queryPlanner: {
			veltosPlannerVersion: 1,
			winningPlan: { stage: 'SHARD_MERGE', shards: named.map(shard => ({ ...planner, winningPlan: shard })) },
		},
		executionStats: { totalDocsExamined: 0, executionStages: { stage: 'SHARD_MERGE', shards: named } },
	};
}

// A shard without an index is entered with null, so usedIndexes isn't empty and COLLSCAN can be
// reached here. The lists of the shards are compared first: ["a"] against ["b"] gives MULTIPLE,
// while equal lists go on to the later checks.
test.each([
	['different indexes', [fetch(indexScan('a')), fetch(indexScan('b'))], 'MULTIPLE', ['a', 'b']],
	['the same index', [fetch(indexScan('a')), fetch(indexScan('a'))], 'INDEX', ['a', 'a']],
	['no index', [{ stage: 'COLLSCAN' }, { stage: 'COLLSCAN' }], 'COLLSCAN', [null, null]],
	['nothing', [{ stage: 'EOF' }, { stage: 'EOF' }], 'UNAVAILABLE', [null, null]],
])('two shards that use %s', (_, shards, indexType, indexes) => {
	const plan = new ExplainPlan(explainShardedFind(...shards));
	expect(plan).toMatchObject({ indexType, numShards: 2, namespace: 'shop.orders' });
	expect(plan.usedIndexes.map(({ index, shard }) => [shard, index])).toEqual([
		['s0', indexes[0]],
		['s1', indexes[1]],
	]);
});

/**
 * nReturned stands on the last stage, where getPipelineStats looks for it. The cursor's own
 * statistics carry no executionStages, so outside a cluster ExplainPlan falls back to winningPlan
 * and still finds the COLLSCAN.
 */
const explainPipeline = (nReturned: number, stats?: Document) => ({
	stages: [
		{ $cursor: { queryPlanner: { ...planner, winningPlan: { stage: 'COLLSCAN' } }, executionStats: stats } },
		{ $lookup: {}, indexesUsed: ['x'], nReturned },
	],
});

test('a pipeline counts what comes out at its end', () => {
	const plan = new ExplainPlan(explainPipeline(3, { nReturned: 10, totalDocsExamined: 10 }));
	expect(plan).toMatchObject({ nReturned: 3, totalDocsExamined: 10, executionTimeMillis: 0, isCollectionScan: true });
	expect(plan.usedIndexes).toEqual([{ index: 'x', shard: null, fields: {} }]);
	// Without a cursor in the first stage there is no planner to read, and the constructor throws.
	expect(() => new ExplainPlan({ stages: [{ $match: {} }] })).toThrow('Can not find a cursor stage.');
});

// uniqBy keeps the first entry for an index and shard. The scan, which has its key pattern, is
// listed before the names from indexesUsed, whose fields are empty; the other order would lose {
// _id_: 1 }.
test('an index that a later step uses, too, keeps its keys', () => {
	const executionStats = { executionStages: fetch(indexScan('_id_')) };
	const $cursor = { queryPlanner: { ...planner, winningPlan: fetch(indexScan('_id_')) }, executionStats };
	const plan = new ExplainPlan({ stages: [{ $cursor }, { $lookup: {}, indexesUsed: ['_id_', 'x'] }] });
	expect(plan.usedIndexes.map(({ index, fields }) => [index, fields])).toEqual([
		['_id_', { _id_: 1 }],
		['x', {}],
	]);
});

test('the later steps of a pipeline count as much as its first, on each shard', () => {
	const explain = {
		stages: [
			{
				$cursor: {
					queryPlanner: { ...planner, winningPlan: fetch(indexScan('a')) },
					executionStats: {
						executionTimeMillis: 1,
						totalDocsExamined: 5,
						totalKeysExamined: 6,
						executionStages: { ...fetch(indexScan('a')), executionTimeMillisEstimate: 1 },
					},
				},
				executionTimeMillisEstimate: 1,
			},
			{ $lookup: { from: 'big' }, totalDocsExamined: 1000, totalKeysExamined: 0, executionTimeMillisEstimate: 700 },
			{
				$facet: { all: [{ $teeConsumer: {} }, { $lookup: {}, totalDocsExamined: 20 }] },
				executionTimeMillisEstimate: 800,
			},
			{ $sort: { sortKey: { a: 1 } }, nReturned: 5, executionTimeMillisEstimate: 900 },
		],
	};
	// Documents: 5 of the cursor + 1000 of the $lookup + 20 inside the $facet = 1025. The time is
	// the 900 of the last stage, which includes the stages before it; a sum would count them
	// again.
	const facts = { totalDocsExamined: 1025, totalKeysExamined: 6, executionTimeMillis: 900, inMemorySort: true };
	const plan = new ExplainPlan(explain);
	expect(plan).toMatchObject({ ...facts, nReturned: 5, indexType: 'INDEX' });
	const names = [...plan._getStageIterator()].map(({ stage, shardName }) => stage ?? shardName);
	// The last pipeline stage is the outermost, since each takes the one before it as its
	// inputStage. Stages inside the $facet aren't walked.
	expect(names).toEqual(['$sort', '$facet', '$lookup', 'FETCH', 'IXSCAN']);

	const sharded = new ExplainPlan({ shards: { a: explain } });
	expect(sharded).toMatchObject({ ...facts, usedIndexes: [{ index: 'a', shard: 'a' }] });
	// The merging part is read from the original explain data. Its $sort has no usedDisk, and
	// without a limit it leaves the count of the shard valid.
	const sortedAtLast = {
		splitPipeline: { mergerPart: [{ $sort: { sortKey: { n: 1 } } }] },
		shards: { a: explainPipeline(1) },
	};
	expect(new ExplainPlan(sortedAtLast)).toMatchObject({ inMemorySort: true, isSortedOnDisk: false, nReturned: 1 });
	const spilled = { stage: 'SORT', usedDisk: true, inputStage: { stage: 'COLLSCAN' } };
	expect(new ExplainPlan(explainFind(spilled, {})).isSortedOnDisk).toBe(true);

	const [cursor] = explain.stages;
	const withInner = (stage: Document) => new ExplainPlan({ stages: [cursor, stage] });
	expect(withInner({ $facet: { first: [{ $teeConsumer: {} }, { $sort: {} }] } }).inMemorySort).toBe(true);
	// The conversion doesn't reach plans inside a $unionWith, so getInnerPlan takes a plan bare or
	// wrapped in queryPlan.
	const explainUnion = (winningPlan: Document) =>
		withInner({ $unionWith: { coll: 'x', pipeline: [{ $cursor: { queryPlanner: { winningPlan } } }] } });
	const sorted = { stage: 'SORT', inputStage: { stage: 'COLLSCAN' } };
	const plans = [sorted, { queryPlan: sorted }, sorted.inputStage];
	expect(plans.map(plan => explainUnion(plan).inMemorySort)).toEqual([true, true, false]);
	// The inner pipeline comes as a list of stages or shard by shard. With the outer cursor the
	// list gives 5 + 1025 = 1030, and the shards give 5 + 1025 + 5 = 1035, as b is a plain find
	// without stages.
	for (const pipeline of [explain.stages, { shards: { a: explain, b: cursor.$cursor } }])
		expect(withInner({ $unionWith: { coll: 'x', pipeline } }).totalDocsExamined).toBeGreaterThan(1025);
});

test('a failed run tells why, on any shard', () => {
	const failed = { executionSuccess: false, errorMessage: 'Sort exceeded memory limit' };
	const failuresOf = (explain: Document) => listFailures(new ExplainPlan(explain).executionStats);
	expect(failuresOf(explainFind({ stage: 'COLLSCAN' }, {}))).toEqual([]);
	expect(failuresOf(explainFind({ stage: 'COLLSCAN' }, failed))).toEqual([failed.errorMessage]);
	const good = explainPipeline(3, { executionSuccess: true });
	// The totals of a sharded pipeline say executionSuccess: true, so the failure is found on the
	// shard itself, whose name then goes before the message.
	expect(failuresOf({ shards: { a: good, b: explainPipeline(0, failed) } })).toEqual([`b: ${failed.errorMessage}`]);
});

test('a pipeline on several shards is summed up', () => {
	// Shard a has to come first, as the namespace is read from the first shard and b has an empty
	// queryPlanner. The count of b comes from its executionStats: 3 + 1 = 4.
	const plan = new ExplainPlan({
		shards: {
			a: explainPipeline(3, { totalDocsExamined: 10 }),
			b: { queryPlanner: {}, executionStats: { nReturned: 1 } },
		},
	});
	expect(plan).toMatchObject({ nReturned: 4, totalDocsExamined: 10, numShards: 2, namespace: 'shop.orders' });
	expect(plan.executionStats?.executionStages.stage).toBe('SHARD_MERGE');
	const grouped = {
		splitPipeline: { mergerPart: [{ $mergeCursors: {} }, { $group: {} }] },
		shards: {
			a: explainPipeline(3, { executionTimeMillis: 30 }),
			b: explainPipeline(3, { executionTimeMillis: 20 }),
		},
	};
	// A $group can change the number of documents, so no sum is given. The time is the larger of
	// 30 and 20, not 50.
	expect(new ExplainPlan(grouped)).toMatchObject({ nReturned: undefined, executionTimeMillis: 30 });
	const countAfter = ($sort: Document) =>
		new ExplainPlan({ ...grouped, splitPipeline: { mergerPart: [{ $mergeCursors: {} }, { $sort }] } }).nReturned;
	// A plain $sort keeps all 3 + 3 documents; with a limit it may drop some, so the count is
	// unknown.
	expect([countAfter({ sortKey: { n: 1 } }), countAfter({ sortKey: { n: 1 }, limit: 2 })]).toEqual([6, undefined]);
	expect(plan.usedIndexes).toEqual([
		{ index: 'x', shard: 'a', fields: {} },
		{ index: null, shard: 'b', fields: {} },
	]);
	expect(plan.serialize()).toMatchObject({ indexType: 'MULTIPLE', isSharded: true });
});

const slotPlan = {
	stage: 'FETCH',
	planNodeId: 2,
	inputStage: { stage: 'IXSCAN', planNodeId: 1, indexName: 'a' },
};
/**
 * planNodeId ties these steps to slotPlan. Four of them belong to node 2, and the outermost, nlj,
 * gives the FETCH its time of 7.
 */
const slotSteps = {
	stage: 'nlj',
	planNodeId: 2,
	executionTimeMillisEstimate: 7,
	outerStage: { stage: 'ixseek', planNodeId: 1, numReads: 5 },
	innerStage: {
		stage: 'limit',
		planNodeId: 2,
		inputStage: {
			stage: 'seek',
			planNodeId: 2,
			numReads: 3,
			inputStage: { stage: 'scan', planNodeId: 2, numReads: 4 },
		},
	},
};
/**
 * For the FETCH, 3 reads by seek and 4 by scan make 7 documents; the 5 reads of ixseek count as
 * keys of the IXSCAN.
 */
const merged = {
	stage: 'FETCH',
	executionTimeMillisEstimate: 7,
	docsExamined: 7,
	keysExamined: 0,
	inputStage: { stage: 'IXSCAN', indexName: 'a', docsExamined: 0, keysExamined: 5 },
};

test('the plan of a newer server reads like that of an older one, with the counts of what was carried out', () => {
	const explain = {
		explainVersion: '2',
		queryPlanner: { ...planner, winningPlan: { queryPlan: slotPlan, slotBasedPlan: {} } },
		executionStats: { nReturned: 3, totalDocsExamined: 3, executionStages: slotSteps },
	};
	// Compared after construction, to show that merging plan and steps leaves the caller's object
	// as it was.
	const before = structuredClone(explain);
	const plan = new ExplainPlan(explain);
	expect(plan.winningPlan).toEqual(slotPlan);
	expect(plan.executionStats?.executionStages).toMatchObject(merged);
	expect(plan.indexType).toBe('INDEX');
	expect(explain).toEqual(before);

	const { queryPlanner, executionStats } = explain;
	const pipeline = new ExplainPlan({
		explainVersion: '2',
		stages: [{ $cursor: { queryPlanner, executionStats }, nReturned: 3 }],
	});
	expect(pipeline.executionStats?.executionStages).toMatchObject(merged);

	// Plans and executed stages are paired by their position in the two shards lists. The fields
	// are empty because slotPlan has no keyPattern.
	const sharded = new ExplainPlan({
		explainVersion: '2',
		queryPlanner: { veltosPlannerVersion: 1, winningPlan: { shards: [queryPlanner] } },
		executionStats: { executionStages: { shards: [{ shardName: 'a', executionStages: slotSteps }] } },
	});
	expect(sharded.usedIndexes).toEqual([{ index: 'a', shard: 'a', fields: {} }]);
});
