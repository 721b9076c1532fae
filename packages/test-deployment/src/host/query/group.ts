/*
 * Compiles the specifications of `$group`, `$bucket` and `$bucketAuto` into functions that turn a
 * list of documents into one summary document per group. Specifications are checked and
 * expressions compiled up front, so that a bad one fails before documents are read. The first two
 * stages collect their groups through `gather`, while `$bucketAuto` sorts the documents by value
 * and cuts the list into pieces. All three hand their groups to the function from
 * `compileSummaries`, which computes the output fields.
 */
import { type Document, Int32 } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import { accumulate, accumulators } from './accumulators';
import { compare } from './compare';
import { compileExpression, type Expression, type QueryContext } from './expressions';
import { keyOf } from './key';
import { toNumber } from './numbers';
import { sortDocuments } from './sort';
import type { Execution } from './stream';
import { isDocument, isNumeric, type Numeric } from './values';

/** What a group shows of its documents. */
type Summary = (documents: Document[]) => unknown;

/**
 * `_id` is the value to show, not the text key that `gather` finds the group by. The documents
 * stay in the order in which they were added, and all of them are held until the group is
 * summarized.
 */
export interface Group {
	_id: unknown;
	documents: Document[];
}

function compileSummary(field: string, specification: unknown, context: QueryContext): Summary {
	const entries = isDocument(specification) ? Object.entries(specification) : [];
	// The default pair gives an empty or non-document specification the name '', so the check
	// below refuses it with the same error as one with two operators.
	const [[name, argument] = ['', undefined]] = entries;
	if (entries.length !== 1 || !name.startsWith('$'))
		throw new CommandError(40234, `The field '${field}' must be an accumulator object`);
	if (name === '$count') return documents => new Int32(documents.length);

	const { variables, collation } = context;
	// Operators with options take a document with `input` or `output`. Any other argument is the
	// input itself: `{ $sum: '$a' }` is read as `{ input: '$a' }`, and so is an expression
	// document such as `{ $add: [...] }`.
	const settings =
		isDocument(argument) && ('input' in argument || 'output' in argument) ? argument : { input: argument };
	// Evaluated against an empty document while compiling, so options such as `n` can use
	// variables but no fields of the grouped documents.
	const constant = (source: unknown) => compileExpression(source, context)({}, variables);
	if (/^\$(top|bottom)N?$/.test(name)) {
		const output = compileExpression(settings.output, context);
		const n = name.endsWith('N') ? Number(constant(settings.n)) : 1;
		return documents => {
			const sorted = sortDocuments(documents, settings.sortBy, collation);
			// Both ends keep the sort order: the last 2 of a, b, c, d are c, d and not d, c.
			const chosen = name.startsWith('$top') ? sorted.slice(0, n) : sorted.slice(-n);
			const values = chosen.map(document => output(document, variables) ?? null);
			return name.endsWith('N') ? values : values[0];
		};
	}
	if (!Object.hasOwn(accumulators, name)) throw new CommandError(15952, `unknown group operator '${name}'`);
	const input = compileExpression(settings.input, context);
	const others = Object.entries(settings).filter(([key]) => key !== 'input');
	// Options other than the input are computed once here and shared by all groups; only the input
	// is evaluated per document.
	const constants = Object.fromEntries(others.map(([key, value]) => [key, constant(value)]));
	return documents =>
		accumulate(
			name,
			documents.map(document => input(document, variables)),
			constants,
			collation,
		);
}

function compileSummaries(specification: Document, context: QueryContext): (groups: Group[]) => Document[] {
	const fields = Object.entries(specification).map(([name, value]) => {
		if (name.includes('.')) throw new CommandError(40235, `The field name '${name}' cannot contain '.'`);
		return [name, compileSummary(name, value, context)] as const;
	});
	return groups =>
		groups.map(({ _id, documents }) => {
			const result: Document = { _id };
			// Fields follow `_id` in the order of the specification, and a summary without a value
			// shows as null instead of being left out.
			for (const [name, summarize] of fields) setField(result, name, summarize(documents) ?? null);
			return result;
		});
}

/**
 * The map keeps the order of insertion, so groups come in the order of their first documents. That
 * first document also decides which `_id` is shown: int 1 and double 1 share the key `n1`, and the
 * group shows whichever came first.
 */
async function gather(
	documents: Document[],
	idOf: Expression,
	{ variables, collation }: QueryContext,
	{ operation }: Execution,
): Promise<Group[]> {
	const groups = new Map<string, Group>();
	for (const [index, document] of documents.entries()) {
		// A missing value becomes null, so documents without the field share a group with those
		// where it is null.
		const _id = idOf(document, variables) ?? null;
		const key = keyOf(_id, collation);
		const group = groups.get(key);
		if (group) group.documents.push(document);
		else groups.set(key, { _id, documents: [document] });
		// Runs after the 1000th document, the 2000th and so on, so a long input pauses now and
		// then without paying for an await per document.
		if (index % 1000 === 999) await operation.breathe();
	}
	return [...groups.values()];
}

