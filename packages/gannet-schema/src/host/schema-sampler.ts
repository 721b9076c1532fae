import type { Document } from '@gannet/bson';
import type { DataServices } from '@gannet/veltodb-data-service/host';
import { parseSchema } from '@gannet/veltodb-schema';
import type { SchemaSampler } from '../schema-sampler';

/** Documents between two reports of progress */
const reportInterval = 100;

export const createSchemaSampler = (dataServices: DataServices): SchemaSampler => ({
	async sampleSchema(dataServiceId, ns, query, { maxTimeMS, onProgress, ...options } = {}) {
		const { signal } = options;
		const cursor = dataServices
			.get(dataServiceId)
			.sampleCursor(
				ns,
				query,
				{ maxTimeMS, signal, promoteValues: false },
				{ fallbackReadPreference: 'secondaryPreferred' },
			);
		async function* readDocuments(): AsyncGenerator<Document> {
			let count = 0;
			for await (const document of cursor) {
				yield document;
				if (++count % reportInterval === 0) onProgress?.(count);
			}
		}
		return parseSchema(readDocuments(), options);
	},
});
