import type { Document } from '@gannet/bson';
import { writeConflict } from './errors';
import type { Catalog } from './storage/catalog';
import { Collection } from './storage/collection';

/** Works on copies of the collections as they were at its start; nobody else sees them before they are committed. */
export class Transaction {
	state: 'open' | 'committed' | 'aborted' = 'open';
	readonly #copies: Map<string, Collection>;

	constructor(
		readonly number: bigint,
		readonly catalog: Catalog,
	) {
		this.#copies = catalog.copies();
	}

	get(namespace: string): Collection | undefined {
		return this.#copies.get(namespace);
	}

	add(collection: Collection) {
		this.#copies.set(collection.namespace, collection);
	}

	commit() {
		const written = [...this.#copies.values()].filter(copy => !copy.isCopy || copy.originals?.size);
		if (written.some(copy => this.catalog.get(copy.namespace)?.accepts(copy) === false)) {
			this.abort();
			throw writeConflict();
		}
		for (const copy of written) {
			const { namespace, options, createdAt, uuid, indexes } = copy;
			if (!this.catalog.has(namespace)) {
				const collection = new Collection(namespace, options, createdAt, uuid);
				for (const { specification } of indexes) collection.createIndex(specification, createdAt);
				this.catalog.add(collection);
			}
			this.catalog.get(namespace)?.merge(copy);
		}
		this.#finish('committed');
	}

	abort() {
		this.#finish('aborted');
	}

	#finish(state: 'committed' | 'aborted') {
		this.state = state;
		for (const copy of this.#copies.values()) copy.release();
		this.#copies.clear();
	}
}

export interface Session {
	lastUsedAt: number;
	/** The highest number of its writes and transactions. */
	lastNumber: bigint;
	transaction?: Transaction;
	/** What its reads from a snapshot see, by the time that the first of them was told. */
	readonly snapshots: Map<bigint, ReadonlyMap<string, Collection>>;
	/** The last numbered write, with its reply for a client that lost it and asks again. A failed one may run again. */
	lastWrite?: { number: bigint; reply?: Document | Promise<Document> };
}
