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

/**
 * Every operation, with how its answer comes from the host to the page: as a value, or as documents that the page decodes
 * by the options at this place among the arguments.
 */
export const operationAnswers: { readonly [Name in keyof Operations]: AnswerOf<Operations[Name]> } = {
	instance: 'value',

	listDatabases: 'value',
	databaseStats: 'value',
	dropDatabase: 'value',

	listCollections: 'value',
	collectionInfo: 'value',
	collectionStats: 'value',
	createCollection: 'value',
	createView: 'value',
	updateCollection: 'value',
	renameCollection: 'value',
	dropCollection: 'value',

	find: { decodedBy: 2 },
	aggregate: { decodedBy: 2 },
	sample: { decodedBy: 2 },
	count: 'value',
	estimatedCount: 'value',
	explainFind: { decodedBy: 2 },
	explainAggregate: { decodedBy: 2 },

	insertOne: 'value',
	insertMany: 'value',
	updateOne: 'value',
	updateMany: 'value',
	replaceOne: 'value',
	findOneAndUpdate: { decodedBy: 3 },
	findOneAndReplace: { decodedBy: 3 },
	deleteOne: 'value',
	deleteMany: 'value',
	bulkWrite: 'value',
	previewUpdate: 'value',

	indexes: 'value',
	createIndex: 'value',
	dropIndex: 'value',
	isListSearchIndexesSupported: 'value',
	getSearchIndexes: 'value',
	createSearchIndex: 'value',
	updateSearchIndex: 'value',
	dropSearchIndex: 'value',

	serverStatus: 'value',
	top: 'value',
	currentOp: 'value',
	killOp: 'value',

	listStreamProcessors: 'value',
	startStreamProcessor: 'value',
	stopStreamProcessor: 'value',
	dropStreamProcessor: 'value',

	isUpdateAllowed: 'value',
	knownSchemaForCollection: 'value',
	createDataKey: 'value',
};

/** Gives a service a method for each operation, unless it has one of its own. All of them go through `run`. */
export function addOperations(
	service: object,
	run: (name: keyof Operations, args: unknown[]) => Promise<unknown>,
): void {
	for (const name of Object.keys(operationAnswers) as (keyof Operations)[]) {
		if (!(name in service)) Object.assign(service, { [name]: (...args: unknown[]) => run(name, args) });
	}
}
