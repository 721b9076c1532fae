/*
 * Continues or ends a cursor that is already open on a server. Both operations are given that
 * server when they are built and refuse to run on another, because a cursor exists just where it
 * was opened. They send their command through `server.command` directly, and they differ in
 * errors: fetching reports them, while killing ignores a failed command.
 */
import type { Document, Long } from '@gannet/bson';
import { VeltoRuntimeError } from '../../errors';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { OperationOptions } from '../types';
import { CursorResponse } from '../wire/responses';
import { AbstractOperation, defineAspects } from './operation';

interface GetMoreOptions extends OperationOptions {
	batchSize?: number;
	maxAwaitTimeMS?: number;
	comment?: unknown;
}

/** Asks for the next batch of a cursor, where the cursor lives. */
export class GetMoreOperation extends AbstractOperation<CursorResponse> {
	readonly commandName = 'getMore';
	declare readonly options: GetMoreOptions;
	declare readonly server: Server;

	constructor(
		private readonly ns: VeltoDBNamespace,
		private readonly cursorId: Long | undefined,
		server: Server,
		options: GetMoreOptions = {},
	) {
		super(options);
		this.server = server;
	}

	async execute(
		server: Server,
		_session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<CursorResponse> {
		const { ns, cursorId, options } = this;
		// The comparison is by identity: another object for the same address would be refused as
		// well.
		if (server !== this.server) {
			throw new VeltoRuntimeError('Getmore must run on the same server operation began on');
		}
		// A cursor id of zero means that the server has no more to give, so it is refused like a
		// missing id.
		if (!cursorId?.value) throw new VeltoRuntimeError('Unable to iterate cursor with no id');
		if (!ns.collection) throw new VeltoRuntimeError('A collection name must be determined before getMore');
		const command: Document = { getMore: cursorId, collection: ns.collection };
		// A negative batch size is legal for a query but not here, so the sign is dropped: -5 asks
		// for 5 documents.
		if (typeof options.batchSize === 'number') command.batchSize = Math.abs(options.batchSize);
		// The waiting time travels under the name `maxTimeMS`, which for this command limits how
		// long the server waits for new data.
		if (typeof options.maxAwaitTimeMS === 'number') command.maxTimeMS = options.maxAwaitTimeMS;
		if (options.comment !== undefined && server.description.maxWireVersion >= 9) command.comment = options.comment;
		const { readPreference } = this;
		const fixed = { documentsReturnedIn: 'nextBatch' as const, timeoutContext };
		// Later sources win: the options can override the first two entries, and the operation's
		// own read preference overrides the options. The target is the new object, so
		// `this.options` stays as it was.
		const commandOptions = Object.assign(fixed, options, { readPreference });
		return server.command(ns, command, commandOptions, CursorResponse);
	}
}
defineAspects(GetMoreOperation, ['READ_OPERATION', 'MUST_SELECT_SAME_SERVER']);

/** Ends a cursor before its end. That this fails concerns nobody: the server ends it by itself after a while. */
export class KillCursorsOperation extends AbstractOperation<void> {
	readonly commandName = 'killCursors';
	declare readonly server: Server;

	constructor(
		private readonly cursorId: Long,
		private readonly ns: VeltoDBNamespace,
		server: Server,
		options: OperationOptions = {},
	) {
		super(options);
		this.server = server;
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<void> {
		if (server !== this.server) {
			throw new VeltoRuntimeError('Killcursor must run on the same server operation began on');
		}
		const { collection } = this.ns;
		if (!collection) throw new VeltoRuntimeError('A collection name must be determined before killCursors');
		const command = { killCursors: collection, cursors: [this.cursorId] };
		// The `catch` covers the command alone. A wrong server or a missing collection name still
		// rejects, since those checks come before it.
		await server.command(this.ns, command, { session, timeoutContext }).catch(() => {});
	}
}
defineAspects(KillCursorsOperation, ['MUST_SELECT_SAME_SERVER']);
