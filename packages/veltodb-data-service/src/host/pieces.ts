import { joinDocuments } from '@gannet/ferrule-ipc';
import type { Pieces } from '../protocol';

/** A list up to here is one piece and goes with the answer. */
const smallSize = 2 ** 18;
const smallCount = 500;

export function toPieces(items: unknown[]): Pieces<unknown> {
	if (!items.length) return [];
	if (items[0] instanceof Uint8Array) {
		const documents = items as Uint8Array[];
		const size = documents.reduce((sum, { length }) => sum + length, 0);
		return size > smallSize ? joinDocuments(documents) : [Buffer.concat(documents, size)];
	}
	return items.length > smallCount ? slice(items) : [items];
}

async function* slice(items: unknown[]) {
	for (let start = 0; start < items.length; start += smallCount) yield items.slice(start, start + smallCount);
}
