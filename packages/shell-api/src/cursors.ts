/*
 * Wraps the driver's cursors for the shell: methods that change the query pass their argument to
 * the driver's cursor and give back the same object, so that calls can be chained, and methods
 * that read fetch documents through it. A function given to map() is kept on the wrapper and
 * applied to what is read, whether by printing, iterating, toArray() or next(). The classes grow
 * from what every cursor can do, through what aggregations and finds share, to the many options of
 * a find. Each class is registered right after its declaration, with the class below it as its
 * base.
 */
import type { Document } from '@gannet/bson';
import {
	CommonErrors,
	VeltoshDeprecatedError,
	VeltoshInvalidInputError,
	VeltoshUnimplementedError,
} from '@gannet/shell-errors';
import type { DriverAggregationCursor, DriverCursor, DriverFindCursor } from '@gannet/shell-service-provider';
import { asPrintable, syntheticAsyncIterable } from './framework/markers';
import { since } from './framework/metadata';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { validateExplainableVerbosity } from './helpers/arguments';
import { readFlag, readNumber } from './helpers/driver-options';
import { invalidArgument } from './helpers/errors';
import { iterate, markAsExplainOutput } from './helpers/results';
import { CursorIterationResult } from './results';
import type { Velto } from './velto';

/** Documents that come from the server when they are read, and are shown a few at a time. */
export abstract class AbstractCursor<Driver extends DriverCursor = DriverCursor> extends ShellApiWithVeltoClass {
	/**
	 * Undefined until map() is called. It's applied here and not by the driver, so whatever reads
	 * from `_cursor` directly gets untransformed documents.
	 */
	_transform?: (document: Document) => unknown;
	/** What was shown last. */
	_currentIterationResult?: CursorIterationResult;
	/** Hidden, as the driver's objects lead to the password. */
	#cursor: Driver;

	constructor(velto: Velto, cursor: Driver) {
		super(velto);
		this.#cursor = cursor;
	}

	get _cursor(): Driver {
		return this.#cursor;
	}

	/**
	 * For driver methods that answer with another cursor instead of changing their own. The user's
	 * object stays the same, with its transform and its flags, and only what it wraps is
	 * exchanged.
	 */
	_continueWith(cursor: Driver): this {
		this.#cursor = cursor;
		return this;
	}

	get [syntheticAsyncIterable](): boolean {
		return true;
	}

	override async [asPrintable](): Promise<unknown> {
		// Printing the same cursor twice shows the same documents twice. Only the first time
		// reads, by way of _it(), which also stores the result; later batches come from calling
		// _it() again.
		const shown = this._currentIterationResult ?? (await this._it());
		return shown[asPrintable]();
	}

	/** Reads as many documents as are shown at a time. */
	async _it(): Promise<CursorIterationResult> {
		const { _cursor: cursor, _transform: transform } = this;
		const result = await iterate(new CursorIterationResult(), cursor, await this._velto._displayBatchSize(), transform);
		// Asked after the batch has been read, as reading is what empties the cursor.
		result.cursorHasMore = !this.isExhausted();
		this._currentIterationResult = result;
		return result;
	}

	async _transformed(document: Document | null): Promise<Document | null> {
		const { _transform: transform } = this;
		// The null that marks the end is passed on as it is, so a user's function never gets it.
		return document && transform ? ((await transform(document)) as Document) : document;
	}

	[Symbol.asyncIterator](): AsyncIterator<Document> {
		// Without a transform, the driver's own iterator does the work. With one, each document is
		// awaited through it in turn, which keeps their order.
		return this._transform ? this._iterateTransformed() : this._cursor[Symbol.asyncIterator]();
	}

	async *_iterateTransformed(): AsyncGenerator<Document, void, void> {
		const documents = { [Symbol.asyncIterator]: () => this._cursor[Symbol.asyncIterator]() };
		for await (const document of documents) yield (await this._transformed(document)) as Document;
	}

	/** For `[...cursor]` and `Array.from(cursor)`, which can't wait for documents: the list would be empty. */
	[Symbol.iterator](): never {
		throw invalidArgument('A cursor is no list. Did you mean to call .toArray() first?');
	}

