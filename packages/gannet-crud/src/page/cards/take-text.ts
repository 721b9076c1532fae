import { Document } from '@gannet/document-model';
import { checkJSON } from '../is-json';

/** Gives the document the fields that the user has written as text; throws when the text is no document. */
export function takeText(doc: Document, text: string): void {
	checkJSON(text);
	const edited = Document.FromEJSON(text);
	// The text doesn't tell all types of numbers apart.
	edited.preserveTypes(doc);
	edited.restoreValues(doc);
	doc.apply(edited);
}
