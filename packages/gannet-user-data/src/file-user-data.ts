import { serviceName } from '@gannet/ferrule-ipc';
import { createLogger } from '@gannet/gannet-logging';
import type { z } from './validator';

interface StoredFile {
	name: string;
	/** Its text, or why it can't be read. */
	content: string | Error;
}

/** Folders of small text files below one directory. It stands where the disk is; everybody else calls it from afar. */
export interface FileBackend {
	/** The names of everything in a folder. A missing one is empty. */
	list(folder: string): Promise<string[]>;
	/** Everything in a folder at once. */
	readAll(folder: string): Promise<StoredFile[]>;
	read(folder: string, file: string): Promise<string>;
	/** Replaces the whole file, or fails and leaves it as it was. */
	write(folder: string, file: string, text: string): Promise<void>;
	remove(folder: string, file: string): Promise<void>;
	/** Keeps a copy of a file that is about to be replaced, under a name that nothing reads. Gives the path of the copy. */
	setAside(folder: string, file: string): Promise<string>;
	/** The path of a folder, for the user. */
	locate(folder: string): Promise<string>;
}
export const fileBackendName = serviceName<FileBackend>('FileBackend');

/** The code of the error for a file that would lie outside of its folder. */
export const invalidPathCode = 'ERR_INVALID_FILE_PATH';

/** What the user is told of records that can't be read. */
export interface UnreadableRecords {
	count: number;
	folder: string;
}

interface FileUserDataOptions<Schema extends z.ZodType> {
	/** The folder of this kind of record. */
	subdir: string;
	backend: FileBackend;
	serialize?: (record: z.input<Schema>) => string;
	deserialize?: (text: string) => unknown;
}

interface ErrorOptions {
	/** What can't be read or written is only logged. */
	ignoreErrors?: boolean;
}

const { log, veltoLogId } = createLogger('GANNET-USER-STORAGE');

/** Records of one kind, each in a file named after its id and checked whenever it is read or written. */
export class FileUserData<Schema extends z.ZodType> {
	readonly #validator: Schema;
	readonly #options: Required<FileUserDataOptions<Schema>>;

	constructor(validator: Schema, options: FileUserDataOptions<Schema>) {
		this.#validator = validator;
		this.#options = { serialize: record => JSON.stringify(record, null, 2), deserialize: JSON.parse, ...options };
	}

	/** Fails when the record is invalid; false tells that it couldn't be stored, unless errors are wanted. */
	async write(id: string, record: z.input<Schema>, { ignoreErrors = true }: ErrorOptions = {}): Promise<boolean> {
		this.#validator.parse(record);
		const { backend, subdir, serialize } = this.#options;
		const file = getFileName(id);
		const write = this.#attempt(1_001_000_233, 'Error writing file', file, () =>
			backend.write(subdir, file, serialize(record)),
		);
		return ignoreErrors ? succeeds(write) : write.then(() => true);
	}

	/** False tells that there was no such record, or that it is still there. */
	async delete(id: string): Promise<boolean> {
		const { backend, subdir } = this.#options;
		const file = getFileName(id);
		return succeeds(this.#attempt(1_001_000_236, 'Error deleting file', file, () => backend.remove(subdir, file)));
	}

	async readOne(id: string, options: { ignoreErrors: false }): Promise<z.output<Schema>>;
	async readOne(id: string, options?: ErrorOptions): Promise<z.output<Schema> | undefined>;
	async readOne(id: string, { ignoreErrors = true }: ErrorOptions = {}) {
		try {
			const file = getFileName(id);
			return (await this.#readFile(file)).record;
		} catch (error) {
			if (!ignoreErrors || isInvalidPath(error)) throw error;
		}
	}

	async readAll({ ignoreErrors = true }: ErrorOptions = {}): Promise<{ data: z.output<Schema>[]; errors: Error[] }> {
		const { backend, subdir } = this.#options;
		const data: z.output<Schema>[] = [];
		const errors: Error[] = [];
		try {
			for (const { name, content } of await this.#read('', () => backend.readAll(subdir))) {
				const getText = async () => {
					if (content instanceof Error) throw content;
					return content;
				};
				await this.#parse(name, getText).then(
					({ record }) => data.push(record),
					error => errors.push(error),
				);
			}
		} catch (error) {
			if (!ignoreErrors) throw error;
		}
		return { data, errors: ignoreErrors ? [] : errors };
	}

	/** How many records are damaged, or of a form that only a newer version of the program knows, and where they are. */
	async findUnreadable(): Promise<UnreadableRecords> {
		const { backend, subdir } = this.#options;
		const { errors } = await this.readAll({ ignoreErrors: false });
		return { count: errors.length, folder: await backend.locate(subdir) };
	}

	/**
	 * Changes some fields of a record, or begins one with them. A record that can't be read stays untouched, and so do fields
	 * that only a newer version of the program knows. Gives what is stored then, and fails when it couldn't be stored.
	 */
	async updateAttributes(id: string, attributes: Partial<z.input<Schema>>): Promise<z.output<Schema>> {
		const stored = await this.#readFile(getFileName(id)).catch(error => {
			if (error.code !== 'ENOENT') throw error;
		});
		const record = { ...(stored?.content as object), ...attributes } as z.input<Schema>;
		await this.write(id, record, { ignoreErrors: false });
		return this.readOne(id, { ignoreErrors: false });
	}

	/**
	 * Reads a record that is about to be replaced. One that is damaged isn't lost with that: `damagedFile` tells where it is
	 * kept.
	 */
	async readOrSetAside(id: string): Promise<{ record?: z.output<Schema>; damagedFile?: string }> {
		try {
			return { record: await this.readOne(id, { ignoreErrors: false }) };
		} catch (error) {
			const { code } = error as { code?: unknown };
			if (code === 'ENOENT') return {};
			if (code) throw error; // the file is there, and may be whole
			return { damagedFile: await this.#options.backend.setAside(this.#options.subdir, getFileName(id)) };
		}
	}

	#readFile = (file: string) => this.#parse(file, () => this.#options.backend.read(this.#options.subdir, file));

	#read = <Result>(file: string, read: () => Promise<Result>) =>
		this.#attempt(1_001_000_234, 'Error reading file', file, read);

	/** Gives what is in a file, and the record that the validator makes of it. */
	async #parse(file: string, read: () => Promise<string>) {
		const text = (await this.#read(file, read)).replace(/^\ufeff/, ''); // some editors begin files with it
		return this.#attempt(1_001_000_235, 'Error parsing data', file, () => {
			const content = this.#options.deserialize(text);
			return { content, record: this.#validator.parse(content) };
		});
	}

	/** Logs the failure of a step before it goes on to the caller. */
	async #attempt<T>(logId: number, message: string, file: string, step: () => T | Promise<T>): Promise<T> {
		try {
			return await step();
		} catch (error) {
			const attributes = { path: `${this.#options.subdir}/${file}`, error: (error as Error).message };
			if (!isInvalidPath(error)) log.error(veltoLogId(logId), 'Filesystem', message, attributes);
			throw error;
		}
	}
}

const getFileName = (id: string) => `${id}.json`;

/** A path out of the folder is the caller's fault, never something to be ignored. */
const isInvalidPath = (error: unknown) => (error as { code?: unknown }).code === invalidPathCode;

const succeeds = (step: Promise<unknown>) =>
	step.then(
		() => true,
		error => {
			if (isInvalidPath(error)) throw error;
			return false;
		},
	);
