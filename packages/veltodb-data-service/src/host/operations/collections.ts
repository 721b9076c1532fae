/*
 * Creates, changes, renames and drops collections, views and databases as entries of an operation
 * table, whose bodies get the service first and the caller's arguments after it. Namespaces are
 * split into database and collection, and the driver or a raw command does the work. The service
 * also remembers which collections are encrypted, so the drops forget the matching entries, and a
 * changed collection renews the encrypting client, in both cases after the server has answered.
 */
import { type Document, deserialize } from '@gannet/bson';
import { Namespace } from '@gannet/veltodb-ns';
import { type OperationTable, stageNames, withResult } from '../operation';
import { readListing } from '../read-listing';
import { runCommand } from '../run-command';

export const collections = {
	createCollection: {
		logId: 1_001_000_036,
		describe: (_, ns, options) => ({ ns, options }),
		async run({ client }, ns, options) {
			const { database, collection } = new Namespace(ns);
			await client.db(database).createCollection(collection, options);
		},
	},
	createView: {
		logId: 1_001_000_055,
		describe: (_, name, sourceNs, pipeline, options) => ({ name, sourceNs, stages: stageNames(pipeline), options }),
		async run({ client }, name, sourceNs, pipeline, options) {
			const { database, collection: viewOn } = new Namespace(sourceNs);
			// `viewOn` and `pipeline` follow the spread, so options with the same names can't
			// replace them. The view lands in the database of its source.
			await client.db(database).createCollection(name, { ...options, viewOn, pipeline });
		},
	},
	updateCollection: {
		logId: 1_001_000_050,
		describe: withResult(ns => ({ ns })),
		async run(service, ns, flags) {
			const { database, collection } = new Namespace(ns);
			const command = { collMod: collection, ...flags };
			const answer = await runCommand(service.client.db(database), command, { readPreference: 'primary' });
			await service.renewEncryptingClient();
			return answer;
		},
	},
	renameCollection: {
		logId: 1_001_000_276,
		async run(service, ns, newCollectionName) {
			await service.collection(ns).rename(newCollectionName);
		},
	},
	dropCollection: {
		logId: 1_001_000_059,
		describe: withResult(ns => ({ ns })),
		async run(service, ns) {
			const { db, collectionName: name } = service.collection(ns);
			const listing = db.listCollections({ name }, { nameOnly: false, raw: true });
			// A failed listing counts as an empty one: the drop still goes ahead, only without
			// `encryptedFields`.
			const [entry] = await readListing(listing, deserialize).catch((): Document[] => []);
			const encryptedFields: Document | undefined = entry?.options?.encryptedFields;
			// With these the driver also drops the collections in which the server keeps what belongs to encrypted fields.
			const isDropped = await db.dropCollection(name, encryptedFields && { encryptedFields });
			service.encryptedCollections.forget(known => known === ns);
			return isDropped;
		},
	},
	dropDatabase: {
		logId: 1_001_000_040,
		describe: withResult(db => ({ db })),
		async run(service, database) {
			const isDropped = await service.client.db(database).dropDatabase();
			// The dot ends the database name: dropping `a` forgets `a.x` but keeps `ab.x`.
			service.encryptedCollections.forget(known => known.startsWith(`${database}.`));
			return isDropped;
		},
	},
} satisfies Partial<OperationTable>;
