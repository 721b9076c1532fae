import type { Document } from '@gannet/bson';
import { VeltoshRuntimeError } from '@gannet/shell-errors';
import type { DriverClientEncryption } from '@gannet/shell-service-provider';
import type { Collection } from './collection/collection';
import { asPrintable } from './framework/markers';
import { registerClass } from './framework/register-class';
import { ShellApiWithVeltoClass } from './framework/shell-classes';
import { assertArgsDefinedType, assertKeysDefined } from './helpers/arguments';
import type { Velto } from './velto';

/** Encrypts single values for a connection that has options for that. */
export class ClientEncryption extends ShellApiWithVeltoClass {
	readonly #encryption: DriverClientEncryption;

	constructor(velto: Velto) {
		super(velto);
		const { schemaMap, encryptedFieldsMap, ...options } = velto._fleOptions ?? {};
		const { _serviceProvider: provider } = velto;
		if (!provider.createClientEncryption) throw new VeltoshRuntimeError('FLE API is not available');
		this.#encryption = provider.createClientEncryption(options);
	}

	override [asPrintable](): string {
		return `ClientEncryption class for ${this._velto[asPrintable]()}`;
	}

	get _encryption(): DriverClientEncryption {
		return this.#encryption;
	}

	async encrypt(keyId: unknown, value: unknown, algorithmOrOptions: string | Document): Promise<unknown> {
		assertArgsDefinedType([keyId, value], [true, true], 'ClientEncryption.encrypt');
		const options = typeof algorithmOrOptions === 'object' ? algorithmOrOptions : { algorithm: algorithmOrOptions };
		return this.#encryption.encrypt(value, { keyId, ...options });
	}

	async decrypt(value: unknown): Promise<unknown> {
		assertArgsDefinedType([value], [true], 'ClientEncryption.decrypt');
		return this.#encryption.decrypt(value);
	}

	async encryptExpression(keyId: unknown, expression: Document, options: Document): Promise<unknown> {
		assertArgsDefinedType([keyId, expression, options], [true, true, true], 'ClientEncryption.encryptExpression');
		return this.#encryption.encryptExpression(expression, { keyId, ...options });
	}

	async createEncryptedCollection(
		database: string,
		collection: string,
		options: Document,
	): Promise<{ collection: Collection; encryptedFields: Document }> {
		const caller = 'ClientEncryption.createEncryptedCollection';
		assertArgsDefinedType([database], ['string'], caller);
		assertArgsDefinedType([collection], ['string'], caller);
		assertArgsDefinedType([options], ['object'], caller);
		assertKeysDefined(options, ['provider', 'createCollectionOptions']);
		const { _serviceProvider: provider } = this._velto;
		if (!provider.createEncryptedCollection) {
			throw new VeltoshRuntimeError('Runtime does not support createEncryptedCollection yet');
		}
		const { encryptedFields } = await provider.createEncryptedCollection(
			database,
			collection,
			options,
			this.#encryption,
		);
		return { collection: this._velto.getDB(database).getCollection(collection), encryptedFields };
	}
}
registerClass(ClientEncryption, {
	name: 'ClientEncryption',
	methods: {
		encrypt: { returnsPromise: true },
		decrypt: { returnsPromise: true },
		encryptExpression: { returnsPromise: true },
		createEncryptedCollection: { returnsPromise: true, apiVersions: [1] },
	},
});
