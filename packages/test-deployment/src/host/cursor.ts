import type { Document } from '@gannet/bson';
import type { User } from './access';
import type { Operation } from './operation';
import { encode } from './query/encode';
import type { Execution, Stream } from './query/stream';
import type { Transaction } from './transaction';
import { CursorBatch } from './wire';

const firstBatchSize = 101;
const maxBatchBytes = 16 * 1024 * 1024;

/** Who opened a cursor, and within what: nobody else can read on. */
export interface Opener {
	user: User | undefined;
	sessionId: string | undefined;
	transaction: Transaction | undefined;
}

export class Cursor {
	readonly #documents: AsyncIterator<Document[]>;
	#waiting: Document[] = [];
	#position = 0;
	#isDone = false;
	lastUsedAt = 0;

	constructor(
		readonly id: bigint,
		readonly namespace: string,
		stream: Stream,
		readonly execution: Execution,
		readonly opener: Opener,
	) {
		this.#documents = stream[Symbol.asyncIterator]();
	}

	get isDone() {
		return this.#isDone;
	}

	/** At most `size` documents, and no more than a message holds. */
	async next(
		name: 'firstBatch' | 'nextBatch',
		operation: Operation,
		size = name === 'firstBatch' ? firstBatchSize : Number.POSITIVE_INFINITY,
	) {
		this.execution.operation = operation;
		const batch: Uint8Array[] = [];
		let bytes = 0;
		while (await this.#hasNext(batch.length > 0)) {
			if (batch.length >= size) break;
			const document = encode(this.#waiting[this.#position] as Document);
			if (batch.length && bytes + document.length > maxBatchBytes) break;
			batch.push(document);
			bytes += document.length;
			this.#position++;
		}
		const { resumeToken } = this.execution;
		return new CursorBatch(name, batch, this.namespace, this.#isDone ? 0n : this.id, resumeToken);
	}

	/** Looks ahead, so that a cursor is known to be at its end when its last document leaves. */
	async #hasNext(hasSome: boolean): Promise<boolean> {
		while (this.#position >= this.#waiting.length && !this.#isDone) {
			if (hasSome && this.execution.resumeToken) return false; // what there is goes out before more is waited for
			const { value, done } = await this.#documents.next();
			this.#isDone = done === true;
			this.#waiting = value ?? [];
			this.#position = 0;
			if (!done && !this.#waiting.length && this.execution.resumeToken) return false;
		}
		return !this.#isDone;
	}
}
