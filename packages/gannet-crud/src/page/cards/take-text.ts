import { Document } from '@gannet/document-model';

/** Gives the document the fields that the user has written as text; throws when the text is no document. */
export function takeText(doc: Document, text: string): void {
	const edited = Document.FromEJSON(text);
	// The text doesn't tell all types of numbers apart.
	edited.preserveTypes(doc);
	edited.restoreValues(doc);
	doc.apply(edited);
}
