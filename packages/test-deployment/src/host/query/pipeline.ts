/*
 * Turns a pipeline, a list of stage documents, into one function from a stream of documents to
 * another stream. Compiling a stage checks its argument and prepares its filters and expressions
 * once; the stage that comes out then does the work as documents flow through it. Stages that can
 * treat documents separately work portion by portion, while those that need the complete input,
 * such as sorting and grouping, collect it first. Stages that read another collection do so
 * through the context's `run` and hand the current variables on.
 */
import { type Document, Int32, Long } from '@gannet/bson';
import { CommandError } from '../errors';
import { isKnownTo } from '../versions';
import { documentStages, readStage } from './document-stages';
import { compileExpression, type QueryContext, type Variables } from './expressions';
import { compileFilter } from './filter';
import { compileBucket, compileBucketAuto, compileGroup } from './group';
import { keyOf } from './key';
import { toNumber } from './numbers';
import { valuesAt } from './paths';
import { withField } from './projection';
import { sortDocuments } from './sort';
import { collect, type Execution, inPortions, limit, read, type Stage, type Stream, skip, whole } from './stream';
import { fieldOf, isDocument, isNullish, isNumeric, typeName } from './values';

export interface PipelineContext extends QueryContext {
	execution: Execution;
	/** Runs a pipeline on another collection of the same database. */
	run(collection: string, pipeline: Document[], variables: Variables): Stream;
}

/**
 * The argument is `never` so that each stage can declare the argument type it expects;
 * `compileStage` casts when it calls one.
 */
type Compiler = (argument: never, context: PipelineContext) => Stage;

function countOf(argument: unknown, stage: string, least: number): number {
	// Anything that is not a number becomes NaN, which fails the integer test below, so strings,
	// fractions and numbers under `least` all end in the same error. With `least` 1 a count of 0
	// is refused, with 0 it passes.
	const count = isNumeric(argument) ? toNumber(argument) : Number.NaN;
	if (Number.isInteger(count) && count >= least) return count;
	throw new CommandError(
		15957,
		`the ${stage} stage needs ${least ? 'a positive' : 'a non-negative'} number, not ${argument}`,
	);
}

function unwind(argument: string | Document): Stage {
	const {
		path,
		includeArrayIndex,
		preserveNullAndEmptyArrays = false,
	} = typeof argument === 'string' ? { path: argument } : argument;
	if (typeof path !== 'string' || !path.startsWith('$'))
		throw new CommandError(28818, `path option to $unwind stage should be prefixed with a '$': ${path}`);
	// For `$a.b` the dotted name `a.b` goes to `withField`, and the separate steps serve the walk
	// to the value.
	const name = path.slice(1);
	const names = name.split('.');
	const withIndex = (document: Document, index: number | null) =>
		includeArrayIndex
			? withField(document, includeArrayIndex, index === null ? null : Long.fromNumber(index))
			: document;
	const unwindOne = (document: Document): Document[] => {
		// The walk goes through documents only: a step that meets anything else gives undefined,
		// which then counts as a missing field.
		const list = names.reduce<unknown>(
			(value, step) => (isDocument(value) ? fieldOf(value, step) : undefined),
			document,
		);
		// One copy of the document for each element: `{a: [5, 6]}` becomes `{a: 5}` with index 0
		// and `{a: 6}` with index 1.
		if (Array.isArray(list) && list.length)
			return list.map((value, index) => withIndex(withField(document, name, value), index));
		// A single value that is not a list passes through as it is, and its index is null.
		if (!Array.isArray(list) && !isNullish(list)) return [withIndex(document, null)];
		if (!preserveNullAndEmptyArrays) return [];
		// What gets here is null, missing or an empty list. An empty list loses its field, while a
		// null stays in place.
		return [withIndex(Array.isArray(list) ? withoutField(document, names) : document, null)];
	};
	return inPortions(documents => documents.flatMap(unwindOne));
}

/**
 * Copies the documents along the path and leaves the given one unchanged: without `a.b`, `{a: {b:
 * [], c: 1}}` becomes `{a: {c: 1}}`.
 */
function withoutField(document: Document, [name = '', ...rest]: string[]): Document {
	const { [name]: inner, ...others } = document;
	return rest.length && isDocument(inner) ? { ...document, [name]: withoutField(inner, rest) } : others;
}

/**
 * Joins in one of two ways. With a pipeline, the other collection is queried again for each input
 * document, since the variables can differ. Without one, it is read a single time into a map that
 * answers every input document.
 */
