import type { AutoEncryptionOptions } from '@gannet/connection-info';

/** Whether anything of in-use encryption is filled in. Opening the tab of the form alone leaves empty records. */
export function hasInUseEncryptionConfigured(autoEncryption: AutoEncryptionOptions = {}): boolean {
	const { bypassAutoEncryption, keyVaultNamespace, schemaMap, encryptedFieldsMap } = autoEncryption;
	const providers = [autoEncryption.tlsOptions, autoEncryption.kmsProviders].flatMap(map => Object.values(map ?? {}));
	return [
		bypassAutoEncryption,
		keyVaultNamespace,
		schemaMap,
		encryptedFieldsMap,
		...providers.flatMap(provider => Object.values(provider ?? {})),
	].some(Boolean);
}
