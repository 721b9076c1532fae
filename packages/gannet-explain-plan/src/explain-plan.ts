import type { Document } from '@gannet/bson';
import { parse } from '@gannet/shell-literal-parser';
import groupBy from 'lodash/groupBy';
import uniqBy from 'lodash/uniqBy';
import { convertExplainCompat, copyAsJSON, getStageCursorKey } from './convert-explain-compat';
import { flattenPipeline, getExecutionStats, getPlannerInfo, type UsedIndex } from './execution-stats';
import { getChildStages, type Stage, walkStages } from './stages';

export type IndexType = 'CLUSTERED' | 'UNAVAILABLE' | 'MULTIPLE' | 'COLLSCAN' | 'COVERED' | 'INDEX';

/** Kept beside the stages, which are shown as the server sent them. */
const parents = new WeakMap<Stage, Stage | null>();

/** How the server has run a query or a pipeline, read from any form of its explain result. */
export class ExplainPlan {
	readonly namespace: string;
	/** The filter as the server understood it. */
	readonly parsedQuery: Document;
	readonly winningPlan: Stage;
	readonly executionStats: Document | undefined;
	readonly executionSuccess: boolean;
	readonly nReturned: number | undefined;
	readonly executionTimeMillis: number | undefined;
	readonly totalKeysExamined: number | undefined;
	readonly totalDocsExamined: number | undefined;

	/** Throws when the server has answered in a form that isn't known. */
	constructor(readonly originalExplainData: Document) {
		const explain = convertExplainCompat(originalExplainData);
		const stats = getExecutionStats(explain);
		this.executionStats = stats;
		const { namespace, parsedQuery, winningPlan } = getPlannerInfo(explain);
		const stages = stats?.executionStages ?? winningPlan;
		if (stages) ExplainPlan.addParentStages(stages);
		this.namespace = namespace;
		this.parsedQuery = parsedQuery;
		this.winningPlan = winningPlan;

		const [firstShard] = this.#shards ?? [];
		this.executionSuccess = firstShard?.executionSuccess ?? stats?.executionSuccess ?? false;
		this.nReturned = stats?.nReturned;
		this.executionTimeMillis = stats?.executionTimeMillis;
		this.totalKeysExamined = stats?.totalKeysExamined;
		this.totalDocsExamined = stats?.totalDocsExamined;
	}

