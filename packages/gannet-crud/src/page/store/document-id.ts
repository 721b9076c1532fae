import { idInOrder, type Document as PlainDocument } from '@gannet/bson';
import { type Document, toCanonicalEJSONString } from '@gannet/document-model';
import get from 'lodash/get';

/** The id as it was read: the user may have edited it, which no server takes, or named another field so. */
export const getOriginalId = ({ doc }: Document): unknown => idInOrder(doc._id);

/** Tells the ids 1 and "1" apart. In a sharded collection several documents may have the same, each in another shard. */
export const getIdText = ({ doc }: Document, shardKey: PlainDocument = {}): string =>
	toCanonicalEJSONString({ id: doc._id, shard: Object.keys(shardKey).map(path => get(doc, path)) });
