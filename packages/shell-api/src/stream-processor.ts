/*
 * Stands for a stream processor by its name and turns method calls into commands that Streams._run
 * sends. start, stop, drop, stats and modify give back the reply without looking at its `ok`.
 * sample opens a cursor on the server, then _sampleFrom keeps asking for more and prints what
 * comes, until the cursor ends or the server refuses. Streams.process uses the same loop for its
 * short-lived processors.
 */
import type { Document, Long } from '@gannet/bson';
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { isRecord } from './helpers/arguments';
import { invalidArgument } from './helpers/errors';
import type { Streams } from './streams';

/** How long the server gets to have something new. */
const pauseMS = 1000;

/**
 * Number() also reads an `ok` that is a BSON number object. Without the field it gives NaN, which
 * counts as a refusal.
 */
export const isOk = (reply: Document): boolean => Number(reply.ok) === 1;

/** One stream processor of the server, which needn't exist. */
export class StreamProcessor extends ShellApiWithVeltoClass {
	readonly #streams: Streams;

	constructor(
		streams: Streams,
		readonly name: string,
	) {
		super(streams._velto);
		this.#streams = streams;
	}

	get _streams(): Streams {
		return this.#streams;
	}

	override [asPrintable](): string {
		return `Skyloft Stream Processor: ${this.name}`;
	}

	async start(options: Document = {}): Promise<Document> {
		// The command's name stays the first key, and the options become fields beside it, not a
		// record within it.
		return this.#streams._run({ startStreamProcessor: this.name, ...options });
	}

	async stop(options: Document = {}): Promise<Document> {
		return this.#streams._run({ stopStreamProcessor: this.name, ...options });
	}

	async drop(options: Document = {}): Promise<Document> {
		return this.#streams._run({ dropStreamProcessor: this.name, ...options });
	}

	async stats(options: Document = {}): Promise<Document> {
		return this.#streams._run({ getStreamProcessorStats: this.name, ...options });
	}

	/** Takes a new pipeline, perhaps with options, or all in one record. */
	async modify(pipelineOrOptions: Document[] | Document, options?: Document): Promise<Document> {
		return this.#streams._run({ modifyStreamProcessor: this.name, ...readChanges(pipelineOrOptions, options) });
	}

	/** Shows what the processor yields from now on. Gives what the server refuses. */
	async sample(options: Document = {}): Promise<Document | undefined> {
		const reply = await this.#streams._run({ startSampleStreamProcessor: this.name, ...options });
		return isOk(reply) ? this._sampleFrom(reply.cursorId) : reply;
	}

	/**
	 * Resolves to undefined once the server gives 0 as the next cursor, or to the reply that
	 * refused. Messages are printed one after the other, so their order is kept.
	 */
	async _sampleFrom(firstId: Long | number): Promise<Document | undefined> {
		const { shellApi } = this._instanceState;
		let cursorId = firstId;
		// Compared as text because the id can be a Long object, which is never identical to the
		// number 0.
		while (String(cursorId) !== '0') {
			const reply = await this.#streams._run({ getMoreSampleStreamProcessor: this.name, cursorId });
			if (!isOk(reply)) return reply;
			// The next round asks with the id from this reply. If that is 0, the messages that
			// came along are still printed before the loop ends.
			cursorId = reply.cursorId;
			for (const message of reply.messages) await shellApi.printjson(message);
			// Only an empty reply brings a pause: a busy processor is read without delay, an idle
			// one is asked about once a second.
			if (!reply.messages.length) await shellApi.sleep(pauseMS);
		}
		return undefined;
	}
}

/**
 * modify([stage], { a: 1 }) sends { a: 1, pipeline: [stage] }. The pipeline is set last, so the
 * array wins over a `pipeline` among the options.
 */
function readChanges(first: Document[] | Document, options?: Document): Document {
	if (Array.isArray(first)) return { ...options, pipeline: first };
	if (!isRecord(first)) {
		throw invalidArgument('The first argument to modify must be an array or object.');
	}
	// A second argument next to a record is refused, not merged. Only undefined counts as left
	// out, so null is refused too.
	if (options === undefined) return first;
	throw invalidArgument('If the first argument to modify is an object, the second argument should not be specified.');
}

registerClass(StreamProcessor, {
	name: 'StreamProcessor',
	methods: {
		start: { returnsPromise: true },
		stop: { returnsPromise: true },
		drop: { returnsPromise: true },
		stats: { returnsPromise: true },
		modify: { returnsPromise: true },
		sample: { returnsPromise: true },
	},
	properties: ['name'],
});
