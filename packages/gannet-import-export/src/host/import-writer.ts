import type { Document } from '@gannet/bson';
import type { WriteEffect } from '@gannet/driver';
import { isCancelError, raceWithAbort } from '@gannet/gannet-utils';
import type { HostDataService } from '@gannet/veltodb-data-service/host';

/** A document that the server has refused. */
export interface WriteFailure extends Error {
	index?: number;
	code?: number;
	/** As BSON */
	op?: Uint8Array;
	errInfo?: Document;
}

/** Tells which documents of a batch were refused, while the others are stored and further batches may follow. */
export class ImportWriterError extends Error {
	override name = 'ImportWriterError';

	constructor(readonly writeErrors: WriteFailure[]) {
		super('Something went wrong while writing data to a collection');
	}
}

/** The code with which some servers refuse a batch: they take only one document at a time. */
const refusesBatches = 6_371_202;
/** A batch also ends here, for the sake of memory. */
const maxBatchBytes = 16_000_000;
/** How long a stopped import waits for the answer to its last batch. */
const patienceMS = 2000;

/**
 * The time limit of a batch. With one, the driver repeats a write as often as the connection breaks; a shorter one would end
 * imports that are merely slow.
 */
const timeoutMS = 600_000;

/** What the driver tells of a bulk write that failed, at least in part. */
interface BulkWriteFailure extends Error {
	code?: number;
	effect?: WriteEffect;
	result?: { insertedCount?: number };
	writeErrors?: { index: number; code: number; errmsg: string; errInfo?: Document; err?: { op?: Uint8Array } }[];
}

/** Inserts documents, which it gets as BSON, in batches. */
export class ImportWriter {
	docsWritten = 0;
	docsUnconfirmed = 0;
	readonly #letGo = new AbortController();
	#batchSize = 1000;
	#batch: Uint8Array[] = [];
	#batchBytes = 0;

	constructor(
		private readonly dataService: Pick<HostDataService, 'bulkWrite'>,
		private readonly ns: string,
		private readonly stopOnErrors: boolean,
		private readonly signal: AbortSignal,
	) {
		signal.addEventListener('abort', () => setTimeout(() => this.#letGo.abort(), patienceMS).unref(), { once: true });
	}

	/** Whether it is time to `finish` the batch. */
	add(document: Uint8Array): boolean {
		this.#batch.push(document);
		this.#batchBytes += document.length;
		return this.#batch.length >= this.#batchSize || this.#batchBytes >= maxBatchBytes;
	}

	/** Writes what has been added. */
	async finish(): Promise<void> {
		const batch = this.#batch;
		this.#batch = [];
		this.#batchBytes = 0;
		if (!batch.length) return;
		if (this.#batchSize > 1) {
			try {
				return await this.#insert(batch);
			} catch (error) {
				if ((error as BulkWriteFailure).code !== refusesBatches || batch.length === 1) throw error;
				this.#batchSize = 1;
			}
		}
		await this.#insertOneByOne(batch);
	}

	async #insertOneByOne(batch: readonly Uint8Array[]) {
		const writeErrors: WriteFailure[] = [];
		for (const document of batch) {
			if (this.signal.aborted) break;
			try {
				await this.#insert([document]);
			} catch (error) {
				if (!(error instanceof ImportWriterError)) throw error;
				writeErrors.push(...error.writeErrors);
			}
		}
		if (writeErrors.length) throw new ImportWriterError(writeErrors);
	}

	async #insert(batch: readonly Uint8Array[]) {
		const operations = batch.map(document => ({ insertOne: { document } }));
		const { signal: abortSignal } = this.#letGo;
		const options = {
			ordered: this.stopOnErrors,
			checkKeys: false,
			forceServerObjectId: true, // the documents are encoded already: only the server can still add an `_id`
			timeoutMS,
			abortSignal,
		};
		try {
			const answer = this.dataService.bulkWrite(this.ns, operations, options);
			const { insertedCount } = await raceWithAbort(answer, abortSignal);
			this.docsWritten += insertedCount;
		} catch (error) {
			const { effect, result, writeErrors = [] } = error as BulkWriteFailure;
			const insertedCount = result?.insertedCount ?? 0;
			this.docsWritten += insertedCount;
			if (isCancelError(error) || effect) this.docsUnconfirmed += batch.length - insertedCount;
			if (this.stopOnErrors || !writeErrors.length) throw error;
			throw new ImportWriterError(writeErrors.map(toWriteFailure));
		}
	}
}

function toWriteFailure({ errmsg, index, code, errInfo, err }: NonNullable<BulkWriteFailure['writeErrors']>[number]) {
	const name = err?.op ? 'WriteError' : 'WriteConcernError';
	return Object.assign(new Error(errmsg), { name, index, code, op: err?.op, errInfo });
}
