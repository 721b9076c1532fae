/*
 * Gives scripts the methods for creating, finding, renaming and deleting data keys. A vault is
 * opened through `_open`, which first derives the key collection from the connection's encryption
 * options and then tries to put a unique index on the alternate names. Single keys are looked up
 * directly in that collection, while the other operations are handed to the `_encryption` object
 * of the ClientEncryption. The arguments for a new key come in several forms, which
 * `readKeyOptions` brings into one record beforehand.
 */
import type { Document } from '@gannet/bson';
import { CommonErrors, VeltoshInvalidInputError } from '@gannet/shell-errors';
import type { ClientEncryption } from './client-encryption';
import type { Collection } from './collection/collection';
import { Cursor } from './cursors';
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { assertArgsDefinedType } from './helpers/arguments';
import { invalidArgument } from './helpers/errors';
import { withoutAbsent } from './helpers/options';

/** Manages the keys with which values are encrypted. They lie in a collection of their own. */
export class KeyVault extends ShellApiWithVeltoClass {
	readonly _keyColl: Collection;

	constructor(readonly _clientEncryption: ClientEncryption) {
		const { _velto: velto } = _clientEncryption;
		super(velto);
		const namespace: string | undefined = velto._fleOptions?.keyVaultNamespace;
		if (!namespace) throw new VeltoshInvalidInputError('FLE options must be passed to the Velto object');
		// Splits at the first dot, as a collection name may contain dots itself: `a.b.c` gives
		// database `a` and collection `b.c`. Without a dot nothing matches, both parts are
		// undefined and the next line throws.
		const [, database, collection] = /^([^.]+)\.(.+)$/s.exec(namespace) ?? [];
		if (!database || !collection) throw new VeltoshInvalidInputError(`Invalid keyVaultNamespace '${namespace}'`);
		this._keyColl = velto.getDB(database).getCollection(collection);
	}

	override [asPrintable](): string {
		return `KeyVault class for ${this._velto[asPrintable]()}`;
	}

	static async _open(encryption: ClientEncryption): Promise<KeyVault> {
		// A constructor can't wait, so the work on the index follows in `_init`.
		const vault = new KeyVault(encryption);
		await vault._init();
		return vault;
	}

	/** Two keys must not share a name. The vault can be used without the index that sees to that. */
	async _init(): Promise<void> {
		// If the indexes can't be listed, they count as missing and creating one is tried anyway.
		const patterns = await this._keyColl.getIndexKeys().catch(() => []);
		// An index that has `keyAltNames` among its fields is enough, whether it is unique or not.
		if (patterns.some(pattern => 'keyAltNames' in pattern)) return;
		try {
			// Must precede the index. An empty list also satisfies `$exists`, so two keys with
			// empty lists would clash under the unique index; without the field they stay out of
			// it.
			await this._keyColl.updateMany(
				{ keyAltNames: { $size: 0 } },
				{ $unset: { keyAltNames: '' }, $currentDate: { updateDate: true } },
			);
			// Keys without alternate names are left out, as the unique index would otherwise take
			// their missing values for duplicates.
			const partialFilterExpression = { keyAltNames: { $exists: true } };
			await this._keyColl.createIndex({ keyAltNames: 1 }, { unique: true, partialFilterExpression });
		} catch (error) {
			// A failure of the update ends up here as well. It is only reported, so `_open` still
			// returns the vault.
			await this._instanceState.printWarning(
				`Creating 'keyAltNames' index on '${this._keyColl._fullName}' failed: ${(error as Error).message}`,
			);
		}
	}

	async createKey(kms: string, masterKeyOrOptions?: unknown, names?: string[]): Promise<unknown> {
		const options = readKeyOptions(kms, masterKeyOrOptions, names);
		// A record without entries is passed on as undefined, as if no options had been given.
		return this._clientEncryption._encryption.createDataKey(kms, Object.keys(options).length ? options : undefined);
	}

	async getKey(id: unknown): Promise<Document | null> {
		assertArgsDefinedType([id], [true], 'KeyVault.getKey');
		return this._findKey({ _id: id });
	}

	async getKeyByAltName(name: string): Promise<Document | null> {
		assertArgsDefinedType([name], ['string'], 'KeyVault.getKeyByAltName');
		// The field holds a list, and the filter matches a key if one of its elements equals the
		// name.
		return this._findKey({ keyAltNames: name });
	}

	async _findKey(filter: Document): Promise<Document | null> {
		// Gives null when no key matches.
		return (await this._keyColl.find(filter)).limit(1).next();
	}

	async getKeys(): Promise<Cursor> {
		// Wrapped so that scripts get the shell's own cursor and not the one of the library.
		return new Cursor(this._velto, this._clientEncryption._encryption.getKeys());
	}

