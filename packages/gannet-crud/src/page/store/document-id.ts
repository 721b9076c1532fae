import { idInOrder } from '@gannet/bson';
import { type Document, toCanonicalEJSONString } from '@gannet/document-model';

/** As it was read. The user may have edited it, though the server won't take another one, or named another field so. */
export const getOriginalId = ({ doc }: Document): unknown => idInOrder(doc._id);

/** Tells the ids 1 and "1" apart. */
export const getIdText = ({ doc }: Document) => toCanonicalEJSONString({ id: doc._id });
