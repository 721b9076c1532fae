import { type BsonType, inferType, isDocument, mergeTypes, type PlainDocument } from './bson-type';

/** What a few documents tell about their collection. */
export interface CollectionSchema {
	readonly namespace: { readonly database: string; readonly collection: string };
	readonly type: BsonType;
	/** In how many percent of the documents a path leads to null. Paths where that never happens are missing. */
	readonly nullShares: ReadonlyMap<string, number>;
}

/** Throws when one of the samples isn't a document. */
export function analyzeNamespace(
	{ database, collection }: CollectionSchema['namespace'],
	samples: readonly PlainDocument[] = [],
): CollectionSchema {
	const type = samples.map(inferType).reduce(mergeTypes, { kind: 'object', fields: new Map() });
	if (type.kind !== 'object') throw new TypeError();
	const nullShares = new Map<string, number>();
	for (const path of samples.flatMap(sample => [...findNulls(sample)])) {
		nullShares.set(path, (nullShares.get(path) ?? 0) + 100 / samples.length);
	}
	return { namespace: { database, collection }, type, nullShares };
}

/** The paths that lead to null. Positions in lists are no part of them. */
function* findNulls(document: PlainDocument, prefix = ''): Generator<string> {
	for (const [name, value] of Object.entries(document)) {
		const path = prefix + name;
		if (value === null) yield path;
		for (const inner of [value].flat()) if (isDocument(inner)) yield* findNulls(inner, `${path}.`);
	}
}
