import type { Document } from '@gannet/bson';
import type * as driver from '@gannet/driver/host';
import { Namespace } from '@gannet/veltodb-ns';
import type { Operation } from '../operation';
import { runCommand } from '../run-command';

export const createCollection: Operation<'createCollection'> = async ({ client }, ns, options) => {
	const { database, collection } = new Namespace(ns);
	await client.db(database).createCollection(collection, options);
};

export const createView: Operation<'createView'> = async ({ client }, name, sourceNs, pipeline, options) => {
	const { database, collection: viewOn } = new Namespace(sourceNs);
	await client.db(database).createCollection(name, { ...options, viewOn, pipeline });
};

export const updateCollection: Operation<'updateCollection'> = async ({ client }, ns, flags) => {
	const { database, collection } = new Namespace(ns);
	return runCommand(client.db(database), { collMod: collection, ...flags }, { readPreference: 'primary' });
};

export const renameCollection: Operation<'renameCollection'> = async (service, ns, newCollectionName) => {
	await service.collection(ns).rename(newCollectionName);
};

export const dropCollection: Operation<'dropCollection'> = async (service, ns) => {
	const { db, collectionName: name } = service.collection(ns);
	const [entry] = await db
		.listCollections({ name }, { nameOnly: false })
		.toArray()
		.catch((): Document[] => []);
	const encryptedFields: Document | undefined = entry?.options?.encryptedFields;
	// With these the driver also drops the collections in which the server keeps what belongs to encrypted fields.
	return db.dropCollection(name, encryptedFields && { encryptedFields });
};

export const dropDatabase: Operation<'dropDatabase'> = async ({ client }, database) =>
	client.db(database).dropDatabase();

export const isListSearchIndexesSupported: Operation<'isListSearchIndexesSupported'> = async (service, ns) =>
	service.getSearchIndexes(ns).then(
		() => true,
		() => false,
	);

export const getSearchIndexes = (async (service, ns) =>
	service.collection(ns).listSearchIndexes().toArray() as Promise<unknown[]>) as Operation<'getSearchIndexes'>;

export const createSearchIndex: Operation<'createSearchIndex'> = async (service, ns, description) =>
	service.collection(ns).createSearchIndex(description);

export const updateSearchIndex: Operation<'updateSearchIndex'> = async (service, ns, name, definition) =>
	service.collection(ns).updateSearchIndex(name, definition);

export const dropSearchIndex: Operation<'dropSearchIndex'> = async (service, ns, name) =>
	service.collection(ns).dropSearchIndex(name);

export const createIndex: Operation<'createIndex'> = async (service, ns, spec, options) =>
	service.collection(ns).createIndex(spec, options as driver.CreateIndexesOptions);

export const dropIndex: Operation<'dropIndex'> = async (service, ns, name) => service.collection(ns).dropIndex(name);
