import type { Document } from '@gannet/bson';
import { BsonTypeCaster } from '@gannet/bson-type-checker';
import { isPlainRecord } from '@gannet/gannet-utils';

/** A field that a form offers. */
export interface WizardField {
	/** The names on the way to it, between dots. */
	readonly name: string;
	readonly type?: string;
}

/** Every field that the documents have, by name. Of one that has several types the first counts. */
export function getFieldsOfDocuments(documents: readonly Document[]): WizardField[] {
	const fields = new Map<string, WizardField>();
	const visit = (value: unknown, path: string) => {
		if (Array.isArray(value)) for (const item of value) visit(item, path);
		if (!isPlainRecord(value)) return;
		for (const [key, inner] of Object.entries(value)) {
			const name = path ? `${path}.${key}` : key;
			if (!fields.has(name)) fields.set(name, { name, type: BsonTypeCaster.type(inner) });
			visit(inner, name);
		}
	};
	for (const document of documents) visit(document, '');
	return [...fields.values()].sort((a, b) => (a.name < b.name ? -1 : 1));
}
