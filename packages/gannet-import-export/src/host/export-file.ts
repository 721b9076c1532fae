import { type FileHandle, mkdtemp, open, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

const enoughBytes = 2 ** 18;

/** Writes into an open file. Many small pieces go there together. */
export class FileWriter {
	/** Holds what isn't written yet; always the same, as new memory is dear. */
	readonly #buffer = Buffer.allocUnsafeSlow(2 * enoughBytes);
	#size = 0;

	constructor(protected readonly file: FileHandle) {}

	/** Gives something to wait for only now and then. Nothing more may be written before. */
	write(piece: Uint8Array | string): Promise<void> | undefined {
		const bytes = typeof piece === 'string' ? Buffer.from(piece) : piece;
		if (bytes.length > this.#buffer.length - this.#size) return this.#writeLarge(bytes);
		this.#buffer.set(bytes, this.#size);
		this.#size += bytes.length;
		return this.#size > enoughBytes ? this.flush() : undefined;
	}

	async #writeLarge(bytes: Uint8Array): Promise<void> {
		await this.flush();
		await this.file.writeFile(bytes);
	}

	async flush(): Promise<void> {
		const bytes = this.#buffer.subarray(0, this.#size);
		this.#size = 0;
		await this.file.writeFile(bytes);
	}
}

/** Keeps documents on the disk until they are read again. */
export class DocumentStore extends FileWriter {
	private constructor(
		file: FileHandle,
		private readonly remove: () => Promise<void>,
	) {
		super(file);
	}

	/**
	 * It lies beside the file that is exported: the folder for temporary files is often small. The file can be found by nobody
	 * else, and loses its name at once: however this process ends, nothing is left of it.
	 */
	static async open(exportedFile: string): Promise<DocumentStore> {
		const createFolder = (parent: string) => mkdtemp(join(parent, '.gannet-export-'));
		const folder = await createFolder(dirname(exportedFile)).catch(() => createFolder(tmpdir()));
		const remove = () => rm(folder, { recursive: true, force: true });
		try {
			const file = await open(join(folder, 'documents'), 'wx+', 0o600);
			await remove().catch(() => {}); // some systems only remove it when it is closed
			return new DocumentStore(file, remove);
		} catch (error) {
			await remove();
			throw error;
		}
	}

	async *[Symbol.asyncIterator](): AsyncGenerator<Uint8Array> {
		let rest: Buffer = Buffer.alloc(0);
		for await (const chunk of this.file.createReadStream({ start: 0, autoClose: false }) as AsyncIterable<Buffer>) {
			rest = rest.length ? Buffer.concat([rest, chunk]) : chunk;
			let start = 0;
			while (rest.length - start >= 4) {
				const end = start + rest.readInt32LE(start);
				if (end > rest.length) break;
				yield rest.subarray(start, end);
				start = end;
			}
			rest = rest.subarray(start);
		}
	}

	async close(): Promise<void> {
		await this.file.close();
		await this.remove();
	}
}