	override toJSON(): never {
		throw invalidArgument('Cannot serialize a cursor to JSON. Did you mean to call .toArray() first?');
	}

	batchSize(size: number): this {
		this._cursor.batchSize(readNumber('batchSize', size));
		return this;
	}

	async close(): Promise<void> {
		await this._cursor.close();
	}

	/** Ends early when the function gives false. Not everybody means that: an arrow function gives what it has computed. */
	async forEach(visit: (document: Document) => unknown): Promise<void> {
		for await (const document of this) {
			if ((await visit(document)) !== false) continue;
			// Checked before `return` ends the iteration. If the function gave false for the very
			// last document, nothing was left out and no warning is due. Other values that count
			// as false, such as undefined, 0 or null, don't end the loop.
			if (!this.isExhausted()) {
				await this._instanceState.printCommandWarning('forEach() has ended early, since its function gave false');
			}
			return;
		}
	}

	async hasNext(): Promise<boolean> {
		return this._cursor.hasNext();
	}

	async tryNext(): Promise<Document | null> {
		return this._transformed(await this._cursor.tryNext());
	}

	isClosed(): boolean {
		return this._cursor.closed;
	}

	isExhausted(): boolean {
		// A closed cursor can still hold documents that have arrived and haven't been read: closed
		// with 3 in the buffer is not exhausted. Neither is an open one with an empty buffer,
		// since the server may have more.
		return this._cursor.closed && this._cursor.bufferedCount() === 0;
	}

	/**
	 * Counts by reading, so the cursor is used up afterwards. With three documents, the fourth
	 * tryNext() gives null while `count` is 3.
	 */
	async itcount(): Promise<number> {
		for (let count = 0; ; count++) {
			const document = await this._cursor.tryNext();
			if (!document) return count;
			// The result is dropped, but the user's function still runs once for each document, so
			// its effects and its errors are the same as with any other way of reading.
			await this._transformed(document);
		}
	}

	async toArray(): Promise<Document[]> {
		// The driver can collect the documents itself as long as nothing has to be done to them.
		if (!this._transform) return this._cursor.toArray();
		const documents: Document[] = [];
		for await (const document of this) documents.push(document);
		return documents;
	}

	/**
	 * Changes nothing and is there so that chains which contain it go on working.
	 */
	pretty(): this {
		return this;
	}

	/** A second function gets what the first one makes. */
	map(transform: (document: Document) => unknown): this {
		// Held in a constant, since the new function would otherwise find itself in `_transform`
		// and call itself without end. After map(d => d.a) and map(a => a + 1), the document { a:
		// 1 } first becomes 1 and then 2. The first result is awaited, so it may be a promise.
		const { _transform: first } = this;
		this._transform = first ? async document => transform((await first(document)) as Document) : transform;
		return this;
	}

	maxTimeMS(milliseconds: number): this {
		this._cursor.maxTimeMS(readNumber('maxTimeMS', milliseconds));
		return this;
	}

	async next(): Promise<Document | null> {
		return this._transformed(await this._cursor.next());
	}

	objsLeftInBatch(): number {
		return this._cursor.bufferedCount();
	}
}
registerClass(AbstractCursor<DriverCursor>, {
	name: 'AbstractCursor',
	isAbstract: true,
	methods: {
		batchSize: { returnType: 'this' },
		close: { returnsPromise: true },
		forEach: { returnsPromise: true },
		hasNext: { returnsPromise: true },
		tryNext: { returnsPromise: true },
		isClosed: {},
		isExhausted: {},
		itcount: { returnsPromise: true },
		toArray: { returnsPromise: true },
		pretty: { returnType: 'this' },
		map: { returnType: 'this' },
		maxTimeMS: { returnType: 'this' },
		next: { returnsPromise: true },
		objsLeftInBatch: {},
	},
});

/**
 * Narrows the driver's cursor to one that can project, skip, sort and explain. RunCommandCursor
 * stands on AbstractCursor directly and has none of these.
 */
export abstract class AggregateOrFindCursor<
	Driver extends DriverAggregationCursor = DriverAggregationCursor,
