/*
 * Turns a filter and the caller's options into a find command and sends it straight to the server
 * it is given. The constructor checks and normalises the filter; execute builds the command afresh
 * on each call, wraps it if an explanation is wanted and picks the matching response type. It
 * doesn't go through executeCommand, so makeFindCommand itself has to put collation, maxTimeMS and
 * the read concern on the command.
 */
import { type Document, ObjectId } from '@gannet/bson';
import { VeltoInvalidArgumentError } from '../../errors';
import { ReadPreference } from '../../read-preference';
import { ReadConcern } from '../concerns';
import { decorateWithExplain, validateExplainTimeoutOptions } from '../explain';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import { formatSort, normalizeHint } from '../sort';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { FindOptions } from '../types';
import { CursorResponse, ExplainedCursorResponse } from '../wire/responses';
import { CommandOperation, defineAspects } from './operation';

export class FindOperation extends CommandOperation<CursorResponse | ExplainedCursorResponse> {
	readonly commandName = 'find';
	/**
	 * `declare` narrows the type without creating a field, so the options stored by the base
	 * constructor can't be overwritten.
	 */
	declare readonly options: FindOptions;
	private readonly filter: Document;

	constructor(ns: VeltoDBNamespace, filter: Document | ObjectId = {}, { writeConcern, ...options }: FindOptions = {}) {
		super(undefined, options);
		if (typeof filter !== 'object' || filter === null || Array.isArray(filter)) {
			throw new VeltoInvalidArgumentError('Query filter must be a plain object or ObjectId');
		}
		this.ns = ns;
		// An ObjectId is short for a lookup by _id. Any other object is kept by reference, so a
		// later change to it reaches the command.
		this.filter = filter instanceof ObjectId ? { _id: filter } : filter;
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<CursorResponse | ExplainedCursorResponse> {
		this.server = server;
		const { options, explain, ns, readPreference = ReadPreference.primary } = this;
		let command = makeFindCommand(ns, this.filter, options);
		if (explain) {
			validateExplainTimeoutOptions(options, explain);
			command = decorateWithExplain(command, explain);
		}
		return server.command<CursorResponse | ExplainedCursorResponse>(
			ns,
			command,
			Object.assign({ signal: options.signal, readPreference, session, timeoutContext }, this.bsonOptions),
			explain ? ExplainedCursorResponse : CursorResponse,
		);
	}
}
// EXPLAINABLE makes the base constructor read the explain option; without it a find would ignore
// that option and run as usual.
defineAspects(FindOperation, ['READ_OPERATION', 'RETRYABLE', 'EXPLAINABLE', 'CURSOR_CREATING']);

const isNumber = (value: unknown): value is number => typeof value === 'number';

function makeFindCommand({ collection }: VeltoDBNamespace, filter: Document, options: FindOptions): Document {
	const command: Document = { find: collection, filter };
	if (options.sort) command.sort = formatSort(options.sort);
	if (options.projection) command.projection = formatProjection(options.projection);
	if (options.hint) command.hint = normalizeHint(options.hint);
	// Numbers are tested by type, so a skip of 0 is sent, while an empty hint above is dropped.
	if (isNumber(options.skip)) command.skip = options.skip;
	addLimits(command, options);
	if (options.comment !== undefined) command.comment = options.comment;
	if (isNumber(options.maxTimeMS)) command.maxTimeMS = options.maxTimeMS;
	const readConcern = ReadConcern.from(options.readConcern);
	if (readConcern) command.readConcern = readConcern.toJSON();
	if (options.max) command.max = options.max;
	if (options.min) command.min = options.min;
	for (const name of ['returnKey', 'showRecordId', 'tailable', 'oplogReplay'] as const) {
		if (typeof options[name] === 'boolean') command[name] = options[name];
	}
	// `timeout` means the opposite of the server's field and wins over it: timeout false gives
	// noCursorTimeout true, even if noCursorTimeout is false.
	if (typeof options.timeout === 'boolean') command.noCursorTimeout = !options.timeout;
	else if (typeof options.noCursorTimeout === 'boolean') command.noCursorTimeout = options.noCursorTimeout;
	for (const name of ['awaitData', 'allowPartialResults'] as const) {
		if (typeof options[name] === 'boolean') command[name] = options[name];
	}
	if (options.collation) command.collation = options.collation;
	if (typeof options.allowDiskUse === 'boolean') command.allowDiskUse = options.allowDiskUse;
	if (options.let) command.let = options.let;
	return command;
}

function formatProjection(projection: Document | string[]): Document {
	if (!Array.isArray(projection)) return projection;
	// ['a', 'b'] becomes { a: 1, b: 1 }. An empty list asks for _id alone rather than yielding an
	// empty projection.
	return projection.length ? Object.fromEntries(projection.map(name => [name, 1])) : { _id: 1 };
}

/** A negative limit or batch size asks for one batch and no cursor. */
function addLimits(command: Document, { limit, batchSize, singleBatch }: FindOptions): void {
	if (isNumber(limit)) {
		command.limit = Math.abs(limit);
		if (limit < 0) command.singleBatch = true;
	}
	if (isNumber(batchSize)) {
		if (batchSize >= 0) command.batchSize = batchSize;
		else {
			command.singleBatch = true;
			// The smaller size wins: limit 10 with batchSize -3 gives limit 3, but limit 2 with
			// batchSize -3 stays at 2.
			if (limit && -batchSize < Math.abs(limit)) command.limit = -batchSize;
		}
	}
	// Comes last so that an explicit value overrides the one derived from a sign: limit -5 with
	// singleBatch false sends limit 5 and singleBatch false.
	if (typeof singleBatch === 'boolean') command.singleBatch = singleBatch;
}
