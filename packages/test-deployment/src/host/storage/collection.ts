import { type Document, Int32, ObjectId, UUID } from '@gannet/bson';
import { CommandError, writeConflict } from '../errors';
import { type Collation, createCollation } from '../query/collation';
import { encode, encodeForStorage } from '../query/encode';
import { keyOf } from '../query/key';
import { toNumber } from '../query/numbers';
import type { ChangeLog } from './change-log';
import { CollectionIndex, duplicateKey } from './collection-index';
import { describe } from './describe';
import { completeSpecification, isKnown } from './index-specification';
import { checkValidity } from './validator';

const maxDocumentSize = 16 * 1024 * 1024;

/** Keeps its documents in the order of their insertion. They never change: a write puts another one in their place. */
export class Collection {
	/** Under a text that stands for their `_id`. */
	documents = new Map<string, Document>();
	indexes: CollectionIndex[] = [];
	readonly searchIndexes: Document[] = [];
	collation: Collation | undefined;
	dataSize = 0;
	/** Told of every change. */
	log: ChangeLog | undefined;
	/** In a transaction's copy: what was there before it wrote. */
	originals: Map<string, Document | undefined> | undefined;
	/** In a transaction's copy: the collection itself. */
	#source: Collection | undefined;
	/** The copy in which an open transaction has written a document. */
	readonly #writers = new Map<string, Collection>();
	#serial = 0;

	constructor(
		public namespace: string,
		public options: Document,
		readonly createdAt: Date,
		readonly uuid = new UUID(),
	) {
		this.collation = createCollation(options.collation);
		if (this.isView || this.isTimeSeries) return;
		const clustered = options.clusteredIndex && { unique: true, clustered: true };
		this.indexes.push(new CollectionIndex({ v: 2, key: { _id: new Int32(1) }, name: '_id_', ...clustered }, createdAt));
	}

	get isView() {
		return 'viewOn' in this.options;
	}

	get isTimeSeries() {
		return 'timeseries' in this.options;
	}

	get type() {
		return this.isView ? 'view' : this.isTimeSeries ? 'timeseries' : 'collection';
	}

	/** Measurements of a time series may share an `_id`. */
	keyOf(document: Document): string {
		return this.isTimeSeries ? keyOf([document._id, ++this.#serial]) : keyOf(document._id, this.collation);
	}

	insert(document: Document, bypassValidation = false): Document {
		const { _id = new ObjectId(), ...fields } = document;
		const complete = { _id, ...fields };
		if (Array.isArray(_id)) throw new CommandError('BadValue', "The '_id' value cannot be of type array");
		const key = this.keyOf(complete);
		if (this.documents.has(key)) throw duplicateKey(this.namespace, { name: '_id_', key: { _id: 1 } }, { _id });
		if (!bypassValidation) checkValidity(this.options, complete);
		this.put(key, complete);
		this.#dropOldest();
		return complete;
	}

	replace(
		key: string,
		document: Document,
		{ bypassValidation = false, kind }: { bypassValidation?: boolean; kind?: 'update' | 'replace' } = {},
	) {
		if (!bypassValidation) checkValidity(this.options, document, this.documents.get(key));
		this.put(key, document, kind);
	}

	put(key: string, document: Document, kind: 'update' | 'replace' = 'update') {
		const before = this.documents.get(key);
		const size = encodeForStorage(document);
		if (size > maxDocumentSize)
			throw new CommandError(
				'BSONObjectTooLarge',
				`BSONObj size: ${size} is invalid. Size must be between 0 and ${maxDocumentSize}`,
			);
		for (const index of this.indexes) index.check(document, key, this.namespace);
		this.#forget(key, before);
		for (const index of this.indexes) index.add(document, key);
		this.documents.set(key, document);
		this.dataSize += size;
		this.log?.add({ kind: before ? kind : 'insert', namespace: this.namespace, before, after: document });
	}

	remove(key: string) {
		const before = this.documents.get(key);
		this.#forget(key, before);
		this.documents.delete(key);
		this.log?.add({ kind: 'delete', namespace: this.namespace, before });
	}

	#forget(key: string, before: Document | undefined) {
		if (this.originals && !this.originals.has(key)) {
			this.#claim(key, before);
			this.originals.set(key, before);
		}
		if (!before) return;
		for (const index of this.indexes) index.remove(before, key);
		this.dataSize -= encode(before).length;
	}

	/** Of two transactions that write the same document the second one fails. */
	#claim(key: string, before: Document | undefined) {
		if (!this.#source) return;
		if (this.#source.#writers.has(key) || this.#source.documents.get(key) !== before) throw writeConflict();
		this.#source.#writers.set(key, this);
	}

	/** Lets other transactions write what this one's copy has written. */
	release() {
		if (!this.#source) return;
		for (const key of this.originals?.keys() ?? [])
			if (this.#source.#writers.get(key) === this) this.#source.#writers.delete(key);
	}

	/** A capped collection makes room for what comes by dropping what came first. */
	#dropOldest() {
		if (!this.options.capped) return;
		const most = this.options.max ? toNumber(this.options.max) : Number.POSITIVE_INFINITY;
		for (const key of this.documents.keys()) {
			if (this.documents.size <= most && this.dataSize <= toNumber(this.options.size)) break;
			this.remove(key);
		}
	}

	createIndex(given: Document, now: Date) {
		const specification = completeSpecification(given);
		const existing = this.indexes.map(index => index.specification);
		if (isKnown(existing, specification)) return;
		const index = new CollectionIndex(specification, now);
		for (const [key, document] of this.documents) {
			index.check(document, key, this.namespace);
			index.add(document, key);
		}
		this.indexes.push(index);
	}

	findIndex(wanted: unknown): CollectionIndex {
		const found = this.indexes.find(index => index.isCalled(wanted));
		if (found) return found;
		const description = typeof wanted === 'string' ? `name [${wanted}]` : `key ${describe(wanted)}`;
		throw new CommandError('IndexNotFound', `index not found with ${description}`);
	}

	/** Whether nobody else has written what a transaction's copy has, nor taken a unique value of its documents. */
	accepts({ originals = new Map(), documents }: Collection): boolean {
		return [...originals].every(([key, original]) => {
			const document = documents.get(key);
			const holders = document ? this.indexes.flatMap(index => index.holders(document)) : [];
			return this.documents.get(key) === original && holders.every(holder => originals.has(holder));
		});
	}

	/** Takes over what a transaction's copy holds. */
	merge({ originals = new Map(), documents }: Collection) {
		for (const key of originals.keys()) {
			const before = this.documents.get(key);
			// what one document gives up may be another's
			if (before) for (const index of this.indexes) index.remove(before, key);
		}
		for (const key of originals.keys()) {
			const document = documents.get(key);
			if (document) this.put(key, document);
			else if (this.documents.has(key)) this.remove(key);
		}
	}

	get isCopy() {
		return this.#source !== undefined;
	}

	/** For a transaction, which writes here first and into the collection itself when it is committed. */
	copy(): Collection {
		const copy = new Collection(this.namespace, this.options, this.createdAt, this.uuid);
		copy.documents = new Map(this.documents);
		copy.indexes = this.indexes.map(index => index.copy());
		copy.searchIndexes.push(...this.searchIndexes);
		copy.dataSize = this.dataSize;
		copy.originals = new Map();
		copy.#source = this;
		return copy;
	}
}
