/*
 * Passes a caller's command to the server without adding fields to it, taking the database from
 * the parent or, for admin commands, from a fixed namespace. No aspects are defined for these
 * classes, so the base class treats them as neither retryable reads nor retryable writes.
 */
import type { Document } from '@gannet/bson';
import { SYSTEM_COMMAND_COLLECTION } from '../../constants';
import { ReadPreference } from '../../read-preference';
import { adminCommands, type VeltoDBNamespace } from '../namespace';
import type { ClientSession, SessionPlace } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { ResponseType, Server } from '../topology/server';
import type { OperationOptions } from '../types';
import { AbstractOperation, type OperationParent } from './operation';

/** Sends a command of the caller's as it is. */
export class RunCommandOperation<T = Document> extends AbstractOperation<T> {
	readonly commandName = 'runCommand';
	readonly ns: VeltoDBNamespace;
	declare readonly options: OperationOptions & SessionPlace & { responseType?: ResponseType<T> };

	constructor(
		parent: OperationParent,
		private readonly command: Document,
		options: OperationOptions & { responseType?: ResponseType<T> } = {},
	) {
		super(options);
		// The collection part of the parent's namespace is replaced, so just its database matters.
		this.ns = parent.ns.withCollection(SYSTEM_COMMAND_COLLECTION);
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<T> {
		this.server = server;
		const { ns, command, options, readPreference = ReadPreference.primary } = this;
		// The named values follow the spread so that they win over entries of the same name in the
		// caller's options.
		return server.command(ns, command, { ...options, readPreference, session, timeoutContext }, options.responseType);
	}
}

export class RunAdminCommandOperation extends RunCommandOperation {
	constructor(command: Document, options: OperationOptions = {}) {
		// The fixed namespace stands in for a parent, so the caller can't choose the database.
		super({ ns: adminCommands }, command, options);
	}
}
