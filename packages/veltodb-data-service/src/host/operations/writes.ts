/*
 * Hands writes to the driver's collection for the namespace, one driver call for each operation.
 * The options are merely cast to the driver's types, so nothing here checks them at run time.
 * Results go back as the driver gives them, except for `bulkWrite`, which translates an option and
 * picks fields from the result.
 */
import type * as driver from '@gannet/driver/host';
import { type OperationTable, withResult } from '../operation';

/**
 * `satisfies` checks the entries against the table but keeps the object's own type, which still
 * tells exactly which operations are here.
 */
export const writes = {
	insertOne: {
		logId: 1_001_000_048,
		// `result` may be missing; `acknowledged` is then undefined, and `ns` is still reported.
		describe: (result, ns) => ({ ns, acknowledged: result?.acknowledged }),
		run: async (service, ns, document, options) =>
			service.collection(ns).insertOne(document, options as driver.InsertOneOptions),
	},
	insertMany: {
		logId: 1_001_000_049,
		describe: (result, ns) => ({ ns, acknowledged: result?.acknowledged, insertedCount: result?.insertedCount }),
		run: async (service, ns, documents, options) =>
			service.collection(ns).insertMany(documents, options as driver.BulkWriteOptions),
	},
	updateOne: {
		logId: 1_001_000_183,
		run: async (service, ns, filter, update, options) =>
			service.collection(ns).updateOne(filter, update, options as driver.UpdateOptions),
	},
	updateMany: {
		run: async (service, ns, filter, update, options) =>
			service.collection(ns).updateMany(filter, update, options as driver.UpdateOptions),
	},
	replaceOne: {
		logId: 1_001_000_191,
		run: async (service, ns, filter, replacement, options) =>
			service.collection(ns).replaceOne(filter, replacement, options as driver.UpdateOptions),
	},
	findOneAndUpdate: {
		logId: 1_001_000_045,
		run: async (service, ns, filter, update, options) =>
			service.collection(ns).findOneAndUpdate(filter, update, options as driver.FindOneAndUpdateOptions),
	},
	findOneAndReplace: {
		logId: 1_001_000_044,
		run: async (service, ns, filter, replacement, options) =>
			service.collection(ns).findOneAndReplace(filter, replacement, options as driver.FindOneAndReplaceOptions),
	},
	deleteOne: {
		logId: 1_001_000_038,
		describe: withResult(ns => ({ ns })),
		run: async (service, ns, filter, options) =>
			service.collection(ns).deleteOne(filter, options as driver.DeleteOptions),
	},
	deleteMany: {
		logId: 1_001_000_039,
		describe: withResult(ns => ({ ns })),
		run: async (service, ns, filter, options) =>
			service.collection(ns).deleteMany(filter, options as driver.DeleteOptions),
	},
	bulkWrite: {
		// The caller's `abortSignal` is the driver's `signal`, so it is taken out of the options
		// and passed under that name. The default matters: destructuring a missing argument would
		// throw.
		async run(service, ns, operations, { abortSignal, ...options } = {}) {
			const { insertedCount, matchedCount, modifiedCount, deletedCount, upsertedCount } = await service
				.collection(ns)
				.bulkWrite(operations, { ...options, signal: abortSignal } as driver.BulkWriteOptions);
			// The counts alone go back, as a plain record; anything else in the driver's result is
			// dropped.
			return { insertedCount, matchedCount, modifiedCount, deletedCount, upsertedCount };
		},
	},
} satisfies Partial<OperationTable>;
