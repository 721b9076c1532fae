import { type Document, Long } from '@gannet/bson';
import { CommandError } from '../errors';
import { type Collation, createCollation } from '../query/collation';
import { isEqual } from '../query/compare';
import { compileFilter, type Predicate } from '../query/filter';
import { positionsOf } from '../query/geo';
import { keyOf } from '../query/key';
import { matchesAt, valuesAt } from '../query/paths';
import { fieldOf, isDocument, isNullish } from '../query/values';
import { describe } from './describe';

/** What listing the indexes shows, and for a unique one which document holds each of its entries. */
export class CollectionIndex {
	readonly name: string;
	readonly key: Document;
	accesses = 0;
	/** Has had a document with several entries. */
	isMultiKey = false;
	readonly since: Date;
	readonly #paths: string[][];
	readonly #plainPaths: string[][];
	readonly #placePaths: string[][];
	readonly #collation: Collation | undefined;
	readonly #covers: Predicate;
	#owners: Map<string, string> | undefined;

	constructor(
		public specification: Document,
		since: Date,
	) {
		this.name = specification.name;
		this.key = specification.key;
		this.since = since;
		this.#paths = Object.keys(this.key).map(name => name.split('.'));
		this.#plainPaths = this.#paths.filter(path => typeof this.key[path.join('.')] !== 'string');
		this.#placePaths = this.#paths.filter(path => this.key[path.join('.')] === '2dsphere');
		this.#collation = createCollation(specification.collation);
		this.#covers = specification.partialFilterExpression
			? compileFilter(specification.partialFilterExpression, { variables: {} })
			: () => true;
		if (specification.unique) this.#owners = new Map();
	}

	/** An index goes by its name and by its key. */
	isCalled(wanted: unknown): boolean {
		return wanted === this.name || (isDocument(wanted) && isEqual(this.key, wanted));
	}

	/** Doesn't hold every document. */
	get isPartial(): boolean {
		return Boolean(this.specification.sparse || this.specification.partialFilterExpression);
	}

	/** One entry for each element of an array; none for documents that the index leaves out. */
	entries(document: Document): string[] {
		if (!this.#covers(document)) return [];
		const values = this.#paths.map(path => valuesAt(document, path));
		if (this.specification.sparse && values.every(found => found.every(value => value === undefined))) return [];
		return values.reduce<string[]>(
			(entries, found) =>
				entries.flatMap(entry => found.map(value => `${entry}\0${keyOf(value ?? null, this.#collation)}`)),
			[''],
		);
	}

	/** The documents that have a unique entry of this one. */
	holders(document: Document): string[] {
		return this.#owners ? this.entries(document).flatMap(entry => this.#owners?.get(entry) ?? []) : [];
	}

	/** Refuses what can't be indexed, and what another document holds already. */
	check(document: Document, owner: string, namespace: string) {
		for (const path of this.#placePaths) {
			if (!matchesAt(document, path, isPlace, false))
				throw new CommandError(
					16755,
					`Can't extract geo keys: ${describe(document)} has no place in ${path.join('.')}`,
				);
		}
		if (this.#plainPaths.length > 1 && listsAmong(document, this.#plainPaths) > 1)
			throw new CommandError(
				'CannotIndexParallelArrays',
				`cannot index parallel arrays: ${Object.keys(this.key).join(', ')}`,
			);
		if (this.holders(document).every(holder => holder === owner)) return;
		const values = this.#paths.map(path => valuesAt(document, path)[0] ?? null);
		const keyValue = Object.fromEntries(Object.keys(this.key).map((name, index) => [name, values[index]]));
		throw duplicateKey(namespace, this, keyValue);
	}

	add(document: Document, owner: string) {
		this.isMultiKey ||= this.#paths.some(path => valuesAt(document, path).length > 1);
		if (this.#owners) for (const entry of this.entries(document)) this.#owners.set(entry, owner);
	}

	remove(document: Document, owner: string) {
		if (!this.#owners) return;
		for (const entry of this.entries(document)) if (this.#owners.get(entry) === owner) this.#owners.delete(entry);
	}

	copy(): CollectionIndex {
		const copy = new CollectionIndex(this.specification, this.since);
		copy.isMultiKey = this.isMultiKey;
		if (this.#owners) copy.#owners = new Map(this.#owners);
		return copy;
	}

	/** About what a server would need for it on disk. */
	sizeFor(count: number): number {
		return 4096 + count * 20 * this.#paths.length;
	}

	get usage() {
		return { ops: Long.fromNumber(this.accesses), since: this.since };
	}
}

/** How many lists stand beside each other there: an index would need an entry for each pair of their elements. */
function listsAmong(value: unknown, paths: string[][]): number {
	if (Array.isArray(value)) return Math.max(1, ...value.filter(isDocument).map(element => listsAmong(element, paths)));
	if (!isDocument(value)) return 0;
	const names = new Set(paths.flatMap(([name]) => name ?? []));
	const below = (name: string) => paths.filter(([first]) => first === name).map(([, ...rest]) => rest);
	return [...names].reduce((sum, name) => sum + listsAmong(fieldOf(value, name), below(name)), 0);
}

const isPlace = (value: unknown) => isNullish(value) || positionsOf(value).length > 0;

export function duplicateKey(namespace: string, { name, key }: { name: string; key: Document }, keyValue: Document) {
	return new CommandError(
		'DuplicateKey',
		`E11000 duplicate key error collection: ${namespace} index: ${name} dup key: ${describe(keyValue)}`,
		{
			keyPattern: key,
			keyValue,
		},
	);
}
