/*
 * Tests how a data service handles fields that are encrypted on the client: reading them from a
 * schema or a configuration, refusing listings that no longer show them, and refusing to write
 * decrypted values back as plain text. The service is given a client class whose encrypter only
 * lists collections, so no encryption library is needed. Each test starts its own deployment where
 * it needs one, and changes collections on it directly to play a server whose answers differ from
 * what the service has learnt. The last test uses the real client class and expects connecting to
 * fail.
 */
import { type Document, kDecoratedKeys } from '@gannet/bson';
import { VeltoClient, type VeltoClientOptions } from '@gannet/driver/host';
import { createLogger } from '@gannet/gannet-logging';
import { startDeployment } from '@gannet/test-deployment/host';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createDataService } from './data-service';
import { EncryptedFieldSet, readEncryptedFields, readSchema } from './encrypted-fields';
import { createTestWindow } from './test-window';

const deterministic = 'AEAD_AES_256_CBC_HMAC_SHA_512-Deterministic';
/**
 * Two fields are encrypted at different depths. Only ssn gets the given algorithm; address.street
 * names none, so it is encrypted but never counts as queryable.
 */
const schema = (algorithm: string) => ({
	properties: { ssn: { encrypt: { algorithm } }, address: { properties: { street: { encrypt: {} } } } },
});

test('fields are encrypted for a schema, a configuration, or both', () => {
	const ofSchema = readSchema(schema(deterministic));
	const ofConfiguration = readEncryptedFields({
		fields: [{ path: 'ssn' }, { path: 'a.b', queries: { queryType: 'range' } }, { path: 'c', queries: [{}] }],
	});
	expect(new EncryptedFieldSet(ofSchema).toRecord()).toEqual({
		encryptedFields: [['ssn'], ['address', 'street']],
		equalityQueryableEncryptedFields: [['ssn']],
	});
	// Where both sources name a field, it stays queryable only if both say so: ssn is
	// deterministic in the schema, but the configuration lists no queries for it, so it drops out.
	// a.b has a query type and stays, while the empty query of c doesn't count.
	const both = new EncryptedFieldSet([...ofSchema, ...ofConfiguration]);
	expect(both.toRecord()).toEqual({
		encryptedFields: [['ssn'], ['address', 'street'], ['a', 'b'], ['c']],
		equalityQueryableEncryptedFields: [['a', 'b']],
	});
	// Only the exact path counts: a holds the encrypted a.b, but isn't encrypted itself.
	expect(both.has(['a'])).toBe(false);
	expect([...readSchema(undefined), ...readEncryptedFields(undefined)]).toEqual([]);
});

/** Has an encrypter that encrypts nothing, and only asks what to encrypt. */
class EncryptingClient extends VeltoClient {
	/**
	 * Holds only clients that were made with autoEncryption, oldest first. The plain client that a
	 * service opens beside them never appears here.
	 */
	static readonly made: EncryptingClient[] = [];
	override readonly autoEncrypter: VeltoClient['autoEncrypter'] = undefined;

	constructor(text: string, { autoEncryption, ...options }: VeltoClientOptions) {
		super(text, options);
		if (!autoEncryption) return;
		this.autoEncrypter = { metadataClient: this };
		EncryptingClient.made.push(this);
	}

	/**
	 * Lists collections through the metadata client, as an encrypter would to find out what to
	 * encrypt. On a client without an encrypter the result is empty.
	 */
	async ask(filter: Document): Promise<Document[]> {
		const entries: Document[] = [];
		const database = this.autoEncrypter?.metadataClient.db('shop');
		for await (const entry of database?.listCollections(filter) ?? []) entries.push(entry);
		return entries;
	}
}

async function open() {
	const deployment = await startDeployment();
	// The map covers only shop.customers, which is never created on the server. What is known of
	// shop.orders has to come from its validator.
	const autoEncryption = {
		kmsProviders: { local: { key: 'a' } },
		schemaMap: { 'shop.customers': schema(deterministic) },
		bypassQueryAnalysis: true,
	};
	const options = {
		connectionString: deployment.connectionString,
		fleOptions: { storeCredentials: false, autoEncryption },
	};
	const service = createDataService(1, options, {}, createLogger('TEST'), EncryptingClient);
	await service.connect();
	// The service disconnects first, while its server still answers.
	onTestFinished(async () => {
		await service.disconnect();
		await deployment.close();
	});
	await deployment.run('shop', { create: 'orders', validator: { $jsonSchema: schema('random') } });
	return { deployment, service, newest: () => EncryptingClient.made.at(-1) as EncryptingClient };
}

