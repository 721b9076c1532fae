/*
 * Stores each file as one document in a files collection plus numbered pieces in a chunks
 * collection, and streams it in and out. An upload gathers bytes until they fill pieces, inserts
 * those, and writes the file document last, so that a file isn't found before its pieces are
 * there. A download looks up that document first, then checks each piece it reads against the
 * number and size that follow from it. The bucket holds both collections and the index creation
 * that its uploads wait for.
 */
import { Readable, Writable } from 'node:stream';
import { Binary, type Document, ObjectId } from '@gannet/bson';
import { VeltoGridFSChunkError, VeltoGridFSStreamError, VeltoRuntimeError } from '../errors';
import type { Collection } from './collection';
import type { FindCursor } from './cursor/find-cursor';
import type { Db } from './db';
import type { DbOptions } from './inherit';
import type { FindOptions } from './types';

interface GridFSFile extends Document {
	_id: unknown;
	length: number;
	chunkSize: number;
	filename: string;
	uploadDate: Date;
	metadata?: Document;
}

interface GridFSBucketOptions extends DbOptions {
	bucketName?: string;
	chunkSizeBytes?: number;
}
interface GridFSUploadOptions {
	id?: unknown;
	chunkSizeBytes?: number;
	metadata?: Document;
}
interface GridFSDownloadOptions {
	/** The first byte, and the one after the last. */
	start?: number;
	end?: number;
}

/** Files of any size, kept in a database as pieces. */
export class GridFSBucket {
	readonly files: Collection<GridFSFile>;
	readonly chunks: Collection;
	private readonly chunkSizeBytes: number;
	private indexes?: Promise<void>;

	constructor(db: Db, { bucketName = 'fs', chunkSizeBytes = 255 * 1024, ...options }: GridFSBucketOptions = {}) {
		this.files = db.collection<GridFSFile>(`${bucketName}.files`, options);
		this.chunks = db.collection(`${bucketName}.chunks`, options);
		this.chunkSizeBytes = chunkSizeBytes;
	}

	openUploadStream(filename: string, options: GridFSUploadOptions = {}): GridFSBucketWriteStream {
		return new GridFSBucketWriteStream(this, filename, { chunkSizeBytes: this.chunkSizeBytes, ...options });
	}

	openDownloadStream(id: unknown, options?: GridFSDownloadOptions): GridFSBucketReadStream {
		return new GridFSBucketReadStream(this, { _id: id }, options);
	}

	/** Revisions count from 0, the oldest, or back from -1, the newest. */
	openDownloadStreamByName(
		filename: string,
		{ revision = -1, ...options }: GridFSDownloadOptions & { revision?: number } = {},
	): GridFSBucketReadStream {
		return new GridFSBucketReadStream(this, { filename }, options, revision);
	}

	find(filter?: Document, options?: FindOptions): FindCursor<GridFSFile> {
		return this.files.find(filter, options);
	}

	async rename(id: unknown, filename: string): Promise<void> {
		const { matchedCount } = await this.files.updateOne({ _id: id }, { $set: { filename } });
		// matchedCount also counts a file that already bears the new name, so such a rename is no
		// error.
		if (!matchedCount) throw new VeltoRuntimeError(`There is no file ${id}`);
	}

	async delete(id: unknown): Promise<void> {
		// The file document goes first, so that new readers find no file rather than one without
		// its pieces. The pieces are removed even if there was no such document, which clears
		// leftovers before the error is thrown.
		const { deletedCount } = await this.files.deleteOne({ _id: id });
		await this.chunks.deleteMany({ files_id: id });
		if (!deletedCount) throw new VeltoRuntimeError(`There is no file ${id}`);
	}

	async drop(): Promise<void> {
		await this.files.drop();
		await this.chunks.drop();
	}

	/** Without its indexes a large bucket could hardly be read. */
	ensureIndexes(): Promise<void> {
		// Uploads that start together share this promise, so they don't each create the indexes.
		this.indexes ??= (async () => {
			await this.files.createIndex({ filename: 1, uploadDate: 1 });
			await this.chunks.createIndex({ files_id: 1, n: 1 }, { unique: true });
		})().catch(error => {
			this.indexes = undefined; // the next file tries again
			throw error;
		});
		return this.indexes;
	}
}

export class GridFSBucketWriteStream extends Writable {
	readonly id: unknown;
	private readonly chunkSize: number;
	private pending: Buffer = Buffer.alloc(0);
	private length = 0;
	private count = 0;
	/** What is on its way to the server. */
	private writing = Promise.resolve();

	constructor(
		private readonly bucket: GridFSBucket,
		private readonly filename: string,
		private readonly options: GridFSUploadOptions & { chunkSizeBytes: number },
	) {
		super();
		this.id = options.id ?? new ObjectId();
		this.chunkSize = options.chunkSizeBytes;
	}

	override _construct(done: (error?: Error | null) => void): void {
		// Node holds back writes until done is called, so no piece is inserted before the unique
		// index exists. A failure here destroys the stream.
		this.bucket.ensureIndexes().then(() => done(), done);
	}

