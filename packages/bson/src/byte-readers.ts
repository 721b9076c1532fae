import { BSONError } from './bson-error';

const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);

export const getInt32LE = (bytes: Uint8Array, offset: number): number => view(bytes).getInt32(offset, true);
export const getFloat64LE = (bytes: Uint8Array, offset: number): number => view(bytes).getFloat64(offset, true);
export const getBigInt64LE = (bytes: Uint8Array, offset: number): bigint => view(bytes).getBigInt64(offset, true);

// A byte order mark is text like any other here.
const strictDecoder = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true });
const lenientDecoder = new TextDecoder('utf-8', { ignoreBOM: true });

/** The text between two offsets. Bytes that are no UTF-8 are refused when `fatal`, else replaced. */
export function toUTF8(bytes: Uint8Array, start: number, end: number, fatal: boolean): string {
	const range = bytes.subarray(start, end);
	if (!fatal) return lenientDecoder.decode(range);
	try {
		return strictDecoder.decode(range);
	} catch {
		throw new BSONError('Text is not valid UTF-8', start);
	}
}