	async deleteKey(id: unknown): Promise<unknown> {
		assertArgsDefinedType([id], [true], 'KeyVault.deleteKey');
		return this._clientEncryption._encryption.deleteKey(id);
	}

	async addKeyAlternateName(id: unknown, name: string): Promise<unknown> {
		assertArgsDefinedType([id, name], [true, 'string'], 'KeyVault.addKeyAlternateName');
		return this._clientEncryption._encryption.addKeyAltName(id, name);
	}

	async removeKeyAlternateName(id: unknown, name: string): Promise<unknown> {
		assertArgsDefinedType([id, name], [true, 'string'], 'KeyVault.removeKeyAlternateName');
		return this._clientEncryption._encryption.removeKeyAltName(id, name);
	}

	async rewrapManyDataKey(filter: Document, options?: Document): Promise<unknown> {
		return this._clientEncryption._encryption.rewrapManyDataKey(filter, options);
	}

	async createDataKey(kms: string, masterKeyOrOptions?: unknown, names?: string[]): Promise<unknown> {
		// The alias goes through the main method, as the two below do, so a complaint about
		// arguments names that method: `removeKeyAltName` reports
		// `KeyVault.removeKeyAlternateName`.
		return this.createKey(kms, masterKeyOrOptions, names);
	}

	async removeKeyAltName(id: unknown, name: string): Promise<unknown> {
		return this.removeKeyAlternateName(id, name);
	}

	async addKeyAltName(id: unknown, name: string): Promise<unknown> {
		return this.addKeyAlternateName(id, name);
	}
}

/** The master key may stand alone, with the names after it, or all in one record. */
function readKeyOptions(kms: string, second: unknown, names?: string[]): Document {
	assertArgsDefinedType([kms], [true], 'KeyVault.createKey');
	if (typeof second === 'string') {
		// An empty string means "no master key", which only `local` can do without, so the names
		// may follow as third argument. Any other string is refused, for `local` too.
		if (kms === 'local' && !second) return withoutAbsent({ keyAltNames: names });
		throw new VeltoshInvalidInputError(
			'KeyVault.createKey does not support providing masterKey as string anymore. For AWS please use createKey("aws", { region: ..., key: ... })',
			CommonErrors.Deprecated,
		);
	}
	if (Array.isArray(second)) {
		if (kms !== 'local') {
			throw invalidArgument('KeyVault.createKey requires masterKey to be given as second argument if KMS is not local');
		}
		// Names given in both places would leave open which of them count.
		if (names) {
			throw invalidArgument(
				'KeyVault.createKey was supplied with an array for the masterKey and keyAltNames - either specify keyAltNames as second argument or set undefined for masterKey',
			);
		}
		// `createKey('local', ['a', 'b'])` comes to `{ keyAltNames: ['a', 'b'] }`.
		return { keyAltNames: second };
	}
	// `in` throws on null and undefined, hence the empty record.
	const given = (second ?? {}) as Document;
	// One of these three fields marks the argument as the whole record. Otherwise it is the master
	// key itself: `createKey('aws', { region, key }, ['n'])` gives `{ masterKey: { region, key },
	// keyAltNames: ['n'] }`.
	const isWhole = ['masterKey', 'keyAltNames', 'keyMaterial'].some(option => option in given);
	const { masterKey, keyAltNames, keyMaterial } = isWhole ? given : { masterKey: second ?? undefined };
	// Names in the third argument win over those in the record.
	return withoutAbsent({ masterKey, keyAltNames: names ?? keyAltNames, keyMaterial });
}

// Lists the methods meant for scripts, aliases included; `_open`, `_init` and `_findKey` stay
// internal. The keys must match the method names above.
registerClass(KeyVault, {
	name: 'KeyVault',
	methods: {
		createKey: { returnsPromise: true, apiVersions: [1] },
		getKey: { returnsPromise: true, apiVersions: [1] },
		getKeyByAltName: { returnsPromise: true, apiVersions: [1] },
		getKeys: { returnsPromise: true, apiVersions: [1], returnType: 'Cursor' },
		deleteKey: { returnsPromise: true, apiVersions: [1] },
		addKeyAlternateName: { returnsPromise: true, apiVersions: [1] },
		removeKeyAlternateName: { returnsPromise: true, apiVersions: [1] },
		rewrapManyDataKey: { returnsPromise: true, apiVersions: [1] },
		createDataKey: { returnsPromise: true, apiVersions: [1] },
		removeKeyAltName: { returnsPromise: true, apiVersions: [1] },
		addKeyAltName: { returnsPromise: true, apiVersions: [1] },
	},
});