	get #shards(): Stage[] | undefined {
		return this.executionStats?.executionStages?.shards;
	}

	get isSharded(): boolean {
		return Boolean(this.#shards);
	}

	get numShards(): number {
		return this.#shards?.length ?? 0;
	}

	get #indexScans(): Stage[] {
		return ['IXSCAN', 'EXPRESS_IXSCAN', 'COUNT_SCAN', 'DISTINCT_SCAN'].flatMap(name => this.findAllStagesByName(name));
	}

	/** Each index once for every shard that used it, and every shard that used none. */
	get usedIndexes(): UsedIndex[] {
		const idHack = this.findStageByName('IDHACK');
		const used: UsedIndex[] = [
			...this.#indexScans.map(stage => ({
				index: stage.indexName ?? null,
				shard: this.#getShardName(stage),
				fields: readKeyPattern(stage.keyPattern),
			})),
			...(idHack ? [{ index: '_id_', shard: this.#getShardName(idHack), fields: { _id: 1 } }] : []),
			// These come without their keys, so they stand last.
			...(this.executionStats?.stageIndexes ?? []),
		];
		for (const { shardName } of this.#shards ?? []) {
			if (!used.some(({ shard }) => shard === shardName)) used.push({ index: null, shard: shardName, fields: {} });
		}
		return uniqBy(used, ({ index, shard }) => JSON.stringify([index, shard]));
	}

	#getShardName(stage: Stage): string | null {
		if (!this.isSharded) return null;
		const shard = ExplainPlan.getParentStages(stage).find(({ shardName }) => typeof shardName === 'string');
		return shard?.shardName ?? null;
	}

	/** Whether the index held all that was asked for, so that no document was read. */
	get isCovered(): boolean {
		// A query that finds nothing reads no document either.
		if (this.totalDocsExamined || this.findStageByName('IDHACK')) return false;
		const scans = this.#indexScans;
		const readsDocuments = (scan: Stage) =>
			scan.projectionCovered === false || ExplainPlan.getParentStages(scan).some(({ stage }) => stage === 'FETCH');
		return !scans.some(readsDocuments);
	}

	get isMultiKey(): boolean {
		return [...this._getStageIterator()].some(({ isMultiKey }) => isMultiKey);
	}

	get #sorts(): Document[] {
		// What a cluster does with the results of its shards has no figures, and isn't among the stages.
		const merged: Document[] = this.originalExplainData.splitPipeline?.mergerPart ?? [];
		const stages = flattenPipeline([...this._getStageIterator(), ...merged]);
		return [...stages, ...stages.flatMap(getInnerPlan)].filter(({ stage, $sort }) => stage === 'SORT' || $sort);
	}

	/** Whether the server had to sort, since no index has the order. */
	get inMemorySort(): boolean {
		return this.#sorts.length > 0;
	}

	/** Whether there was more to sort than fits into its memory. */
	get isSortedOnDisk(): boolean {
		return this.#sorts.some(({ usedDisk }) => usedDisk === true);
	}

	get isCollectionScan(): boolean {
		return Boolean(this.findStageByName('COLLSCAN'));
	}

	get isClusteredScan(): boolean {
		return Boolean(this.findStageByName('EXPRESS_CLUSTERED_IXSCAN') ?? this.findStageByName('CLUSTERED_IXSCAN'));
	}

	get indexType(): IndexType {
		const { usedIndexes } = this;
		if (this.isClusteredScan) return 'CLUSTERED';
		if (usedIndexes.length === 0) return 'UNAVAILABLE';
		const byShard = groupBy(
			usedIndexes.filter(({ shard }) => shard !== null),
			'shard',
		);
		const usedByShards = Object.values(byShard).map(used => JSON.stringify(used.map(({ index }) => index)));
		if (new Set(usedByShards).size > 1) return 'MULTIPLE';
		if (this.isCollectionScan) return 'COLLSCAN';
		if (usedIndexes.every(({ index }) => index === null)) return 'UNAVAILABLE';
		return this.isCovered ? 'COVERED' : 'INDEX';
	}

	findStageByName(name: string, root?: Stage): Stage | undefined {
		for (const stage of this._getStageIterator(root)) if (stage.stage === name) return stage;
	}

	findAllStagesByName(name: string, root?: Stage): Stage[] {
		return [...this._getStageIterator(root)].filter(({ stage }) => stage === name);
	}

	/** Without a root: the stages that were carried out, or else those of the plan. */
	*_getStageIterator(root: Stage | undefined = this.executionStats?.executionStages ?? this.winningPlan) {
		if (root) yield* walkStages(root);
	}

	/** A copy for showing, with everything that is derived. */
	serialize(): Document {
		return copyAsJSON({
			namespace: this.namespace,
			parsedQuery: this.parsedQuery,
			executionSuccess: this.executionSuccess,
			nReturned: this.nReturned,
			executionTimeMillis: this.executionTimeMillis,
			totalKeysExamined: this.totalKeysExamined,
			totalDocsExamined: this.totalDocsExamined,
			originalExplainData: this.originalExplainData,
			executionStats: this.executionStats,
			usedIndexes: this.usedIndexes,
			isCovered: this.isCovered,
			isMultiKey: this.isMultiKey,
			inMemorySort: this.inMemorySort,
			isSortedOnDisk: this.isSortedOnDisk,
			isCollectionScan: this.isCollectionScan,
			isSharded: this.isSharded,
			numShards: this.numShards,
			indexType: this.indexType,
		});
	}

	static readonly getChildStages = getChildStages;

	static addParentStages(root: Stage): void {
		parents.set(root, null);
		for (const stage of walkStages(root)) for (const child of getChildStages(stage)) parents.set(child, stage);
	}

	/** The stages that a stage feeds, the nearest first. */
	static getParentStages(stage: Stage): Stage[] {
		const parent = parents.get(stage);
		return parent ? [parent, ...ExplainPlan.getParentStages(parent)] : [];
	}
}

/** The plan of the find that feeds a pipeline inside of another one. */
function getInnerPlan(stage: Stage): Stage[] {
	const plan = stage[getStageCursorKey(stage) ?? '']?.queryPlanner?.winningPlan;
	return plan ? [...walkStages(plan.queryPlan ?? plan)] : [];
}

/** Some servers print the key of an index instead of sending it as a document. */
function readKeyPattern(pattern: Document | string = {}): Document {
	if (typeof pattern !== 'string') return pattern;
	try {
		const parsed = parse(pattern, { mode: 'loose' });
		return typeof parsed === 'string' ? {} : (parsed as Document);
	} catch {
		return {};
	}
}
