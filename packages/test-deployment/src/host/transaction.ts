import type { Document } from '@gannet/bson';
import { CommandError } from './errors';
import type { Catalog } from './storage/catalog';
import { Collection } from './storage/collection';

export const transient = { errorLabels: ['TransientTransactionError'] };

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
		const touched = [...this.#copies.values()].flatMap(copy =>
			[...(copy.originals ?? [])].map(([key, original]) => ({ copy, key, original })),
		);
		if (touched.some(({ copy, key, original }) => this.catalog.get(copy.namespace)?.documents.get(key) !== original)) {
			this.abort();
			throw new CommandError(
				'WriteConflict',
				'Write conflict during commit: another operation has changed the same document.',
				transient,
			);
		}
		for (const { copy, key } of touched) {
			const { namespace, options, createdAt, uuid } = copy;
			if (!this.catalog.has(namespace)) this.catalog.add(new Collection(namespace, options, createdAt, uuid));
			const collection = this.catalog.get(namespace) as Collection;
			const document = copy.documents.get(key);
			if (document) collection.put(key, document);
			else collection.remove(key);
		}
		this.state = 'committed';
		this.#copies.clear();
	}

	abort() {
		this.state = 'aborted';
		this.#copies.clear();
	}
}

export interface Session {
	lastUsedAt: number;
	transaction?: Transaction;
	/** The last numbered write, with its reply for a client that lost it and asks again. A failed one may run again. */
	lastWrite?: { number: bigint; reply?: Document | Promise<Document> };
}
