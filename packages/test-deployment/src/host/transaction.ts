import type { Document } from '@gannet/bson';
import { writeConflict } from './errors';
import type { Catalog } from './storage/catalog';
import { Collection } from './storage/collection';

/** Works on copies of the collections that it touches; nobody else sees them before they are committed. */
export class Transaction {
	state: 'open' | 'committed' | 'aborted' = 'open';
	readonly #copies = new Map<string, Collection>();

	constructor(
		readonly number: bigint,
		readonly catalog: Catalog,
	) {}

	get(namespace: string): Collection | undefined {
		const known = this.#copies.get(namespace);
		const copy = known ?? this.catalog.get(namespace)?.copy();
		if (copy && !known) this.#copies.set(namespace, copy);
		return copy;
	}

	add(collection: Collection) {
		this.#copies.set(collection.namespace, collection);
	}

	commit() {
		const copies = [...this.#copies.values()];
		if (copies.some(copy => this.catalog.get(copy.namespace)?.accepts(copy) === false)) {
			this.abort();
			throw writeConflict();
		}
		for (const copy of copies) {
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
	transaction?: Transaction;
	/** The last numbered write, with its reply for a client that lost it and asks again. A failed one may run again. */
	lastWrite?: { number: bigint; reply?: Document | Promise<Document> };
}
