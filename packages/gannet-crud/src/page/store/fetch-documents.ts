import type { Document as PlainDocument } from '@gannet/bson';
import type { FindOptions } from '@gannet/data-service-types';
import { Document } from '@gannet/document-model';
import type { TrackFunction } from '@gannet/gannet-telemetry';
import { isCancelError, nextTask } from '@gannet/gannet-utils';
import gte from 'semver/functions/gte';
import type { Crud } from './crud-state';

const exceededTimeLimit = 50;

/** Finds documents, and has the server measure them where it can. */
export async function fetchDocuments(
	crud: Crud,
	filter: PlainDocument,
	options: FindOptions,
	abortSignal: AbortSignal,
): Promise<Document[]> {
	const { namespace } = crud.collection;
	const { dataService, track } = crud.services;
	const isMeasured = canMeasure(crud, options);
	const projection = isMeasured ? { _id: 0, __doc: '$$ROOT', __size: { $bsonSize: '$$ROOT' } } : options.projection;
	try {
		const found = await dataService.find(namespace, filter, { ...options, projection }, { abortSignal });
		const documents = found.map(wrap);
		trackUUIDs(documents, track);
		return documents;
	} catch (error) {
		const { name, code } = error as Error & { code?: unknown };
		// Asking again would only take as long again.
		if (!isMeasured || name !== 'VeltoServerError' || code === exceededTimeLimit) throw error;
		const found = await dataService.find(namespace, filter, options, { abortSignal });
		return found.map(document => new Document(document));
	}
}

/** Gives way to everything else, since it looks at every value. */
async function trackUUIDs(documents: Document[], track: TrackFunction): Promise<void> {
	const counts = { 3: 0, 4: 0 };
	for (const document of documents) {
		await nextTask();
		const { subtype3Count, subtype4Count } = document.findUUIDs();
		counts[3] += subtype3Count;
		counts[4] += subtype4Count;
	}
	for (const subtype of [3, 4] as const) {
		if (counts[subtype] > 0) track('UUID Encountered', { subtype, count: counts[subtype] });
	}
}

function canMeasure({ collection, services: { dataService } }: Crud, { projection }: FindOptions): boolean {
	const isEncrypted = dataService.getCSFLEMode() === 'enabled';
	const isProjected = Object.keys(projection ?? {}).length > 0;
	return gte(collection.serverVersion, '4.4.0') && !collection.isDataLake && !isEncrypted && !isProjected;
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
	{ skip, limit, ...options }: { skip: number; limit: number; maxTimeMS: number; hint?: string },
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
		logger.log.warn(logger.veltoLogId(1001000288), 'Documents', 'Failed to count documents', error as Error);
		return null;
	}
}

/** The pattern by which the collection is sharded. Never fails: only some connections may read it. */
export async function fetchShardKeys(
	{ collection: { namespace }, services: { dataService, logger } }: Crud,
	maxTimeMS: number,
	abortSignal: AbortSignal,
): Promise<PlainDocument> {
	try {
		const [found] = await dataService.find(
			'config.collections',
			{ _id: namespace, unsplittable: { $ne: true } },
			{ maxTimeMS, projection: { key: 1, _id: 0 } },
			{ abortSignal },
		);
		return found?.key ?? {};
	} catch (error) {
		if (!isCancelError(error)) {
			const { log, veltoLogId } = logger;
			log.warn(veltoLogId(1001000075), 'Documents', 'Failed to fetch sharding keys', error as Error);
		}
		return {};
	}
}