function lookup(argument: Document, context: PipelineContext): Stage {
	const { from, localField, foreignField, as, let: declared = {}, pipeline } = argument;
	if (typeof as !== 'string') throw new CommandError('FailedToParse', "must specify 'as' field for a $lookup");
	if (typeof from !== 'string')
		throw new CommandError('FailedToParse', "missing 'from' option to $lookup stage specification");
	if (!pipeline && (typeof localField !== 'string' || typeof foreignField !== 'string'))
		throw new CommandError(
			'FailedToParse',
			"$lookup requires either 'pipeline' or both 'localField' and 'foreignField' to be specified",
		);
	// `valuesAt` gives undefined where there is nothing. Turning that into null lets a missing
	// local field meet foreign values that are null or missing, which the map below files under
	// null as well.
	const localValues = (document: Document) => valuesAt(document, localField.split('.')).map(value => value ?? null);

	if (pipeline) {
		const variables = Object.entries(declared).map(
			([name, value]) => [name, compileExpression(value, context)] as const,
		);
		return async function* (input) {
			for await (const documents of input) {
				const joined: Document[] = [];
				for (const document of documents) {
					// The declared variables are computed from the input document with the outer
					// variables in view, so they can't refer to each other.
					const values = variables.map(([name, value]) => [name, value(document, context.variables)]);
					// When fields are given beside the pipeline, their equality runs first and the
					// pipeline sees only the documents that match it.
					const join = localField ? [{ $match: { [foreignField]: { $in: localValues(document) } } }] : [];
					// The declared variables come last in the spread and so hide outer ones of the
					// same name.
					const found = await collect(
						context.run(from, [...join, ...pipeline], { ...context.variables, ...Object.fromEntries(values) }),
					);
					joined.push(withField(document, as, found));
				}
				yield joined;
			}
		};
	}
	return async function* (input) {
		// From the key of a foreign value to the documents that hold it. The set keeps a document
		// single when its list repeats a value, as in `[1, 1]`.
		const foreign = new Map<string, Set<Document>>();
		const key = (value: unknown) => keyOf(value ?? null, context.collation);
		for (const document of await collect(context.run(from, [], context.variables)))
			for (const value of valuesAt(document, foreignField.split('.')))
				foreign.set(key(value), (foreign.get(key(value)) ?? new Set()).add(document));
		// The outer set is needed because one foreign document can be reached through several
		// local values: local `[1, 2]` and foreign `[1, 2]` must join once, not twice.
		for await (const documents of input)
			yield documents.map(document =>
				withField(document, as, [
					...new Set(localValues(document).flatMap(value => [...(foreign.get(key(value)) ?? [])])),
				]),
			);
	};
}

/**
 * Searches breadth first from the start values: each round finds the documents whose target field
 * holds one of the current values, and their connecting fields supply the values of the next
 * round.
 */
function graphLookup(argument: Document, context: PipelineContext): Stage {
	const {
		from,
		startWith,
		connectFromField,
		connectToField,
		as,
		maxDepth,
		depthField,
		restrictSearchWithMatch = {},
	} = argument;
	const start = compileExpression(startWith, context);
	// Without `maxDepth` the search is bounded only by running out of documents that it hasn't
	// found yet.
	const most = maxDepth === undefined ? Number.POSITIVE_INFINITY : countOf(maxDepth, '$graphLookup', 0);
	return async function* (input) {
		// The restriction applies before the search, so a document that it leaves out can't serve
		// as a link to others either.
		const all = await collect(context.run(from, [{ $match: restrictSearchWithMatch }], context.variables));
		const byTarget = new Map<string, Document[]>();
		for (const document of all)
			for (const value of valuesAt(document, connectToField.split('.'))) {
				const key = keyOf(value, context.collation);
				byTarget.set(key, [...(byTarget.get(key) ?? []), document]);
			}
		const follow = (document: Document): Document[] => {
			const found = new Map<Document, number>();
			// A start expression that gives a list stands for each of its elements.
			let values = [start(document, context.variables)].flat();
			// Depth counts from 0, so a `maxDepth` of 0 still does one round: the direct matches
			// of the start values.
			for (let depth = 0; values.length && depth <= most; depth++) {
				// Leaving out what is already found ends the search on cycles. It also keeps the
				// smallest depth: with A to B to A, A stays at the depth of its first round.
				const next = values
					.flatMap(value => byTarget.get(keyOf(value, context.collation)) ?? [])
					.filter(item => !found.has(item));
				for (const item of next) found.set(item, depth);
				// One round can reach the same document through two values; the set makes it
				// supply its next values once.
				values = [...new Set(next)].flatMap(item => valuesAt(item, connectFromField.split('.')));
			}
			return [...found].map(([item, depth]) =>
				depthField ? withField(item, depthField, Long.fromNumber(depth)) : item,
			);
		};
		for await (const documents of input) yield documents.map(document => withField(document, as, follow(document)));
	};
}

