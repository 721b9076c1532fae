import type { DetectedType, FieldType } from './field-types';
import { jsonTokens } from './ordered-ejson';

/** A Double tells all numbers of fewer digits apart. */
const minLength = 16;

/** Whether a value has more digits than are stored when it becomes what it looks like, or a whole number a Double. */
export function losesDigits(text: string, type: DetectedType): boolean {
	if (text.length < minLength) return false;
	switch (type) {
		case 'date':
		case 'string':
			return microseconds.test(text);
		case 'ejson':
			return holdsLostDigits(text);
		case 'long':
		case 'double':
			return isRounded(text);
		default:
			return false;
	}
}

/** A date holds milliseconds. The time may also stand behind a day that only looks like a date to its reader. */
const microseconds = /:\d\d\.\d{3}\d*[1-9]/;

/** For each type that can be chosen, what values look like that may lose digits as such. */
export const typesWithLostDigits: { readonly [Type in FieldType]?: readonly DetectedType[] } = {
	double: ['long', 'double'],
	number: ['double'],
	date: ['date', 'string'],
	ejson: ['ejson'],
	mixed: ['double', 'date', 'ejson'],
};

/** Whether the Double that is nearest to a number has other digits. Programs may also write more than the shortest form. */
function isRounded(text: string): boolean {
	const digits = readDigits(text);
	return (
		digits.length >= minLength && readDigits(Number(text).toExponential(Math.min(digits.length - 1, 100))) !== digits
	);
}

const readDigits = (number: string) => number.replace(/e.*|\D/gi, '').replace(/^0+/, '');

/** Numbers of fewer digits are mostly written from a Double, and looking at each of them takes long. */
const manyDigits = /(?<![\w".])(?:[1-9][\d.]{18}|0\.0*[1-9]\d{17})/;
/** Whole numbers of up to 34 digits become Long or Decimal128. */
const becomesDouble = /[.e]|\d{35}/i;

const preciseDate = /"\$date"\s*:\s*"[^"]*:\d\d\.\d{3}\d*[1-9]/;

/** Whether a text of JSON has a number or a date that loses digits. */
export const holdsLostDigits = (json: string): boolean =>
	preciseDate.test(json) ||
	(manyDigits.test(json) &&
		(json.match(jsonTokens) ?? []).some(token => token[0] !== '"' && becomesDouble.test(token) && isRounded(token)));
