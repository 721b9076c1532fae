import { copyDocument, type Document } from '@gannet/bson';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { DriverBulkFindOperation, DriverBulkOperation } from '@gannet/shell-service-provider';
import type { Collection } from './collection/collection';
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { assertArgsDefinedType } from './helpers/arguments';
import { copyForInsert } from './helpers/documents';
import { toDriverOptions } from './helpers/driver-options';
import { toBulkWriteResult } from './helpers/results';
import type { BulkWriteResult } from './results';

type Counter = 'nInsertOps' | 'nUpdateOps' | 'nRemoveOps';

/** Collects writes to one collection and sends them together. */
export class Bulk extends ShellApiWithVeltoClass {
	readonly _batchCounts = { nInsertOps: 0, nUpdateOps: 0, nRemoveOps: 0 };
	_executed = false;
	readonly #operation: DriverBulkOperation;

	constructor(
		readonly _collection: Collection,
		operation: DriverBulkOperation,
	) {
		super(_collection._velto);
		this.#operation = operation;
	}

	override [asPrintable](): Document {
		return this.toJSON();
	}

	/** Adds an operation, and counts it once the driver has taken it. */
	_add(counter: Counter, add: () => unknown): this {
		add();
		this._batchCounts[counter]++;
		return this;
	}

	async execute(writeConcern?: Document): Promise<BulkWriteResult> {
		const reply = await this.#operation.execute(toDriverOptions({ writeConcern }));
		this._executed = true;
		const [db, coll] = this._collection._ns;
		this._instanceState.emitApiCallWithArgs({
			method: 'execute',
			class: 'Bulk',
			db,
			coll,
			arguments: { writeConcern },
		});
		return toBulkWriteResult(reply);
	}

	find(filter: Document): BulkFindOp {
		assertArgsDefinedType([filter], ['document'], 'Bulk.find');
		return new BulkFindOp(this.#operation.find(filter), this);
	}

	insert(document: Document): this {
		assertArgsDefinedType([document], ['document'], 'Bulk.insert');
		return this._add('nInsertOps', () => this.#operation.insert(copyForInsert(document)));
	}

	override toJSON(): Document {
		return { ...this._batchCounts, nBatches: this.#operation.batches.length };
	}

	override toString(): string {
		return JSON.stringify(this.toJSON());
	}

	getOperations(): Document[] {
		if (!this._executed) {
			const message = 'Cannot call getOperations on an unexecuted Bulk operation';
			throw new VeltoshInvalidInputError(message, CommonErrors.InvalidOperation);
		}
		return this.#operation.batches.map(({ originalZeroIndex, batchType, operations }) => ({
			originalZeroIndex,
			batchType,
			operations,
		}));
	}
}
registerClass(Bulk, {
	name: 'Bulk',
	methods: {
		execute: { returnsPromise: true, apiVersions: [1] },
		find: { returnType: 'BulkFindOp', apiVersions: [1] },
		insert: { returnType: 'Bulk', apiVersions: [1] },
		toString: {},
		getOperations: {},
	},
});

/** A copy, since whoever changes their update later doesn't mean the one that waits here. */
const copyUpdate = (update: Document | Document[]) => (Array.isArray(update) ? [...update] : copyDocument(update));

/** Says what happens to the documents that a filter finds. */
export class BulkFindOp extends ShellApiWithVeltoClass {
	readonly #operation: DriverBulkFindOperation;

	constructor(
		operation: DriverBulkFindOperation,
		readonly _parentBulk: Bulk,
	) {
		super(_parentBulk._velto);
		this.#operation = operation;
	}

	override [asPrintable](): string {
		return 'BulkFindOp';
	}

	collation(rules: Document): this {
		this.#operation.collation(rules);
		return this;
	}

	arrayFilters(filters: Document[]): this {
		this.#operation.arrayFilters(filters);
		return this;
	}

	hint(index: string | Document): this {
		assertArgsDefinedType([index], [true], 'BulkFindOp.hint');
		this.#operation.hint(index);
		return this;
	}

	delete(): Bulk {
		return this._parentBulk._add('nRemoveOps', () => this.#operation.delete());
	}

	deleteOne(): Bulk {
		return this._parentBulk._add('nRemoveOps', () => this.#operation.deleteOne());
	}

	remove(): Bulk {
		return this.delete();
	}

	removeOne(): Bulk {
		return this.deleteOne();
	}

	replaceOne(replacement: Document): Bulk {
		assertArgsDefinedType([replacement], ['document'], 'BulkFindOp.replacement');
		return this._parentBulk._add('nUpdateOps', () => this.#operation.replaceOne(copyDocument(replacement)));
	}

	updateOne(update: Document | Document[]): Bulk {
		assertArgsDefinedType([update], [true], 'BulkFindOp.update');
		return this._parentBulk._add('nUpdateOps', () => this.#operation.updateOne(copyUpdate(update)));
	}

	update(update: Document | Document[]): Bulk {
		assertArgsDefinedType([update], [true], 'BulkFindOp.update');
		return this._parentBulk._add('nUpdateOps', () => this.#operation.update(copyUpdate(update)));
	}

	upsert(): this {
		this.#operation.upsert();
		return this;
	}
}
registerClass(BulkFindOp, {
	name: 'BulkFindOp',
	methods: {
		collation: { returnType: 'BulkFindOp', apiVersions: [1] },
		arrayFilters: { returnType: 'BulkFindOp', apiVersions: [1] },
		hint: { returnType: 'BulkFindOp', apiVersions: [1] },
		delete: { returnType: 'Bulk', apiVersions: [1] },
		deleteOne: { returnType: 'Bulk', apiVersions: [1] },
		remove: { returnType: 'Bulk', apiVersions: [1], deprecated: true },
		removeOne: { returnType: 'Bulk', apiVersions: [1], deprecated: true },
		replaceOne: { returnType: 'Bulk', apiVersions: [1] },
		updateOne: { returnType: 'Bulk', apiVersions: [1] },
		update: { returnType: 'Bulk' },
		upsert: { returnType: 'BulkFindOp' },
	},
});
