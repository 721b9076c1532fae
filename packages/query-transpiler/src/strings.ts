const escapes: Record<string, string> = { b: '\b', f: '\f', n: '\n', r: '\r', t: '\t', v: '\v', 0: '\0' };

/** What the escapes in a piece of shell syntax stand for. Halves of characters become what the server would store. */
export const resolveEscapes = (text: string): string =>
	text
		.replace(
			/\\(?:x([\dA-Fa-f]{2})|u([\dA-Fa-f]{4})|u\{([\dA-Fa-f]+)\}|(\r\n|.))/gs,
			(_match, byte, unit, point, character) => {
				const code = byte ?? unit ?? point;
				if (code) return String.fromCodePoint(Number.parseInt(code, 16));
				return /[\n\r\u2028\u2029]/.test(character) ? '' : (escapes[character] ?? character);
			},
		)
		.replace(/[\ud800-\udfff]/gu, '\ufffd');

const shortEscapes: Record<string, string> = { '\n': '\\n', '\r': '\\r', '\t': '\\t' };

/** Characters that can't be seen, end a line, or turn the direction of what follows. */
const unseen =
	// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
	/[\0-\x1f\x7f-\x9f\u061c\u200b-\u200f\u2028-\u202e\u2066-\u2069\ufeff]/g;

export const hasUnseen = (text: string): boolean => text.search(unseen) >= 0;

/** A string literal in which only backslashes, quotes and unseen characters are escaped. */
export function quote(
	text: string,
	mark: '"' | "'",
	escapeCode = (code: string) => `\\u${code.padStart(4, '0')}`,
): string {
	const escaped = text
		.replace(/\\/g, '\\\\')
		.replaceAll(mark, `\\${mark}`)
		.replace(unseen, character => shortEscapes[character] ?? escapeCode(character.charCodeAt(0).toString(16)));
	return mark + escaped + mark;
}
