/*
 * Collects the stages of a pipeline and sends them as one aggregate command when the base class
 * opens the cursor. The stages that methods add pass through `addStage`, which refuses them once
 * the cursor has started. The base class calls `_initialize` for the first batch and then fetches
 * the rest itself, counting documents down from `longest`. `explain` runs a command of its own and
 * leaves the cursor unstarted.
 */
import type { Document } from '@gannet/bson';
import { VeltoAPIError } from '../../errors';
import type { VeltoClient } from '../client';
import { executeOperation } from '../execute-operation';
import { Explain, validateExplainTimeoutOptions } from '../explain';
import type { VeltoDBNamespace } from '../namespace';
import { AggregateOperation, isWritingStage } from '../operations/aggregate';
import type { ClientSession } from '../session';
import { CursorTimeoutMode } from '../timeout-context';
import type { Server } from '../topology/server';
import type { AggregateOptions } from '../types';
import type { InitialResponse } from './abstract-cursor';
import { type ExplainArgument, ExplainableCursor } from './explainable-cursor';

/** These stages never give more documents than they get. */
const oneToOne: ReadonlySet<string> = new Set(['$addFields', '$match', '$project', '$set', '$skip', '$sort', '$unset']);
const isOneToOne = (stage: Document) => Object.keys(stage).every(name => oneToOne.has(name));

/** The results of a pipeline, whose stages can be added until the first result is asked for. */
export class AggregationCursor<T = Document> extends ExplainableCursor<T> {
	constructor(
		client: VeltoClient,
		namespace: VeltoDBNamespace,
		readonly pipeline: Document[] = [],
		readonly aggregateOptions: AggregateOptions = {},
	) {
		super(client, namespace, aggregateOptions);
		// Comes after `super`, which fills the `cursorOptions` that the check reads. An empty
		// pipeline gives undefined here.
		this.checkTimeout(pipeline.at(-1));
	}

	protected override get longest(): number {
		// The last stage that can raise the number of documents decides. `[{ $limit: 10 }, { $sort
		// }]` gives 10, as a sort adds none; `[{ $limit: 10 }, { $unwind }]` gives infinity, as
		// the unwinding comes last and has no bound.
		const { $limit, $sample, $group } = this.pipeline.findLast(stage => !isOneToOne(stage)) ?? {};
		// A constant `_id` puts all documents into one group, so at most one result can come.
		const isOneGroup = $group?._id === null || typeof $group?._id === 'number';
		// An absent limit becomes NaN and falls through to infinity, as does 0.
		return isOneGroup ? 1 : Number($limit ?? $sample?.size) || Number.POSITIVE_INFINITY;
	}

	clone(): AggregationCursor<T> {
		// The copy runs without the caller's session; the base class starts one for it when it
		// opens.
		const { session, ...options } = this.aggregateOptions;
		return new AggregationCursor(this.client, this.namespace, this.pipeline, options);
	}

	async explain(verbosity?: ExplainArgument, options?: { timeoutMS?: number }): Promise<Document> {
		const { explain = true, timeout } = this.resolveExplainTimeoutOptions(verbosity, options);
		// Later spreads win: the settings made on the cursor replace those of the constructor, and
		// a time limit given to this call replaces both.
		const operation = new AggregateOperation(this.namespace, this.pipeline, {
			...this.aggregateOptions,
			...this.cursorOptions,
			...timeout,
			explain,
		});
		const response = await executeOperation(this.client, operation);
		return response.shift(this.deserializationOptions) as Document;
	}

	async _initialize(session: ClientSession): Promise<InitialResponse> {
		const options = { ...this.aggregateOptions, ...this.cursorOptions, session, signal: this.signal };
		const explain = Explain.fromOptions(options);
		try {
			if (explain) validateExplainTimeoutOptions(options, explain);
		} catch {
			// Replaces the validator's error with one that names the place where the caller set
			// `explain`.
			throw new VeltoAPIError('timeoutMS cannot be used with explain when explain is specified in aggregateOptions');
		}
		const operation = new AggregateOperation(this.namespace, this.pipeline, options);
		const response = await executeOperation(this.client, operation, this.timeoutContext);
		return { server: operation.server as Server, session, response };
	}

	addStage(stage: Document): this {
		this.throwIfInitialized();
		// Checked before the push, so a refused stage doesn't stay in the pipeline.
		this.checkTimeout(stage);
		this.pipeline.push(stage);
		return this;
	}

	group(value: Document): this {
		return this.addStage({ $group: value });
	}
	limit(value: number): this {
		return this.addStage({ $limit: value });
	}
	match(value: Document): this {
		return this.addStage({ $match: value });
	}
	out(value: Document | string): this {
		return this.addStage({ $out: value });
	}
	project(value: Document): this {
		return this.addStage({ $project: value });
	}
	lookup(value: Document): this {
		return this.addStage({ $lookup: value });
	}
	redact(value: Document): this {
		return this.addStage({ $redact: value });
	}
	skip(value: number): this {
		return this.addStage({ $skip: value });
	}
	sort(value: Document): this {
		return this.addStage({ $sort: value });
	}
	unwind(value: Document | string): this {
		return this.addStage({ $unwind: value });
	}
	geoNear(value: Document): this {
		return this.addStage({ $geoNear: value });
	}

	private checkTimeout(stage: Document | undefined): void {
		const { timeoutMS, timeoutMode } = this.cursorOptions;
		// A `timeoutMS` that is 0 or absent passes, whatever the mode.
		if (timeoutMS && timeoutMode === CursorTimeoutMode.ITERATION && isWritingStage(stage)) {
			throw new VeltoAPIError('Cannot use $out or $merge stage with ITERATION timeoutMode');
		}
	}
}
