/*
 * Compares texts by a language's rules or by code points. createCollation checks a specification
 * and wraps an Intl.Collator, or returns undefined where plain comparison is meant. Each collation
 * has its own growing list of representatives, so these can be compared only within the same
 * object.
 */
import type { Document } from '@gannet/bson';
import { CommandError } from '../errors';
import { toNumber } from './numbers';
import { isNumeric } from './values';

export interface Collation {
	compare(a: string, b: string): number;
	/** The same text for all texts that the collation holds equal. */
	representative(text: string): string;
	/** As the server reports it. */
	specification: Document;
}

/** By code points, as the bytes of UTF-8 compare; JavaScript's own order differs for characters beyond 0xFFFF. */
export function compareText(a: string, b: string): number {
	if (a === b) return 0;
	const length = Math.min(a.length, b.length);
	for (let index = 0; index < length; index++) {
		const [x, y] = [a.charCodeAt(index), b.charCodeAt(index)];
		if (x === y) continue;
		const isSurrogate = (unit: number) => unit >= 0xd800 && unit < 0xe000;
		// Surrogates stand for characters beyond 0xFFFF but have lower units than 0xE000 to
		// 0xFFFF, so the order is turned round: 0xFF5E comes before 0xD83D.
		return isSurrogate(x) !== isSurrogate(y) && x >= 0xd800 && y >= 0xd800 ? y - x : x - y;
	}
	return a.length - b.length;
}

const sensitivities = { 1: 'base', 2: 'accent', 3: 'variant', 4: 'variant', 5: 'variant' } as const;

/** Undefined for plain comparison by code points. */
export function createCollation(specification: Document | undefined): Collation | undefined {
	const locale = specification?.locale;
	if (!specification || locale === 'simple') return undefined;
	// Locales such as en_US are written with a hyphen for Intl.
	if (typeof locale !== 'string' || !Intl.Collator.supportedLocalesOf(locale.replaceAll('_', '-')).length)
		throw new CommandError('BadValue', `Field 'locale' is invalid in: ${JSON.stringify(specification)}`);
	const strength = isNumeric(specification.strength) ? toNumber(specification.strength) : 3;
	const sensitivity = sensitivities[strength as keyof typeof sensitivities];
	if (!sensitivity)
		throw new CommandError('BadValue', `Enumeration value '${strength}' for field 'strength' is not a valid value.`);
	const collator = new Intl.Collator(locale.replaceAll('_', '-'), {
		sensitivity: strength === 1 && specification.caseLevel === true ? 'case' : sensitivity,
		numeric: specification.numericOrdering === true,
		ignorePunctuation: specification.alternate === 'shifted',
		caseFirst: specification.caseFirst === 'upper' ? 'upper' : specification.caseFirst === 'lower' ? 'lower' : 'false',
	});
	// Sorted by the collator, with no two equal entries; the binary search below relies on both.
	const representatives: string[] = [];
	return {
		specification: { strength, ...specification },
		compare: collator.compare,
		// The first text seen of several equal ones stands for all: at strength 2, 'E' and then
		// 'e' both give 'E'.
		representative(text) {
			let [low, high] = [0, representatives.length];
			while (low < high) {
				const middle = (low + high) >> 1;
				const difference = collator.compare(representatives[middle] as string, text);
				if (difference === 0) return representatives[middle] as string;
				if (difference < 0) low = middle + 1;
				else high = middle;
			}
			// low is now the place that keeps the list sorted.
			representatives.splice(low, 0, text);
			return text;
		},
	};
}
