/*
 * Checks that joining documents into pieces and splitting them again loses nothing and cuts no
 * document in two.
 */
import { joinDocuments, splitDocuments } from '@gannet/ferrule-ipc';
import { expect, test } from 'vitest';

const createDocument = (length: number) => {
	const document = new Uint8Array(length).fill(length % 251, 4);
	new DataView(document.buffer).setInt32(0, length, true);
	return document;
};

test('pieces end between documents, and a large document is a piece of its own', async () => {
	const megabyte = 2 ** 20;
	const documents = [5, megabyte - 10, 20, 3 * megabyte, 7, 8].map(createDocument);
	const pieces: Uint8Array[] = [];
	for await (const piece of joinDocuments(documents)) pieces.push(piece);
	// 5 and megabyte - 10 make megabyte - 5; 20 more would pass the limit, so it starts a new
	// piece, which the large document ends in turn. 7 and 8 then share the last.
	expect(pieces.map(piece => piece.length)).toEqual([megabyte - 5, 20, 3 * megabyte, 15]);
	const back = pieces.flatMap(piece => [...splitDocuments(piece)]);
	expect(back.every((document, i) => Buffer.compare(document, documents[i] as Uint8Array) === 0)).toBe(true);
	expect(back).toHaveLength(documents.length);
});
