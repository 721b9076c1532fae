import type { Document } from '@gannet/bson';
import type { BulkWriteReply } from '@gannet/shell-service-provider';
import { addHiddenDataProperty, shellApiType } from '../framework/markers';
import { BulkWriteResult, type CursorIterationResult } from '../results';

export function markAsExplainOutput<T>(value: T): T {
	if (typeof value === 'object' && value !== null) addHiddenDataProperty(value, shellApiType, 'ExplainOutput');
	return value;
}

export const maybeMarkAsExplainOutput = <T>(value: T, options: Document): T =>
	'explain' in options ? markAsExplainOutput(value) : value;

export const toBulkWriteResult = (reply: BulkWriteReply) =>
	new BulkWriteResult(
		Boolean(reply.ok),
		reply.insertedCount,
		reply.insertedIds,
		reply.matchedCount,
		reply.modifiedCount,
		reply.deletedCount,
		reply.upsertedCount,
		reply.upsertedIds,
	);

/** Adds as many of a cursor's documents as are there by now, each in the form that `transform` gives it. */
export async function iterate(
	result: CursorIterationResult,
	cursor: { tryNext(): Promise<Document | null> },
	count: number,
	transform: (document: Document) => unknown = document => document,
): Promise<CursorIterationResult> {
	for (let index = 0; index < count; index++) {
		const document = await cursor.tryNext();
		if (document === null) {
			result.cursorHasMore = false;
			break;
		}
		result.documents.push(await transform(document));
	}
	return result;
}

/** Pipelines that write run at once, and not when somebody reads what they give. */
export const shouldRunAggregationImmediately = (pipeline: readonly Document[]): boolean =>
	pipeline.some(stage => Object.keys(stage).some(name => name === '$merge' || name === '$out'));

/** What the list of collections says beside a name; `names` are those of all collections. */
export function getBadge({ name, type }: Document, names: ReadonlySet<string>): string {
	if (type === 'timeseries') return '[time-series]';
	if (type === 'view') return '[view]';
	const isEncrypted =
		!name.startsWith('enxcol_.') && names.has(`enxcol_.${name}.esc`) && names.has(`enxcol_.${name}.ecoc`);
	return isEncrypted ? '[queryable-encryption]' : '';
}
