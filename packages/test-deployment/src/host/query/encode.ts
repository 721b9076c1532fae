import { DBRef, type Document, deserialize, serialize } from '@gannet/bson';
import { isDocument } from './values';

/** Every value keeps its type: an Int32 and a Double are different things to a database. */
export function decode(bytes: Uint8Array): Document {
	const document = deserialize(bytes, { promoteValues: false, bsonRegExp: true });
	const mayRefer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).includes('$ref\0');
	return mayRefer ? (withPlainReferences(document) as Document) : document;
}

/** A reference is a document like any other here, with fields that a query may name. */
function withPlainReferences(value: unknown): unknown {
	if (value instanceof DBRef) return withPlainReferences(value.toJSON());
	if (Array.isArray(value)) return value.map(withPlainReferences);
	if (!isDocument(value)) return value;
	return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, withPlainReferences(field)]));
}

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
