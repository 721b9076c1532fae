/*
 * Holds the rules for KMS providers that the form needs without drawing anything: which fields a
 * type has, how a stored value is shown, which errors belong to a field, and how names are made
 * and checked. A provider name is its type, optionally followed by a colon and a suffix, and the
 * functions here build or take apart that form. The field table drives both the order of the
 * inputs and the keys under which their values are read.
 */
import { Binary } from '@gannet/bson';
import type { AutoEncryptionOptions } from '@gannet/connection-info';
import { type ConnectionFormError, errorMessageByFieldName, fieldHasError } from '../../form-errors';

export type KMSProviderType = 'local' | 'aws' | 'gcp' | 'azure' | 'kmip';

interface KMSField {
	/**
	 * The key of the value within the provider's entry in kmsProviders.
	 */
	name: string;
	label: string;
	description: string;
	/**
	 * Without a kind the field is a plain TextField; 'textarea' is drawn by another component, and
	 * 'password' is passed on as the input type.
	 */
	kind?: 'password' | 'textarea';
	optional?: true;
}

/**
 * Has no description, so each use has to add one: gcp takes it from optionalHost, kmip brings its
 * own and stays required.
 */
const endpoint = { name: 'endpoint', label: 'Endpoint' };
/**
 * Without as const, optional would widen to boolean and no longer fit KMSField, which admits only
 * true.
 */
const optionalHost = { description: 'A host with an optional port.', optional: true } as const;

/** What each kind of key management service asks for, in the order in which the form shows it. */
export const KMS_PROVIDER_FIELDS: Record<KMSProviderType, KMSField[]> = {
	local: [
		{
			name: 'key',
			label: 'Key',
			description:
				'A 96-byte long base64-encoded string. Locally managed keys do not require additional setup, but are not recommended for production applications.',
		},
	],
	azure: [
		{ name: 'tenantId', label: 'Tenant ID', description: 'The tenant ID identifies the organization for the account.' },
		{
			name: 'clientId',
			label: 'Client ID',
			description: 'The client ID to authenticate a registered application.',
		},
		{
			name: 'clientSecret',
			label: 'Client Secret',
			description: 'The client secret to authenticate a registered application.',
			kind: 'password',
		},
		{ name: 'identityPlatformEndpoint', label: 'Identity Platform Endpoint', ...optionalHost },
	],
	gcp: [
		{
			name: 'email',
			label: 'Service Account E-Mail',
			description: 'The service account email to authenticate.',
		},
		{
			name: 'privateKey',
			label: 'Private Key',
			description: 'A base64-encoded PKCS#8 private key.',
			kind: 'textarea',
		},
		{ ...endpoint, ...optionalHost },
	],
	aws: [
		{ name: 'accessKeyId', label: 'Access Key ID', description: 'The access key used for the AWS KMS provider.' },
		{
			name: 'secretAccessKey',
			label: 'Secret Access Key',
			description: 'The secret access key used for the AWS KMS provider.',
			kind: 'password',
		},
		{
			name: 'sessionToken',
			label: 'Session Token',
			description:
				'An optional AWS session token that will be used as the X-Amz-Security-Token header for AWS requests.',
			kind: 'password',
			optional: true,
		},
	],
	kmip: [{ ...endpoint, description: 'The endpoint consists of a hostname and port separated by a colon.' }],
};

/**
 * Compares the whole part before the first colon, so 'aws' and 'aws:2' belong to aws but 'awsx'
 * does not. Without kmsProviders the list is empty.
 */
export const getProviderNames = ({ kmsProviders }: AutoEncryptionOptions, type: KMSProviderType): string[] =>
	Object.keys(kmsProviders ?? {}).filter(name => name.split(':', 1)[0] === type);

/** A key that was saved as bytes is shown as everybody writes it. */
export function getFieldValue({ kmsProviders }: AutoEncryptionOptions, provider: string, { name }: KMSField): string {
	// A missing provider or field reads as '', which keeps the inputs controlled.
	const value = kmsProviders?.[provider]?.[name] ?? '';
	const bytes = value instanceof Binary ? value.bytes : value;
	return bytes instanceof Uint8Array ? toBase64(bytes) : String(value);
}

/**
 * Array.from can map bytes to strings, whereas the map of a Uint8Array would turn the results back
 * into numbers. The bytes 77, 97, 110 become 'Man' and then 'TWFu'.
 */
const toBase64 = (bytes: Uint8Array) => btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''));

/** Only the providers without a suffix are checked; the others of their type share the mark. */
export function getFieldError(errors: ConnectionFormError[], type: KMSProviderType, provider: string, name: string) {
	// For 'local:2' the message is looked up under 'local:2.key' but the mark under 'local.key',
	// so a card can be marked without a message of its own.
	if (type === 'local' && name === 'key') {
		return {
			message: errorMessageByFieldName(errors, `${provider}.key`),
			isMarked: fieldHasError(errors, 'local.key'),
		};
	}
	// The provider's name plays no part here: each kmip card gets the same message.
	const message = type === 'kmip' && name === 'endpoint' ? errorMessageByFieldName(errors, 'kmip.endpoint') : undefined;
	return { message, isMarked: message !== undefined };
}

/** The name of the next provider of a type: the type, or the type with a number that none has. */
export function nextKMSProviderName(type: KMSProviderType, names: string[]): string {
	if (names.length === 0) return type;
	// The bare type and worded suffixes parse to NaN and are dropped below; 'aws:2b' counts as 2.
	const numbers = names.map(name => Number.parseInt(name.slice(type.length).replace(/^:/, ''), 10));
	// One more than the highest number, so gaps are not filled: 'aws', 'aws:1' and 'aws:3' lead to
	// 'aws:4', and 'aws' alone to 'aws:1'. The 0 covers lists without numbers.
	return `${type}:${Math.max(0, ...numbers.filter(number => !Number.isNaN(number))) + 1}`;
}

export const toProviderName = (type: KMSProviderType, suffix: string): string => (suffix ? `${type}:${suffix}` : type);

/** What is wrong with the name that a provider would get, if anything. */
export function validateProviderName(type: KMSProviderType, suffix: string, otherNames: string[]): string | undefined {
	// An empty suffix stands for the bare type, so it is refused only when another provider
	// already has that name.
	if (otherNames.includes(toProviderName(type, suffix))) {
		return suffix ? 'Name already exists' : 'Name cannot be empty';
	}
	// The star admits the empty suffix. 'eu_1' passes, while 'eu-1' and anything with a colon do
	// not.
	return /^\w*$/.test(suffix) ? undefined : 'Name must be alphanumeric and may contain underscores';
}
