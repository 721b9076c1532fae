import { Document } from '@gannet/document-model';

/** Gives the document the fields that the user has written as text; throws when the text is no document. */
export function takeText(doc: Document, text: string): void {
	const edited = Document.FromEJSON(text);
	// Numbers keep their types, which the text doesn't tell.
	edited.preserveTypes(doc);
	edited.restoreValues(doc);
	doc.apply(edited);
}
