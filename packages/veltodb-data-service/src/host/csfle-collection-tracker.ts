import { type Document, EJSON, kDecoratedKeys } from '@gannet/bson';
import type { AutoEncryptionOptions } from '@gannet/connection-info';
import type { VeltoClient } from '@gannet/driver/host';
import { isPlainRecord } from '@gannet/gannet-utils';
import { EncryptedFieldSet, readEncryptedFields, readSchema } from './encrypted-fields';

/** What the server has said about a collection. */
interface ServerInfo {
	fields: ReturnType<typeof readSchema>;
	hasSchema: boolean;
	lastUpdated: number;
}

const maxAgeMS = 60_000;

const readServerFields = ({ options }: Document) => [
	...readSchema(options?.validator?.$jsonSchema),
	...readEncryptedFields(options?.encryptedFields),
];

/**
 * Remembers which fields are encrypted. A server that tells the driver of fewer than before would get them in plain, and
 * so would a document that is written back without the knowledge of what in it was decrypted.
 */
export class CSFLECollectionTracker {
	/** What is known of each collection, by its namespace. */
	readonly #known = new Map<string, ServerInfo>();
	readonly #options: AutoEncryptionOptions;

	constructor(options: AutoEncryptionOptions = {}) {
		this.#options = options;
	}

	/** Takes an entry of a listing. */
	updateCollectionInfo(ns: string, entry: Document): void {
		const hasSchema = Boolean(entry.options?.validator?.$jsonSchema);
		this.#known.set(ns, { fields: readServerFields(entry), hasSchema, lastUpdated: Date.now() });
	}

	/** Forgets collections that the user has dropped: a new one of that name may have other fields. */
	forget(isDropped: (ns: string) => boolean): void {
		for (const ns of this.#known.keys()) if (isDropped(ns)) this.#known.delete(ns);
	}

	isOutdated(ns: string): boolean {
		// The clock may have been set back.
		return Math.abs(Date.now() - (this.#known.get(ns)?.lastUpdated ?? 0)) >= maxAgeMS;
	}

	getSchema(ns: string): { hasSchema: boolean; encryptedFields: EncryptedFieldSet } {
		const { schemaMap, encryptedFieldsMap } = this.#options;
		const { fields = [], hasSchema = false } = this.#known.get(ns) ?? {};
		const own = [...readSchema(schemaMap?.[ns]), ...readEncryptedFields(encryptedFieldsMap?.[ns])];
		const all = [...own, ...fields];
		return { hasSchema: hasSchema || all.length > 0, encryptedFields: new EncryptedFieldSet(all) };
	}

	/** Looks at what the client's encrypter reads of collections, before the encrypter does. */
	guard({ autoEncrypter }: VeltoClient): void {
		if (!autoEncrypter) return;
		const { metadataClient } = autoEncrypter;
		const check = this.#check.bind(this);
		autoEncrypter.metadataClient = {
			db: name => ({
				async *listCollections(filter, options) {
					const entries: Document[] = [];
					for await (const entry of metadataClient.db(name).listCollections(filter, options)) entries.push(entry);
					check(name, filter, entries);
					yield* entries;
				},
			}),
		};
	}

	#check(database: string, filter: Document, entries: Document[]): void {
		const names: unknown[] = Array.isArray(filter.name?.$in) ? filter.name.$in : [filter.name];
		if (!names.every(name => typeof name === 'string')) {
			const request = `'${database}' with filter: ${EJSON.stringify(filter)}`;
			throw new Error(`[Gannet] Unexpected listCollections request on ${request}`);
		}
		const listed = new Map(entries.map(entry => [`${database}.${entry.name}`, entry]));
		for (const ns of new Set([...names.map(name => `${database}.${name}`), ...listed.keys()])) {
			const known = this.#known.get(ns)?.fields ?? [];
			const entry = listed.get(ns);
			if (known.length && !entry) {
				throw new Error(`[Gannet] Missing encrypted field information for collection '${ns}'`);
			}
			const fields = new EncryptedFieldSet(entry ? readServerFields(entry) : []);
			const missing = known.find(({ path }) => !fields.has(path));
			if (!missing) continue;
			const field = missing.path.join('.');
			throw new Error(`[Gannet] Missing encrypted field '${field}' of collection '${ns}' in listCollections result`);
		}
	}
}

/** The paths of the fields that came encrypted. */
export function readDecryptedPaths(value: unknown, path: string[] = []): string[][] {
	if (!isPlainRecord(value) && !Array.isArray(value)) return [];
	const keys = (value as { [kDecoratedKeys]?: string[] })[kDecoratedKeys] ?? [];
	const inside = Object.entries(value).flatMap(([key, item]) => readDecryptedPaths(item, [...path, key]));
	return [...keys.map(key => [...path, key]), ...inside];
}
