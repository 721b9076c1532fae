import type { Document } from '@gannet/document-model';
import { useState } from 'react';

const documents = new WeakSet<Document>();

/** A saved document gets a new card, which has to say that it was saved. */
export const markAsJustUpdated = (document: Document) => void documents.add(document);

/** True for the first card of such a document. */
export const useIsJustUpdated = (document: Document) => useState(() => documents.delete(document))[0];
