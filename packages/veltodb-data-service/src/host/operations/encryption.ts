/*
 * Answers what is known about a collection's encrypted fields and creates data keys for
 * client-side encryption. Both questions about a schema go through `readSchema`, which refreshes
 * the service's record of encrypted collections when it is outdated and then reads from it.
 */
import { ClientEncryption } from '@gannet/driver/host';
import { Namespace } from '@gannet/veltodb-ns';
import { readDecryptedPaths } from '../csfle-collection-tracker';
import type { HostDataService, OperationTable } from '../operation';

export const encryption = {
	isUpdateAllowed: {
		async run(service, ns, document) {
			const paths = readDecryptedPaths(document);
			// Without decrypted paths there is nothing to protect, so no schema is read and no
			// listing is sent.
			if (paths.length === 0) return true;
			const { encryptedFields } = await readSchema(service, ns);
			// A single decrypted path that the schema doesn't name is enough to refuse the update.
			return paths.every(path => encryptedFields.has(path));
		},
	},
	knownSchemaForCollection: {
		async run(service, ns) {
			const { hasSchema, encryptedFields } = await readSchema(service, ns);
			return { hasSchema, encryptedFields: encryptedFields.toRecord() };
		},
	},
	createDataKey: {
		logId: 1_001_000_123,
		describe: (_, provider) => ({ provider }),
		async run(service, provider, options = {}) {
			const { client } = service;
			const { keyVaultNamespace, kmsProviders, tlsOptions } =
				service.getConnectionOptions().fleOptions?.autoEncryption ?? {};
			const { proxyHost, proxyPort, proxyUsername, proxyPassword } = client.options;
			const proxyOptions = proxyHost ? { proxyHost, proxyPort, proxyUsername, proxyPassword } : undefined;
			const settings = { keyVaultNamespace, kmsProviders, tlsOptions, ...(proxyOptions && { proxyOptions }) };
			return new ClientEncryption(client, settings).createDataKey(provider, options);
		},
	},
} satisfies Partial<OperationTable>;

async function readSchema(service: HostDataService, ns: string) {
	const { database, collection } = new Namespace(ns);
	// The result is dropped, since only the side effect counts: a listing of full entries, not
	// just names, updates the record that is read next.
	if (service.encryptedCollections.isOutdated(ns)) await service.listCollections(database, { name: collection });
	return service.encryptedCollections.getSchema(ns);
}
