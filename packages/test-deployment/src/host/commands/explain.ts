/*
 * Describes how a command would be carried out, in the shape of the server's explain output.
 * `explain` reduces the command to a find-like query or to a pipeline, and a view becomes a
 * pipeline on its source. `explainQuery` then builds a list of stages, innermost first, which
 * `nest` folds into one tree. Beyond `queryPlanner` verbosity the reading part really runs so that
 * documents can be counted, but updates, deletes and output stages are only described.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { readStage } from '../query/document-stages';
import type { QueryContext } from '../query/expressions';
import { compileFilter, isOperators } from '../query/filter';
import { choosePlan, type Plan } from '../query/plan';
import type { Stream } from '../query/stream';
import { isDocument, isTruthy } from '../query/values';
import type { Collection } from '../storage/collection';
import { describe } from '../storage/describe';
import { aggregation } from './aggregate';
import { authorize, type Commands, type Context, findCollection, namespaceOf, numberOr, queryContext } from './context';
import { reads } from './reads';
import { openNamespace, resolveView, runPipeline } from './source';
import { writes } from './writes';

/** A find, or the part of another command that is like one. */
interface Query {
	filter: Document;
	sort?: Document;
	projection?: Document;
	skip?: unknown;
	limit?: unknown;
	hint?: unknown;
}

interface PlanStage {
	/**
	 * The stage as it is shown, without the figures of a run, so that the same list can serve the
	 * plan and the statistics.
	 */
	stage: Document;
	nReturned: number;
	/** What else is known of a run. */
	figures?: Document;
}

const isEmpty = (document: Document | undefined) => !document || Object.keys(document).length === 0;

/** The first stage innermost. */
const nest = (stages: PlanStage[], withFigures: boolean): Document =>
	stages.reduce<Document>(
		(inputStage, { stage, nReturned, figures }) => ({
			...stage,
			...(withFigures && {
				nReturned,
				executionTimeMillisEstimate: 0,
				works: nReturned + 1,
				isEOF: 1,
				...figures,
			}),
			...(!isEmpty(inputStage) && { inputStage }),
		}),
		{},
	);

/** The values that an index is searched for, as the server writes them. */
function boundsOf(condition: unknown): string[] {
	// An index field without a condition is scanned over its whole range.
	if (condition === undefined) return ['[MinKey, MaxKey]'];
	// A plain value is treated as `$eq`, which yields one point; a list in `$in` yields a point
	// for each value.
	const { $eq, $in, $gt, $gte, $lt, $lte }: Document = isOperators(condition) ? condition : { $eq: condition };
	const points: unknown[] = $in ?? ($eq === undefined ? [] : [$eq]);
	if (points.length) return points.map(value => `[${describe(value)}, ${describe(value)}]`);
	// A round bracket leaves the limit out and a square one includes it: `{ $gt: a, $lte: b }`
	// becomes `(a, b]`. A side without a limit runs to `MinKey` or `MaxKey`.
	const from = $gt !== undefined ? `(${describe($gt)}` : $gte !== undefined ? `[${describe($gte)}` : '[MinKey';
	const to = $lt !== undefined ? `${describe($lt)})` : $lte !== undefined ? `${describe($lte)}]` : 'MaxKey]';
	return [`${from}, ${to}`];
}

/** Whether the index itself holds all that the query wants to see. */
function isCovered({ filter, projection = {} }: Query, { key }: { key: Document }): boolean {
	// `_id` is shown unless the projection turns it off. With an index on `{ a: 1, b: 1 }` and a
	// filter on `a`, the projection `{ b: 1, _id: 0 }` is covered, while `{ b: 1 }` is not,
	// because `_id` would have to be fetched.
	const { _id = true, ...fields } = projection;
	const shown = Object.keys(isTruthy(_id) ? { ...fields, _id } : fields);
	return (
		!isEmpty(fields) &&
		Object.values(fields).every(isTruthy) &&
		[...shown, ...Object.keys(filter)].every(name => name in key)
	);
}

