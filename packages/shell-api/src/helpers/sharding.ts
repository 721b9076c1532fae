import type { Document, Long, Timestamp } from '@gannet/bson';
import { ShellApiErrors } from '@gannet/shell-errors';
import type { Database } from '../database/database';
import type { DatabaseCommands } from '../database/database-commands';

/** Finds the entries of sharded collections among those that a cluster keeps of all. */
export const onlyShardedCollectionsInConfigFilter = Object.freeze({
	dropped: { $ne: true },
	unsplittable: { $ne: true },
});

/** The database in which a cluster keeps what it knows of itself. */
export async function getConfigDB(database: DatabaseCommands): Promise<Database> {
	const { msg } = await database._maybeCachedHello();
	if (msg !== 'isdbgrid') {
		await database._instanceState.printWarning(
			`VeltoshWarning: [${ShellApiErrors.NotConnectedToVeltos}] You are not connected to a veltos. This command may not work as expected.`,
		);
	}
	return database.getSiblingDB('config');
}

export const buildConfigChunksCollectionMatch = (entry: Document): Document =>
	Object.hasOwn(entry, 'timestamp') ? { uuid: entry.uuid } : { ns: entry._id };

/** The number of any value, also of a BSON value. */
export const coerceToNumber = (value: unknown): number => Number(value);

const units = [
	['KiB', 1024],
	['MiB', 1024 ** 2],
	['GiB', 1024 ** 3],
] as const;

/** A number of bytes with its unit, cut and not rounded. */
export function dataFormat(bytes?: number | null): string {
	if (bytes == null) return '0B';
	const [unit, size] = units.findLast(([, size]) => bytes >= size) ?? ['B', 1];
	if (size <= 1024) return Math.floor(bytes / size) + unit;
	const inSmallerUnit = Math.floor((bytes / size) * 1024);
	return Math.floor((inSmallerUnit / 1024) * 100) / 100 + unit;
}

const scaledFields: ReadonlySet<string> = new Set(['size', 'maxSize', 'storageSize', 'totalIndexSize', 'totalSize']);

/** The sizes of one shard's part of a collection, in units of so many bytes. */
export function scaleIndividualShardStatistics(statistics: Document, scale: number): Document {
	const scaled = (size: unknown) => coerceToNumber(size) / scale;
	const scaleField = ([name, value]: [string, unknown]): [string, unknown] => {
		if (scaledFields.has(name)) return [name, scaled(value)];
		if (name === 'scaleFactor') return [name, scale];
		if (name !== 'indexSizes') return [name, value];
		return [name, Object.fromEntries(Object.entries(value as Document).map(([index, size]) => [index, scaled(size)]))];
	};
	return Object.fromEntries(Object.entries(statistics).map(scaleField));
}

/** The seconds of a server's timestamp, also when it comes as one 64-bit number. */
export function tsToSeconds(timestamp: Timestamp | Long | number): number {
	if (typeof timestamp === 'number') return timestamp / 2 ** 32;
	return timestamp._bsontype === 'Timestamp' ? timestamp.t : timestamp.shiftRight(32).toNumber();
}
