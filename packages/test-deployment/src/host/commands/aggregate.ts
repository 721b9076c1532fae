/*
 * Runs a pipeline over a collection, a view or the whole database and answers with a cursor.
 * Without an output stage the stream goes to the cursor as it is. With one, the remaining stages
 * are read to their end first, then the documents go to the target and the reply is an empty
 * cursor. The two outputs differ in how they fail: `writeOut` fills a copy and swaps it in at the
 * end, while `merge` changes the target document by document.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { isEqual } from '../query/compare';
import { compileTransforms, readStage } from '../query/document-stages';
import { compileExpression, type QueryContext } from '../query/expressions';
import { collect, type Execution, read } from '../query/stream';
import { isDocument, isTruthy } from '../query/values';
import { Collection } from '../storage/collection';
import type { CollectionIndex } from '../storage/collection-index';
import { isAtLeast } from '../versions';
import {
	type Commands,
	type Context,
	collectionToWrite,
	findCollection,
	namespaceOf,
	queryContext,
	viewRefused,
} from './context';
import { replyWithCursor } from './cursors';
import { pipelineRights } from './pipeline-rights';
import { findKeys, runPipeline } from './source';

const outputs = ['$out', '$merge'];

async function aggregate(command: Document, context: Context): Promise<Document> {
	const { pipeline, cursor } = command;
	if (!Array.isArray(pipeline))
		throw new CommandError('TypeMismatch', "'pipeline' option must be specified as an array");
	if (!cursor)
		throw new CommandError(
			'FailedToParse',
			"The 'cursor' option is required, except for aggregate with the explain argument",
		);
	// A command such as `{ aggregate: 1 }` names no collection, so in database `shop` it runs on
	// `shop.$cmd.aggregate`.
	const isWhole = typeof command.aggregate !== 'string';
	const namespace = isWhole ? `${context.database}.$cmd.aggregate` : namespaceOf(command, context);
	const query = queryContext(command, context, findCollection(namespace, context));
	const execution: Execution = { operation: context.operation };
	const names = pipeline.map(stage => readStage(stage)[0]);
	// The last name is left out of the search, so `[$out, $match]` is refused here and `[$match,
	// $out]` passes.
	const early = names.slice(0, -1).find(name => outputs.includes(name));
	if (early) throw new CommandError(40601, `${early} can only be the final stage in the pipeline`);
	const output = outputs.includes(names.at(-1) ?? '') ? readStage(pipeline.at(-1)) : undefined;
	const stream = runPipeline(namespace, output ? pipeline.slice(0, -1) : pipeline, query, execution, context);
	if (!output) return replyWithCursor(stream, namespace, cursor, execution, context);
	const [name, argument] = output;
	// Everything is read before the first write, so a pipeline that writes to the collection it
	// reads from does not meet its own results.
	const documents = await collect(stream);
	if (name === '$out') writeOut(documents, argument, context);
	else await merge(documents, argument, query, context);
	return replyWithCursor(read([], execution), namespace, cursor, execution, context);
}

function targetOf(target: unknown, stage: string, context: Context): string {
	// A bare name stands for `coll`, and `db` falls back to the command's database: `'totals'` in
	// `shop` becomes `shop.totals`.
	const { db = context.database, coll } = isDocument(target) ? target : { coll: target };
	if (typeof coll !== 'string' || typeof db !== 'string')
		throw new CommandError(51178, `${stage} needs the name of a collection`);
	const { connection, deployment } = context;
	// since 5.0 a secondary sends the documents on
	const canForward = deployment.primary && isAtLeast(deployment.version, '5.0');
	if (!deployment.isWritable(connection.server) && !canForward)
		throw new CommandError('NotWritablePrimary', 'not primary');
	return `${db}.${coll}`;
}

/** The collection keeps its options and indexes and gets all its documents anew, or stays as it was when one is refused. */
function writeOut(documents: Document[], argument: unknown, context: Context) {
	const namespace = targetOf(argument, '$out', context);
	const existing = findCollection(namespace, context);
	if (existing?.isView) throw viewRefused(namespace);
	// All changes go to this copy, which the catalog learns of only in the last step. An insert
	// that throws therefore leaves the old collection in place.
	const next = existing?.copy() ?? new Collection(namespace, {}, context.deployment.now());
	next.originals = undefined;
	for (const key of [...next.documents.keys()]) next.remove(key);
	for (const document of documents) next.insert(document);
	context.deployment.catalog.add(next);
}

