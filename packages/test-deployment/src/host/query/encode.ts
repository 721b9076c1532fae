import { DBRef, type Document, deserialize, deserializeToMap, serialize } from '@gannet/bson';
import { isDocument } from './values';

/** Every value keeps its type: an Int32 and a Double are different things to a database. */
const exact = { promoteValues: false, bsonRegExp: true };

export function decode(bytes: Uint8Array): Document {
	const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length);
	const decoded = deserialize(bytes, exact);
	const document = text.includes('$ref\0') ? (withPlainReferences(decoded) as Document) : decoded;
	if (text.includes('sort')) keepOrder(document, deserializeToMap(bytes, exact));
	return document;
}

/** The names of a document as they were sent. The record itself begins with those that are numbers. */
const orders = new WeakMap<Document, string[]>();

function keepOrder(value: unknown, sent: unknown) {
	if (Array.isArray(value)) for (const [index, item] of value.entries()) keepOrder(item, (sent as unknown[])[index]);
	if (!isDocument(value) || !(sent instanceof Map)) return;
	orders.set(value, [...sent.keys()]);
	for (const [name, field] of sent) keepOrder(value[name], field);
}

/** The fields of a sort order, of which the first counts most. */
export const fieldsInOrder = (document: Document): [name: string, value: unknown][] =>
	(orders.get(document) ?? Object.keys(document)).map(name => [name, document[name]]);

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
