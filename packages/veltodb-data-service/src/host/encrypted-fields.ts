import type { Document } from '@gannet/bson';
import type { EncryptedFields } from '@gannet/data-service-types';

interface EncryptedField {
	/** The names from the document's root. */
	path: string[];
	/** Whether a query can find the values that are equal to one. */
	equalityQueryable: boolean;
}

const deterministic = 'AEAD_AES_256_CBC_HMAC_SHA_512-Deterministic';
const queryTypes = ['equality', 'range', 'rangePreview'];

/** The encrypted fields in a JSON schema, be it the server's or the user's. */
export function readSchema(schema: Document | null | undefined, path: string[] = []): EncryptedField[] {
	if (schema?.encrypt) return [{ path, equalityQueryable: schema.encrypt.algorithm === deterministic }];
	return Object.entries<Document>(schema?.properties ?? {}).flatMap(([name, part]) =>
		readSchema(part, [...path, name]),
	);
}

/** The encrypted fields in a collection's `encryptedFields`, or in the user's for that collection. */
export function readEncryptedFields(configuration: Document | null | undefined): EncryptedField[] {
	const fields: { path: string; queries?: Document | Document[] }[] = configuration?.fields ?? [];
	return fields.map(({ path, queries = [] }) => ({
		path: path.split('.'),
		equalityQueryable: [queries].flat().some(({ queryType }) => queryTypes.includes(queryType)),
	}));
}

/** The encrypted fields of a collection. One can be searched for only if all sources that name it say so. */
export class EncryptedFieldSet {
	readonly #fields = new Map<string, EncryptedField>();

	constructor(fields: EncryptedField[]) {
		for (const { path, equalityQueryable } of fields) {
			const key = JSON.stringify(path);
			const isQueryable = equalityQueryable && this.#fields.get(key)?.equalityQueryable !== false;
			this.#fields.set(key, { path, equalityQueryable: isQueryable });
		}
	}

	has(path: string[]): boolean {
		return this.#fields.has(JSON.stringify(path));
	}

	/** The fields in a form that can be sent to another process. */
	toRecord(): EncryptedFields {
		const fields = [...this.#fields.values()];
		return {
			encryptedFields: fields.map(({ path }) => path),
			equalityQueryableEncryptedFields: fields.filter(field => field.equalityQueryable).map(({ path }) => path),
		};
	}
}
