import type { DataModelDescription } from '@gannet/data-model-log';
import { StateStore } from '@gannet/gannet-app-registry/page';
import { createQueue, Emitter } from '@gannet/gannet-utils';
import type { FileDataModelStorage } from './file-data-model-storage';

type Diagrams = readonly DataModelDescription[];
type DiagramFiles = Pick<FileDataModelStorage, 'save' | 'delete' | 'load' | 'loadAll' | 'findUnreadable'>;

export interface DataModelStorageState {
	readonly status: 'INITIAL' | 'LOADING' | 'REFRESHING' | 'READY' | 'ERROR';
	readonly error: Error | null;
	readonly items: Diagrams;
}

interface DataModelStorageEvents {
	saved: [record: DataModelDescription];
	deleted: [id: string];
	/** The file has been written or deleted by this window. */
	stored: [id: string];
}

type Change = (items: Diagrams) => Diagrams;

const put =
	(record: DataModelDescription): Change =>
	items => {
		const index = items.findIndex(({ id }) => id === record.id);
		return index < 0 ? [...items, record] : items.with(index, record);
	};

/** The diagrams of the user as the window has them: all tabs share this list, and the files follow it. */
export class DataModelStorage extends Emitter<DataModelStorageEvents> {
	readonly #files: DiagramFiles;
	readonly list = new StateStore<DataModelStorageState>({ status: 'INITIAL', error: null, items: [] });
	/** What the disk doesn't have yet, or couldn't take. */
	readonly #unsaved = new Map<string, DataModelDescription>();
	/** The writes under way: one at a time for each diagram. */
	readonly #writes = new Map<string, Promise<boolean>>();
	/** For each load under way the changes that its answer may not have. */
	readonly #loads = new Set<Change[]>();
	readonly #enqueueRefresh = createQueue();

	constructor(files: DiagramFiles) {
		super();
		this.#files = files;
	}

	/** Whether everything in the diagram is on the disk. */
	readonly isSaved = (id: string): boolean => !this.#unsaved.has(id);

	readonly findUnreadable = () => this.#files.findUnreadable();

	/** Fails when the record is invalid; false tells that it couldn't be stored. The list has it at once. */
	readonly save = (record: DataModelDescription): Promise<boolean> => {
		this.#unsaved.set(record.id, record);
		this.#change(put(record));
		this.emit('saved', record);
		const write = this.#writes.get(record.id) ?? this.#writeNewest(record.id);
		this.#writes.set(record.id, write);
		return write;
	};

	/** False tells that the diagram is still there. */
	readonly delete = async (id: string): Promise<boolean> => {
		await this.#writes.get(id)?.catch(() => {}); // or the file would come back
		const isGone = await this.#files.delete(id);
		if (isGone) {
			this.#forget(id);
			this.emit('stored', id);
		}
		return isGone;
	};

	/** Takes over what another window has stored, one diagram after the other. */
	readonly refresh = (id: string): Promise<void> =>
		this.#enqueueRefresh(async () => {
			const record = await this.#files.load(id);
			// A diagram that is changed here meanwhile is stored later, and the other window takes that over.
			if (record === undefined || !this.isSaved(id)) return;
			if (record === null) return this.#forget(id);
			this.#change(put(record));
			this.emit('saved', record);
		});

	readonly loadAll = async (): Promise<Diagrams> => {
		this.list.setState({ status: this.list.state.status === 'INITIAL' ? 'LOADING' : 'REFRESHING' });
		const changes = [...this.#unsaved.values()].map(put);
		this.#loads.add(changes);
		try {
			const stored: Diagrams = await this.#files.loadAll();
			const items = changes.reduce((items, change) => change(items), stored);
			this.list.setState({ status: 'READY', error: null, items });
			return items;
		} catch (error) {
			this.list.setState({ status: 'ERROR', error: error as Error });
			throw error;
		} finally {
			this.#loads.delete(changes);
		}
	};

	readonly load = async (id: string): Promise<DataModelDescription | null> =>
		(await this.loadAll()).find(record => record.id === id) ?? null;

	/** Changes that come while one is written wait together: only the newest record counts. */
	async #writeNewest(id: string): Promise<boolean> {
		try {
			let isWritten = true;
			let record = this.#unsaved.get(id);
			while (record) {
				isWritten = await this.#files.save(record);
				const newest = this.#unsaved.get(id);
				if (newest === record && isWritten) this.#unsaved.delete(id);
				record = newest === record ? undefined : newest;
			}
			if (isWritten) this.emit('stored', id);
			return isWritten;
		} finally {
			this.#writes.delete(id);
		}
	}

	#forget(id: string) {
		this.#unsaved.delete(id);
		this.#change(items => items.filter(record => record.id !== id));
		this.emit('deleted', id);
	}

	#change(change: Change) {
		for (const changes of this.#loads) changes.push(change);
		this.list.setState({ items: change(this.list.state.items) });
	}
}
