/*
 * Manages the ordinary and the search indexes of a collection, on top of its methods for
 * documents. Ordinary indexes are created and listed through the service provider, while dropping,
 * hiding and rebuilding them are commands run by the database; search indexes have provider calls
 * of their own. Public methods report the call and mostly leave the work to underscored helpers.
 * Dropping a list is tried as one command first, and only a server that can't take lists makes it
 * fall back on one command per index.
 */
import type { Document } from '@gannet/bson';
import { VeltoshInternalError } from '@gannet/shell-errors';
import { assertArgsDefinedType, isRecord } from '../helpers/arguments';
import { invalidArgument } from '../helpers/errors';
import { CollectionDocuments } from './collection-documents';

/**
 * Catches a value in the wrong position, such as `createIndex({ a: 1 }, 1)`. Arrays need their own
 * test because their `typeof` is "object", too.
 */
function checkIndexOptions(options: unknown): void {
	if (typeof options !== 'object' || Array.isArray(options)) {
		throw invalidArgument('The "options" argument must be an object.');
	}
}

/**
 * Every index gets the same options: keys `{ a: 1 }` and `{ b: -1 }` with `{ unique: true }` give
 * `{ unique: true, key: { a: 1 } }` and `{ unique: true, key: { b: -1 } }`. `key` comes last, so
 * an option of that name can't replace it.
 */
const withKeys = (keyPatterns: Document[], options: Document) => keyPatterns.map(key => ({ ...options, key }));

/** A search index has the type "search" unless another one is given: only that is sent. */
const withSearchType = ({ type, ...description }: Document): Document =>
	type && type !== 'search' ? { ...description, type } : description;

/** A name, a type and a definition, of which the first two may be left out; or all in one record. */
function readSearchIndex(first: unknown, second: unknown, third?: Document): Document {
	// A first record with a `definition` is taken as the whole description, and the other
	// arguments are ignored.
	if (isRecord(first) && first.definition) return first;
	// Records can't be a name or a type, so they are blanked here, and the first record found is
	// the definition. `('x', { mappings: {} })` thus has the name "x" and no type, and `({
	// mappings: {} })` gets the name "default".
	const [name, type] = [first, second].map(value => (isRecord(value) ? undefined : value));
	const definition = [first, second, third].find(isRecord);
	return {
		name: name ?? 'default',
		...(Boolean(type) && type !== 'search' && { type }),
		definition: { ...definition },
	};
}

/** Looks after the indexes of a collection. */
export abstract class CollectionIndexes extends CollectionDocuments {
	async createIndexes(keyPatterns: Document[], options: Document = {}, commitQuorum?: unknown): Promise<string[]> {
		assertArgsDefinedType([keyPatterns], [true], 'Collection.createIndexes');
		if (!Array.isArray(keyPatterns)) {
			throw invalidArgument('The keys of the indexes must be given as a list. (Collection.createIndexes)');
		}
		this._emitCollectionApiCall('createIndexes', { specs: withKeys(keyPatterns, options) });
		return this._createIndexes(keyPatterns, options, commitQuorum);
	}

	/** The driver takes from the options what belongs to an index and what to the command. */
	async _createIndexes(keyPatterns: Document[], options: Document, commitQuorum: unknown): Promise<string[]> {
		checkIndexOptions(options);
		// `commitQuorum` is spread last and beats an option of the same name. The test against
		// undefined lets a 0 through and adds no key when the argument is missing.
		const merged = {
			...(await this._database._merge(options)),
			...(commitQuorum !== undefined && { commitQuorum }),
		};
		return this._provider.createIndexes(...this._ns, withKeys(keyPatterns, options), merged);
	}

	async createIndex(keys: Document, options: Document = {}, commitQuorum?: unknown): Promise<string> {
		assertArgsDefinedType([keys], [true], 'Collection.createIndex');
		checkIndexOptions(options);
		this._emitCollectionApiCall('createIndex', { keys, options });
		// Calls the helper and not `createIndexes`, so only the event for `createIndex` is
		// emitted.
		const names = await this._createIndexes([keys], options, commitQuorum);
		const [name] = names;
		if (name !== undefined && names.length === 1) return name;
		throw new VeltoshInternalError(`Expected createIndexes() to return array of length 1, saw ${names}`);
	}

	/**
	 * Unlike `createIndex`, this gives the whole list of names, even though it holds just the one
	 * index.
	 */
	async ensureIndex(keys: Document, options: Document = {}, commitQuorum?: unknown): Promise<string[]> {
		this._emitCollectionApiCall('ensureIndex', { keys, options });
		return this._createIndexes([keys], options, commitQuorum);
	}

	async getIndexes(): Promise<Document[]> {
		return this._getIndexes('getIndexes');
	}

	async getIndexSpecs(): Promise<Document[]> {
		return this._getIndexes('getIndexSpecs');
	}

	async getIndices(): Promise<Document[]> {
		return this._getIndexes('getIndices');
	}

	async getIndexKeys(): Promise<Document[]> {
		return (await this._getIndexes('getIndexKeys')).map(({ key }) => key);
	}

	async _getIndexes(method: string): Promise<Document[]> {
		this._emitCollectionApiCall(method);
		return this._provider.getIndexes(...this._ns, await this._database._baseOptions());
	}

