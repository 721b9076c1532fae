/*
 * Builds and sends an aggregate command. The constructor settles whether the pipeline's last stage
 * writes, and that flag then decides about retried reads, the write concern and the batch size.
 * execute adds what the options give and picks the response class by whether an explanation was
 * asked for.
 */
import type { Document } from '@gannet/bson';
import type { Writing } from '../../write-effect';
import type { VeltoDBNamespace } from '../namespace';
import type { ClientSession } from '../session';
import { normalizeHint } from '../sort';
import type { TimeoutContext } from '../timeout-context';
import type { Server } from '../topology/server';
import type { AggregateOptions } from '../types';
import { CursorResponse, ExplainedCursorResponse } from '../wire/responses';
import { CommandOperation, defineAspects } from './operation';

/**
 * The last stage of an empty pipeline is undefined, which counts as not writing.
 */
export const isWritingStage = (stage: Document | undefined): boolean =>
	stage !== undefined && (Object.hasOwn(stage, '$out') || Object.hasOwn(stage, '$merge'));

export class AggregateOperation extends CommandOperation<CursorResponse | ExplainedCursorResponse> {
	readonly commandName = 'aggregate';
	declare readonly options: AggregateOptions;
	private readonly writes: boolean;

	constructor(
		ns: VeltoDBNamespace,
		private readonly pipeline: Document[],
		options: AggregateOptions = {},
	) {
		super({ ns }, options);
		this.writes = isWritingStage(pipeline.at(-1));
		this.trySecondaryWrite = this.writes;
	}

	/** `$merge` writes one document after the other, `$out` puts all in their place at once. */
	override get writing(): Writing | undefined {
		// With explain the pipeline isn't treated as a writing one, whatever its last stage is.
		if (!this.writes || this.explain) return undefined;
		return Object.hasOwn(this.pipeline.at(-1) as Document, '$merge') ? 'by expressions' : 'at once';
	}

	/** A pipeline that writes isn't repeated: it would write a second time. */
	override get canRetryRead(): boolean {
		return !this.writes;
	}

	async execute(
		server: Server,
		session: ClientSession | undefined,
		timeoutContext: TimeoutContext,
	): Promise<CursorResponse | ExplainedCursorResponse> {
		this.server = server;
		const { options, explain, writes, writeConcern } = this;
		// 1 takes the place of a collection name when the namespace is a database alone.
		const command: Document = { aggregate: this.ns.collection ?? 1, pipeline: this.pipeline };
		// The cursor is an answer, so a write concern that asks for none is left out.
		if (writes && writeConcern && writeConcern.w !== 0 && !explain) command.writeConcern = writeConcern.toJSON();
		if (options.bypassDocumentValidation === true) command.bypassDocumentValidation = true;
		// false is sent as well, since it differs from leaving the choice to the server.
		if (typeof options.allowDiskUse === 'boolean') command.allowDiskUse = options.allowDiskUse;
		if (options.hint) command.hint = normalizeHint(options.hint);
		if (options.let) command.let = options.let;
		// Compared with undefined, so that an empty text or 0 is passed on too.
		if (options.comment !== undefined) command.comment = options.comment;
		// A batchSize of 0 is passed on, but a writing pipeline gets an empty cursor document
		// whatever size was given.
		command.cursor = typeof options.batchSize === 'number' && !writes ? { batchSize: options.batchSize } : {};
		return this.executeCommand<CursorResponse | ExplainedCursorResponse>(
			server,
			session,
			command,
			timeoutContext,
			explain ? ExplainedCursorResponse : CursorResponse,
		);
	}
}
defineAspects(AggregateOperation, ['READ_OPERATION', 'RETRYABLE', 'EXPLAINABLE', 'CURSOR_CREATING']);
