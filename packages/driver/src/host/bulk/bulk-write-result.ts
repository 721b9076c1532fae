/*
 * Adds up what the server answers to the batches of a bulk write. Each call of `take` adds to the
 * same counters, id maps and error list, and turns positions within the batch into positions in
 * the caller's list through `originalIndexes`. Of several write concern errors the first one
 * stays.
 */
import type { Document } from '@gannet/bson';
import { shorten, type WriteError } from '../../errors';
import { type Batch, BatchType } from './batch';

/** What a bulk write has done so far. */
export class BulkWriteResult {
	readonly ok = 1;
	insertedCount = 0;
	matchedCount = 0;
	modifiedCount = 0;
	deletedCount = 0;
	upsertedCount = 0;
	/** Both by the position of the operation in the caller's list. */
	readonly insertedIds: Record<number, unknown> = {};
	readonly upsertedIds: Record<number, unknown> = {};
	private readonly writeErrors: WriteError[] = [];
	private writeConcernError?: Document;

	constructor(readonly acknowledged: boolean) {}

	getWriteErrors(): WriteError[] {
		return this.writeErrors;
	}

	getWriteConcernError(): Document | undefined {
		return this.writeConcernError;
	}

	/** Adds what the server says of one batch. */
	take({ batchType, operations, originalIndexes }: Batch, reply: Document, ordered: boolean): void {
		const { writeErrors = [], writeConcernError, upserted = [] } = reply as Record<string, Document[] | undefined>;
		const original = (index: unknown) => originalIndexes[Number(index)] as number;
		const failed = new Set(writeErrors.map(({ index }) => Number(index)));
		for (const err of writeErrors) {
			const { index, code, errInfo } = err;
			const errmsg = shorten(err.errmsg);
			const op = operations[Number(index)] as Document;
			this.writeErrors.push({
				index: original(index),
				code: Number(code),
				errmsg,
				...(errInfo && { errInfo }),
				err: { ...err, errmsg, op },
			});
		}
		this.writeConcernError ??= writeConcernError;
		const count = Number(reply.n ?? 0);
		switch (batchType) {
			case BatchType.INSERT: {
				this.insertedCount += count;
				// An ordered batch stops at its first error, so nothing behind it was inserted:
				// with 5 documents and an error at 2, only the ids of 0 and 1 are noted. An
				// unordered one runs to its end, and just the failed positions are left out.
				const end = ordered && failed.size ? Math.min(...failed) : operations.length;
				for (let index = 0; index < end; index++) {
					if (!failed.has(index)) this.insertedIds[original(index)] = operations[index]?._id;
				}
				break;
			}
			case BatchType.UPDATE:
				// `n` includes upserts, which matched nothing: an `n` of 3 with one upsert gives 2
				// matched.
				this.matchedCount += count - upserted.length;
				this.modifiedCount += Number(reply.nModified ?? 0);
				this.upsertedCount += upserted.length;
				for (const { index, _id } of upserted) this.upsertedIds[original(index)] = _id;
				break;
			case BatchType.DELETE:
				this.deletedCount += count;
				break;
		}
	}
}
