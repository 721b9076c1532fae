/** Which part comes first in dates such as 02/01/2027. A single one may be unclear. */
export type DateOrder = 'dayFirst' | 'monthFirst' | 'unclear';

/** Undefined for other texts, and for dates that are the same in both orders. */
export function detectDateOrder(text: string): DateOrder | undefined {
	const parts = /^\s*(\d\d?)([/-])(\d\d?)\2(\d{4}|\d\d)\b/.exec(text);
	if (!parts) return undefined;
	const first = Number(parts[1]);
	const second = Number(parts[3]);
	const isDayFirst = mayBeDate(first, second);
	if (isDayFirst && mayBeDate(second, first)) return first === second ? undefined : 'unclear';
	if (isDayFirst) return 'dayFirst';
	return mayBeDate(second, first) ? 'monthFirst' : undefined;
}

const mayBeDate = (day: number, month: number) => day >= 1 && day <= 31 && month >= 1 && month <= 12;

/** Not every month has 31 days, nor every year 13 months. */
export const isRealDate = (text: string) => new Date(text.slice(0, 10)).getUTCDate() === Number(text.slice(8, 10));

/**
 * With dots the day always comes first. The platform would take it for the month, and midnight for that of the local zone.
 * Years of two digits are refused where the day comes first: they may as well be days.
 */
export function readDate(text: string, isDayFirst: boolean): Date {
	const iso = text
		.trim()
		.replace(
			/^(\d\d?)([./-])(\d\d?)\2(\d{4})\b/,
			(_, first: string, separator: string, second: string, year: string) => {
				const [day, month] = isDayFirst || separator === '.' ? [first, second] : [second, first];
				return `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
			},
		);
	const isUnclear = (isDayFirst ? /^\d\d?[./-]\d/ : /^\d\d?\.\d/).test(iso);
	const isWrong = /^\d{4}-\d\d-\d\d/.test(iso) && !isRealDate(iso);
	return new Date(isUnclear || isWrong ? Number.NaN : iso);
}
