/*
 * Runs find, count and distinct over one common path. findDocuments opens the namespace as a
 * stream and adds sorting, skipping, limiting and projection as the command asks. find hands that
 * stream to a cursor, count adds up the lengths of its portions, and distinct collects it whole
 * and gathers the values under one key. Each command makes the execution record that its stream
 * works with.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { keyOf } from '../query/key';
import { valuesAt } from '../query/paths';
import { compileFindProjection } from '../query/projection';
import { sortDocuments } from '../query/sort';
import { collect, type Execution, inPortions, limit, type Stream, skip, whole } from '../query/stream';
import { isTruthy } from '../query/values';
import { type Commands, type Context, findCollection, namespaceOf, numberOr, queryContext } from './context';
import { replyWithCursor } from './cursors';
import { openNamespace } from './source';

/** The documents that a find asks for, before they are cut into batches. */
function findDocuments(command: Document, namespace: string, execution: Execution, context: Context): Stream {
	const query = queryContext(command, context, findCollection(namespace, context));
	// find sends its condition as filter, count and distinct send theirs as query.
	const filter: Document = command.filter ?? command.query ?? {};
	const { sort = {}, projection } = command;
	// $natural asks for an order of reading and not for sorting, so it is passed on as the hint.
	// It must therefore not displace a hint that names an index.
	if ('$natural' in sort) {
		if (typeof query.hint === 'string' || Object.keys(query.hint ?? {}).some(field => field !== '$natural'))
			throw new CommandError('BadValue', 'index hint not allowed with $natural sort order');
		query.hint = sort;
	}
	let stream = openNamespace(namespace, filter, query, execution, context);
	if (Object.keys(sort).length && !('$natural' in sort))
		stream = whole(documents => sortDocuments(documents, sort, query.collation))(stream);
	// The order matters: with skip 2 and limit 3, ten sorted documents give the third to the
	// fifth. The projection comes last, so that sorting can use fields it removes and only
	// documents that are kept get projected.
	if (command.skip) stream = skip(numberOr(command.skip, 0))(stream);
	// A negative limit counts by its size, so -5 gives at most 5 documents; 0 means no limit.
	const most = Math.abs(numberOr(command.limit, 0));
	if (most) stream = limit(most)(stream);
	if (!projection || !Object.keys(projection).length) return stream;
	const project = compileFindProjection(projection, filter, query);
	return inPortions(documents => documents.map(document => project(document, query.variables)))(stream);
}

/** These change what a find gives, so they can't just be ignored. */
const unsupported = ['min', 'max', 'returnKey', 'showRecordId', 'tailable', 'awaitData'];

async function find(command: Document, context: Context): Promise<Document> {
	// An option that is present but false changes nothing and is let through, such as tailable:
	// false.
	const refused = unsupported.find(name => name in command && isTruthy(command[name]));
	if (refused) throw new CommandError('NotImplemented', `This server can't find with '${refused}'`);
	const namespace = namespaceOf(command, context);
	const execution: Execution = { operation: context.operation };
	const stream = findDocuments(command, namespace, execution, context);
	return replyWithCursor(stream, namespace, command, execution, context);
}

async function count(command: Document, context: Context): Promise<Document> {
	const namespace = namespaceOf(command, context);
	const execution: Execution = { operation: context.operation };
	let n = 0;
	// Skip and limit have been applied to the stream already, so a count with limit 5 never
	// exceeds 5.
	for await (const documents of findDocuments(command, namespace, execution, context)) n += documents.length;
	return { n };
}

async function distinct(command: Document, context: Context): Promise<Document> {
	const namespace = namespaceOf(command, context);
	if (typeof command.key !== 'string')
		throw new CommandError('TypeMismatch', "BSON field 'distinct.key' is the wrong type");
	const { collation } = queryContext(command, context, findCollection(namespace, context));
	const documents = await collect(findDocuments(command, namespace, { operation: context.operation }, context));
	// Values that are equal under the collation share a key and appear once. The place in the list
	// is that of the first one met, but the value shown is the last, since setting a key again
	// keeps its position.
	const values = new Map<string, unknown>();
	for (const document of documents)
		for (const value of valuesAt(document, command.key.split('.')))
			if (value !== undefined) values.set(keyOf(value, collation), value);
	return { values: [...values.values()] };
}

export const reads: Commands = {
	find: {
		action: 'find',
		options: [
			...['filter', 'sort', 'projection', 'hint', 'skip', 'limit', 'batchSize', 'singleBatch', 'collation', 'let'],
			...['allowDiskUse', 'noCursorTimeout', 'allowPartialResults', ...unsupported],
		],
		run: find,
	},
	count: { action: 'find', options: ['query', 'limit', 'skip', 'hint', 'collation', 'fields'], run: count },
	distinct: { action: 'find', options: ['key', 'query', 'hint', 'collation'], run: distinct },
};