	override _write(data: Buffer, _encoding: string, done: (error?: Error | null) => void): void {
		this.pending = Buffer.concat([this.pending, data]);
		this.writing = this.writeChunks(this.chunkSize);
		this.writing.then(() => done(), done);
	}

	override _final(done: (error?: Error | null) => void): void {
		this.writing = this.finish();
		this.writing.then(() => done(), done);
	}

	/** Gives up the file and removes what has been written of it. */
	async abort(): Promise<void> {
		if (this.writableFinished || this.destroyed) {
			throw new VeltoGridFSStreamError('The file is written already');
		}
		// Destroying first keeps further writes from starting. An insert under way can't be
		// recalled, so its end is awaited before the deletions, or its pieces could arrive after
		// them.
		this.destroy();
		await this.writing.catch(() => {});
		const { files, chunks } = this.bucket;
		await files.deleteOne({ _id: this.id });
		await chunks.deleteMany({ files_id: this.id });
	}

	/** Writes what is there as long as it fills a chunk of at least the given size. */
	private async writeChunks(smallest: number): Promise<void> {
		const documents: Document[] = [];
		// With pieces of 10 and 25 bytes pending, two pieces leave and 5 bytes stay. finish passes
		// 1, so that a shorter rest goes out as the last piece; an empty file gets none.
		while (this.pending.length >= smallest) {
			const data = this.pending.subarray(0, this.chunkSize);
			this.pending = this.pending.subarray(data.length);
			this.length += data.length;
			documents.push({ _id: new ObjectId(), files_id: this.id, n: this.count++, data: new Binary(data) });
		}
		if (documents.length) await this.bucket.chunks.insertMany(documents);
	}

	private async finish(): Promise<void> {
		await this.writeChunks(1);
		const { id, filename, length, chunkSize } = this;
		const { metadata } = this.options;
		const file = { _id: id, length, chunkSize, uploadDate: new Date(), filename, ...(metadata && { metadata }) };
		await this.bucket.files.insertOne(file);
	}
}

export class GridFSBucketReadStream extends Readable {
	private readonly content: AsyncGenerator<Uint8Array>;

	constructor(bucket: GridFSBucket, filter: Document, options: GridFSDownloadOptions = {}, revision = 0) {
		super();
		this.content = readFile(bucket, filter, options, revision);
	}

	override _read(): void {
		// Each call takes one piece from the generator; the lookup of the file waits for the first
		// call.
		this.content.next().then(
			({ value, done }) => this.push(done ? null : value),
			error => this.destroy(error),
		);
	}

	override _destroy(error: Error | null, done: (error?: Error | null) => void): void {
		// Ending the generator also ends its loop over the cursor; a step still running is awaited
		// first.
		this.content.return(undefined).then(() => done(error), done);
	}
}

async function* readFile(
	{ files, chunks }: GridFSBucket,
	filter: Document,
	{ start = 0, end }: GridFSDownloadOptions,
	revision: number,
): AsyncGenerator<Uint8Array> {
	const order = revision < 0 ? -1 : 1;
	// -1 sorts the newest first and skips none, -2 skips one; 0 and 1 do the same from the oldest.
	const skip = revision < 0 ? -revision - 1 : revision;
	const file = await files.findOne(filter, { sort: { uploadDate: order }, skip });
	if (!file) {
		const name = filter.filename ?? filter._id;
		throw Object.assign(new VeltoRuntimeError(`There is no file ${name}`), { code: 'ENOENT' });
	}
	const { _id, length, chunkSize } = file;
	const last = Math.min(end ?? length, length);
	// start may equal last, which gives no bytes. An end beyond the file has been cut to its
	// length, and one before start is refused.
	if (start < 0 || start > last) {
		throw new VeltoRuntimeError(`The file has ${length} bytes, so it can't be read from ${start} to ${end}`);
	}
	let position = start;
	let n = Math.floor(start / chunkSize);
	for await (const chunk of chunks.find({ files_id: _id, n: { $gte: n } }, { sort: { n: 1 } })) {
		if (position >= last) return;
		// The pieces come sorted by n, so a gap shows as a number that is too high.
		if (chunk.n !== n)
			throw new VeltoGridFSChunkError(`Piece ${n} of the file is missing: ${chunk.n} comes in its place`);
		const bytes: Uint8Array = chunk.data.bytes;
		// For 36 bytes in pieces of 10, pieces 0 to 2 need 10 bytes and piece 3 needs 6.
		const expected = Math.min(chunkSize, length - n * chunkSize);
		if (bytes.length !== expected) {
			throw new VeltoGridFSChunkError(`Piece ${n} of the file has ${bytes.length} bytes instead of ${expected}`);
		}
		const offset = n * chunkSize;
		// Reading 8 to 22 in pieces of 10 takes (8, 22), (0, 12) and (0, 2): subarray cuts an end
		// beyond the piece, and position moves on to where the next piece begins.
		yield bytes.subarray(position - offset, last - offset);
		position = offset + bytes.length;
		n++;
	}
	if (position < last) throw new VeltoGridFSChunkError(`The file breaks off before piece ${n}`);
}
