import type * as driver from '@gannet/driver/host';
import type { Operation } from '../operation';

export const insertOne: Operation<'insertOne'> = async (service, ns, document, options) =>
	service.collection(ns).insertOne(document, options as driver.InsertOneOptions);

export const insertMany: Operation<'insertMany'> = async (service, ns, documents, options) =>
	service.collection(ns).insertMany(documents, options as driver.BulkWriteOptions);

export const updateOne: Operation<'updateOne'> = async (service, ns, filter, update, options) =>
	service.collection(ns).updateOne(filter, update, options as driver.UpdateOptions);

export const updateMany: Operation<'updateMany'> = async (service, ns, filter, update, options) =>
	service.collection(ns).updateMany(filter, update, options as driver.UpdateOptions);

export const replaceOne: Operation<'replaceOne'> = async (service, ns, filter, replacement, options) =>
	service.collection(ns).replaceOne(filter, replacement, options as driver.UpdateOptions);

export const findOneAndUpdate: Operation<'findOneAndUpdate'> = async (service, ns, filter, update, options) =>
	service.collection(ns).findOneAndUpdate(filter, update, options as driver.FindOneAndUpdateOptions);

export const findOneAndReplace: Operation<'findOneAndReplace'> = async (service, ns, filter, replacement, options) =>
	service.collection(ns).findOneAndReplace(filter, replacement, options as driver.FindOneAndReplaceOptions);

export const deleteOne: Operation<'deleteOne'> = async (service, ns, filter, options) =>
	service.collection(ns).deleteOne(filter, options as driver.DeleteOptions);

export const deleteMany: Operation<'deleteMany'> = async (service, ns, filter, options) =>
	service.collection(ns).deleteMany(filter, options as driver.DeleteOptions);

export const bulkWrite: Operation<'bulkWrite'> = async (service, ns, operations, options) => {
	const { insertedCount, matchedCount, modifiedCount, deletedCount, upsertedCount } = await service
		.collection(ns)
		.bulkWrite(operations, options as driver.BulkWriteOptions);
	return { insertedCount, matchedCount, modifiedCount, deletedCount, upsertedCount };
};
