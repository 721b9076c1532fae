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

/** Takes one of the documents that are read; the next one waits until it has. */
export type TakeDocument = (document: Uint8Array) => Promise<void> | undefined;

/** How many bytes are read before anybody has taken them. */
const aheadSize = 2 ** 22;

/** Sends the documents of a long answer on their way while the rest of them is still read. */
export async function streamDocuments(read: (take: TakeDocument) => Promise<unknown>): Promise<Pieces<unknown>> {
	let documents: Uint8Array[] = [];
	let size = 0;
	let isOver = false;
	let isLeft = false;
	/** Wakes whoever waits: the reader for room, or the sender for documents, never both. */
	let wake = () => {};
	const change = () => {
		const wakeOther = wake;
		wake = () => {};
		wakeOther();
	};
	const nextChange = () => new Promise<void>(resolve => (wake = resolve));

	const isFull = nextChange();
	const ended = read(document => {
		if (isLeft) throw new Error('Nobody takes the documents any more');
		documents.push(document);
		size += document.length;
		if (size < aheadSize) return undefined;
		change();
		return nextChange();
	}).finally(() => {
		isOver = true;
		change();
	});
	await Promise.race([ended, isFull]);
	if (isOver) {
		await ended;
		return toPieces(documents);
	}

	async function* takeAll() {
		try {
			while (documents.length || !isOver) {
				const taken = documents;
				documents = [];
				size = 0;
				change();
				yield* taken;
				if (!documents.length && !isOver) await nextChange();
			}
			await ended;
		} finally {
			isLeft = true;
			change();
			ended.catch(() => {});
		}
	}
	return joinDocuments(takeAll());
}

async function* slice(items: unknown[]) {
	for (let start = 0; start < items.length; start += smallCount) yield items.slice(start, start + smallCount);
}
