import type { Document } from '@gannet/bson';
import { VeltoshInvalidInputError, VeltoshRuntimeError, VeltoshUnimplementedError } from '@gannet/shell-errors';
import type { DriverChangeStream } from '@gannet/shell-service-provider';
import { asPrintable, syntheticAsyncIterable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { iterate } from './helpers/results';
import { CursorIterationResult } from './results';
import type { Velto } from './velto';

/** Changes as they happen. They have no end, so what needs one is refused. */
export class ChangeStreamCursor extends ShellApiWithVeltoClass {
	/** What was shown last. */
	_currentIterationResult?: CursorIterationResult;
	readonly #stream: DriverChangeStream;

	constructor(
		stream: DriverChangeStream,
		readonly _on: string,
		velto: Velto,
	) {
		super(velto);
		this.#stream = stream;
	}

	get [syntheticAsyncIterable](): boolean {
		return true;
	}

	override [asPrintable](): string {
		return `ChangeStreamCursor on ${this._on}`;
	}

	async _it(): Promise<CursorIterationResult> {
		if (this.#stream.closed) throw new VeltoshRuntimeError('ChangeStreamCursor is closed');
		this._currentIterationResult = new CursorIterationResult();
		return iterate(this._currentIterationResult, this, await this._velto._displayBatchSize());
	}

	/** Ends as soon as no change is waiting. */
	async *[Symbol.asyncIterator](): AsyncGenerator<Document, void, void> {
		for (let event = await this.tryNext(); event; event = await this.tryNext()) yield event;
	}

	async close(): Promise<void> {
		await this.#stream.close();
	}

	async hasNext(): Promise<boolean> {
		await this._warnOfWaiting('hasNext');
		return this.#stream.hasNext();
	}

	async _warnOfWaiting(method: string): Promise<void> {
		await this._instanceState.printWarning(
			`If there are no documents in the batch, ${method} will block. Use tryNext if you want to check if there are any documents without waiting.`,
		);
	}

	async tryNext(): Promise<Document | null> {
		if (this.#stream.closed) throw new VeltoshRuntimeError('Cannot call tryNext on closed cursor');
		return this.#stream.tryNext();
	}

	isClosed(): boolean {
		return this.#stream.closed;
	}

	isExhausted(): never {
		throw new VeltoshInvalidInputError(
			'isExhausted is not implemented for ChangeStreams because after closing a cursor, the remaining documents in the batch are no longer accessible. If you want to see if the cursor is closed use isClosed. If you want to see if there are documents left in the batch, use tryNext.',
		);
	}

	async itcount(): Promise<number> {
		let count = 0;
		while (await this.tryNext()) count++;
		return count;
	}

	async next(): Promise<Document> {
		await this._warnOfWaiting('next');
		return this.#stream.next();
	}

	getResumeToken(): unknown {
		return this.#stream.resumeToken;
	}

	map(): never {
		return refuse('map');
	}

	forEach(): never {
		return refuse('forEach');
	}

	toArray(): never {
		return refuse('toArray');
	}

	objsLeftInBatch(): never {
		return refuse('objsLeftInBatch');
	}

	pretty(): this {
		return this;
	}
}

function refuse(method: string): never {
	throw new VeltoshUnimplementedError(`Cannot call ${method} on a change stream cursor`);
}

registerClass(ChangeStreamCursor, {
	name: 'ChangeStreamCursor',
	methods: {
		close: { returnsPromise: true },
		hasNext: { returnsPromise: true, deprecated: true },
		tryNext: { returnsPromise: true },
		isClosed: {},
		isExhausted: {},
		itcount: { returnsPromise: true },
		next: { returnsPromise: true },
		getResumeToken: {},
		map: {},
		forEach: {},
		toArray: {},
		objsLeftInBatch: {},
		pretty: { returnType: 'ChangeStreamCursor' },
	},
});
