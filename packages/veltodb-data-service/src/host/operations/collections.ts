import type { Document } from '@gannet/bson';
import { Namespace } from '@gannet/veltodb-ns';
import { type OperationTable, stageNames, withResult } from '../operation';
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
			await client.db(database).createCollection(name, { ...options, viewOn, pipeline });
		},
	},
	updateCollection: {
		logId: 1_001_000_050,
		describe: withResult(ns => ({ ns })),
		async run({ client }, ns, flags) {
			const { database, collection } = new Namespace(ns);
			return runCommand(client.db(database), { collMod: collection, ...flags }, { readPreference: 'primary' });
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
			const [entry] = await db
				.listCollections({ name }, { nameOnly: false })
				.toArray()
				.catch((): Document[] => []);
			const encryptedFields: Document | undefined = entry?.options?.encryptedFields;
			// With these the driver also drops the collections in which the server keeps what belongs to encrypted fields.
			return db.dropCollection(name, encryptedFields && { encryptedFields });
		},
	},
	dropDatabase: {
		logId: 1_001_000_040,
		describe: withResult(db => ({ db })),
		run: async ({ client }, database) => client.db(database).dropDatabase(),
	},
} satisfies Partial<OperationTable>;
