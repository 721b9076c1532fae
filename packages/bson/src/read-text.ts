import { toUTF8 } from './byte-readers';

/** Up to so many bytes, text is quicker read here than by a decoder, which has to be called. */
export const shortText = 64;

export function readText(bytes: Uint8Array, start: number, end: number, fatal: boolean): string {
	if (end - start > shortText) return toUTF8(bytes, start, end, fatal);
	const isBrief = end - start <= 24;
	return (
		(isBrief ? readASCII(bytes, start, end) : undefined) ??
		readLatin(bytes, start, end) ??
		toUTF8(bytes, start, end, fatal)
	);
}

/** Reads text of ASCII characters alone, eight at a time. */
function readASCII(bytes: Uint8Array, start: number, end: number): string | undefined {
	let text = '';
	let at = start;
	for (; at + 8 <= end; at += 8) {
		const [a, b, c, d] = [bytes[at], bytes[at + 1], bytes[at + 2], bytes[at + 3]];
		const [e, f, g, h] = [bytes[at + 4], bytes[at + 5], bytes[at + 6], bytes[at + 7]];
		if ((a | b | c | d | e | f | g | h) > 0x7f) return undefined;
		text += String.fromCharCode(a, b, c, d, e, f, g, h);
	}
	for (; at < end; at++) {
		if (bytes[at] > 0x7f) return undefined;
		text += String.fromCharCode(bytes[at]);
	}
	return text;
}

/** Reads text of characters of one and two bytes. */
function readLatin(bytes: Uint8Array, start: number, end: number): string | undefined {
	const codes = new Array<number>(end - start);
	let count = 0;
	for (let at = start; at < end; at++) {
		let code = bytes[at];
		if (code > 0x7f) {
			const next = bytes[++at];
			if (code < 0xc2 || code > 0xdf || next >> 6 !== 2) return undefined;
			code = ((code & 0x1f) << 6) | (next & 0x3f);
		}
		codes[count++] = code;
	}
	codes.length = count;
	return String.fromCharCode.apply(String, codes);
}

/** Whether the bytes from `start` on are an ASCII text. */
export function isTextAt(bytes: Uint8Array, start: number, text: string): boolean {
	for (let i = 0; i < text.length; i++) if (bytes[start + i] !== text.charCodeAt(i)) return false;
	return true;
}
