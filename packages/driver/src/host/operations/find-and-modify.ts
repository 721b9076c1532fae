/*
 * Changes or removes one document and returns it, using a single `findAndModify` command for all
 * variants. The base class fills `fields` with neutral defaults; each subclass checks its
 * arguments, calls the base constructor and then overwrites the fields it needs. `execute` merges
 * them with the query when the operation runs, so the adjustments must be finished in the
 * constructor.
 */
import type { Document } from '@gannet/bson';
import { VeltoCompatibilityError, VeltoInvalidArgumentError } from '../../errors';
import type { ClientSession } from '../session';
import { formatSort } from '../sort';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { FindOneAndDeleteOptions, FindOneAndReplaceOptions, FindOneAndUpdateOptions } from '../types';
import { CommandOperation, defineAspects, type OperationParent } from './operation';
import { checkOperators, checkReplacement, isRecord } from './statements';

/**
 * The values, not the keys, are what options carry; `changing` compares with `after`, and anything
 * else means the document before the change.
 */
export const ReturnDocument = Object.freeze({ BEFORE: 'before', AFTER: 'after' } as const);
export type ReturnDocument = (typeof ReturnDocument)[keyof typeof ReturnDocument];

function checkRecord(name: string, value: unknown): void {
	if (!isRecord(value)) throw new VeltoInvalidArgumentError(`Argument "${name}" must be an object`);
}

/**
 * Built directly, this class would neither remove nor update anything, since its defaults are
 * neutral. A subclass has to supply `remove` or `update`.
 */
export class FindAndModifyOperation extends CommandOperation<Document | null> {
	readonly commandName = 'findAndModify';
	declare readonly options: FindOneAndUpdateOptions;
	/** What the command says beside the query. */
	protected readonly fields: Document;

	constructor(
		collection: OperationParent,
		private readonly query: Document,
		options: FindOneAndDeleteOptions,
	) {
		super(collection, options);
		const { sort, projection, let: variables, comment } = options;
		// The three flags are always present, so that a subclass replaces a value instead of
		// adding one. Optional parts appear if they are set. The projection is sent under the name
		// `fields`.
		this.fields = {
			remove: false,
			new: false,
			upsert: false,
			...(sort && { sort: formatSort(sort) }),
			...(projection && { fields: projection }),
			...(variables && { let: variables }),
			...(comment !== undefined && { comment }),
		};
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<Document | null> {
		const command: Document = { findAndModify: this.ns.collection, query: this.query, ...this.fields };
		const { hint, includeResultMetadata } = this.options;
		// This check waits until now because it needs the wire version of the chosen server. Below
		// version 8, or with `w: 0`, the hint causes an error instead of being dropped without
		// notice.
		if (hint) {
			if (this.writeConcern?.w === 0 || server.description.maxWireVersion < 8) {
				throw new VeltoCompatibilityError('The current topology does not support a hint on findAndModify commands');
			}
			command.hint = hint;
		}
		const reply = await this.executeCommand(server, session, command, timeoutContext);
		// The caller normally gets the document alone, and null if there is none. With
		// `includeResultMetadata`, or when explaining, the whole reply is returned.
		return includeResultMetadata || this.explain ? reply : (reply.value ?? null);
	}
}
defineAspects(FindAndModifyOperation, ['WRITE_OPERATION', 'RETRYABLE', 'EXPLAINABLE']);

export class FindOneAndDeleteOperation extends FindAndModifyOperation {
	constructor(collection: OperationParent, filter: Document, options: FindOneAndDeleteOptions) {
		// A bad filter fails before the base constructor runs, so no half-built operation results.
		checkRecord('filter', filter);
		super(collection, filter, options);
		// `fields` is readonly as a reference; its content may still be changed, and this must
		// happen after `super()` has created it.
		this.fields.remove = true;
	}
}

/** What replacement and update add to the command. */
const changing = (
	update: Document,
	{ returnDocument, upsert, bypassDocumentValidation }: FindOneAndReplaceOptions,
) => ({
	update,
	new: returnDocument === 'after',
	upsert: upsert === true,
	...(bypassDocumentValidation === true && { bypassDocumentValidation }),
});

export class FindOneAndReplaceOperation extends FindAndModifyOperation {
	constructor(collection: OperationParent, filter: Document, replacement: Document, options: FindOneAndReplaceOptions) {
		checkRecord('filter', filter);
		checkRecord('replacement', replacement);
		// A replacement has its own check, apart from the operator check for updates: it stands
		// for the whole new document.
		checkReplacement(replacement);
		super(collection, filter, options);
		// Overwrites the defaults of the base class. `{ returnDocument: 'after', upsert: true }`
		// turns `new` and `upsert` to true; without options both stay false. The sort and the
		// projection are not touched.
		Object.assign(this.fields, changing(replacement, options));
	}
}

export class FindOneAndUpdateOperation extends FindAndModifyOperation {
	constructor(
		collection: OperationParent,
		filter: Document,
		update: Document | Document[],
		options: FindOneAndUpdateOptions,
	) {
		checkRecord('filter', filter);
		checkRecord('update', update);
		// The options go into this check along with the update, before anything is built.
		checkOperators(update, options);
		super(collection, filter, options);
		Object.assign(this.fields, changing(update, options));
		// Array filters exist for updates alone, so they are added here and not in the shared
		// helper.
		if (options.arrayFilters) this.fields.arrayFilters = options.arrayFilters;
	}
}
