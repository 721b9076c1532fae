import { joinBytes } from './bytes';

const pieceSize = 2 ** 20;

/**
 * Joins documents, each given as its BSON bytes, to pieces of about 1 MB; a larger document is a piece of its own. As the
 * answer of a service method, the pieces cross one by one and leave room for other answers between them.
 */
export async function* joinDocuments(documents: AsyncIterable<Uint8Array> | Iterable<Uint8Array>) {
	let piece: Uint8Array[] = [];
	let length = 0;
	for await (const document of documents) {
		if (length && length + document.length > pieceSize) {
			yield joinBytes(piece);
			piece = [];
			length = 0;
		}
		piece.push(document);
		length += document.length;
	}
	if (length) yield joinBytes(piece);
}

/** The documents of a piece, each as its BSON bytes, which begin with their length. */
export function* splitDocuments(piece: Uint8Array) {
	const view = new DataView(piece.buffer, piece.byteOffset);
	for (let start = 0; start < piece.length; ) {
		const end = start + view.getInt32(start, true);
		yield piece.subarray(start, end);
		start = end;
	}
}
