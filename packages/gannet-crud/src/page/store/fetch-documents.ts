import type { Document as PlainDocument } from '@gannet/bson';
import type { CountOptions, FindOptions } from '@gannet/data-service-types';
import { Document } from '@gannet/document-model';
import { isCancelError, isVersionAtLeast } from '@gannet/gannet-utils';
import type { Crud } from './crud-state';

/** The code of the server's error when a query takes longer than `maxTimeMS`. */
export const exceededTimeLimit = 50;

/** Finds documents, and has the server measure them where it can. */
export async function fetchDocuments(
	crud: Crud,
	filter: PlainDocument,
	options: FindOptions,
	abortSignal: AbortSignal,
): Promise<Document[]> {
	const { namespace } = crud.collection;
	const { dataService } = crud.services;
	const isMeasured = canMeasure(crud, options);
	const projection = isMeasured ? { _id: 0, __doc: '$$ROOT', __size: { $bsonSize: '$$ROOT' } } : options.projection;
	try {
		const found = await dataService.find(namespace, filter, { ...options, projection }, { abortSignal });
		const documents = found.map(wrap);
		trackUUIDs(crud, documents);
		return documents;
	} catch (error) {
		const { name, code } = error as Error & { code?: unknown };
		// A query that ran out of time isn't asked again: it would only take as long.
		if (!isMeasured || name !== 'VeltoServerError' || code === exceededTimeLimit) throw error;
		const found = await dataService.find(namespace, filter, options, { abortSignal });
		return found.map(document => new Document(document));
	}
}

/** Looks at every value, which takes a while for large documents: only where somebody gets to know. */
function trackUUIDs({ services: { preferences, track } }: Crud, documents: Document[]): void {
	if (!preferences.getPreferences().trackUsageStatistics) return;
	const counts = documents.map(document => document.findUUIDs());
	const subtype3Count = counts.reduce((sum, one) => sum + one.subtype3Count, 0);
	const subtype4Count = counts.reduce((sum, one) => sum + one.subtype4Count, 0);
	if (subtype3Count > 0) track('UUID Encountered', { subtype: 3, count: subtype3Count });
	if (subtype4Count > 0) track('UUID Encountered', { subtype: 4, count: subtype4Count });
}

function canMeasure({ collection, services: { dataService } }: Crud, { projection }: FindOptions): boolean {
	const isEncrypted = dataService.getCSFLEMode() === 'enabled';
	const isProjected = Object.keys(projection ?? {}).length > 0;
	return isVersionAtLeast(collection.serverVersion, '4.4.0') && !collection.isDataLake && !isEncrypted && !isProjected;
}

function wrap(found: PlainDocument): Document {
	const { __doc, __size, ...others } = found;
	if (!__doc || !__size || Object.keys(others).length > 0) return new Document(found);
	const document = new Document(__doc);
	document.size = Number(__size);
	return document;
}

/** Gives null when the documents can't be counted in time. */
export async function fetchDocumentCount(
	{ collection: { namespace }, services: { dataService, logger } }: Crud,
	filter: PlainDocument,
	{ skip, limit, ...options }: CountOptions,
	abortSignal: AbortSignal,
): Promise<number | null> {
	const pipeline = [
		{ $match: filter },
		...(skip ? [{ $skip: skip }] : []),
		...(limit ? [{ $limit: limit }] : []),
		{ $count: 'count' },
	];
	try {
		const [result] = await dataService.aggregate(namespace, pipeline, options, { abortSignal });
		return Number(result?.count ?? 0);
	} catch (error) {
		if (isCancelError(error)) throw error;
		logger.log.warn(logger.veltoLogId(1_001_000_288), 'Documents', 'Failed to count documents', error as Error);
		return null;
	}
}

/**
 * The pattern by which the collection is sharded. Never fails: only some connections may read it. It isn't stopped with the
 * documents either, since those that are shown may be written to.
 */
export async function fetchShardKeys(crud: Crud, maxTimeMS: number): Crud['shardKeys'] {
	const { namespace } = crud.collection;
	const { dataService, logger } = crud.services;
	try {
		const [found] = await dataService.find(
			'config.collections',
			{ _id: namespace, unsplittable: { $ne: true } },
			{ maxTimeMS, projection: { key: 1, _id: 0 } },
		);
		crud.knownShardKeys = found?.key ?? {};
	} catch (error) {
		const { log, veltoLogId } = logger;
		log.warn(veltoLogId(1_001_000_075), 'Documents', 'Failed to fetch sharding keys', error as Error);
	}
	return crud.knownShardKeys;
}
