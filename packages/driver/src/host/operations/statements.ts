import { type Document, ObjectId } from '@gannet/bson';
import { VeltoCompatibilityError, VeltoInvalidArgumentError, VeltoServerError } from '../../errors';
import { type FailedWrite, getEffect, type WriteEffect, type Writing } from '../../write-effect';
import type { WriteConcern } from '../concerns';
import { formatSort } from '../sort';
import type { Collation, DeleteOptions, Hint, Sort, UpdateOptions } from '../types';

export interface UpdateStatement {
	q: Document;
	u: Document | Document[];
	upsert?: boolean;
	multi?: boolean;
	hint?: Hint;
	arrayFilters?: Document[];
	collation?: Collation;
	sort?: Document;
}

export interface DeleteStatement {
	q: Document;
	/** 0 deletes all that fit, 1 the first. */
	limit: number;
	collation?: Collation;
	hint?: Hint;
}

export const isRecord = (value: unknown): value is Document => typeof value === 'object' && value !== null;

function checkSelector(filter: Document): void {
	if (!isRecord(filter)) throw new VeltoInvalidArgumentError('The selector must be a valid object');
}

export function makeUpdateStatement(
	filter: Document,
	update: Document | Document[],
	options: Omit<UpdateOptions, 'sort'> & { multi?: boolean; sort?: Sort },
): UpdateStatement {
	checkSelector(filter);
	if (!isRecord(update)) throw new VeltoInvalidArgumentError('The document must be a valid object');
	const { upsert, multi, hint, arrayFilters, collation, sort } = options;
	return {
		q: filter,
		u: update,
		...(typeof upsert === 'boolean' && { upsert }),
		...(multi && { multi }),
		...(hint && { hint }),
		...(arrayFilters && { arrayFilters }),
		...(collation && { collation }),
		...(!multi && sort != null && { sort: formatSort(sort) }),
	};
}

export function makeDeleteStatement(filter: Document, { limit, collation, hint }: DeleteOptions): DeleteStatement {
	checkSelector(filter);
	return {
		q: filter,
		limit: typeof limit === 'number' ? limit : 0,
		...(collation && { collation }),
		...(hint && { hint }),
	};
}

/** Whether an update changes a document, by operators or by a pipeline, in place of replacing it. */
function hasAtomicOperators(
	update: Document | Document[],
	{ ignoreUndefined }: { ignoreUndefined?: boolean } = {},
): boolean {
	if (Array.isArray(update)) return update.some(stage => hasAtomicOperators(stage));
	const names = Object.keys(update).filter(name => !ignoreUndefined || update[name] !== undefined);
	return names[0]?.startsWith('$') ?? false;
}

export function checkOperators(update: Document | Document[], options?: { ignoreUndefined?: boolean }): void {
	if (!isRecord(update)) throw new VeltoInvalidArgumentError('The document must be a valid object');
	if (!hasAtomicOperators(update, options)) {
		throw new VeltoInvalidArgumentError('Update document requires atomic operators');
	}
}

export function checkReplacement(replacement: Document): void {
	if (!isRecord(replacement)) throw new VeltoInvalidArgumentError('The document must be a valid object');
	if (hasAtomicOperators(replacement)) {
		throw new VeltoInvalidArgumentError('Replacement document must not contain atomic operators');
	}
}

/** Gives documents without an `_id` a new one, so that the caller knows it and a repeated insert is recognised. */
export function maybeAddIdToDocuments<T extends Document>(
	documents: readonly T[],
	{ forceServerObjectId, pkFactory }: { forceServerObjectId?: boolean; pkFactory?: { createPk(): unknown } },
): T[] {
	if (!forceServerObjectId) {
		for (const document of documents as T[]) {
			if (document._id === undefined)
				Object.assign(document, { _id: pkFactory ? pkFactory.createPk() : new ObjectId() });
		}
	}
	return documents as T[];
}

/** Refuses hints where writes get no answer: nobody would hear that the server doesn't know them. */
export function checkHints(writeConcern: WriteConcern | undefined, statements: { hint?: Hint }[]): void {
	if (writeConcern?.w === 0 && statements.some(({ hint }) => hint)) {
		throw new VeltoCompatibilityError('hint is not supported with unacknowledged writes');
	}
}

/** A write can fail in an answer that is a success otherwise. Of several shards one may refuse what others have done. */
export function checkWriteReply(reply: Document): void {
	const failure = reply.code ? reply : reply.writeErrors?.[0];
	if (!failure) return;
	const error: FailedWrite = new VeltoServerError(failure);
	if (Number(reply.n) > 0) error.effect = 'part';
	throw error;
}

/** How the server does what the statements of one command ask for. */
export function getWriting(statements: readonly (UpdateStatement | DeleteStatement)[]): Writing {
	const isForMany = statements.some(statement => ('u' in statement ? statement.multi : !statement.limit));
	if (!isForMany && statements.length === 1) return 'at once';
	const isComputed = statements.some(
		statement => '$expr' in statement.q || ('u' in statement && Array.isArray(statement.u)),
	);
	return isComputed ? 'by expressions' : 'step by step';
}

/** What one statement of a bulk write may have done before it failed: servers don't count that. */
export const getStatementEffect = (
	statement: UpdateStatement | DeleteStatement,
	failure: Document,
): WriteEffect | undefined => getEffect(new VeltoServerError(failure), getWriting([statement]));
