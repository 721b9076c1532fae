import { isRealDay } from '@gannet/bson';
import memoize from 'lodash/memoize';

/** Which part comes first in dates such as 02/01/2027. A single one may be unclear. */
export type DateOrder = 'dayFirst' | 'monthFirst' | 'unclear';

const orderedDay = /^\s*(\d\d?)([/-])(\d\d?)\2(\d{4}|\d\d)\b/;

/** The order of a date's parts. Other texts have none, nor have dates that are the same in both orders. */
export function detectDateOrder(text: string): DateOrder | undefined {
	// Most texts are no dates, and this is the fastest way to tell.
	if (!/\d\s*[/-]/.test(text)) return undefined;
	const parts = orderedDay.exec(text) ?? orderedDay.exec(tightenDay(text.trim()));
	if (!parts) return undefined;
	const first = Number(parts[1]);
	const second = Number(parts[3]);
	const isDayFirst = mayBeDate(first, second);
	if (isDayFirst && mayBeDate(second, first)) return first === second ? undefined : 'unclear';
	if (isDayFirst) return 'dayFirst';
	return mayBeDate(second, first) ? 'monthFirst' : undefined;
}

const mayBeDate = (day: number, month: number) => day >= 1 && day <= 31 && month >= 1 && month <= 12;

/** Languages in which the day comes first in 3.2.2025 or 3/2/2025. */
const dayFirstLanguages =
	'be bg ca cs cy da de el en es et fi fr ga gl he hi hr id is it lv mk ms nb nl pl pt ro ru sk sl sq sr sr-Latn sv th tr uk vi';

/** The names of the days of the week in these languages, also cut short, but to no single letter. */
const getWeekdays = memoize(() => {
	const beginnings = new Set<string>();
	for (const language of dayFirstLanguages.split(' ')) {
		for (const weekday of ['long', 'short'] as const) {
			const { format } = new Intl.DateTimeFormat(language, { weekday });
			for (let day = 1; day <= 7; day++) {
				const name = format(new Date(2027, 0, day)).toLowerCase();
				for (let length = Math.min(2, name.length); length <= name.length; length++)
					beginnings.add(name.slice(0, length));
			}
		}
	}
	return beginnings;
});

/** A day in numbers, behind which at most a time follows. */
const looseDay = /^(\D{0,20}?)[\s.,]*(\d\d?)\s*([./-])\s*(\d\d?)\s*\3\s*(\d{4}|\d\d)\.?(?=[\s,]+\d|$)/;

/** Makes "3.2.2025" of a day such as "Mo 3. 2. 2025." at the start of a text. */
function tightenDay(text: string): string {
	const parts = looseDay.exec(text);
	if (!parts) return text;
	const [day, name, first, separator, second, year] = parts;
	if (name && !getWeekdays().has(name.toLowerCase())) return text;
	return [first, second, year].join(separator) + text.slice(day.length);
}

/** Years beyond 9999 and before 0 have a sign and six digits. */
const isoDay = /^(?:\d{4}|[+-]\d{6})-\d\d-\d\d/;

/** Whether the date exists: not every month has 31 days, nor any day 25 hours. */
export function isRealDate(text: string): boolean {
	const [day] = isoDay.exec(text) ?? [];
	return day !== undefined && isRealDay(day) && !Number.isNaN(Date.parse(text));
}

const yearFirst = /^(\d{4})([./-])(\d\d?)\2(\d\d?)(?!\d)(?:\.$)?/;
const yearLast = /^(\d\d?)([./-])(\d\d?)\2(\d{4}|\d\d)(?!\d)/;
/** With or without the day of the week, such as 31-Jan-2024 and Wed, Jan 31, 24. */
const namedMonth =
	/^(?:[a-z]{3,},? +)?(?:(\d\d?)[ .-]*([a-z]{3,})|([a-z]{3,})\.? *(\d\d?)),?[ .-]+(\d{4}|\d\d)(?![\d:])/i;
const monthNames = 'janfebmaraprmayjunjulaugsepoctnovdec';

function toISO(year: string, month: string, day: string): string {
	const century = year.length === 4 ? '' : year < '50' ? '20' : '19';
	return `${century}${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
}

/**
 * Writes the day at the start of a text as ISO 8601 has it. With dots it always comes before the month. Years of two digits
 * stay where the day comes first: they may as well be days.
 */
const normalizeDay = (text: string, isDayFirst: boolean): string =>
	text
		.replace(yearFirst, (_, year: string, _separator, month: string, day: string) => toISO(year, month, day))
		.replace(yearLast, (all: string, first: string, separator: string, second: string, year: string) => {
			if (!isDayFirst && separator !== '.') return toISO(year, first, second);
			return year.length === 4 ? toISO(year, second, first) : all;
		})
		.replace(namedMonth, (all: string, day, name, nameBefore, dayBehind, year: string) => {
			const place = monthNames.indexOf((name ?? nameBefore).slice(0, 3).toLowerCase());
			return place % 3 ? all : toISO(year, String(place / 3 + 1), day ?? dayBehind);
		});

/** Eight digits that name a real day, such as 20240131, are that day. */
function normalizeDigits(text: string): string {
	const iso = text.replace(/^\s*(\d{4})(\d\d)(\d\d)\s*$/, '$1-$2-$3');
	return isRealDate(iso) ? iso : text;
}

/** The date that a text names, or an invalid one. A day without a time is midnight of UTC wherever the machine is. */
export function readDate(text: string, isDayFirst: boolean): Date {
	const iso = normalizeDay(tightenDay(normalizeDigits(text).trim()), isDayFirst);
	const number = Number(iso);
	if (!Number.isNaN(number)) return new Date(number);
	const hasTime = /\d:\d/.test(iso);
	const day = isoDay.exec(iso)?.[0];
	if (day) return new Date(isRealDate(iso) && (hasTime || iso === day) ? iso : Number.NaN);
	const date = new Date(hasTime ? iso : `${iso} UTC`);
	return new Date(namesYear(iso, date) && !dottedDay.test(iso) ? date : Number.NaN);
}

/** What is left of these has words around it, and the platform would take the day for the month. */
const dottedDay = /\d\s*\.\s*\d\d?\s*\.\s*\d{4}/;

/** The platform takes "Jan-24" for a day in 2001. In its own zone a date may be in the year beside that of UTC. */
const namesYear = (text: string, date: Date) =>
	(text.match(/\d{4}/g) ?? []).some(year => Math.abs(Number(year) - date.getUTCFullYear()) <= 1);

const yearMS = 365 * 24 * 3600 * 1000;

/** Whether a number, read as a date, leads into 1970: most of them are years, seconds or the days of a spreadsheet. */
export const leadsInto1970 = (text: string): boolean =>
	Math.abs(Number(text)) < yearMS && normalizeDigits(text) === text;
