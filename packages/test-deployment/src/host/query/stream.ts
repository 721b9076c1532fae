import type { Document } from '@gannet/bson';
import type { Operation } from '../operation';

/** Documents in portions: a step for each single one would cost more than the work on it. */
export type Stream = AsyncIterable<Document[]>;
export type Stage = (input: Stream) => Stream;

/** Whose turn it is to pay for the work: a cursor goes on under another command each time. */
export interface Execution {
	operation: Operation;
	/** Where a stream that waits for changes has got to. Such a stream gives an empty portion when nothing has come. */
	resumeToken?: Document;
}

const portion = 500;

/** Gives the documents for which the predicate holds. */
export async function* read(
	documents: Iterable<Document>,
	execution: Execution,
	predicate: (document: Document) => boolean = () => true,
): AsyncGenerator<Document[]> {
	let found: Document[] = [];
	let examined = 0;
	for (const document of documents) {
		if (predicate(document)) found.push(document);
		if (++examined % portion) continue;
		if (found.length) yield found;
		found = [];
		await execution.operation.breathe();
	}
	if (found.length) yield found;
}

export async function collect(stream: Stream): Promise<Document[]> {
	const all: Document[] = [];
	for await (const documents of stream) for (const document of documents) all.push(document);
	return all;
}

/** A stage that turns each portion into another one. */
export const inPortions = (change: (documents: Document[]) => Document[]): Stage =>
	async function* (input) {
		for await (const documents of input) {
			const changed = change(documents);
			if (changed.length || !documents.length) yield changed;
		}
	};

/** A stage that needs all documents before it can give the first one. */
export const whole = (change: (documents: Document[]) => Document[] | Promise<Document[]>): Stage =>
	async function* (input) {
		const changed = await change(await collect(input));
		for (let start = 0; start < changed.length; start += portion) yield changed.slice(start, start + portion);
	};

export const skip = (count: number): Stage =>
	async function* (input) {
		let left = count;
		for await (const documents of input) {
			if (left < documents.length) yield left ? documents.slice(left) : documents;
			left = Math.max(0, left - documents.length);
		}
	};

export const limit = (count: number): Stage =>
	async function* (input) {
		let left = count;
		for await (const documents of input) {
			yield documents.slice(0, left);
			left -= documents.length;
			if (left <= 0) return;
		}
	};