> extends AbstractCursor<Driver> {
	projection(fields: Document): this {
		this._cursor.project(fields);
		return this;
	}

	skip(count: number): this {
		this._cursor.skip(readNumber('skip', count));
		return this;
	}

	sort(order?: Document | null): this {
		// Without an order the query stays as it was, so sort() and sort(null) can stand in a
		// chain.
		if (order) this._cursor.sort(order);
		return this;
	}

	async explain(verbosity?: unknown): Promise<Document> {
		const level = validateExplainableVerbosity(verbosity);
		// A copy, as fields are removed below and the driver's object shouldn't lose them.
		const explained = { ...(await this._cursor.explain(level)) };
		// Cuts the answer down to the level that was asked for, even if the server tells more.
		// `queryPlanner` loses `executionStats` as a whole, `executionStats` loses only the
		// `allPlansExecution` within it, and `allPlansExecution` keeps everything.
		if (level !== 'executionStats' && level !== 'allPlansExecution') delete explained.executionStats;
		if (level === 'executionStats' && explained.executionStats) {
			// Taking the field out by name makes a new record of the rest, so the nested object
			// isn't changed either.
			const { allPlansExecution, ...statistics } = explained.executionStats;
			explained.executionStats = statistics;
		}
		return markAsExplainOutput(explained);
	}
}
registerClass(AggregateOrFindCursor<DriverAggregationCursor>, {
	name: 'AggregateOrFindCursor',
	base: AbstractCursor<DriverCursor>,
	isAbstract: true,
	methods: {
		projection: { returnType: 'this' },
		skip: { returnType: 'this' },
		sort: { returnType: 'this' },
		explain: { returnsPromise: true, apiVersions: [1] },
	},
});

export class AggregationCursor extends AggregateOrFindCursor {}
registerClass(AggregationCursor, {
	name: 'AggregationCursor',
	base: AggregateOrFindCursor<DriverAggregationCursor>,
	methods: {},
});

export class RunCommandCursor extends AbstractCursor {}
registerClass(RunCommandCursor, { name: 'RunCommandCursor', base: AbstractCursor<DriverCursor>, methods: {} });

/** The flags of a cursor by their numbers in the wire protocol. */
export const CURSOR_FLAGS: Readonly<Record<number, string>> = Object.freeze({
	2: 'tailable',
	4: 'SlaveOk',
	8: 'oplogReplay',
	16: 'noTimeout',
	32: 'awaitData',
	64: 'exhaust',
	128: 'partial',
});

/** The results of a find. The query can be changed until the first of them is read. */
export class Cursor extends AggregateOrFindCursor<DriverFindCursor> {
	/**
	 * Set by tailable() and read by _warnIfTailable() before hasNext() and next().
	 */
	_tailable = false;

	addOption(flag: number): this {
		// Has to come before the lookup, because 4 stands in the table and would be found.
		if (flag === 4) {
			throw new VeltoshUnimplementedError('the slaveOk option is not supported.', CommonErrors.NotImplemented);
		}
		// Only the table's own keys count, so an inherited name such as `toString` is refused.
		// Flags can't be added up: 34, for 2 and 32 together, is no key and ends in the error
		// below. They have to be given one by one.
		const name = Object.hasOwn(CURSOR_FLAGS, flag) && CURSOR_FLAGS[flag];
		if (!name) {
			throw new VeltoshInvalidInputError(`Unknown option flag number: ${flag}.`, CommonErrors.InvalidArgument);
		}
		return this._setFlag(name);
	}

	_setFlag(name: string): this {
		this._cursor.addCursorFlag(name, true);
		return this;
	}

	allowDiskUse(allow: boolean = true): this {
		this._cursor.allowDiskUse(readFlag('allowDiskUse', allow));
		return this;
	}

	allowPartialResults(): this {
		return this._setFlag('partial');
	}

	collation(rules: Document): this {
		this._cursor.collation(rules);
		return this;
	}

	comment(comment: unknown): this {
		this._cursor.comment(comment);
		return this;
	}

	async count(): Promise<number> {
		return this._cursor.count();
	}

	override async hasNext(): Promise<boolean> {
		// Printed before the read, since the read itself may be what doesn't come back.
		await this._warnIfTailable();
		return this._cursor.hasNext();
	}

	hint(index: string | Document): this {
		this._cursor.hint(index);
		return this;
	}

