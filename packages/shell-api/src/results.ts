/*
 * Holds the values that shell methods give back for commands, writes and cursor pages. The classes
 * store what they are given and compute nothing. After each class a registration names the
 * properties that belong to the result, so class and list have to be changed together.
 * CommandResult differs from the others: it wraps one value of any kind and carries its type per
 * instance.
 */
import { asPrintable, shellApiType } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiValueClass } from './framework/shell-classes';

/** What a command of the shell gives. Its type says how it is shown. */
export class CommandResult extends ShellApiValueClass {
	constructor(
		readonly type: string,
		readonly value: unknown,
	) {
		super();
		// The type is set on the instance because it varies from result to result: Shard.status,
		// for one, passes 'StatsResult'.
		Object.defineProperty(this, shellApiType, { value: type });
	}

	override [asPrintable](): unknown {
		return this.value;
	}

	/**
	 * JSON.stringify therefore writes the bare value, without the wrapper and its type.
	 */
	toJSON(): unknown {
		return this.value;
	}
}
registerClass(CommandResult, { name: 'CommandResult', methods: {} });

/**
 * Outcome of a bulk write that is issued on the client and so may span collections. It is built
 * from one object with named fields, unlike BulkWriteResult with its positional arguments.
 */
export class ClientBulkWriteResult extends ShellApiValueClass {
	readonly acknowledged: boolean;
	readonly insertedCount: number;
	readonly matchedCount: number;
	readonly modifiedCount: number;
	readonly deletedCount: number;
	readonly upsertedCount: number;
	/**
	 * The three result fields stay undefined when the given object doesn't have them.
	 */
	readonly insertResults?: unknown;
	readonly updateResults?: unknown;
	readonly deleteResults?: unknown;

	/**
	 * The type leaves out what the base class adds, so a plain object with the right fields will
	 * do. Fields are copied one by one, and anything extra in the object is not taken over.
	 */
	constructor(result: Omit<ClientBulkWriteResult, keyof ShellApiValueClass>) {
		super();
		this.acknowledged = result.acknowledged;
		this.insertedCount = result.insertedCount;
		this.matchedCount = result.matchedCount;
		this.modifiedCount = result.modifiedCount;
		this.deletedCount = result.deletedCount;
		this.upsertedCount = result.upsertedCount;
		this.insertResults = result.insertResults;
		this.updateResults = result.updateResults;
		this.deleteResults = result.deleteResults;
	}
}
registerClass(ClientBulkWriteResult, {
	name: 'ClientBulkWriteResult',
	methods: {},
	properties: [
		'acknowledged',
		'insertedCount',
		'matchedCount',
		'modifiedCount',
		'deletedCount',
		'upsertedCount',
		'insertResults',
		'updateResults',
		'deleteResults',
	],
});

/**
 * Four of the counts stand side by side as plain numbers, so the compiler can't notice when a
 * caller swaps them. The order of the constructor parameters has to be kept with care.
 */
export class BulkWriteResult extends ShellApiValueClass {
	constructor(
		readonly acknowledged: boolean,
		readonly insertedCount: number,
		readonly insertedIds: Record<number, unknown>,
		readonly matchedCount: number,
		readonly modifiedCount: number,
		readonly deletedCount: number,
		readonly upsertedCount: number,
		readonly upsertedIds: Record<number, unknown>,
	) {
		super();
	}
}
registerClass(BulkWriteResult, {
	name: 'BulkWriteResult',
	methods: {},
	properties: [
		'acknowledged',
		'insertedCount',
		'insertedIds',
		'matchedCount',
		'modifiedCount',
		'deletedCount',
		'upsertedCount',
		'upsertedIds',
	],
});

/**
 * The ids are an object with numbers as keys and not an array, for example { 0: first, 1: second
 * }, so it has no length.
 */
export class InsertManyResult extends ShellApiValueClass {
	constructor(
		readonly acknowledged: boolean,
		readonly insertedIds: Record<number, unknown>,
	) {
		super();
	}
}
registerClass(InsertManyResult, {
	name: 'InsertManyResult',
	methods: {},
	properties: ['acknowledged', 'insertedIds'],
});

export class InsertOneResult extends ShellApiValueClass {
	constructor(
		readonly acknowledged: boolean,
		readonly insertedId: unknown,
	) {
		super();
	}
}
registerClass(InsertOneResult, { name: 'InsertOneResult', methods: {}, properties: ['acknowledged', 'insertedId'] });

/**
 * Outcome of an update, with the fields assigned by hand because the last constructor parameter is
 * stored under another name.
 */
export class UpdateResult extends ShellApiValueClass {
	readonly acknowledged: boolean;
	/** Of the document that was inserted because none fitted. */
	readonly insertedId: unknown;
	readonly matchedCount: number;
	readonly modifiedCount: number;
	readonly upsertedCount: number;

	/**
	 * An update that matched nothing and inserted a document is new UpdateResult(true, 0, 0, 1,
	 * id).
	 */
	constructor(
		acknowledged: boolean,
		matchedCount: number,
		modifiedCount: number,
		upsertedCount: number,
		upsertedId: unknown,
	) {
		super();
		this.acknowledged = acknowledged;
		// What arrives as upsertedId is shown as insertedId. Code that reads the result must use
		// the latter name.
		this.insertedId = upsertedId;
		this.matchedCount = matchedCount;
		this.modifiedCount = modifiedCount;
		this.upsertedCount = upsertedCount;
	}
}
registerClass(UpdateResult, {
	name: 'UpdateResult',
	methods: {},
	properties: ['acknowledged', 'insertedId', 'matchedCount', 'modifiedCount', 'upsertedCount'],
});

/**
 * A deletedCount of 0 is an ordinary result and means that nothing was deleted.
 */
export class DeleteResult extends ShellApiValueClass {
	constructor(
		readonly acknowledged: boolean,
		readonly deletedCount: number,
	) {
		super();
	}
}
registerClass(DeleteResult, { name: 'DeleteResult', methods: {}, properties: ['acknowledged', 'deletedCount'] });

/** As many documents as are shown at a time. */
export class CursorIterationResult extends ShellApiValueClass {
	/**
	 * Starts as true, so whoever fills the page has to set it to false once the cursor is
	 * exhausted.
	 */
	cursorHasMore = true;
	/**
	 * The array can't be replaced, but documents are added to it after construction.
	 */
	readonly documents: unknown[] = [];
}
registerClass(CursorIterationResult, {
	name: 'CursorIterationResult',
	methods: {},
	properties: ['cursorHasMore', 'documents'],
});
