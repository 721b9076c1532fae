/*
 * Carries out the commands that write documents, from plain inserts to mixed bulk writes. Commands
 * with a list go through `runStatements`, which collects the errors of single statements, so one
 * reply may hold both counts and `writeErrors`. `update` and `remove` do the work of one statement
 * and serve several commands, each of which brings its statement into the shape that they read.
 * Documents are found as keys and looked up again before they are changed, because other commands
 * may run between two awaits.
 */
import { type Document, Int32 } from '@gannet/bson';
import { setField } from '@gannet/gannet-utils';
import { CommandError } from '../errors';
import { isEqual } from '../query/compare';
import { encode } from '../query/encode';
import { compileFilter, isOperators } from '../query/filter';
import { compileFindProjection } from '../query/projection';
import { compileUpdate } from '../query/update';
import { isDocument } from '../query/values';
import {
	type Command,
	type Commands,
	type Context,
	collectionToWrite,
	findCollection,
	namespaceOf,
	numberOr,
	queryContext,
	type Right,
	refuseUnknown,
} from './context';
import { replyWithList } from './cursors';
import { findKeys } from './source';

/**
 * Runs each statement and gives the errors, after the first of which only an unordered list goes on. An error within a
 * transaction ends the transaction.
 */
async function runStatements(
	statements: Document[],
	{ ordered }: Document,
	{ transaction, operation }: Context,
	run: (statement: Document, index: number) => unknown,
): Promise<Document[]> {
	const errors: Document[] = [];
	for (const [index, statement] of statements.entries()) {
		try {
			// Awaiting also takes in a `run` that isn't async, as for inserts. `breathe` stands
			// inside the `try` as well, so an error from it is judged by the same rules as one
			// from the statement.
			await run(statement, index);
			await operation.breathe();
		} catch (error) {
			// Such an error fails the command as a whole: the counts and errors gathered so far
			// don't reach the client.
			if (!(error instanceof CommandError) || isFatal(error)) throw error;
			const { code, message, details } = error;
			errors.push({ index, code, errmsg: message, ...details });
			transaction?.abort();
			// Only a literal `false` makes a list unordered. If the second of three inserts fails,
			// an ordered list ends with `n: 1` and an unordered one with `n: 2`. Within a
			// transaction there is nothing left to go on with, so the loop ends in either case.
			if (ordered !== false || transaction) break;
		}
	}
	return errors;
}

/**
 * Without errors the field is left out, not sent as an empty list.
 */
const withErrors = (reply: Document, writeErrors: Document[]) =>
	writeErrors.length ? { ...reply, writeErrors } : reply;

/** Whether an error ends the whole command, and its transaction, in place of one statement. */
const isFatal = ({ codeName }: CommandError) =>
	['Interrupted', 'MaxTimeMSExpired', 'WriteConflict', 'InterruptedAtShutdown'].includes(codeName);

/**
 * Shared by both ways to write an update, so that the `update` command and `bulkWrite` accept the
 * same settings.
 */
const changing = ['multi', 'upsert', 'upsertSupplied', 'arrayFilters', 'hint', 'collation', 'sort'];
/** What the statements of a command may consist of. */
const fields: Record<string, string[]> = {
	updates: ['q', 'u', 'c', ...changing],
	deletes: ['q', 'limit', 'hint', 'collation'],
	insert: ['insert', 'document'],
	update: ['update', 'filter', 'updateMods', 'constants', ...changing],
	delete: ['delete', 'filter', 'multi', 'hint', 'collation'],
};

/**
 * Checks the whole list before the first statement runs, so an unknown field in the last one means
 * that nothing is written.
 */
function statementsOf(command: Document, name: string): Document[] {
	const statements = command[name];
	if (!Array.isArray(statements))
		throw new CommandError(40414, `BSON field '${Object.keys(command)[0]}.${name}' is missing but a required field`);
	if (!statements.length || statements.length > 100_000)
		throw new CommandError(
			'InvalidOptions',
			`Write batch sizes must be between 1 and 100000. Got ${statements.length} operations.`,
		);
	// Documents to insert may have any fields and aren't checked. In `ops` the first key of an
	// entry tells its kind and thereby its known fields. An unknown kind passes here and is
	// refused by `bulkWrite` when its turn comes, as an error of that one entry.
	for (const statement of name === 'documents' ? [] : statements) {
		const known = fields[name === 'ops' ? (Object.keys(statement)[0] as string) : name];
		if (known) refuseUnknown(`${Object.keys(command)[0]}.${name}`, Object.keys(statement), known);
	}
	return statements;
}

