import { access } from 'node:fs/promises';
import { isInternalFieldKey } from '@gannet/document-model';
import type { FindCursor } from '@gannet/driver/host';
import { Replacement } from '@gannet/gannet-user-data/host';
import { isCancelError } from '@gannet/gannet-utils';
import type { DataServices, HostDataService } from '@gannet/veltodb-data-service/host';
import { SchemaAnalyzer } from '@gannet/veltodb-schema';
import throttle from 'lodash/throttle';
import type { Exporter, ExportRequest } from '../exporter';
import { exportCSV } from './export-csv';
import { FileWriter } from './export-file';
import { exportJSON } from './export-json';

const sampleSize = 50;

/** In a projection, a dot leads into a record, and a dollar sign to the value of another field. Every field has a name there. */
const hasNoProjection = (name: string) => name === '' || name.includes('.') || name.startsWith('$');

export const createExporter = (dataServices: Pick<DataServices, 'get'>): Exporter => ({
	async gatherFields(dataServiceId, ns, { filter = {}, ...query }, { signal }) {
		const limit = Math.min(query.limit || sampleSize, sampleSize);
		const options = { ...query, limit, signal, enableUtf8Validation: false };
		const analyzer = new SchemaAnalyzer();
		for await (const document of dataServices.get(dataServiceId).findCursor(ns, filter, options)) {
			await analyzer.analyzeDoc(document);
		}
		return analyzer.getSchemaPaths().filter(path => !isInternalFieldKey(path[0] ?? '') && !path.some(hasNoProjection));
	},

	async exportDocuments(request, { signal, onStart, onProgress }) {
		const target = await Replacement.open(request.filePath);
		const wasThere = await isThere(target);
		const report = throttle(onProgress, 1000);
		try {
			onStart();
			const service = dataServices.get(request.dataServiceId);
			const { enableUtf8Validation } = service.client.options;
			const documents = openCursor(service, request, signal);
			const output = new FileWriter(target.file);
			const stream = { documents, enableUtf8Validation, target, output, signal, onProgress: report };
			const { format } = request;
			const result = await (format.fileType === 'csv'
				? exportCSV(stream)
				: exportJSON(stream, format.jsonFormatVariant));
			// Only the user can say that a part of the documents is enough, not the end of a window or connection.
			if (signal.aborted && !isCancelError(signal.reason)) throw signal.reason;
			await target.finish();
			return result;
		} catch (reason) {
			const error = reason as Error;
			let state: string | undefined;
			if (target.isUntouched) state = 'The file is as it was.';
			// A file that was there before has been written in place.
			else if (wasThere || (!signal.aborted && (await leavePart(target)))) state = 'The file is incomplete.';
			if (state) error.message = `${error.message.replace(/[^.!?]$/, '$&.')} ${state}`;
			throw error;
		} finally {
			report.flush();
			await target.close();
		}
	},
});

const isThere = ({ path }: Replacement): Promise<boolean> =>
	access(path).then(
		() => true,
		() => false,
	);

/** Where there was no file, a part is better than none, but not than what another export has put there meanwhile. */
async function leavePart(target: Replacement): Promise<boolean> {
	await target.file.sync().catch(() => {}); // takes long on a slow disk, and the other one may end meanwhile
	if (await isThere(target)) return false;
	await target.finish().catch(() => {});
	return isThere(target);
}

/** Documents come as the server has sent them. */
function openCursor(service: HostDataService, { ns, aggregation, query }: ExportRequest, signal: AbortSignal) {
	const asBytes = { raw: true, signal };
	const { filter = {}, ...options } = query;
	const cursor = aggregation
		? service.aggregateCursor(ns, aggregation.stages, { ...aggregation.options, ...asBytes })
		: service.findCursor(ns, filter, { ...options, ...asBytes });
	return readAhead(cursor as unknown as FindCursor<Uint8Array>);
}

/** Lets the server work on the next batch while the last one is being written. */
async function* readAhead(cursor: Pick<FindCursor<Uint8Array>, 'next' | 'bufferedCount' | 'close'>) {
	async function readBatch() {
		const batch: Uint8Array[] = [];
		do {
			const document = await cursor.next();
			if (document) batch.push(document);
		} while (cursor.bufferedCount());
		return batch;
	}
	try {
		let batch = await readBatch();
		while (batch.length) {
			const next = readBatch();
			next.catch(() => {}); // it is told when its turn comes
			yield* batch;
			batch = await next;
		}
	} finally {
		await cursor.close();
	}
}
