import type { Document } from '@gannet/bson';

const longestMB = 128;

/**
 * Reads what a server lists, as BSON, to its end: with a part of it the rest would look as if it had been dropped. A list
 * that doesn't end fails before it fills the memory.
 */
export async function readListing<T>(cursor: AsyncIterable<Document>, read: (entry: Uint8Array) => T): Promise<T[]> {
	const entries: T[] = [];
	let size = 0;
	for await (const bytes of cursor as AsyncIterable<Uint8Array>) {
		size += bytes.length;
		if (size > longestMB * 2 ** 20) throw new Error(`What the server lists here is longer than ${longestMB} MB`);
		entries.push(read(bytes));
	}
	return entries;
}