async function runInserts(command: Document, context: Context): Promise<Document> {
	const documents = statementsOf(command, 'documents');
	// Comes after the check of the list, so that a refused list doesn't get as far as asking for a
	// collection to write to.
	const collection = collectionToWrite(namespaceOf(command, context), context);
	let n = 0;
	const errors = await runStatements(documents, command, context, document => {
		collection.insert(document, command.bypassDocumentValidation === true);
		n++;
	});
	return withErrors({ n }, errors);
}

interface UpdateResult {
	/**
	 * Counts the documents that the filter found, also those that the update leaves as they were;
	 * `modified` counts only real changes.
	 */
	matched: number;
	modified: number;
	/**
	 * Present only after an upsert. Callers compare it with undefined and don't test for truth,
	 * since 0 or null may be an `_id`.
	 */
	upsertedId?: unknown;
	/** The last document that was changed, as it was before and after. */
	before?: Document;
	/**
	 * After an upsert this one is set and `before` isn't, because there was no earlier document.
	 */
	after?: Document;
}

async function update(
	statement: Document,
	command: Document,
	namespace: string,
	context: Context,
): Promise<UpdateResult> {
	const { q: filter = {}, u, c, multi, upsert, sort } = statement;
	const collection = findCollection(namespace, context);
	// The constants of the statement are spread last, so they win over variables of the same name
	// in the command's `let`.
	const query = queryContext({ ...statement, let: { ...command.let, ...c } }, context, collection);
	// The filter and the update are compiled even where the collection is missing, so a malformed
	// statement fails there too, and does so before any document is changed.
	const matches = compileFilter(filter, query);
	const change = compileUpdate(u, {
		...query,
		arrayFilters: statement.arrayFilters,
		matches,
		now: context.deployment.now(),
	});
	// Only operators or a pipeline can change many documents at once. The check precedes the
	// search, so nothing has been written yet.
	if (multi && isDocument(u) && !isOperators(u))
		throw new CommandError('FailedToParse', 'multi update is not supported for replacement-style update');

	const result: UpdateResult = { matched: 0, modified: 0 };
	if (collection) {
		for await (const key of findKeys(collection, filter, { ...query, sort, isSingle: !multi }, context.operation)) {
			const before = collection.documents.get(key);
			if (!before || !matches(before)) continue; // changed since it was found
			const after = change(before);
			// Checked before `replace`, so the failing document stays as it was. Outside a
			// transaction, documents that the same statement changed earlier keep their changes.
			if (!isEqual(after._id, before._id))
				throw new CommandError(
					'ImmutableField',
					"Performing an update on the path '_id' would modify the immutable field '_id'",
				);
			result.matched++;
			// Compares the encoded bytes, so a different number type or order of fields counts as
			// a change. Setting `a` to 1 where it already is the same 1 gives `matched: 1,
			// modified: 0`, and the collection isn't touched.
			if (!Buffer.from(encode(before)).equals(encode(after))) {
				collection.replace(key, after, {
					bypassValidation: command.bypassDocumentValidation === true,
					kind: Array.isArray(u) || isOperators(u) ? 'update' : 'replace',
				});
				result.modified++;
			}
			// Noted even when the bytes were equal, since `findAndModify` returns the document in
			// that case as well.
			Object.assign(result, { before, after });
			await context.operation.breathe();
		}
	}
	// One match is enough to prevent the upsert, even if it wasn't modified.
	if (result.matched || !upsert) return result;
	const inserted = collectionToWrite(namespace, context).insert(
		change(seedOf(filter), true),
		command.bypassDocumentValidation === true,
	);
	return { matched: 0, modified: 0, upsertedId: inserted._id, after: inserted };
}

/** What a document must hold to match the equalities of a filter: the start of one that is upserted. */
function seedOf(filter: Document): Document {
	// For example, `{ 'a.b': 1, c: { $gt: 5 }, $and: [{ d: { $eq: 2 } }] }` gives `{ a: { b: 1 },
	// d: 2 }`: a comparison names no single value, so `c` is left out. Other operators at the top
	// level, such as `$or`, are skipped.
	const seed: Document = {};
	for (const [path, condition] of Object.entries(filter)) {
		if (path === '$and') for (const clause of condition) Object.assign(seed, seedOf(clause));
		else if (!path.startsWith('$')) plant(seed, path.split('.'), condition);
	}
	return seed;
}

function plant(target: Document, [name = '', ...rest]: string[], condition: unknown) {
	const value = isOperators(condition) ? condition.$eq : condition;
	// Returns before an inner document is made, so `{ 'a.b': { $gt: 1 } }` doesn't leave an empty
	// `a` behind.
	if (value === undefined) return;
	if (!rest.length) return setField(target, name, value);
	// An inner document that is already there is used again, so `a.b` and `a.c` end up in the same
	// `a`.
	const inner = isDocument(target[name]) ? target[name] : {};
	setField(target, name, inner);
	plant(inner, rest, condition);
}