	/** Without an argument all indexes are dropped. A variable that has no value means others, and is refused. */
	async dropIndexes(...args: [indexes?: string | Document | (string | Document)[]]): Promise<Document> {
		// The rest parameter is there for this test: a default value alone would treat
		// `dropIndexes(undefined)` like `dropIndexes()` and drop everything.
		if (args.length && args[0] === undefined) {
			throw invalidArgument('The indexes to drop are undefined. To drop all, use db.collection.dropIndexes().');
		}
		const [indexes = '*'] = args;
		this._emitCollectionApiCall('dropIndexes', { indexes });
		try {
			// The `await` is needed: without it a rejected command would leave the `try` block
			// uncaught and the fallback would not run.
			return await this._database._runCommand({ dropIndexes: this._name, index: indexes });
		} catch (error) {
			// The list must not be empty, since `_dropEach` reduces the replies without a starting
			// value, which throws for an empty array.
			if (Array.isArray(indexes) && indexes.length && (await this._takesNoList(error))) return this._dropEach(indexes);
			throw error;
		}
	}

	/** Whether the server drops one index at a time, as those of 4.0 do: their error may mean other things, too. */
	async _takesNoList(error: unknown): Promise<boolean> {
		// A property that the error lacks takes the expected value and so doesn't rule the case
		// out. The version is asked for only when nothing speaks against it.
		const { codeName = 'IndexNotFound', errmsg = 'invalid index name spec' } = error as Document;
		if (codeName !== 'IndexNotFound' || errmsg !== 'invalid index name spec') return false;
		return (await this._database.version()).startsWith('4.0.');
	}

	/** Gives the reply that tells of a failure, or else the one with the number of indexes that there were at first. */
	async _dropEach(indexes: (string | Document)[]): Promise<Document> {
		// Each call passes a single index, so the fallback for lists isn't entered again. The
		// commands run side by side: if one rejects, the others may still have dropped their
		// index.
		const replies = await Promise.all(indexes.map(index => this.dropIndexes(index)));
		const failed = replies.find(({ ok }) => !ok);
		// The count falls with each drop, so the highest one was taken first: of replies with 5, 3
		// and 4, the one with 5 is returned, whatever their order.
		const moreIndexes = (one: Document, other: Document) => (other.nIndexesWas > one.nIndexesWas ? other : one);
		return failed ?? replies.reduce(moreIndexes);
	}

	async dropIndex(index: string | Document): Promise<Document> {
		assertArgsDefinedType([index], [true], 'Collection.dropIndex');
		this._emitCollectionApiCall('dropIndex', { index });
		// The server reads '*' as all indexes, and this method is meant for one. What passes both
		// checks goes to `dropIndexes`, which emits a second event.
		if (index === '*') {
			throw invalidArgument("To drop indexes in the collection using '*', use db.collection.dropIndexes().");
		}
		if (Array.isArray(index)) {
			throw invalidArgument('The index to drop must be either the index name or the index specification document.');
		}
		return this.dropIndexes(index);
	}

	async reIndex(): Promise<Document> {
		this._emitCollectionApiCall('reIndex');
		return this._database._runCommand({ reIndex: this._name });
	}

	async hideIndex(index: string | Document): Promise<Document> {
		this._emitCollectionApiCall('hideIndex');
		return this._setHidden(index, true);
	}

	async unhideIndex(index: string | Document): Promise<Document> {
		this._emitCollectionApiCall('unhideIndex');
		return this._setHidden(index, false);
	}

	_setHidden(index: string | Document, hidden: boolean): Promise<Document> {
		// A string is taken as the name and a document as the key pattern: 'a_1' gives `{ name:
		// 'a_1', hidden }`, and `{ a: 1 }` gives `{ keyPattern: { a: 1 }, hidden }`.
		const description = typeof index === 'string' ? { name: index, hidden } : { keyPattern: index, hidden };
		return this._database._runCommand({ collMod: this._name, index: description });
	}

	async getSearchIndexes(nameOrOptions?: string | Document | null, given?: Document): Promise<Document[]> {
		// The options may come first when no name is given; a second argument is then ignored. A
		// null name becomes undefined.
		const [name, options] = isRecord(nameOrOptions)
			? [undefined, nameOrOptions]
			: [nameOrOptions ?? undefined, given ?? {}];
		this._emitCollectionApiCall('getSearchIndexes', { options });
		return this._provider.getSearchIndexes(...this._ns, name, await this._database._merge(options));
	}

	async createSearchIndex(
		name?: string | Document,
		type?: string | Document,
		definition?: Document,
	): Promise<string | undefined> {
		const description = readSearchIndex(name, type, definition);
		this._emitCollectionApiCall('createSearchIndex', description);
		// The provider takes a list and answers with a list of names, so the single name is
		// unpacked. An empty answer gives undefined.
		const [created] = await this._provider.createSearchIndexes(...this._ns, [description]);
		return created;
	}

	async createSearchIndexes(specs: Document[]): Promise<string[]> {
		assertArgsDefinedType([specs], [true], 'Collection.createSearchIndexes');
		this._emitCollectionApiCall('createSearchIndexes', { specs });
		// The event above shows the descriptions as the user wrote them; the type is adjusted only
		// in what is sent.
		return this._provider.createSearchIndexes(...this._ns, specs.map(withSearchType));
	}

	async dropSearchIndex(name: string): Promise<void> {
		this._emitCollectionApiCall('dropSearchIndex', { indexName: name });
		return this._provider.dropSearchIndex(...this._ns, name);
	}

	async updateSearchIndex(name: string, definition: Document): Promise<void> {
		this._emitCollectionApiCall('updateSearchIndex', { indexName: name, definition });
		return this._provider.updateSearchIndex(...this._ns, name, definition);
	}
}
