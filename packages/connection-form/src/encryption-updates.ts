/*
 * Applies one edit of in-use encryption to the options of a connection and returns the options
 * that result. `updateEncryption` deals with the flag for stored credentials itself and passes
 * every other edit to `updateAutoEncryption`. There a provider's name is the key in two maps,
 * `kmsProviders` and `tlsOptions`, which have to agree when it is renamed or removed.
 */
import type { Document } from '@gannet/bson';
import type { AutoEncryptionOptions, ConnectionOptions } from '@gannet/connection-info';
import isEmpty from 'lodash/isEmpty';
import mapKeys from 'lodash/mapKeys';
import omit from 'lodash/omit';
import { setOrRemove } from './set-or-remove';

type FLEOptions = NonNullable<ConnectionOptions['fleOptions']>;

/** An edit of in-use encryption. */
export type EncryptionUpdate =
	| { type: 'update-csfle-store-credentials'; value: boolean }
	| { type: 'update-csfle-param'; key: keyof AutoEncryptionOptions & string; value?: unknown }
	| { type: 'update-csfle-kms-param'; kmsProviderName: string; key: string; value?: unknown }
	| { type: 'update-csfle-kms-tls-param'; kmsProviderName: string; key: string; value?: unknown }
	| { type: 'add-new-csfle-kms-provider'; name: string }
	| { type: 'rename-csfle-kms-provider'; name: string; newName: string }
	| { type: 'remove-csfle-kms-provider'; name: string };

export function updateEncryption(
	fleOptions: FLEOptions = { storeCredentials: false },
	action: EncryptionUpdate,
): FLEOptions {
	if (action.type === 'update-csfle-store-credentials') return { ...fleOptions, storeCredentials: action.value };
	return { ...fleOptions, autoEncryption: updateAutoEncryption(fleOptions.autoEncryption, action) };
}

function updateAutoEncryption(
	autoEncryption: AutoEncryptionOptions = {},
	action: Exclude<EncryptionUpdate, { type: 'update-csfle-store-credentials' }>,
): AutoEncryptionOptions {
	const { kmsProviders, tlsOptions } = autoEncryption;
	switch (action.type) {
		case 'update-csfle-param':
			return setOrRemove(autoEncryption, action.key, action.value);
		case 'update-csfle-kms-param':
			return { ...autoEncryption, kmsProviders: updateProvider(kmsProviders, action) };
		case 'update-csfle-kms-tls-param':
			return { ...autoEncryption, tlsOptions: updateProvider(tlsOptions, action) };
		case 'add-new-csfle-kms-provider':
			// An added provider may be empty, unlike one whose last field is taken away in
			// `updateProvider`.
			return { ...autoEncryption, kmsProviders: { ...kmsProviders, [action.name]: {} } };
		case 'rename-csfle-kms-provider': {
			// `mapKeys` keeps the order, so a renamed provider stays in its place; removing it and
			// adding it again would move it to the end.
			const rename = (providers: object) =>
				mapKeys(providers, (_provider, name) => (name === action.name ? action.newName : name));
			// A map that isn't there isn't added, as spreading `undefined` adds nothing.
			return {
				...autoEncryption,
				...(kmsProviders && { kmsProviders: rename(kmsProviders) }),
				...(tlsOptions && { tlsOptions: rename(tlsOptions) }),
			};
		}
		case 'remove-csfle-kms-provider':
			// `omit` makes an empty object of a missing map, so both maps exist after a removal.
			return {
				...autoEncryption,
				kmsProviders: omit(kmsProviders, action.name),
				tlsOptions: omit(tlsOptions, action.name),
			};
	}
}

/** A provider without fields is none. */
function updateProvider(
	providers: Record<string, Document> | undefined,
	{ kmsProviderName, key, value }: { kmsProviderName: string; key: string; value?: unknown },
): Record<string, Document> {
	const provider = setOrRemove(providers?.[kmsProviderName], key, value);
	// The fields come first, since only then is it known whether any is left. For an empty
	// provider the value is `false`, which takes its entry out: clearing the only field of `aws`
	// removes `aws`.
	return setOrRemove(providers, kmsProviderName, !isEmpty(provider) && provider);
}