async function runUpdates(command: Document, context: Context): Promise<Document> {
	const namespace = namespaceOf(command, context);
	let [n, nModified] = [0, 0];
	const upserted: Document[] = [];
	const errors = await runStatements(statementsOf(command, 'updates'), command, context, async (statement, index) => {
		const { matched, modified, upsertedId } = await update(statement, command, namespace, context);
		n += matched;
		nModified += modified;
		// An upsert matches nothing but counts in `n`: a statement that inserts adds 1 to `n` and
		// 0 to `nModified`, and its place in the list goes into `upserted`.
		if (upsertedId === undefined) return;
		n++;
		upserted.push({ index, _id: upsertedId });
	});
	return withErrors({ n, nModified, ...(upserted.length && { upserted }) }, errors);
}

/** Gives the number of documents that are gone. */
async function remove(statement: Document, command: Document, namespace: string, context: Context): Promise<number> {
	// A delete asks for the collection with `findCollection`, since a missing one just means that
	// there is nothing to remove.
	const collection = findCollection(namespace, context);
	if (!collection) return 0;
	const query = queryContext({ ...statement, let: command.let }, context, collection);
	// Only a limit of 1 restricts the delete; 0 or no limit removes all that match.
	const isSingle = numberOr(statement.limit, 0) === 1;
	let count = 0;
	for await (const key of findKeys(collection, statement.q, { ...query, isSingle }, context.operation)) {
		// Another command may have removed the document since its key was found, and then it
		// doesn't count as deleted here.
		if (!collection.documents.has(key)) continue;
		collection.remove(key);
		count++;
		await context.operation.breathe();
	}
	return count;
}

async function runDeletes(command: Document, context: Context): Promise<Document> {
	const namespace = namespaceOf(command, context);
	let n = 0;
	const errors = await runStatements(statementsOf(command, 'deletes'), command, context, async statement => {
		n += await remove(statement, command, namespace, context);
	});
	return withErrors({ n }, errors);
}

/** Writes of all kinds to any collections. */
async function bulkWrite(command: Document, context: Context): Promise<Document> {
	// Totals for all namespaces together. A statement that throws doesn't get to the lines that
	// add to them.
	const totals = { nInserted: 0, nMatched: 0, nModified: 0, nUpserted: 0, nDeleted: 0 };
	const results: Document[] = [];
	const errors = await runStatements(statementsOf(command, 'ops'), command, context, async (operation, idx) => {
		// The first key is the kind, and its value is a position in `nsInfo`: `{ delete: 1,
		// filter: {} }` deletes from `nsInfo[1].ns`. A position that doesn't exist is an error of
		// this entry, not of the command.
		const [[kind, place] = ['', undefined]] = Object.entries(operation);
		const namespace = command.nsInfo[Number(place)]?.ns;
		if (typeof namespace !== 'string')
			throw new CommandError('BadValue', `BulkWrite ops entry ${idx} has an invalid nsInfo index.`);
		// Gives the fields the names that `update` and `remove` read; the remaining options have
		// the same names in both forms.
		const { filter: q, updateMods: u, multi, ...options } = operation;
		const result: Document = { ok: 1, idx, n: 1 };
		if (kind === 'insert') {
			collectionToWrite(namespace, context).insert(operation.document, command.bypassDocumentValidation === true);
			totals.nInserted++;
		} else if (kind === 'update') {
			const { matched, modified, upsertedId } = await update({ ...options, q, u, multi }, command, namespace, context);
			const isUpsert = upsertedId !== undefined;
			// An upsert shows as `n: 1` in its own result while `nMatched` doesn't grow; in the
			// totals it appears under `nUpserted` instead.
			Object.assign(result, {
				n: isUpsert ? 1 : matched,
				nModified: modified,
				...(isUpsert && { upserted: { _id: upsertedId } }),
			});
			totals.nMatched += matched;
			totals.nModified += modified;
			totals.nUpserted += Number(isUpsert);
		} else if (kind === 'delete') {
			// Turns `multi` into the limit that `remove` knows: 0 for all, 1 for one. Without
			// `multi` a single document is deleted.
			result.n = await remove({ ...options, q, limit: new Int32(multi ? 0 : 1) }, command, namespace, context);
			totals.nDeleted += result.n;
		} else throw new CommandError('BadValue', `Unknown bulkWrite operation: ${kind}`);
		results.push(result);
	});
	// Failures get the same shape as results, with `idx` in place of `index`, so that both can be
	// shown in one list.
	const failures = errors.map(({ index, ...error }) => ({ ok: 0, idx: index, n: 0, ...error }));
	// Results and failures were collected apart, so sorting by `idx` brings back the order of the
	// operations. With `errorsOnly` the successes are hidden, but the totals still count them.
	const shown = [...(command.errorsOnly ? [] : results), ...failures].sort((a, b) => a.idx - b.idx);
	return {
		...(await replyWithList(shown, 'admin.$cmd.bulkWrite', command.cursor, context)),
		nErrors: errors.length,
		...totals,
	};
}