/** How the documents that match are found. */
function accessStages(
	collection: Collection,
	{ index, bounds }: Plan,
	query: Query,
	settings: QueryContext,
	nReturned: number,
	isRun: boolean,
): PlanStage[] {
	const { filter } = query;
	// Without a run no document is looked at; the figures then come out as zero and are not shown.
	const documents = isRun ? [...collection.documents.values()] : [];
	if (!index) {
		const stage = { stage: 'COLLSCAN', ...(!isEmpty(filter) && { filter }), direction: 'forward' };
		return [{ stage, nReturned, figures: { docsExamined: documents.length } }];
	}
	// Equality on `_id` alone gets a stage of its own, which examines exactly as much as it
	// returns.
	if (index.name === '_id_' && Object.keys(filter).join() === '_id' && !isOperators(filter._id))
		return [{ stage: { stage: 'IDHACK' }, nReturned, figures: { keysExamined: nReturned, docsExamined: nReturned } }];
	// The scan is imitated by filtering with the bounds alone, as an index knows nothing of the
	// other conditions. Say the filter is `{ a: 1, b: 2 }`, the bounds hold only `a`, ten
	// documents have `a: 1` and three of them `b: 2`: the scan returns 10, and the fetch examines
	// 10 and returns 3.
	const examined = documents.filter(compileFilter(bounds, settings));
	const { isMultiKey } = index;
	const { unique = false, sparse = false, partialFilterExpression } = index.specification;
	const scan = {
		stage: 'IXSCAN',
		keyPattern: index.key,
		indexName: index.name,
		isMultiKey,
		isUnique: unique,
		isSparse: sparse,
		isPartial: partialFilterExpression !== undefined,
		indexVersion: 2,
		direction: 'forward',
		indexBounds: Object.fromEntries(Object.keys(index.key).map(name => [name, boundsOf(bounds[name])])),
	};
	// A document can have several entries in a multikey index, so keys may outnumber documents.
	const keysExamined = examined.reduce((sum, document) => sum + index.entries(document).length, 0);
	const found = { stage: scan, nReturned: examined.length, figures: { keysExamined } };
	// A multikey index holds the elements of an array and not the array itself, so the documents
	// have to be fetched even when all fields are in the key.
	if (!isMultiKey && isCovered(query, index)) return [found];
	// Conditions that the bounds already settle are not repeated in the fetch.
	const rest = Object.fromEntries(Object.entries(filter).filter(([name]) => !(name in bounds)));
	const fetch = { stage: 'FETCH', ...(!isEmpty(rest) && { filter: rest }) };
	return [found, { stage: fetch, nReturned, figures: { docsExamined: examined.length } }];
}

/**
 * The stream delivers arrays of documents, so their lengths are added up: 100, 100 and 20 make
 * 220. Reading to the end is also what makes the stream do its work.
 */
async function countAll(stream: Stream): Promise<number> {
	let count = 0;
	for await (const documents of stream) count += documents.length;
	return count;
}

