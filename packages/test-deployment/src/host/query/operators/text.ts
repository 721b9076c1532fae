/*
 * Implements the string operators, with positions counted either in UTF-8 bytes or in code points.
 * JavaScript strings count UTF-16 units instead, so the code converts through a `Buffer` for bytes
 * and by spreading the string for code points. Small factories build operators that differ only in
 * unit, direction or method, and the regular expression operators all read from the one iterator
 * that `search` returns.
 */
import { BSONRegExp, type Document, Int32 } from '@gannet/bson';
import { CommandError } from '../../errors';
import { compareText } from '../collation';
import { compileRegex } from '../regex';
import { isNullish, typeName } from '../values';
import { toText } from './conversion';
import { asText, asWhole, named, type Operator, positional, strict } from './operator';

/**
 * The inside of a character class: the hyphen near the end makes a range.
 */
const whitespace = ' \t\n\v\f\r\0\u00a0\u1680\u2000-\u200a';

function trim(name: string, start: boolean, end: boolean): Operator {
	return named(['input'], ['chars'], ({ input, chars }) => {
		if (isNullish(input) || chars === null) return null;
		// `chars` is a set of single characters, not a prefix or suffix: trimming "xyabcx" with
		// "yx" leaves "abc".
		const isCut =
			chars === undefined
				? (character: string) => new RegExp(`[${whitespace}]`).test(character)
				: (character: string) => asText(chars, name).includes(character);
		// Spreading splits by code point, so a character made of two UTF-16 units is cut or kept
		// whole.
		const characters = [...asText(input, name)];
		while (start && characters.length && isCut(characters[0] as string)) characters.shift();
		while (end && characters.length && isCut(characters.at(-1) as string)) characters.pop();
		return characters.join('');
	});
}

function search({ input, regex, options }: Document, name: string): IterableIterator<RegExpExecArray> {
	// With nothing to search the iterator is empty, which gives false, null or an empty list
	// depending on the operator.
	if (isNullish(input) || isNullish(regex)) return [].values();
	const pattern = regex instanceof BSONRegExp ? regex : new BSONRegExp(asText(regex, name));
	// Given options replace those that the expression carries. `matchAll` throws on an expression
	// without the `g` flag.
	const compiled = compileRegex(options ? new BSONRegExp(pattern.pattern, asText(options, name)) : pattern, 'g');
	return asText(input, name).matchAll(compiled) as IterableIterator<RegExpExecArray>;
}

/**
 * `match.index` counts UTF-16 units, so the text before the match is counted again in code points:
 * an emoji there adds 2 to the index but 1 to `idx`. Groups that took no part in the match become
 * null.
 */
const toMatch = (match: RegExpExecArray) => ({
	match: match[0],
	idx: new Int32([...match.input.slice(0, match.index)].length),
	captures: match.slice(1).map(capture => capture ?? null),
});

const replacement = (name: string, method: 'replace' | 'replaceAll') =>
	named(['input', 'find', 'replacement'], [], values => {
		if (Object.values(values).some(isNullish)) return null;
		const [input, find, text] = [values.input, values.find, values.replacement].map(value => asText(value, name));
		// Passing a function keeps the replacement literal; as a string, sequences such as `$&`
		// would be expanded.
		return (input as string)[method](find as string, () => text as string);
	});

function substringOfBytes(value: unknown, start: unknown, length: unknown): string {
	const bytes = Buffer.from(isNullish(value) ? '' : toText(value));
	const [from, count] = [asWhole(start, '$substrBytes'), asWhole(length, '$substrBytes')];
	// In UTF-8, every byte of a character after its first has 10 as its top bits. An offset past
	// the end reads as 0 and so counts as a boundary.
	const isInside = (offset: number) => ((bytes[offset] ?? 0) & 0xc0) === 0x80;
	// A negative count reads to the end. For "é", which takes two bytes, start 0 and count 1 end
	// at offset 1, inside the character, and are refused.
	const end = count < 0 ? bytes.length : Math.min(bytes.length, from + count);
	if (isInside(from) || isInside(end))
		throw new CommandError(
			28656,
			'$substrBytes:  Invalid range, starting or ending in the middle of a UTF-8 character.',
		);
	return bytes.toString('utf8', from, end);
}

