import { randomUUID } from 'node:crypto';
import { constants, rmSync } from 'node:fs';
import { access, copyFile, type FileHandle, lstat, mkdtemp, open, rename, rm } from 'node:fs/promises';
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

/**
 * The file that the user has chosen for an export. Until the export has ended, it keeps what it holds: the new file grows
 * beside it, where that is possible.
 */
export class ExportFile extends FileWriter {
	#isBegun = false;
	/** Also at the end of the process, which may come before that of an export. */
	readonly #removeUnfinished = () => this.unfinished && rmSync(this.unfinished, { force: true });

	private constructor(
		file: FileHandle,
		readonly path: string,
		/** Where the new file grows. */
		private readonly unfinished?: string,
	) {
		super(file);
		process.on('exit', this.#removeUnfinished);
	}

	static async open(path: string): Promise<ExportFile> {
		const old = await lstat(path).catch(() => undefined);
		if (old) await access(path, constants.W_OK);
		// A link, a pipe or a device would be replaced by a file.
		if (!old || (old.isFile() && old.nlink === 1)) {
			const unfinished = `${path}.${randomUUID().slice(0, 8)}.part`;
			const file = await open(unfinished, 'wx', old && old.mode & 0o777).catch(() => undefined);
			if (file && (!old || (await takeOver(file, old)))) return new ExportFile(file, path, unfinished);
			await file?.close();
			if (file) await rm(unfinished);
		}
		return new ExportFile(await open(path, constants.O_WRONLY | constants.O_CREAT), path);
	}

	/** From here on there is something to write. */
	async begin(): Promise<void> {
		this.#isBegun = true;
		if (!this.unfinished && (await this.file.stat()).size > 0) await this.file.truncate();
	}

	/** Puts the new file into its place, if it was begun. */
	async finish(): Promise<void> {
		await this.file.close(); // a full disk may not be noticed before
		if (!this.unfinished || !this.#isBegun) return;
		// Some systems replace no file that somebody reads, but let others write into it.
		await rename(this.unfinished, this.path).catch(() => copyFile(this.unfinished as string, this.path));
	}

	/** Leaves nothing behind of an export that wasn't finished. */
	async close(): Promise<void> {
		await this.file.close();
		this.#removeUnfinished();
		process.off('exit', this.#removeUnfinished);
	}
}

/** Whether the new file can belong to the same people as the old one. */
async function takeOver(file: FileHandle, { uid, gid, mode }: { uid: number; gid: number; mode: number }) {
	const own = await file.stat();
	if (own.uid !== uid || own.gid !== gid) return false;
	if (own.mode === mode) return true;
	return file.chmod(mode & 0o7777).then(
		() => true,
		() => false,
	);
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
