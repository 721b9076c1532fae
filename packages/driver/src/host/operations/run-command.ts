import type { Document } from '@gannet/bson';
import { ReadPreference } from '../../read-preference';
import { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import type { TimeoutContext } from '../timeout-context';
import type { ResponseType, Server } from '../topology/server';
import type { OperationOptions } from '../types';
import { AbstractOperation, type OperationParent } from './operation';

/** Sends a command of the caller's as it is. */
export class RunCommandOperation<T = Document> extends AbstractOperation<T> {
	readonly commandName = 'runCommand';
	readonly ns: VeltoDBNamespace;
	declare readonly options: OperationOptions & { willRetryWrite?: boolean; responseType?: ResponseType<T> };

	constructor(
		parent: OperationParent,
		private readonly command: Document,
		options: OperationOptions & { responseType?: ResponseType<T> } = {},
	) {
		super(options);
		this.ns = parent.ns.withCollection('$cmd');
	}

	async execute(server: Server, session: ClientSession | undefined, timeoutContext: TimeoutContext): Promise<T> {
		this.server = server;
		const { ns, command, options, readPreference = ReadPreference.primary } = this;
		return server.command(ns, command, { ...options, readPreference, session, timeoutContext }, options.responseType);
	}
}

export class RunAdminCommandOperation extends RunCommandOperation {
	constructor(command: Document, options: OperationOptions = {}) {
		super({ ns: new VeltoDBNamespace('admin') }, command, options);
	}
}