	limit(count: number): this {
		this._cursor.limit(readNumber('limit', count));
		return this;
	}

	max(bound: Document): this {
		this._cursor.max(bound);
		return this;
	}

	maxAwaitTimeMS(milliseconds: number): this {
		this._cursor.maxAwaitTimeMS(readNumber('maxAwaitTimeMS', milliseconds));
		return this;
	}

	min(bound: Document): this {
		this._cursor.min(bound);
		return this;
	}

	override async next(): Promise<Document | null> {
		await this._warnIfTailable();
		return this._transformed(await this._cursor.next());
	}

	async _warnIfTailable(): Promise<void> {
		if (!this._tailable) return;
		await this._instanceState.printWarning(
			'If this is a tailable cursor with awaitData, and there are no documents in the batch, this method will will block. Use tryNext if you want to check if there are any documents without waiting.',
		);
	}

	noCursorTimeout(): this {
		return this._setFlag('noCursorTimeout');
	}

	oplogReplay(): this {
		return this._setFlag('oplogReplay');
	}

	readPref(mode: string, tagSet?: Document[], hedgeOptions?: Document): this {
		// A mode alone goes to the driver as a string. Tags or hedge options need a preference
		// object, which the service provider builds from all three.
		const preference =
			tagSet || hedgeOptions
				? this._velto._serviceProvider.readPreferenceFromOptions({
						readPreference: mode,
						readPreferenceTags: tagSet,
						hedge: hedgeOptions,
					})
				: mode;
		return this._continueWith(this._cursor.withReadPreference(preference));
	}

	returnKey(value: boolean): this {
		this._cursor.returnKey(readFlag('returnKey', value));
		return this;
	}

	async size(): Promise<number> {
		return this._cursor.count();
	}

	tailable({ awaitData } = { awaitData: false }): this {
		this._tailable = true;
		this._setFlag('tailable');
		// Awaiting data is an addition to being tailable, so both flags are set then. Without an
		// argument, or with awaitData false, only the first is.
		return awaitData ? this._setFlag('awaitData') : this;
	}

	/**
	 * Stays as a method so that old scripts get this explanation and not the language's message
	 * about a missing function.
	 */
	maxScan(): never {
		throw new VeltoshDeprecatedError('`maxScan()` was removed because it was deprecated in VeltoDB 4.0');
	}

	showRecordId(): this {
		this._cursor.showRecordId(true);
		return this;
	}

	readConcern(level: string): this {
		return this._continueWith(this._cursor.withReadConcern({ level }));
	}
}
registerClass(Cursor, {
	name: 'Cursor',
	base: AggregateOrFindCursor<DriverFindCursor>,
	methods: {
		addOption: { returnType: 'Cursor', serverVersions: ['0.0.0', '3.2.0'] },
		allowDiskUse: { returnType: 'Cursor', serverVersions: since('4.4.0') },
		allowPartialResults: { returnType: 'Cursor' },
		collation: { returnType: 'Cursor', serverVersions: since('3.4.0') },
		comment: { returnType: 'Cursor', serverVersions: since('3.2.0') },
		count: { returnsPromise: true, deprecated: true, serverVersions: ['0.0.0', '4.0.0'] },
		hasNext: { returnsPromise: true },
		hint: { returnType: 'Cursor' },
		limit: { returnType: 'Cursor' },
		max: { returnType: 'Cursor' },
		maxAwaitTimeMS: { returnType: 'Cursor', serverVersions: since('3.2.0') },
		min: { returnType: 'Cursor' },
		next: { returnsPromise: true },
		noCursorTimeout: { returnType: 'Cursor' },
		oplogReplay: { returnType: 'Cursor' },
		readPref: { returnType: 'Cursor' },
		returnKey: { returnType: 'Cursor', serverVersions: since('3.2.0') },
		size: { returnsPromise: true },
		tailable: { returnType: 'Cursor', serverVersions: since('3.2.0'), apiVersions: [] },
		maxScan: { deprecated: true, serverVersions: ['0.0.0', '4.0.0'] },
		showRecordId: { returnType: 'Cursor', serverVersions: since('3.2.0') },
		readConcern: { returnType: 'Cursor' },
	},
});