test('a server that hides what is encrypted gets nothing, also from a client that was made anew', async () => {
	const { deployment, service, newest } = await open();
	// The service lists the collections while the validator is still there, so there is something
	// to compare later answers with.
	await service.listCollections('shop');
	const first = newest();
	expect(service.client).toBe(first);
	expect(await first.ask({ name: 'orders' })).toHaveLength(1);

	// Changing a collection through the service replaces the encrypting client and closes the old
	// one. What was learnt before has to hold for the new client too.
	await service.updateCollection('shop.orders', { validationLevel: 'moderate' });
	expect(newest()).not.toBe(first);
	expect(service.client).toBe(newest());
	expect(first.closed).toBe(true);

	// These changes bypass the service. A listing that lacks a field known to be encrypted, or the
	// whole collection, has to fail: an empty answer would let ssn be written unencrypted.
	await deployment.run('shop', { collMod: 'orders', validator: {} });
	await expect(newest().ask({ name: 'orders' })).rejects.toThrow(
		"[Gannet] Missing encrypted field 'ssn' of collection 'shop.orders' in listCollections result",
	);
	await deployment.run('shop', { drop: 'orders' });
	await expect(newest().ask({ name: { $in: ['orders'] } })).rejects.toThrow(
		"[Gannet] Missing encrypted field information for collection 'shop.orders'",
	);
	// A pattern is refused outright, unlike a name or a list of names as above.
	await expect(newest().ask({ name: /o/ })).rejects.toThrow("Unexpected listCollections request on 'shop' with filter");

	// When the service itself drops the database, its collections are no longer expected, and an
	// empty listing is fine again.
	await service.dropDatabase('shop');
	expect(await newest().ask({ name: 'orders' })).toEqual([]);
	service.setCSFLEEnabled(false);
	expect(service.getCSFLEMode()).toBe('disabled');
	expect(service.client.autoEncrypter).toBeUndefined();
});

test('a document is only written back when all that was decrypted will be encrypted again', async () => {
	const { deployment, service } = await open();
	// Marks the given keys as decrypted. The property isn't enumerable, so it doesn't show up
	// among the document's fields.
	const decrypted = (...keys: string[]) =>
		Object.defineProperty({ ssn: 1, street: 2 }, kDecoratedKeys, { value: keys });
	const isAllowed = (document: Document, name = 'orders') => service.isUpdateAllowed(`shop.${name}`, document);
	expect(await isAllowed({ a: 1 })).toBe(true);
	expect(await isAllowed(decrypted('ssn'))).toBe(true);
	expect(await isAllowed({ address: decrypted('street') })).toBe(true);
	// Every marked key has to be encrypted at its own path: address.street is, but address.ssn
	// isn't, although a top-level ssn is.
	expect(await isAllowed({ address: decrypted('street', 'ssn') })).toBe(false);
	// The configuration alone is enough for customers, while nothing is known of others.
	expect(await isAllowed(decrypted('ssn'), 'customers')).toBe(true);
	expect(await isAllowed(decrypted('ssn'), 'others')).toBe(false);

	await deployment.run('shop', { collMod: 'orders', validator: {} });
	// The validator is gone, but for a while the answer still rests on what was read before. Only
	// a minute later is the collection looked up again.
	expect(await isAllowed(decrypted('ssn'))).toBe(true);
	// Only Date is faked, as the connection to the deployment still depends on real timers.
	vi.useFakeTimers({ now: Date.now() + 60_000, toFake: ['Date'] });
	onTestFinished(() => void vi.useRealTimers());
	expect(await isAllowed(decrypted('ssn'))).toBe(false);
	expect(await service.knownSchemaForCollection('shop.orders')).toEqual({
		hasSchema: false,
		encryptedFields: { encryptedFields: [], equalityQueryableEncryptedFields: [] },
	});
	await expect(service.createDataKey('local')).rejects.toThrow('Client-side encryption needs a library');
});

test('without the library nothing connects that should encrypt', async () => {
	const deployment = await startDeployment();
	onTestFinished(() => deployment.close());
	const { connectTo } = createTestWindow();
	const connect = (autoEncryption: Document) =>
		connectTo({
			connectionString: deployment.connectionString,
			fleOptions: {
				storeCredentials: false,
				autoEncryption: { kmsProviders: { local: { key: 'a' } }, ...autoEncryption },
			},
		});
	await expect(connect({})).rejects.toThrow(
		'Automatic encryption is only available with Skyloft and VeltoDB Enterprise',
	);
	await expect(connect({ bypassQueryAnalysis: true })).rejects.toThrow('Automatic encryption needs a library');
	// A failed attempt closes its clients without waiting for them, so the sockets may vanish a
	// little after the error.
	await vi.waitFor(() => expect(deployment.servers.flatMap(({ sockets }) => [...sockets])).toEqual([]));
});