async function merge(documents: Document[], argument: unknown, query: QueryContext, context: Context) {
	const options = isDocument(argument) && 'into' in argument ? argument : { into: argument };
	const { into, on = '_id', whenMatched = 'merge', whenNotMatched = 'insert' } = options;
	const namespace = targetOf(into, '$merge', context);
	const fields: string[] = [on].flat();
	// Both lists are sorted before they are compared, so `on: ['b', 'a']` accepts a unique index
	// on `{ a: 1, b: 1 }`. A partial index does not count, because it says nothing about the
	// documents outside its filter.
	const identifies = ({ specification: { unique, partialFilterExpression }, key }: CollectionIndex) =>
		isTruthy(unique) && !partialFilterExpression && isEqual(Object.keys(key).toSorted(), fields.toSorted());
	// `_id` needs no search, which lets a merge on it start with a target that does not exist yet.
	// With other fields a missing target fails here, before the next step could create it.
	if (fields.join() !== '_id' && !findCollection(namespace, context)?.indexes.some(identifies))
		throw new CommandError(51183, 'Cannot find index to verify that join fields will be unique');
	const target = collectionToWrite(namespace, context);
	// Compiled once and evaluated for each document. A `let` of the command replaces the default,
	// so `new` is then defined only if `let` names it.
	const variables = Object.entries(options.let ?? { new: '$$ROOT' }).map(
		([name, value]) => [name, compileExpression(value, query)] as const,
	);
	for (const document of documents) {
		// A join field that the document lacks is looked up as null.
		const filter = Object.fromEntries(fields.map(field => [field, document[field] ?? null]));
		// The command's hint belongs to the collection that is read, not to the target, so it is
		// taken out; collation and variables stay.
		const keys = findKeys(target, filter, { ...query, hint: undefined, isSingle: true }, context.operation);
		const { value: key } = await keys.next();
		const existing = key === undefined ? undefined : target.documents.get(key);
		if (!existing && whenNotMatched === 'fail')
			throw new CommandError(
				13113,
				'$merge could not find a matching document in the target collection for at least one document in the source collection',
			);
		// A match under `'fail'` is still handed to `insert`, which decides what becomes of it. An
		// unmatched document is inserted only under `'insert'`; under another value, such as
		// `'discard'`, it is passed over.
		if (existing ? whenMatched === 'fail' : whenNotMatched === 'insert') target.insert(document);
		if (!existing || whenMatched === 'fail' || whenMatched === 'keepExisting') continue;
		// The variables are computed from the incoming document, whereas a `whenMatched` pipeline
		// starts from the existing one.
		const values = variables.map(([name, value]) => [name, value(document, query.variables)]);
		const scope = { ...query, variables: { ...query.variables, ...Object.fromEntries(values) } };
		target.replace(key as string, combine(existing, document, whenMatched, scope));
	}
}

/**
 * With `{ _id: 1, a: 1, b: 2 }` in the target and `{ _id: 1, a: 5 }` coming in, `'replace'` gives
 * `{ _id: 1, a: 5 }` and `'merge'` gives `{ _id: 1, a: 5, b: 2 }`.
 */
function combine(existing: Document, document: Document, whenMatched: unknown, query: QueryContext): Document {
	// The existing `_id` comes first so that it fills in only when the incoming document has none.
	if (whenMatched === 'replace') return { _id: existing._id, ...document };
	if (whenMatched === 'merge') return { ...existing, ...document };
	if (Array.isArray(whenMatched)) return compileTransforms(whenMatched, query)(existing, query.variables);
	throw new CommandError(
		'BadValue',
		`Enumeration value '${whenMatched}' for field 'whenMatched' is not a valid value.`,
	);
}

export const aggregation: Commands = {
	aggregate: {
		action: ({ aggregate: name, pipeline }, database) => pipelineRights(pipeline, `${database}.${name}`),
		options: ['pipeline', 'cursor', 'allowDiskUse', 'bypassDocumentValidation', 'collation', 'hint', 'let'],
		run: aggregate,
	},
};
