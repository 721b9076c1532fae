/*
 * Gathers writes of one kind with their encoded form, and turns them into one insert, update or
 * delete operation. A batch keeps two lists in step: the place of an operation here is the index
 * that the server reports, and originalIndexes translates it to the caller's list.
 */
import type { Document } from '@gannet/bson';
import type { WriteEffect } from '../../write-effect';
import type { VeltoDBNamespace } from '../namespace';
import { DeleteOperation } from '../operations/delete';
import { InsertOperation } from '../operations/insert';
import { type DeleteStatement, getStatementEffect, type UpdateStatement } from '../operations/statements';
import { UpdateOperation } from '../operations/update';
import type { BulkWriteOptions } from '../types';
import { DocumentSequence } from '../wire/requests';

export const BatchType = Object.freeze({ INSERT: 1, UPDATE: 2, DELETE: 3 } as const);
export type BatchType = (typeof BatchType)[keyof typeof BatchType];

/**
 * The keys are the values of BatchType, and the texts are the fields of the commands that hold the
 * writes.
 */
const fields = { 1: 'documents', 2: 'updates', 3: 'deletes' } as const;

/** Writes of one kind that go to the server together. They are encoded once, when they are added. */
export class Batch {
	/** Where each operation stands in the caller's list. */
	readonly originalIndexes: number[] = [];
	private readonly sequence: DocumentSequence;

	constructor(readonly batchType: BatchType) {
		this.sequence = new DocumentSequence(fields[batchType]);
	}

	/**
	 * Undefined while the batch is empty, in spite of the type, so add must come first.
	 */
	get originalZeroIndex(): number {
		return this.originalIndexes[0] as number;
	}

	get operations(): Document[] {
		return this.sequence.documents;
	}

	get size(): number {
		return this.sequence.serializedDocumentsLength;
	}

	add(operation: Document, encoded: Uint8Array, index: number): void {
		this.sequence.push(operation, encoded);
		this.originalIndexes.push(index);
	}

	toOperation(ns: VeltoDBNamespace, options: BulkWriteOptions): InsertOperation | UpdateOperation | DeleteOperation {
		// The sequence goes beside the operations because it holds the bytes already encoded.
		const { batchType, operations, sequence } = this;
		if (batchType === BatchType.INSERT) return new InsertOperation(ns, operations, options, sequence);
		if (batchType === BatchType.UPDATE) {
			return new UpdateOperation(ns, operations as UpdateStatement[], options, sequence);
		}
		return new DeleteOperation(ns, operations as DeleteStatement[], options, sequence);
	}

	/** What the statements that have failed may have done before. */
	getEffect({ writeErrors = [] }: Document): WriteEffect | undefined {
		if (this.batchType === BatchType.INSERT) return undefined;
		const statements = this.operations as (UpdateStatement | DeleteStatement)[];
		for (const failure of writeErrors) {
			// The index counts within this batch: with originalIndexes [0, 2, 5], index 1 is the
			// second statement here, which has index 2 in the caller's list.
			const statement = statements[Number(failure.index)];
			const effect = statement && getStatementEffect(statement, failure);
			if (effect) return effect;
		}
		return undefined;
	}
}
