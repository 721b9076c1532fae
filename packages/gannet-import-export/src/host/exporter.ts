import type { FindOptions } from '@gannet/data-service-types';
import { isInternalFieldKey } from '@gannet/document-model';
import type { FindCursor } from '@gannet/driver/host';
import type { DataServices, HostDataService } from '@gannet/veltodb-data-service/host';
import { SchemaAnalyzer } from '@gannet/veltodb-schema';
import throttle from 'lodash/throttle';
import type { Exporter, ExportOptions, ExportRequest } from '../exporter';
import { exportCSV } from './export-csv';
import { ExportFile } from './export-file';
import { exportJSON } from './export-json';

/** What both formats are made from. */
export interface ExportStream extends Pick<ExportOptions, 'signal' | 'onProgress'> {
	/** As BSON */
	documents: AsyncIterable<Uint8Array>;
	output: ExportFile;
}

const sampleSize = 50;

export const createExporter = (dataServices: Pick<DataServices, 'get'>): Exporter => ({
	async gatherFields(dataServiceId, ns, { filter = {}, projection, sort, skip, limit }, { signal }) {
		const options = { projection, sort, skip, limit: Math.min(limit || sampleSize, sampleSize), signal };
		const analyzer = new SchemaAnalyzer();
		for await (const document of dataServices.get(dataServiceId).findCursor(ns, filter, options)) {
			await analyzer.analyzeDoc(document);
		}
		return analyzer.getSchemaPaths().filter(([name = '']) => !isInternalFieldKey(name));
	},

	async exportDocuments(request, { signal, onStart, onProgress }) {
		const output = await ExportFile.open(request.filePath);
		const report = throttle(onProgress, 1000);
		try {
			onStart();
			const documents = openCursor(dataServices.get(request.dataServiceId), request, signal);
			const stream = { documents, output, signal, onProgress: report };
			const { format } = request;
			return await (format.fileType === 'csv' ? exportCSV(stream) : exportJSON(stream, format.jsonFormatVariant));
		} finally {
			report.flush();
			await output.close();
		}
	},
});

/** Documents come as the server has sent them. */
function openCursor(service: HostDataService, { ns, aggregation, query }: ExportRequest, signal: AbortSignal) {
	const asBytes = { raw: true, signal };
	const { filter = {}, projection, sort, limit, skip, collation } = query;
	const cursor = aggregation
		? service.aggregateCursor(ns, aggregation.stages, { ...aggregation.options, ...asBytes })
		: service.findCursor(ns, filter, { projection, sort, limit, skip, collation, ...asBytes } as FindOptions);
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