async function explainQuery(
	namespace: string,
	query: Query,
	verbosity: string,
	settings: QueryContext,
	context: Context,
	outer: Document[] = [],
) {
	const startedAt = performance.now();
	const collection = findCollection(namespace, context);
	const isRun = verbosity !== 'queryPlanner';
	// The context is passed twice because it also serves as the execution, having an `operation`.
	// Only the filter is applied here; skip and limit are worked out by arithmetic further down.
	const stream = openNamespace(namespace, query.filter, settings, context, context);
	let nReturned = isRun ? await countAll(stream) : 0;
	// A collection that does not exist has no plan and is explained as a single `EOF` stage.
	const plan = collection && choosePlan(collection, query.filter, query);
	const stages = plan
		? accessStages(collection, plan, query, settings, nReturned, isRun)
		: [{ stage: { stage: 'EOF' }, nReturned }];
	// An index scan standing alone means that the query is covered. This has to be decided before
	// sort, skip and limit are appended, since they would make the list longer as well.
	const isFetched = !stages.some(({ stage }) => stage.stage === 'IXSCAN') || stages.length > 1;

	const { sort, projection } = query;
	// A negative limit counts by its size, so -5 limits to 5, and 0 means no limit.
	const [skipAmount, limitAmount] = [numberOr(query.skip, 0), Math.abs(numberOr(query.limit, 0))];
	if (plan && !plan.isSorted)
		stages.push({ stage: { stage: 'SORT', sortPattern: sort, memLimit: 104_857_600, type: 'simple' }, nReturned });
	// Each stage records the count that leaves it. With 12 matches, a skip of 5 and a limit of 3,
	// `SKIP` returns 7 and `LIMIT` 3; a skip past the end gives 0.
	nReturned = Math.max(0, nReturned - skipAmount);
	if (skipAmount) stages.push({ stage: { stage: 'SKIP', skipAmount }, nReturned });
	if (limitAmount) nReturned = Math.min(nReturned, limitAmount);
	if (limitAmount) stages.push({ stage: { stage: 'LIMIT', limitAmount }, nReturned });
	if (!isEmpty(projection))
		stages.push({
			stage: { stage: isFetched ? 'PROJECTION_SIMPLE' : 'PROJECTION_COVERED', transformBy: projection },
			nReturned,
		});
	// Added last, so that the stage of the command itself ends up outermost.
	for (const stage of outer) stages.push({ stage, nReturned });

	const total = (name: string) => stages.reduce((sum, { figures }: PlanStage) => sum + (figures?.[name] ?? 0), 0);
	const queryPlanner = {
		namespace,
		parsedQuery: query.filter,
		indexFilterSet: false,
		winningPlan: nest(stages, false),
		rejectedPlans: [],
	};
	if (!isRun) return { queryPlanner };
	const executionStats = {
		executionSuccess: true,
		nReturned,
		executionTimeMillis: Math.round(performance.now() - startedAt),
		totalKeysExamined: total('keysExamined'),
		totalDocsExamined: total('docsExamined'),
		executionStages: nest(stages, true),
		...(verbosity === 'allPlansExecution' && { allPlansExecution: [] }),
	};
	return { queryPlanner, executionStats };
}

/** What a find can do as well as a pipeline, in the order in which it does it. */
const queryStages = ['$match', '$sort', '$skip', '$limit', '$project'];

async function explainPipeline(
	namespace: string,
	pipeline: Document[],
	verbosity: string,
	settings: QueryContext,
	context: Context,
) {
	const stages = pipeline.map(readStage);
	let taken = 0;
	// Takes the longest beginning of the pipeline that a find could do, each stage at most once
	// and in this order. Of `$match`, `$limit`, `$skip` the first two are taken; `$skip` must stay
	// behind, because a find skips before it limits and the result would differ.
	for (const name of queryStages) if (stages[taken]?.[0] === name) taken++;
	const query = Object.fromEntries(stages.slice(0, taken)) as Document;
	const { $match: filter = {}, $sort: sort, $skip: skip, $limit: limit, $project: projection } = query;
	const found = await explainQuery(namespace, { filter, sort, skip, limit, projection }, verbosity, settings, context);
	if (taken === stages.length) return found;

	const isWriting = (name = '') => name === '$out' || name === '$merge';
	const readable = isWriting(stages.at(-1)?.[0]) ? pipeline.slice(0, -1) : pipeline;
	runPipeline(namespace, readable, settings, context, context); // finds what is wrong with it; nothing runs yet
	const explained: Document[] = [{ $cursor: found }];
	// Each round runs the pipeline again from its start, up to one stage further, and counts what
	// comes out. The first round covers the part taken by the find and puts its count on the
	// `$cursor` entry.
	for (let end = taken; end <= stages.length; end++) {
		const [name = '', argument] = stages[end - 1] ?? [];
		const stage = end === taken ? (explained[0] as Document) : { [name]: argument };
		if (end > taken) explained.push(stage);
		if (verbosity === 'queryPlanner') continue;
		// An output stage is never run, so explaining it writes nothing and reports 0.
		stage.nReturned = isWriting(name)
			? 0
			: await countAll(runPipeline(namespace, pipeline.slice(0, end), settings, context, context));
		stage.executionTimeMillisEstimate = 0;
	}
	return { stages: explained };
}

