import { type Document, serialize } from '@gannet/bson';

/** Stored documents never change, so their bytes are made once. */
const storedBytes = new WeakMap<Document, Uint8Array>();

export const encode = (document: Document) => storedBytes.get(document) ?? serialize(document);

/** The size of a document that is about to be stored. */
export function encodeForStorage(document: Document): number {
	const bytes = encode(document);
	storedBytes.set(document, bytes);
	return bytes.length;
}
