import { type Document, deserialize, serialize } from '@gannet/bson';

/** Every value keeps its type: an Int32 and a Double are different things to a database. */
export const decode = (bytes: Uint8Array) => deserialize(bytes, { promoteValues: false, bsonRegExp: true });

/** The same document with plain numbers turned into values that have a type. */
export const withTypes = (document: Document) => decode(serialize(document));

/** Stored documents never change, so their bytes are made once. */
const storedBytes = new WeakMap<Document, Uint8Array>();

export const encode = (document: Document) => storedBytes.get(document) ?? serialize(document);

/** The size of a document that is about to be stored. */
export function encodeForStorage(document: Document): number {
	const bytes = encode(document);
	storedBytes.set(document, bytes);
	return bytes.length;
}
