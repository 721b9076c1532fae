import { idInOrder, type Document as PlainDocument } from '@gannet/bson';
import { type Document, toCanonicalEJSONString } from '@gannet/document-model';
import get from 'lodash/get';
import has from 'lodash/has';

/** The id as it was read: the user may have edited it, which no server takes, or named another field so. */
export const getOriginalId = ({ doc }: Document): unknown => idInOrder(doc._id);

/** What a query asks for beside the values of the shard key. A field that the document lacks counts as null there. */
export function getIdentity(document: Document, shardKey: PlainDocument = {}): PlainDocument {
	const missing = Object.keys(shardKey).filter(path => !has(document.doc, path));
	const conditions = missing.map(path => [path, { $eq: null, $exists: false }]);
	return { ...Object.fromEntries(conditions), _id: getOriginalId(document) };
}

/** Tells the ids 1 and "1" apart. In a sharded collection several documents may have the same, each in another shard. */
export const getIdText = ({ doc }: Document, shardKey: PlainDocument = {}): string =>
	toCanonicalEJSONString({ id: doc._id, shard: Object.keys(shardKey).map(path => get(doc, path)) });
