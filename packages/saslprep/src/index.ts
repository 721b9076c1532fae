import { createMemoryCodePoints, expand } from './code-points';
import { runs } from './runs';

const tables = createMemoryCodePoints(expand(runs));

/** Prepares a user name or password so that everybody who types it gives the same bytes (RFC 4013). */
export function saslprep(text: string): string {
	const mapped = Array.from(text, character => {
		const codePoint = character.codePointAt(0) as number;
		if (tables.non_ASCII_space_characters.has(codePoint)) return ' ';
		return tables.commonly_mapped_to_nothing.has(codePoint) ? '' : character;
	});
	const prepared = mapped.join('').normalize('NFKC');
	const codePoints = Array.from(prepared, character => character.codePointAt(0) as number);

	if (codePoints.some(codePoint => tables.prohibited_characters.has(codePoint))) {
		throw new Error('The text holds a character that is prohibited here, see RFC 4013, section 2.3');
	}
	if (codePoints.some(codePoint => tables.unassigned_code_points.has(codePoint))) {
		throw new Error('The text holds a character that is not assigned, see RFC 4013, section 2.5');
	}
	const isRightToLeft = (codePoint: number | undefined) =>
		codePoint !== undefined && tables.bidirectional_r_al.has(codePoint);
	if (codePoints.some(isRightToLeft)) {
		if (codePoints.some(codePoint => tables.bidirectional_l.has(codePoint))) {
			throw new Error('The text mixes characters of both directions, see RFC 4013, section 2.4');
		}
		if (!isRightToLeft(codePoints[0]) || !isRightToLeft(codePoints.at(-1))) {
			throw new Error(
				'A text that is written from right to left must begin and end with such characters, see RFC 4013, section 2.4',
			);
		}
	}
	return prepared;
}

export default saslprep;
