import { type DataModelDescription, dataModelDescriptionSchema } from '@gannet/data-model-log';
import { type FileBackend, FileUserData, type UnreadableRecords } from '@gannet/gannet-user-data';

/** Diagrams, each in a file of its own. */
export class FileDataModelStorage {
	readonly #files: FileUserData<typeof dataModelDescriptionSchema>;

	constructor(backend: FileBackend) {
		this.#files = new FileUserData(dataModelDescriptionSchema, { subdir: 'DataModelDescriptions', backend });
	}

	/**
	 * Fails when the record is invalid or can't be stored, or when the file can't be read by now: a newer version of the
	 * program may have added what this one doesn't know.
	 */
	save(record: DataModelDescription): Promise<boolean> {
		return this.#files.updateAttributes(record.id, record).then(() => true);
	}

	/** False tells that the diagram is still there. */
	async delete(id: string): Promise<boolean> {
		// A diagram that is gone already counts as deleted: another window may have been faster.
		return (await this.#files.delete(id)) || (await this.load(id)) === null;
	}

	/** Null tells that there is no such diagram, undefined that it can't be read. */
	load(id: string): Promise<DataModelDescription | null | undefined> {
		return this.#files
			.readOne(id, { ignoreErrors: false })
			.catch(error => (error.code === 'ENOENT' ? null : undefined));
	}

	findUnreadable(): Promise<UnreadableRecords> {
		return this.#files.findUnreadable();
	}

	/** What can't be read is left out. */
	async loadAll(): Promise<DataModelDescription[]> {
		const { data } = await this.#files.readAll().catch(() => ({ data: [] }));
		return data;
	}
}
