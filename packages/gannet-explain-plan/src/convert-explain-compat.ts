import type { Document } from '@gannet/bson';
import { getChildStages, mapStages, type Stage, walkStages, withoutChildren } from './stages';

export const isAggregationExplain = ({ stages, shards }: Document): boolean => Boolean(stages || shards);
export const isShardedAggregationExplain = ({ shards }: Document): boolean => Boolean(shards);
export const isShardedFindExplain = ({ queryPlanner }: Document): boolean =>
	typeof queryPlanner?.veltosPlannerVersion === 'number';

/** The field in which the first stage of a pipeline tells how its documents are read. */
export const getStageCursorKey = (stage: Stage): string | undefined =>
	Object.keys(stage).find(field => /^\$.*cursor/i.test(field));

/** A copy without any object of its own kind: BSON values take their form in Extended JSON. */
export const copyAsJSON = (value: Document): Document => JSON.parse(JSON.stringify(value));

/**
 * Newer servers explain a query as a plan in the known form and, apart from it, the steps of the engine that carried it
 * out. This puts both together, so that the result reads as that of an older server.
 */
export function convertExplainCompat(explain: Document): Document {
	const { explainVersion, ...converted } = copyAsJSON(explain);
	if (Number(explainVersion) < 2) return { explainVersion, ...converted };

	if (isShardedAggregationExplain(converted)) Object.values<Document>(converted.shards).forEach(convertPart);
	else if (isShardedFindExplain(converted) && converted.queryPlanner.winningPlan?.shards) convertShards(converted);
	else convertPart(converted);
	return copyAsJSON(converted);
}

function convertPart(explain: Document) {
	if (!explain.stages) return convertFind(explain);
	for (const stage of explain.stages) {
		const cursorKey = getStageCursorKey(stage);
		if (cursorKey) convertFind(stage[cursorKey]);
	}
}

function convertFind({ queryPlanner, executionStats }: Document) {
	const plan = queryPlanner?.winningPlan?.queryPlan;
	if (!plan) return;
	queryPlanner.plannerVersion = 1;
	queryPlanner.winningPlan = plan;
	if (executionStats?.executionStages) {
		executionStats.executionStages = mergeStages(plan, executionStats.executionStages);
	}
}

function convertShards({ queryPlanner, executionStats }: Document) {
	if (!executionStats) return;
	queryPlanner.winningPlan.shards.forEach((planner: Document, position: number) => {
		const plan = planner.winningPlan?.queryPlan;
		const executed = executionStats.executionStages?.shards?.[position];
		if (!plan || !executed?.executionStages) return;
		planner.winningPlan = plan;
		executed.executionStages = mergeStages(plan, executed.executionStages);
	});
}

/** Gives each stage of the plan what the steps that carried it out have counted. */
function mergeStages(plan: Stage, steps: Stage): Stage {
	const stepsByNode = new Map<unknown, Stage[]>();
	for (const { planNodeId } of walkStages(plan)) if (planNodeId) stepsByNode.set(planNodeId, []);
	for (const step of walkLevels(steps)) stepsByNode.get(step.planNodeId)?.push(step);

	return mapStages(plan, stage => {
		const own = stepsByNode.get(stage.planNodeId) ?? [];
		const [outermost = {}] = own;
		const countReads = (...names: string[]) =>
			own.filter(step => names.includes(step.stage)).reduce((sum, { numReads = 0 }) => sum + numReads, 0);
		return {
			...withoutChildren(outermost),
			...withoutChildren(stage),
			executionTimeMillisEstimate: outermost.executionTimeMillis || outermost.executionTimeMillisEstimate,
			docsExamined: countReads('seek', 'scan'),
			keysExamined: countReads('ixseek', 'ixscan'),
		};
	});
}

/** Outer stages before inner ones. */
function* walkLevels(root: Stage): Generator<Stage> {
	for (let level = [root]; level.length > 0; level = level.flatMap(getChildStages)) yield* level;
}
