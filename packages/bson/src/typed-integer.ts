import { Decimal128 } from './decimal128';
import { Long } from './long';

/**
 * What a whole number stands for that somebody has typed. Of more digits than a number holds, it becomes a Long, or a
 * Decimal128 where 64 bits are too few.
 */
export function readTypedInteger(digits: string): number | Long | Decimal128 {
	const number = Number(digits);
	if (Number.isSafeInteger(number)) return number;
	const integer = BigInt(digits);
	if (BigInt.asIntN(64, integer) === integer && BigInt(number) !== integer) return new Long(integer);
	return isDouble(digits) ? number : new Decimal128(digits);
}

/** Whether these digits are those of a double. A decimal has room for no more than 34. */
export function isDouble(digits: string): boolean {
	const number = Number(digits);
	return digits.replace('-', '').length > 34 || String(number) === digits || BigInt(number) === BigInt(digits);
}
