import { ObjectId } from '@gannet/bson';
import type { Document } from '@gannet/document-model';
import { PerformanceSignals } from '@gannet/gannet-components/page';
import { isPlainRecord } from '@gannet/gannet-utils';

const largeDocument = 10_000_000;
const largeArray = 250;

/** What makes the document slow to work with. */
export function getDocumentInsights({ size, doc }: Document) {
	const ids = [
		...(size !== null && size > largeDocument ? ['bloated-document'] : []),
		...(hasUnboundArray(doc) ? ['unbound-array'] : []),
	];
	return ids.flatMap(id => PerformanceSignals.get(id) ?? []);
}

/** Whether a list seems to go on growing. Long ones of numbers are usual. */
function hasUnboundArray(record: Record<string, unknown>): boolean {
	return Object.values(record).some(value => {
		if (!Array.isArray(value)) return isPlainRecord(value) && hasUnboundArray(value);
		const isGrowing = (item: unknown) => typeof item === 'string' || item instanceof ObjectId || isPlainRecord(item);
		return value.length >= largeArray && value.some(isGrowing);
	});
}
