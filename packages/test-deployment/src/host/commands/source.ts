import { BSONRegExp, type Document } from '@gannet/bson';
import { CommandError } from '../errors';
import type { Operation } from '../operation';
import { readStage } from '../query/document-stages';
import { withTypes } from '../query/encode';
import type { QueryContext } from '../query/expressions';
import { compileFilter, isOperators } from '../query/filter';
import { keyOf } from '../query/key';
import { compilePipeline } from '../query/pipeline';
import { choosePlan } from '../query/plan';
import { sortDocuments } from '../query/sort';
import { type Execution, read, type Stream } from '../query/stream';
import { isDocument } from '../query/values';
import { databaseOf } from '../storage/catalog';
import type { Collection } from '../storage/collection';
import { isKnownTo } from '../versions';
import { type Context, findCollection, numberOr } from './context';
import { firstStages } from './first-stages';
import { watch } from './watch';

/** The documents of a collection or view that match the filter. A missing collection is an empty one. */
export function openNamespace(
	namespace: string,
	filter: Document,
	query: QueryContext,
	execution: Execution,
	context: Context,
): Stream {
	const collection = findCollection(namespace, context);
	if (collection?.isView) return runPipeline(namespace, [{ $match: filter }], query, execution, context);
	const matches = compileFilter(filter, query);
	if (!collection) return read([], execution);
	return read(candidates(collection, filter, query).values(), execution, matches);
}

/** The documents that need a look, by their keys: those that the filter names by their `_id`, or all. */
function candidates(collection: Collection, filter: Document, query: QueryContext): Map<string, Document> {
	const { documents, indexes } = collection;
	const keys = keysById(collection, filter, query);
	const index = indexes.length > 1 || query.hint ? choosePlan(collection, filter, query).index : keys && indexes[0];
	if (index) index.accesses++;
	const inOrder = keys ? pick(documents, keys) : documents;
	const isBackwards = isDocument(query.hint) && numberOr(query.hint.$natural, 1) < 0;
	const found = isBackwards ? new Map([...inOrder].reverse()) : inOrder;
	// A partial index is used only when a hint names it, and then hides the documents that it leaves out.
	return index?.isPartial ? new Map([...found].filter(([, document]) => index.entries(document).length > 0)) : found;
}

function pick(documents: Map<string, Document>, keys: string[]): Map<string, Document> {
	const found = new Map<string, Document>();
	for (const key of keys) {
		const document = documents.get(key);
		if (document) found.set(key, document);
	}
	return found;
}

/** The collection that a view stands on, with the pipelines of all views in between before the given one. */
export function resolveView(
	namespace: string,
	pipeline: Document[],
	context: Context,
): [namespace: string, pipeline: Document[]] {
	const { isView, options } = findCollection(namespace, context) ?? { isView: false, options: {} };
	if (!isView) return [namespace, pipeline];
	return resolveView(`${databaseOf(namespace)}.${options.viewOn}`, [...(options.pipeline ?? []), ...pipeline], context);
}

export function runPipeline(
	namespace: string,
	pipeline: Document[],
	query: QueryContext,
	execution: Execution,
	context: Context,
): Stream {
	const database = databaseOf(namespace);
	const [first, ...rest] = pipeline;
	const [name, argument] = first ? readStage(first) : ['', undefined];
	const later = rest.map(stage => readStage(stage)[0]).find(stage => Object.hasOwn(firstStages, stage));
	if (later) throw new CommandError(40602, `${later} is only valid as the first stage in a pipeline`);

	const compile = (stages: Document[]) =>
		compilePipeline(stages, {
			...query,
			execution,
			run: (collection, pipeline, variables) =>
				runPipeline(
					`${database}.${collection}`,
					pipeline,
					{ ...query, variables, hint: undefined },
					execution,
					context,
				),
		});
	if (name === '$changeStream') return compile(rest)(watch(argument as Document, namespace, execution, context));
	if (Object.hasOwn(firstStages, name) && isKnownTo(query.version, name)) {
		const documents = firstStages[name]?.(argument as Document, namespace, context, query) ?? [];
		return compile(rest)(read(documents.map(withTypes), execution));
	}
	if (namespace.endsWith('.$cmd.aggregate'))
		throw new CommandError('InvalidNamespace', `{aggregate: 1} is not valid for '${name}'; a collection is required.`);
	const [source, whole] = resolveView(namespace, pipeline, context);
	if (source !== namespace) return runPipeline(source, whole, query, execution, context);
	if (name !== '$match' || !isDocument(argument))
		return compile(pipeline)(openNamespace(namespace, {}, query, execution, context));
	return compile(rest)(openNamespace(namespace, argument, query, execution, context));
}

interface KeyQuery extends QueryContext {
	sort?: Document;
	/** Whether only the first document counts, in the given order. */
	isSingle: boolean;
}

/**
 * The places of all matching documents, for a write that changes them as they are found: a filter that fails at one of them
 * comes too late for those before it.
 */
export async function* findKeys(
	collection: Collection,
	filter: Document,
	query: KeyQuery,
	operation: Operation,
): AsyncGenerator<string, void, void> {
	const matches = compileFilter(filter, query);
	const found = new Map<Document, string>();
	for (const [key, document] of candidates(collection, filter, query)) {
		if (matches(document)) {
			if (query.sort) found.set(document, key);
			else yield key;
			if (query.isSingle && !query.sort) return;
		}
		await operation.breathe();
	}
	if (!query.sort) return;
	const sorted = sortDocuments([...found.keys()], query.sort, query.collation);
	for (const document of sorted.slice(0, query.isSingle ? 1 : undefined)) yield found.get(document) as string;
}

/** Where the filter names documents by their `_id`, only those need a look. */
function keysById(collection: Collection, filter: Document, { collation }: QueryContext): string[] | undefined {
	if (collection.isTimeSeries || collation !== collection.collation) return undefined;
	const ids = wantedIds(filter._id);
	return ids && [...new Set(ids.map(id => keyOf(id, collation)))];
}

function wantedIds(condition: unknown): unknown[] | undefined {
	const isRegex = (value: unknown) => value instanceof BSONRegExp;
	if (condition === undefined || isRegex(condition)) return undefined;
	if (!isOperators(condition)) return [condition];
	if ('$eq' in condition) return [condition.$eq];
	return Array.isArray(condition.$in) && !condition.$in.some(isRegex) ? condition.$in : undefined;
}
