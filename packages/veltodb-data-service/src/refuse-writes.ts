import type { Document } from '@gannet/bson';
import type { Operations } from '@gannet/data-service-types';

const writes = [
	...(['insertOne', 'insertMany', 'updateOne', 'updateMany', 'replaceOne', 'findOneAndUpdate'] as const),
	...(['findOneAndReplace', 'deleteOne', 'deleteMany', 'bulkWrite'] as const),
	...(['createCollection', 'createView', 'updateCollection', 'renameCollection', 'dropCollection'] as const),
	...(['dropDatabase', 'createIndex', 'dropIndex'] as const),
	...(['createSearchIndex', 'updateSearchIndex', 'dropSearchIndex'] as const),
];

export const readOnlyMessage = 'Nothing can be written while Gannet is in read-only mode.';

const writesResults = ([_ns, pipeline]: unknown[]) => {
	const last = (pipeline as Document[]).at(-1) ?? {};
	return '$out' in last || '$merge' in last;
};

/** Holds features to the read-only mode that had something open when the user chose it. */
export function refuseWrites(dataService: Operations, isReadOnly: () => boolean): void {
	for (const name of [...writes, 'aggregate'] as const) {
		const run = dataService[name] as (...args: unknown[]) => Promise<unknown>;
		const runUnlessRefused = async (...args: unknown[]) => {
			if (isReadOnly() && (name !== 'aggregate' || writesResults(args))) throw new Error(readOnlyMessage);
			return run.apply(dataService, args);
		};
		Object.assign(dataService, { [name]: runUnlessRefused });
	}
}