function facet(argument: Document, context: PipelineContext): Stage {
	const facets = Object.entries(argument).map(
		([name, pipeline]) => [name, compilePipeline(pipeline, context)] as const,
	);
	return whole(async documents => {
		const result: Document = {};
		// Each facet gets its own stream over the same collected documents, because a stream is
		// used up by reading. The facets run one after the other.
		for (const [name, run] of facets) result[name] = await collect(run(read(documents, context.execution)));
		return [result];
	});
}

/** A random choice, each document at most once. */
function sample(documents: Document[], size: number): Document[] {
	// The swaps below happen in place, so they work on a copy of the list.
	const rest = [...documents];
	const count = Math.min(size, rest.length);
	for (let index = 0; index < count; index++) {
		// Picks from the places not yet settled, `index` itself included: with 5 documents and
		// `index` 2, one of 2, 3 and 4. Earlier choices are never touched again, so no document
		// comes twice.
		const other = index + Math.floor(Math.random() * (rest.length - index));
		[rest[index], rest[other]] = [rest[other] as Document, rest[index] as Document];
	}
	return rest.slice(0, count);
}

function unionWith(argument: string | Document, context: PipelineContext): Stage {
	const { coll, pipeline = [] } = typeof argument === 'string' ? { coll: argument } : argument;
	return async function* (input) {
		// The input is passed on to its end before the other collection is run.
		yield* input;
		yield* context.run(coll, pipeline, context.variables);
	};
}

const stages: Record<string, Compiler> = {
	$match(filter: Document, context) {
		if (!isDocument(filter)) throw new CommandError(15959, 'the match filter must be an expression in an object');
		const matches = compileFilter(filter, context);
		return inPortions(documents => documents.filter(matches));
	},
	$sort(specification: Document, { collation }) {
		if (!isDocument(specification) || !Object.keys(specification).length)
			throw new CommandError(15976, '$sort stage must have at least one sort key');
		return whole(documents => sortDocuments(documents, specification, collation));
	},
	$skip: count => skip(countOf(count, '$skip', 0)),
	$limit: count => limit(countOf(count, '$limit', 1)),
	$count(name: string) {
		if (typeof name !== 'string' || !name || /[$.\0]/.test(name))
			throw new CommandError(40156, 'the count field must be a non-empty string');
		// Without any input the result is no document at all, rather than a count of 0.
		return whole(documents => (documents.length ? [{ [name]: new Int32(documents.length) }] : []));
	},
	$sample({ size }: Document) {
		const count = countOf(size, '$sample', 0);
		return whole(documents => sample(documents, count));
	},
	$unwind: unwind,
	$group: (specification, context) => whole(compileGroup(specification, context, context.execution)),
	$bucket: (specification, context) => whole(compileBucket(specification, context, context.execution)),
	$bucketAuto: (specification, context) => whole(compileBucketAuto(specification, context)),
	$sortByCount(expression: unknown, context) {
		// Groups by the expression with a count of one per document, then sorts the groups with
		// the highest count first.
		const group = compileGroup({ _id: expression, count: { $sum: new Int32(1) } }, context, context.execution);
		return whole(async documents => sortDocuments(await group(documents), { count: new Int32(-1) }));
	},
	$lookup: lookup,
	$graphLookup: graphLookup,
	$facet: facet,
	$unionWith: unionWith,
};

function compileStage(stage: unknown, context: PipelineContext): Stage {
	const [name, argument] = readStage(stage);
	if (isKnownTo(context.version, name)) {
		// Looking at own properties only keeps inherited names such as `constructor` from being
		// taken for a stage.
		if (Object.hasOwn(stages, name)) return (stages[name] as Compiler)(argument as never, context);
		const compile = Object.hasOwn(documentStages, name) ? documentStages[name] : undefined;
		const transform = compile?.(argument, context);
		// Stages that turn one document into another need no code of their own here; the transform
		// is applied to each document. Without a transform the name ends in the error below, as
		// does a stage that the version doesn't know.
		if (transform) return inPortions(documents => documents.map(document => transform(document, context.variables)));
	}
	throw new CommandError(40324, `Unrecognized pipeline stage name: '${name}'`);
}

export function compilePipeline(pipeline: unknown, context: PipelineContext): Stage {
	if (!Array.isArray(pipeline))
		throw new CommandError('TypeMismatch', `A pipeline must be an array, not ${typeName(pipeline)}`);
	const compiled = pipeline.map(stage => compileStage(stage, context));
	// Each stage wraps the stream of the one before it, so the first in the list is nearest to the
	// input. An empty pipeline returns the input stream itself.
	return input => compiled.reduce((stream, stage) => stage(stream), input);
}
