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
	const share = 100 / samples.length;
	for (const sample of samples) {
		visitNulls(sample, '', path => nullShares.set(path, (nullShares.get(path) ?? 0) + share));
	}
	return { namespace: { database, collection }, type, nullShares };
}

/** Tells the paths that lead to null. Positions in lists are no part of them. */
function visitNulls(document: PlainDocument, prefix: string, visit: (path: string) => void): void {
	for (const name of Object.keys(document)) {
		const value = document[name];
		if (value === null) visit(prefix + name);
		else if (isDocument(value)) visitNulls(value, `${prefix}${name}.`, visit);
		else if (Array.isArray(value)) {
			for (const item of value) if (isDocument(item)) visitNulls(item, `${prefix}${name}.`, visit);
		}
	}
}