/** A find on a view is a pipeline, too. */
const asPipeline = ({ filter, sort, skip, limit, projection }: Query): Document[] =>
	[{ $match: filter }, { $sort: sort }, { $skip: skip }, { $limit: limit }, { $project: projection }].filter(stage => {
		// An absent or empty argument makes no stage: `sort: {}` asks for no order and is dropped.
		const [argument] = Object.values(stage);
		return argument !== undefined && !(isDocument(argument) && isEmpty(argument));
	});

async function explain(command: Document, verbosity: string, context: Context): Promise<Document> {
	const [name] = Object.keys(command);
	const namespace = namespaceOf(command, context);
	const collection = findCollection(namespace, context);
	const settings = queryContext(command, context, collection);
	const ofPipeline = (pipeline: Document[]) => {
		const [source, whole] = resolveView(namespace, pipeline, context);
		return explainPipeline(source, whole, verbosity, settings, context);
	};
	// An undefined filter, as from a `count` without a query, becomes an empty one that matches
	// everything.
	const ofQuery = ({ filter = {}, ...query }: Partial<Query>, ...outer: Document[]) =>
		explainQuery(namespace, { filter, ...query }, verbosity, settings, context, outer);
	// Only the first update or delete of a batch is explained. Commands of other kinds fall back
	// to an empty filter that their branches do not use.
	const [{ q, hint } = { q: {}, hint: undefined }]: Document[] = command.updates ?? command.deletes ?? [];
	switch (name) {
		case 'find':
			return collection?.isView
				? ofPipeline(asPipeline({ ...command, filter: command.filter ?? {} }))
				: ofQuery(command);
		case 'aggregate':
			return ofPipeline(command.pipeline);
		case 'count':
			return ofQuery({ ...command, filter: command.query }, { stage: 'COUNT' });
		case 'distinct':
			return ofQuery({ filter: command.query });
		case 'update':
			return ofQuery({ filter: q, hint }, { stage: 'UPDATE' });
		case 'delete':
			return ofQuery({ filter: q, hint }, { stage: 'DELETE' });
		case 'findAndModify':
			return ofQuery(
				{ ...command, filter: command.query, projection: undefined },
				{ stage: command.remove ? 'DELETE' : 'UPDATE' },
			);
		default:
			throw new CommandError('CommandNotFound', `Explain failed due to unknown command: ${name}`);
	}
}

const verbosities = ['queryPlanner', 'executionStats', 'allPlansExecution'];

/** Who wants to know how a command would run needs the right to run it. */
const explained: Commands = { ...aggregation, ...reads, ...writes };

export const explaining: Commands = {
	explain: {
		async run({ explain: command, verbosity = 'allPlansExecution' }, context) {
			if (!isDocument(command) || !verbosities.includes(verbosity))
				throw new CommandError('FailedToParse', `verbosity string must be one of {'${verbosities.join("', '")}'}`);
			// The right depends on the inner command, so it is checked here and not through an
			// `action` of this entry. It has to come before `explain`, which may already read
			// documents. An unknown command is checked as `find` and refused later by name.
			authorize(command, explained[Object.keys(command)[0] as string]?.action ?? 'find', undefined, context);
			const { connection, deployment } = context;
			const [host, port] = connection.server.address.split(':');
			const serverInfo = { host, port: Number(port), version: deployment.version };
			return { explainVersion: '1', ...(await explain(command, verbosity, context)), command, serverInfo };
		},
	},
};
