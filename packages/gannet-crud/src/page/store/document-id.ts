import { type Document, toCanonicalEJSONString } from '@gannet/document-model';

/** The user may have edited it, though the server won't take another one. */
export const getOriginalId = (document: Document) => document.get('_id')?.generateOriginalObject();

/** Tells the ids 1 and "1" apart. */
export const getIdText = (document: Document) => toCanonicalEJSONString({ id: getOriginalId(document) });