async function findAndModify(command: Document, context: Context): Promise<Document> {
	const namespace = namespaceOf(command, context);
	const {
		query: filter = {},
		sort,
		remove,
		update: change,
		new: wantsNew,
		upsert,
		fields,
		arrayFilters,
		collation,
	} = command;
	const collection = findCollection(namespace, context);
	const query = queryContext(command, context, collection);
	// A missing document becomes null, so the reply says that nothing was found. An empty `fields`
	// means the whole document.
	const project = (document: Document | undefined) => {
		if (!document) return null;
		return fields && Object.keys(fields).length
			? compileFindProjection(fields, filter, query)(document, query.variables)
			: document;
	};
	if (remove) {
		// With `isSingle` the generator yields at most one key, the first in the order of `sort`
		// if there is one. A missing collection gives no generator and ends as `n: 0` with a null
		// value.
		const keys = collection && findKeys(collection, filter, { ...query, sort, isSingle: true }, context.operation);
		const key = (await keys?.next())?.value;
		// The removed document is kept here, because the reply has to show it after it is gone
		// from the collection.
		const found = key === undefined ? undefined : collection?.documents.get(key);
		if (found) collection?.remove(key as string);
		return { lastErrorObject: { n: found ? 1 : 0 }, value: project(found) };
	}
	if (change === undefined)
		throw new CommandError('FailedToParse', 'Either an update or remove=true must be specified');
	// Shaped like an entry of `updates`. It has no `multi`, so `update` changes one document at
	// most.
	const statement = { q: filter, u: change, upsert, sort, arrayFilters, collation, hint: command.hint };
	const { matched, upsertedId, before, after } = await update(statement, command, namespace, context);
	// After an upsert `updatedExisting` is false and `upserted` holds the new `_id`. The value is
	// then null unless `new` was asked for.
	return {
		lastErrorObject: {
			n: matched || upsertedId !== undefined ? 1 : 0,
			updatedExisting: matched > 0,
			...(upsertedId !== undefined && { upserted: upsertedId }),
		},
		value: project(wantsNew ? after : before),
	};
}

/**
 * An upsert may end in an insert, so it needs that right too, even if a document turns out to
 * match.
 */
const updateRights = (namespace: string, isUpsert: unknown): Right[] =>
	isUpsert
		? [
				['update', namespace],
				['insert', namespace],
			]
		: [['update', namespace]];

/**
 * Rights are worked out before `bulkWrite` checks its list, so odd input must not break this: a
 * single value is treated as a list of one, and an empty operation asks for the insert right on a
 * namespace called `undefined`.
 */
const bulkRights = ({ ops, nsInfo }: Document): Right[] =>
	[ops].flat().flatMap((operation: Document) => {
		const [[kind = '', place] = []] = Object.entries(operation ?? {});
		const namespace = String([nsInfo].flat()[Number(place)]?.ns);
		if (kind === 'update') return updateRights(namespace, operation.upsert);
		return [[kind === 'delete' ? 'remove' : 'insert', namespace]];
	});

const general = ['ordered', 'bypassDocumentValidation', 'let'];
/**
 * One object serves both spellings of the command.
 */
const modifying: Command = {
	action(command, database) {
		// The collection is the value of the first key, read by position because the key has two
		// spellings.
		const namespace = `${database}.${Object.values(command)[0]}`;
		return [
			['find', namespace],
			...(command.remove ? [['remove', namespace] as Right] : updateRights(namespace, command.upsert)),
		];
	},
	writes: true,
	options: [
		...['query', 'sort', 'remove', 'update', 'new', 'fields', 'upsert', 'arrayFilters', 'hint', 'collation'],
		...['bypassDocumentValidation', 'let'],
	],
	run: findAndModify,
};

export const writes: Commands = {
	insert: { action: 'insert', writes: true, options: ['documents', ...general], run: runInserts },
	update: {
		// A single statement with `upsert` makes the whole command need the insert right.
		action: ({ update: name, updates }, database) =>
			updateRights(
				`${database}.${name}`,
				[updates].flat().some(statement => statement?.upsert),
			),
		writes: true,
		options: ['updates', ...general],
		run: runUpdates,
	},
	delete: { action: 'remove', writes: true, options: ['deletes', ...general], run: runDeletes },
	bulkWrite: {
		action: bulkRights,
		writes: true,
		options: ['ops', 'nsInfo', 'errorsOnly', 'cursor', ...general],
		run: bulkWrite,
	},
	findAndModify: modifying,
	findandmodify: modifying,
};
