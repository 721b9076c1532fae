import type { AutoEncryptionOptions } from '@gannet/connection-info';

/** The names of the key management services for which a connection has at least one setting. */
export const getConfiguredKMSProviders = ({ kmsProviders = {} }: AutoEncryptionOptions = {}): string[] =>
	Object.keys(kmsProviders).filter(name => Object.values(kmsProviders[name] ?? {}).some(Boolean));
