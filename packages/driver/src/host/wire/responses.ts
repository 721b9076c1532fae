import { type Document, Long, readDocuments, type Timestamp } from '@gannet/bson';
import { VeltoUnexpectedServerResponseError } from '../../errors';
import type { BSONOptions } from '../bson-options';
import { VeltoDBNamespace } from '../namespace';
import { documentsOf, type RawDocument } from './raw-document';

/** A batch of a cursor. Its documents are decoded one by one, when they are taken. */
export class CursorResponse {
	readonly id: Long;
	readonly ns?: VeltoDBNamespace;
	/** From here a change stream can go on. */
	readonly postBatchResumeToken?: Document;
	readonly operationTime?: Timestamp;
	private readonly batch: Buffer;
	private readonly bounds: number[];
	private position = 0;
	private documents?: Generator<Document, void>;

	constructor(
		protected readonly reply: RawDocument,
		documentsReturnedIn: 'firstBatch' | 'nextBatch' = 'firstBatch',
	) {
		const cursor = reply.document('cursor');
		const batch = cursor?.encoded(documentsReturnedIn);
		if (!cursor || !batch) {
			throw new VeltoUnexpectedServerResponseError(
				`The server answered without a cursor that has a ${documentsReturnedIn}`,
			);
		}
		this.id = new Long(cursor.bigint('id') ?? 0n);
		const ns = cursor.text('ns');
		if (ns) this.ns = VeltoDBNamespace.fromString(ns);
		this.postBatchResumeToken = cursor.document('postBatchResumeToken')?.decode();
		this.operationTime = reply.timestamp('operationTime');
		this.batch = batch;
		this.bounds = documentsOf(batch);
	}

	/** How many documents are left. */
	get length(): number {
		return (this.bounds.length - this.position) / 2;
	}

	/** Takes the next document: decoded, or with `raw` as its bytes. Null when none is left. */
	shift(options?: BSONOptions): Document | null {
		if (this.position === this.bounds.length) return null;
		const start = this.bounds[this.position++] as number;
		const end = this.bounds[this.position++] as number;
		if (options?.raw) return new Uint8Array(this.batch.buffer, this.batch.byteOffset + start, end - start);
		this.documents ??= readDocuments(this.batch, options);
		return this.documents.next().value ?? null;
	}

	/** Leaves out what comes after so many documents; gives how many are left. */
	cut(count: number): number {
		if (this.length > count) this.bounds.length = this.position + 2 * count;
		return this.length;
	}

	clear(): void {
		this.position = this.bounds.length;
	}
}

/** The answer to a query that was explained: one document, in the place of a batch. */
export class ExplainedCursorResponse {
	readonly id = Long.ZERO;
	readonly ns = undefined;
	private isTaken = false;

	constructor(private readonly reply: RawDocument) {}

	get length(): number {
		return this.isTaken ? 0 : 1;
	}

	shift(options?: BSONOptions): Document | null {
		if (this.isTaken) return null;
		this.isTaken = true;
		return options?.raw ? this.reply.bytes : this.reply.decode(options);
	}

	cut(): number {
		return this.length;
	}

	clear(): void {
		this.isTaken = true;
	}
}

/** The counts of a client-wide bulk write; the cursor gives what became of each operation. */
export class ClientBulkWriteCursorResponse extends CursorResponse {
	private count(name: string): number {
		return this.reply.number(name) ?? 0;
	}
	get insertedCount(): number {
		return this.count('nInserted');
	}
	get upsertedCount(): number {
		return this.count('nUpserted');
	}
	get matchedCount(): number {
		return this.count('nMatched');
	}
	get modifiedCount(): number {
		return this.count('nModified');
	}
	get deletedCount(): number {
		return this.count('nDeleted');
	}
	get writeConcernError(): Document | undefined {
		return this.reply.document('writeConcernError')?.decode();
	}
}
