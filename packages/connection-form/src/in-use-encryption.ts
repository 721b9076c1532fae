import type { Document } from '@gannet/bson';
import type { AutoEncryptionOptions, ConnectionOptions } from '@gannet/connection-info';
import { isPlainRecord } from '@gannet/gannet-utils';
import { ParseMode, parse } from '@gannet/shell-literal-parser';

/** A document that the user has typed, kept together with its text and with what is wrong with that. */
export interface EncryptedFieldConfig extends Document {
	'$gannet.error': string | null;
	'$gannet.rawText': string;
}

/** Gives nothing for blank text. */
export function parseEncryptedFieldConfigText(text: string): EncryptedFieldConfig | undefined {
	if (!text.trim()) return undefined;
	try {
		const document = parse(text, { mode: ParseMode.Strict });
		if (!isPlainRecord(document) && !Array.isArray(document)) throw new Error('Field contained invalid input');
		return { ...document, '$gannet.error': null, '$gannet.rawText': text };
	} catch (error) {
		return { '$gannet.error': (error as Error).message, '$gannet.rawText': text };
	}
}

/** Reads the typed documents anew: where connections are saved, dates and identifiers become mere texts. */
export function reparseEncryptedFieldConfigs(options: ConnectionOptions): ConnectionOptions {
	const autoEncryption = options.fleOptions?.autoEncryption;
	if (!options.fleOptions || !autoEncryption) return options;
	const reparsed = { ...autoEncryption };
	for (const name of ['schemaMap', 'encryptedFieldsMap'] as const) {
		const config = autoEncryption[name];
		if (config?.['$gannet.error'] !== null) continue;
		reparsed[name] = parseEncryptedFieldConfigText(config['$gannet.rawText']);
	}
	return { ...options, fleOptions: { ...options.fleOptions, autoEncryption: reparsed } };
}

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
