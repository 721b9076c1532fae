import type { Document } from '@gannet/bson';
import type { Collection } from './collection/collection';
import { Cursor } from './cursors';
import { asPrintable } from './framework/markers';
import { since } from './framework/metadata';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { readAggregateArguments } from './helpers/aggregate';
import { validateExplainableVerbosity } from './helpers/arguments';
import { processMapReduceOptions, processRemoveOptions, processUpdateOptions } from './helpers/options';
import { markAsExplainOutput } from './helpers/results';
import type { Velto } from './velto';

/** A find that is explained when somebody looks at it. Until then it can be changed as any other. */
export class ExplainableCursor extends Cursor {
	_explained?: Document;

	constructor(
		velto: Velto,
		readonly _baseCursor: Cursor,
		readonly _verbosity: string,
	) {
		super(velto, _baseCursor._cursor);
	}

	override async [asPrintable](): Promise<unknown> {
		return this.finish();
	}

	async finish(): Promise<Document> {
		this._explained ??= await this._baseCursor.explain(this._verbosity);
		return this._explained;
	}
}
registerClass(ExplainableCursor, {
	name: 'ExplainableCursor',
	base: Cursor,
	methods: { finish: { returnsPromise: true } },
});

/** Has the reads and writes of a collection. They tell how the server would run them. */
export class Explainable extends ShellApiWithVeltoClass {
	constructor(
		velto: Velto,
		readonly _collection: Collection,
		public _verbosity: string,
	) {
		super(velto);
	}

	override [asPrintable](): string {
		return `Explainable(${this._collection._fullName})`;
	}

	_emitExplainableApiCall(method: string, args: Document = {}): void {
		const [db, coll] = this._collection._ns;
		this._instanceState.emitApiCallWithArgs({ method, class: 'Explainable', db, coll, arguments: args });
	}

	_explained(options: Document): Document {
		return { ...options, explain: this._verbosity };
	}

	getCollection(): Collection {
		this._emitExplainableApiCall('getCollection');
		return this._collection;
	}

	getVerbosity(): string {
		this._emitExplainableApiCall('getVerbosity');
		return this._verbosity;
	}

	setVerbosity(given: unknown): void {
		const verbosity = validateExplainableVerbosity(given);
		this._emitExplainableApiCall('setVerbosity', { verbosity });
		this._verbosity = verbosity;
	}

	async find(query?: Document, projection?: Document, options: Document = {}): Promise<ExplainableCursor> {
		this._emitExplainableApiCall('find', { query, projection });
		const cursor = await this._collection.find(query, projection, options);
		return new ExplainableCursor(this._velto, cursor, this._verbosity);
	}

	async aggregate(...args: unknown[]): Promise<Document> {
		this._emitExplainableApiCall('aggregate', { args });
		const { pipeline, options } = readAggregateArguments(args);
		return this._collection.aggregate(pipeline, this._explained(options));
	}

	async count(given?: Document | null, options: Document = {}): Promise<Document> {
		const query = given ?? {};
		this._emitExplainableApiCall('count', { query, options });
		const { _database: database, _name: name } = this._collection;
		const { maxTimeMS, ...others } = options;
		const command = { explain: { count: name, query, ...others }, verbosity: this._verbosity };
		return markAsExplainOutput(await database._runReadCommand(command, { maxTimeMS }));
	}

	async distinct(field: string, query?: Document, options: Document = {}): Promise<Document> {
		this._emitExplainableApiCall('distinct', { field, query, options });
		return this._collection.distinct(field, query ?? {}, this._explained(options));
	}

	async findAndModify(options: Document): Promise<unknown> {
		this._emitExplainableApiCall('findAndModify', { options });
		return this._collection.findAndModify(this._explained(options));
	}

	async findOneAndDelete(filter: Document, options: Document = {}): Promise<unknown> {
		this._emitExplainableApiCall('findOneAndDelete', { filter, options });
		return this._collection.findOneAndDelete(filter, this._explained(options));
	}

	async findOneAndReplace(filter: Document, replacement: Document, options: Document = {}): Promise<unknown> {
		this._emitExplainableApiCall('findOneAndReplace', { filter, options });
		return this._collection.findOneAndReplace(filter, replacement, this._explained(options));
	}

	async findOneAndUpdate(filter: Document, update: Document, options: Document = {}): Promise<unknown> {
		this._emitExplainableApiCall('findOneAndUpdate', { filter, options });
		return this._collection.findOneAndUpdate(filter, update, this._explained(options));
	}

	async remove(query: Document, options?: boolean | number | Document): Promise<Document> {
		this._emitExplainableApiCall('remove', { query, options });
		return this._collection.remove(query, this._explained(processRemoveOptions(options)));
	}

	async update(
		filter: Document,
		update: Document,
		given?: boolean | number | Document,
		multi?: boolean | number,
	): Promise<Document> {
		const options = processUpdateOptions(given, multi);
		this._emitExplainableApiCall('update', { filter, update, options });
		return this._collection.update(filter, update, this._explained(options));
	}

	async mapReduce(map: unknown, reduce: unknown, optionsOrOutString: string | Document): Promise<Document> {
		this._emitExplainableApiCall('mapReduce', { map, reduce, optionsOrOutString });
		const options = this._explained(processMapReduceOptions(optionsOrOutString));
		return markAsExplainOutput(await this._collection.mapReduce(map, reduce, options));
	}
}
registerClass(Explainable, {
	name: 'Explainable',
	methods: {
		getCollection: {},
		getVerbosity: {},
		setVerbosity: {},
		find: { returnsPromise: true, apiVersions: [1], returnType: 'ExplainableCursor' },
		aggregate: { returnsPromise: true, apiVersions: [1] },
		count: { returnsPromise: true, apiVersions: [1] },
		distinct: { returnsPromise: true, apiVersions: [1] },
		findAndModify: { returnsPromise: true, apiVersions: [1] },
		findOneAndDelete: { returnsPromise: true, apiVersions: [1] },
		findOneAndReplace: { returnsPromise: true, apiVersions: [1] },
		findOneAndUpdate: { returnsPromise: true, apiVersions: [1] },
		remove: { returnsPromise: true, apiVersions: [1] },
		update: { returnsPromise: true, apiVersions: [1] },
		mapReduce: { returnsPromise: true, apiVersions: [], serverVersions: since('4.4.0') },
	},
});
