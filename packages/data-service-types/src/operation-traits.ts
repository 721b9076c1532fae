import type { Document } from '@gannet/bson';
import type { Operations } from './operations';

/** Whether a value of the type may have any fields. */
type IsDocument<T> = string extends keyof T ? true : false;

type SaysHowToDecode<T> = IsDocument<T> extends true ? false : 'promoteValues' extends keyof T ? true : false;

/** Names the argument that says how to decode documents; none without one. */
type DecodedBy<Args extends unknown[]> = {
	[Place in keyof Args]-?: SaysHowToDecode<NonNullable<Args[Place]>> extends true
		? Place extends `${infer Index extends number}`
			? { decodedBy: Index }
			: never
		: never;
}[number];

type Answer<Args extends unknown[], Result> =
	IsDocument<NonNullable<Result>> extends true
		? [DecodedBy<Args>] extends [never]
			? 'value'
			: DecodedBy<Args>
		: 'value';

type AnswerOf<Method> = Method extends (...args: infer Args) => Promise<(infer Item)[]>
	? Answer<Args, Item>
	: Method extends (...args: infer Args) => Promise<infer Result>
		? Answer<Args, Result>
		: never;

interface Traits<Method> {
	/** Whether the operation writes, and so is refused in read-only mode. An aggregation writes if its last stage does. */
	readonly writes: boolean | 'in its last stage';
	/**
	 * How the answer comes from the host to the page: as a value, or as documents that the page decodes by the options at
	 * this place among the arguments.
	 */
	readonly answer: AnswerOf<Method>;
}

/** What has to be known of every operation. */
export const operationTraits: { readonly [Name in keyof Operations]: Traits<Operations[Name]> } = {
	instance: { writes: false, answer: 'value' },

	listDatabases: { writes: false, answer: 'value' },
	databaseStats: { writes: false, answer: 'value' },
	dropDatabase: { writes: true, answer: 'value' },

	listCollections: { writes: false, answer: 'value' },
	collectionInfo: { writes: false, answer: 'value' },
	collectionStats: { writes: false, answer: 'value' },
	createCollection: { writes: true, answer: 'value' },
	createView: { writes: true, answer: 'value' },
	updateCollection: { writes: true, answer: 'value' },
	renameCollection: { writes: true, answer: 'value' },
	dropCollection: { writes: true, answer: 'value' },

	find: { writes: false, answer: { decodedBy: 2 } },
	aggregate: { writes: 'in its last stage', answer: { decodedBy: 2 } },
	sample: { writes: false, answer: { decodedBy: 2 } },
	count: { writes: false, answer: 'value' },
	estimatedCount: { writes: false, answer: 'value' },
	explainFind: { writes: false, answer: { decodedBy: 2 } },
	explainAggregate: { writes: false, answer: { decodedBy: 2 } },

	insertOne: { writes: true, answer: 'value' },
	insertMany: { writes: true, answer: 'value' },
	updateOne: { writes: true, answer: 'value' },
	updateMany: { writes: true, answer: 'value' },
	replaceOne: { writes: true, answer: 'value' },
	findOneAndUpdate: { writes: true, answer: { decodedBy: 3 } },
	findOneAndReplace: { writes: true, answer: { decodedBy: 3 } },
	deleteOne: { writes: true, answer: 'value' },
	deleteMany: { writes: true, answer: 'value' },
	bulkWrite: { writes: true, answer: 'value' },
	previewUpdate: { writes: false, answer: 'value' },

	indexes: { writes: false, answer: 'value' },
	createIndex: { writes: true, answer: 'value' },
	dropIndex: { writes: true, answer: 'value' },
	isListSearchIndexesSupported: { writes: false, answer: 'value' },
	getSearchIndexes: { writes: false, answer: 'value' },
	createSearchIndex: { writes: true, answer: 'value' },
	updateSearchIndex: { writes: true, answer: 'value' },
	dropSearchIndex: { writes: true, answer: 'value' },

	serverStatus: { writes: false, answer: 'value' },
	top: { writes: false, answer: 'value' },
	currentOp: { writes: false, answer: 'value' },
	killOp: { writes: true, answer: 'value' },

	listStreamProcessors: { writes: false, answer: 'value' },
	startStreamProcessor: { writes: true, answer: 'value' },
	stopStreamProcessor: { writes: true, answer: 'value' },
	dropStreamProcessor: { writes: true, answer: 'value' },

	isUpdateAllowed: { writes: false, answer: 'value' },
	knownSchemaForCollection: { writes: false, answer: 'value' },
	createDataKey: { writes: true, answer: 'value' },
};

/** Whether a call with these arguments writes. */
export function isWriting(name: keyof Operations, args: readonly unknown[]): boolean {
	const { writes } = operationTraits[name];
	if (writes !== 'in its last stage') return writes;
	const last = (args[1] as Document[]).at(-1) ?? {};
	return '$out' in last || '$merge' in last;
}

/** Gives a service a method for each operation, unless it has one of its own. All of them go through `run`. */
export function addOperations(
	service: object,
	run: (name: keyof Operations, args: unknown[]) => Promise<unknown>,
): void {
	for (const name of Object.keys(operationTraits) as (keyof Operations)[]) {
		if (!(name in service)) Object.assign(service, { [name]: (...args: unknown[]) => run(name, args) });
	}
}