function position(name: string, units: (text: string) => number): Operator {
	return positional(2, 4, (text, wanted, start, end) => {
		if (isNullish(text)) return null;
		const [input, token] = [asText(text, name), asText(wanted, name)];
		const from = isNullish(start) ? 0 : asWhole(start, name);
		const to = isNullish(end) ? Number.POSITIVE_INFINITY : asWhole(end, name);
		// `index` stays in UTF-16 units for `indexOf`, while `place` is the same spot in the
		// operator's own unit. Moving on by one finds overlapping matches: "aa" in "aaa" from 1 is
		// found at 1.
		for (let index = input.indexOf(token); index >= 0; index = input.indexOf(token, index + 1)) {
			const place = units(input.slice(0, index));
			// Places never decrease from one match to the next, so the search can stop at the
			// excluded end.
			if (place >= to) break;
			if (place >= from) return new Int32(place);
		}
		return new Int32(-1);
	});
}

const bytesOf = (text: string) => Buffer.byteLength(text);
const codePointsOf = (text: string) => [...text].length;
/**
 * Null is refused here by `asText`, unlike in the case operators, which read it as an empty
 * string.
 */
const lengthOf = (name: string, units: (text: string) => number) =>
	positional(1, 1, value => new Int32(units(asText(value, name))));

export const text: Record<string, Operator> = {
	$concat: strict(0, Number.POSITIVE_INFINITY, (...values) =>
		values
			.map(value => {
				// Null has been dealt with by `strict`, so only other types reach the error.
				if (typeof value === 'string') return value;
				throw new CommandError(16702, `$concat only supports strings, not ${typeName(value)}`);
			})
			.join(''),
	),
	$toLower: positional(1, 1, value => (isNullish(value) ? '' : toText(value).toLowerCase())),
	$toUpper: positional(1, 1, value => (isNullish(value) ? '' : toText(value).toUpperCase())),
	$strcasecmp: positional(2, 2, (a, b) => {
		// Comparing in upper case makes the order ignore case, and `Math.sign` reduces it to -1, 0
		// or 1.
		const [x, y] = [a, b].map(value => (isNullish(value) ? '' : toText(value).toUpperCase()));
		return new Int32(Math.sign(compareText(x as string, y as string)));
	}),
	$strLenBytes: lengthOf('$strLenBytes', bytesOf),
	$strLenCP: lengthOf('$strLenCP', codePointsOf),
	$substr: positional(3, 3, substringOfBytes),
	$substrBytes: positional(3, 3, substringOfBytes),
	$substrCP: positional(3, 3, (value, start, length) => {
		const from = asWhole(start, '$substrCP');
		return [...(isNullish(value) ? '' : toText(value))].slice(from, from + asWhole(length, '$substrCP')).join('');
	}),
	$indexOfBytes: position('$indexOfBytes', bytesOf),
	$indexOfCP: position('$indexOfCP', codePointsOf),
	$split: strict(2, 2, (value, separator) => {
		// JavaScript would split on an empty separator into single UTF-16 units, so it is refused
		// first.
		if (separator === '') throw new CommandError(40087, '$split requires a non-empty separator');
		return asText(value, '$split').split(asText(separator, '$split'));
	}),
	$trim: trim('$trim', true, true),
	$ltrim: trim('$ltrim', true, false),
	$rtrim: trim('$rtrim', false, true),
	$replaceOne: replacement('$replaceOne', 'replace'),
	$replaceAll: replacement('$replaceAll', 'replaceAll'),
	$regexMatch: named(['input', 'regex'], ['options'], values => !search(values, '$regexMatch').next().done),
	$regexFind: named(['input', 'regex'], ['options'], values => {
		// Takes the first match only; an iterator with none left yields undefined, which becomes
		// null.
		const { value } = search(values, '$regexFind').next();
		return value ? toMatch(value) : null;
	}),
	$regexFindAll: named(['input', 'regex'], ['options'], values => [...search(values, '$regexFindAll')].map(toMatch)),
};
