import { idInOrder } from '@gannet/bson';
import { type Document, toCanonicalEJSONString } from '@gannet/document-model';

const getPlainId = (document: Document) => document.get('_id')?.generateOriginalObject();

/** The user may have edited it, though the server won't take another one. */
export function getOriginalId(document: Document): unknown {
	const id = idInOrder(document.doc._id);
	return id instanceof Map ? id : getPlainId(document);
}

/** Tells the ids 1 and "1" apart. */
export const getIdText = (document: Document) => toCanonicalEJSONString({ id: getPlainId(document) });
