/*
 * Turns bytes into hexadecimal and Base64 text and back, by way of tables that the module fills as
 * it loads. The writers gather character codes and make the string at the end; the readers throw a
 * `BSONError` on a character outside their alphabet.
 */
import { BSONError } from './bson-error';

const hexDigits = new TextEncoder().encode('0123456789abcdef');

export function toHex(bytes: Uint8Array, start = 0, end = bytes.length): string {
	// A call takes only so many arguments.
	if (end - start > 4096) {
		const middle = (start + end) >> 1;
		return toHex(bytes, start, middle) + toHex(bytes, middle, end);
	}
	const codes = new Array<number>(2 * (end - start));
	for (let i = start, at = 0; i < end; i++) {
		codes[at++] = hexDigits[bytes[i] >> 4];
		codes[at++] = hexDigits[bytes[i] & 15];
	}
	return String.fromCharCode.apply(String, codes);
}

export function fromHex(text: string): Uint8Array {
	// Checked first because `parseInt` would take "1g" for 1.
	if (text.length % 2 || /[^\da-f]/i.test(text))
		throw new BSONError('Hexadecimal text is pairs of the digits 0 to 9 and a to f');
	return Uint8Array.from({ length: text.length / 2 }, (_, i) => Number.parseInt(text.slice(2 * i, 2 * i + 2), 16));
}

const base64Codes = new TextEncoder().encode('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
/**
 * No digit has the value 64, so it marks the characters that aren't digits.
 */
const base64Values = new Uint8Array(128).fill(64);
for (const [value, code] of base64Codes.entries()) base64Values[code] = value;
const equalsSign = 61;

export function toBase64(bytes: Uint8Array): string {
	// Filled with equals signs, so the padding is there already: the single byte 1 writes A and Q
	// and leaves "AQ==".
	const codes = new Uint8Array(4 * Math.ceil(bytes.length / 3)).fill(equalsSign);
	let at = 0;
	for (let i = 0; i < bytes.length; i += 3) {
		const left = bytes.length - i;
		const group = (bytes[i] << 16) | ((left > 1 ? bytes[i + 1] : 0) << 8) | (left > 2 ? bytes[i + 2] : 0);
		codes[at++] = base64Codes[group >> 18];
		codes[at++] = base64Codes[(group >> 12) & 63];
		if (left > 1) codes[at++] = base64Codes[(group >> 6) & 63];
		if (left > 2) codes[at++] = base64Codes[group & 63];
	}
	return new TextDecoder().decode(codes);
}

/** Reads the ordinary alphabet and the one for URLs, with or without the padding, and texts that are broken into lines. */
export function fromBase64(text: string): Uint8Array {
	// Line breaks go first, or one at the very end would hide the padding from the next step.
	const digits = text
		.replace(/[\r\n]/g, '')
		.replace(/(?<!=)=+$/, '') // only the first of many signs begins a search for the end
		.replaceAll('-', '+')
		.replaceAll('_', '/');
	const bytes = new Uint8Array(Math.floor((digits.length * 3) / 4));
	let group = 0;
	let at = 0;
	for (let i = 0; i < digits.length; i++) {
		const value = base64Values[digits.charCodeAt(i)] ?? 64;
		if (value === 64) throw new BSONError(`Base64 text can't hold ${JSON.stringify(digits[i])}`);
		group = (group << 6) | value;
		// The first digit of four completes no byte. The next ones shift by 4, 2 and 0, and the
		// array keeps the low 8 bits, which drops those of earlier digits: "AQ" is 0 and 16, and
		// 16 >> 4 is 1.
		if (i % 4) bytes[at++] = group >> (6 - 2 * (i % 4));
	}
	if (digits.length % 4 === 1) throw new BSONError('Base64 text ends too early');
	return bytes;
}