export function compileGroup(specification: unknown, context: QueryContext, execution: Execution) {
	if (!isDocument(specification)) throw new CommandError(15947, "a group's fields must be specified in an object");
	const { _id, ...fields } = specification;
	// Tests for the key and not its value, since an `_id` of null is a valid way to ask for a
	// single group.
	if (!('_id' in specification)) throw new CommandError(15955, 'a group specification must include an _id');
	const idOf = compileExpression(_id, context);
	const summarize = compileSummaries(fields, context);
	return async (documents: Document[]) => summarize(await gather(documents, idOf, context, execution));
}

/**
 * The output of both bucket stages when the specification names none: the number of documents in
 * each bucket.
 */
const counting = { count: { $sum: new Int32(1) } };

export function compileBucket(specification: Document, context: QueryContext, execution: Execution) {
	const { groupBy, boundaries, default: fallback, output = counting } = specification;
	if (!Array.isArray(boundaries) || boundaries.length < 2)
		throw new CommandError(40192, "The $bucket 'boundaries' field must have at least 2 values");
	// Boundaries must rise strictly, so two equal neighbours are refused as well; a bucket between
	// them could never hold a value.
	if (boundaries.some((boundary, index) => index > 0 && compare(boundaries[index - 1], boundary) >= 0))
		throw new CommandError(40194, "The 'boundaries' option to $bucket must be sorted");
	const groupedBy = compileExpression(groupBy, context);
	const summarize = compileSummaries(output, context);
	const bucketOf: Expression = (document, variables) => {
		const value = groupedBy(document, variables);
		// Finds the first boundary above the value; the one before it names the bucket. With 0,
		// 10, 20 the value 5 gives index 1 and bucket 0, and 10 gives index 2 and bucket 10. Below
		// 0 the index is 0 and from 20 on it is -1, so both go to the default or fail.
		const next = boundaries.findIndex(boundary => compare(value, boundary, context.collation) < 0);
		if (next > 0) return boundaries[next - 1];
		if (fallback !== undefined) return fallback;
		throw new CommandError(
			40066,
			'$switch could not find a matching branch for an input, and no default was specified.',
		);
	};
	return async (documents: Document[]) => {
		const groups = await gather(documents, bucketOf, context, execution);
		// `gather` returns buckets in the order of their first documents, so they are sorted here.
		// The default bucket takes its place by its own value.
		return summarize(groups.sort((a, b) => compare(a._id, b._id, context.collation)));
	};
}

/** Buckets of about the same size; equal values stay together. */
export function compileBucketAuto(specification: Document, context: QueryContext) {
	const { groupBy, buckets, output = counting, granularity } = specification;
	if (granularity !== undefined)
		throw new CommandError('NotImplemented', "The 'granularity' of $bucketAuto isn't supported here");
	// A value that isn't a number counts as 0 and is refused by the next check.
	const count = isNumeric(buckets) ? toNumber(buckets as Numeric) : 0;
	if (count < 1) throw new CommandError(40243, "The $bucketAuto 'buckets' field must be greater than 0");
	const groupedBy = compileExpression(groupBy, context);
	const summarize = compileSummaries(output, context);
	return (documents: Document[]) => {
		const entries = documents
			.map(document => ({ document, value: groupedBy(document, context.variables) ?? null }))
			.sort((a, b) => compare(a.value, b.value, context.collation));
		// At least 1, or the loop below would never advance when there are far more buckets than
		// documents. Seven documents in three buckets give a size of 2, and buckets of 2, 2 and 3.
		const size = Math.max(1, Math.round(entries.length / count));
		const groups: Group[] = [];
		for (let start = 0; start < entries.length; ) {
			// The last permitted bucket takes all that is left, so rounding never yields more
			// buckets than asked for.
			let end = groups.length === count - 1 ? entries.length : start + size;
			// Moves the end past values equal to the last one inside. For 1, 1, 1, 2 in two
			// buckets the end goes from 2 to 3, which leaves 1, 1, 1 and 2. Fewer buckets than
			// asked for can result.
			while (end < entries.length && compare(entries[end]?.value, entries[end - 1]?.value, context.collation) === 0)
				end++;
			const chosen = entries.slice(start, end);
			// The upper bound is the least value of the next bucket, so neighbours share a bound;
			// the last bucket shows its own greatest value.
			const max = entries[end]?.value ?? chosen.at(-1)?.value;
			groups.push({ _id: { min: chosen[0]?.value, max }, documents: chosen.map(({ document }) => document) });
			start = end;
		}
		return summarize(groups);
	};
}
