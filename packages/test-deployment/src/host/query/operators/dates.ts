/*
 * Implements date operators, which share one approach: shift an instant so that its UTC fields
 * show the clock of a time zone, do the calendar arithmetic on those fields, then turn the result
 * back into a real instant. `toLocal` goes one way and `fromLocal` the other, and both rest on
 * `offsetAt`, which keeps its formatters in a map shared by all calls. A value from `toLocal` is
 * not a true instant, so it must not be shifted a second time or returned as a date. Truncation
 * and differences both count units from the start of 2000.
 */
import { type Document, Int32, Long, Timestamp } from '@gannet/bson';
import { CommandError } from '../../errors';
import { isNullish } from '../values';
import { parseDate } from './conversion';
import { asDate, asText, asWhole, named, type Operator, positional } from './operator';

const minute = 60_000;
const day = 86_400_000;

/**
 * Formatters by zone name, since building one costs far more than using it. A name that `Intl`
 * refuses is never stored.
 */
const clocks = new Map<string, Intl.DateTimeFormat>();

/** Milliseconds that a clock in the zone is ahead of UTC at this moment. */
function offsetAt(time: number, zone: string): number {
	// A fixed offset needs no formatter. The sign covers the minutes too: "+05:30" gives 330
	// minutes, or 19,800,000 ms, and "-03" gives -180 minutes.
	const fixed = /^([+-])(\d\d):?(\d\d)?$/.exec(zone);
	if (fixed) return (Number(fixed[2]) * 60 + Number(fixed[3] ?? 0)) * minute * (fixed[1] === '-' ? -1 : 1);
	if (['UTC', 'GMT', 'Z'].includes(zone)) return 0;
	let clock = clocks.get(zone);
	if (!clock) {
		const fields = {
			year: 'numeric',
			month: 'numeric',
			day: 'numeric',
			hour: 'numeric',
			minute: 'numeric',
			second: 'numeric',
		} as const;
		try {
			// With `h23` midnight reads as hour 0; an hour of 24 would push `Date.UTC` into the
			// next day. The en-US locale gives digits that `Number` can read.
			clock = new Intl.DateTimeFormat('en-US', { timeZone: zone, hourCycle: 'h23', ...fields });
		} catch {
			throw new CommandError(40485, `unrecognized time zone identifier: "${zone}"`);
		}
		clocks.set(zone, clock);
	}
	// Separators arrive as parts of type `literal` and become NaN, which nothing reads.
	const parts = Object.fromEntries(clock.formatToParts(time).map(({ type, value }) => [type, Number(value)]));
	const { year = 0, month = 1, day = 1, hour, minute: minutes, second } = parts;
	// The formatted fields stop at seconds, so the milliseconds are taken off `time` as well.
	// Flooring, not truncating, keeps this right before 1970.
	return Date.UTC(year, month - 1, day, hour, minutes, second) - Math.floor(time / 1000) * 1000;
}

/** A date whose UTC fields show what a clock in the zone shows. */
const toLocal = (date: Date, zone: string) => new Date(date.getTime() + offsetAt(date.getTime(), zone));

/**
 * The offset depends on the instant, which is not known yet, so a first guess is used to look it
 * up again. For 03:30 in New York on 10 March 2024, the first lookup gives -5 hours and a guess of
 * 08:30 UTC; the offset there is -4 hours, so the result is 07:30 UTC.
 */
function fromLocal(local: number, zone: string): Date {
	const guess = local - offsetAt(local, zone);
	return new Date(local - offsetAt(guess, zone));
}

const zoneOf = (zone: unknown) => (zone === undefined ? 'UTC' : asText(zone, 'timezone'));
const dayOfYear = (date: Date) => Math.floor((date.getTime() - Date.UTC(date.getUTCFullYear(), 0, 1)) / day) + 1;
/**
 * Numbers Monday 1 to Sunday 7, where JavaScript gives Sunday 0.
 */
const isoDay = (date: Date) => date.getUTCDay() || 7;

/** The week of a year that holds its first Thursday is the first. */
function isoWeek(date: Date): { week: number; year: number } {
	// The Thursday of the same week decides both number and year. Friday 1 January 2021 leads to
	// 31 December 2020, day 366, hence week 53 of 2020.
	const thursday = new Date(date.getTime() + (4 - isoDay(date)) * day);
	return { week: Math.ceil(dayOfYear(thursday) / 7), year: thursday.getUTCFullYear() };
}

/**
 * Each reader expects a date from `toLocal`. The keys become operator names in `dates`, while
 * `format` and `$dateToParts` call some of the readers directly.
 */
const fields = {
	$year: (date: Date) => date.getUTCFullYear(),
	$month: (date: Date) => date.getUTCMonth() + 1,
	$dayOfMonth: (date: Date) => date.getUTCDate(),
	$hour: (date: Date) => date.getUTCHours(),
	$minute: (date: Date) => date.getUTCMinutes(),
	$second: (date: Date) => date.getUTCSeconds(),
	$millisecond: (date: Date) => date.getUTCMilliseconds(),
	$dayOfYear: dayOfYear,
	$dayOfWeek: (date: Date) => date.getUTCDay() + 1,
	/** Weeks begin on Sunday; the days before the first one are week 0. */
	$week: (date: Date) => Math.floor((dayOfYear(date) + 6 - date.getUTCDay()) / 7),
	$isoDayOfWeek: isoDay,
	$isoWeek: (date: Date) => isoWeek(date).week,
	$isoWeekYear: (date: Date) => isoWeek(date).year,
};

/** A date alone, or `{date, timezone}`. */
const part = (read: (date: Date) => number): Operator =>
	positional(1, 1, argument => {
		// A plain `Date` has no `date` property and is wrapped as the record's only field. A
		// missing zone then means UTC, but a null one makes the result null.
		const isRecord = typeof argument === 'object' && argument !== null && 'date' in argument;
		const { date, timezone } = (isRecord ? argument : { date: argument }) as Document;
		if (isNullish(date) || timezone === null) return null;
		return new Int32(read(toLocal(asDate(date), zoneOf(timezone))));
	});

/**
 * Formats in UTC because the date passed in has already been shifted to local time.
 */
const names = (length: 'long' | 'short') => new Intl.DateTimeFormat('en-US', { month: length, timeZone: 'UTC' });

function format(date: Date, pattern: string, zone: string): string {
	const local = toLocal(date, zone);
	const offset = (local.getTime() - date.getTime()) / minute;
	const padded = (value: number, length = 2) => String(value).padStart(length, '0');
	const specifiers: Record<string, () => string> = {
		'%': () => '%',
		b: () => names('short').format(local),
		B: () => names('long').format(local),
		d: () => padded(local.getUTCDate()),
		G: () => padded(isoWeek(local).year, 4),
		H: () => padded(local.getUTCHours()),
		j: () => padded(dayOfYear(local), 3),
		L: () => padded(local.getUTCMilliseconds(), 3),
		m: () => padded(local.getUTCMonth() + 1),
		M: () => padded(local.getUTCMinutes()),
		S: () => padded(local.getUTCSeconds()),
		u: () => String(isoDay(local)),
		U: () => padded(fields.$week(local)),
		V: () => padded(isoWeek(local).week),
		w: () => String(local.getUTCDay() + 1),
		Y: () => padded(local.getUTCFullYear(), 4),
		// An offset of -210 minutes is written as "-0330". The sign is split off first so that
		// flooring works on a positive number.
		z: () => `${offset < 0 ? '-' : '+'}${padded(Math.floor(Math.abs(offset) / 60))}${padded(Math.abs(offset) % 60)}`,
		Z: () => String(offset),
	};
	// The optional character lets a lone `%` at the end match too, with an empty letter, so it is
	// refused like an unknown specifier. The `s` flag does the same for a `%` before a line break.
	return pattern.replaceAll(/%(.?)/gs, (_, letter: string) => {
		const write = Object.hasOwn(specifiers, letter) ? specifiers[letter] : undefined;
		if (!write) throw new CommandError(18536, `Invalid format character '%${letter}' in format string`);
		return write();
	});
}

/** Reads what `format` writes with the specifiers that make up a date. */
function parse(text: string, pattern: string, zone: string): Date {
	const groups: Record<string, string> = {
		Y: '\\d{4}',
		m: '\\d\\d?',
		d: '\\d\\d?',
		H: '\\d\\d?',
		M: '\\d\\d?',
		S: '\\d\\d?',
		L: '\\d{1,3}',
		z: 'Z|[+-]\\d\\d:?\\d\\d',
	};
	// Turns the pattern into a regular expression: specifiers become named groups, and characters
	// special to regular expressions are escaped, so that a dot in the pattern matches only a dot.
	const source = pattern.replaceAll(/%(.)|[.*+?^${}()|[\]\\]/g, (found, letter?: string) => {
		if (letter === undefined) return `\\${found}`;
		if (letter === '%') return '%';
		if (!Object.hasOwn(groups, letter))
			throw new CommandError(18536, `Invalid format character '%${letter}' in format string`);
		return `(?<${letter}>${groups[letter]})`;
	});
	const found = new RegExp(`^${source}$`, 'i').exec(text)?.groups;
	// The year is the one field that must be present. The others fall back to the start of their
	// range, so "2024" read with `%Y` is midnight on 1 January.
	if (!found?.Y)
		throw new CommandError('ConversionFailure', `Error parsing date string '${text}' with format '${pattern}'`);
	const { Y, m = '1', d = '1', H = '0', M = '0', S = '0', L = '0', z } = found;
	const local = Date.UTC(Number(Y), Number(m) - 1, Number(d), Number(H), Number(M), Number(S), Number(L));
	// An offset written in the text wins over the zone argument.
	return fromLocal(local, z ? (z === 'Z' ? 'UTC' : z) : zone);
}

/**
 * Units of constant length in milliseconds. Lookups try this table first and `monthUnits` after
 * it, and a unit in neither is refused.
 */
const fixedUnits: Record<string, number> = {
	millisecond: 1,
	second: 1000,
	minute,
	hour: 60 * minute,
	day,
	week: 7 * day,
};
const monthUnits: Record<string, number> = { month: 1, quarter: 3, year: 12 };

function refuseUnit(unit: unknown): never {
	throw new CommandError('FailedToParse', `unknown time unit value: ${unit}`);
}

/** Days and longer units keep the local time of day; months keep the day, or take the month's last one. */
function shift(date: Date, unit: string, amount: number, zone: string): Date {
	const milliseconds = fixedUnits[unit];
	// Short units move the instant itself, so the zone has no effect. Adding 24 hours to noon in
	// New York on 9 March 2024 gives 13:00 there, while adding one day gives noon.
	if (milliseconds && milliseconds < day) return new Date(date.getTime() + amount * milliseconds);
	const local = toLocal(date, zone);
	if (milliseconds) return fromLocal(local.getTime() + amount * milliseconds, zone);
	const months = monthUnits[unit] ?? refuseUnit(unit);
	const monthDay = local.getUTCDate();
	// Going to the first of the month before changing it prevents overflow: 31 January moved
	// directly to February would land in March.
	local.setUTCDate(1);
	local.setUTCMonth(local.getUTCMonth() + amount * months);
	// Day 0 of the following month is the last day of this one. For 31 January 2024 plus one month
	// that is 29, so the result is 29 February.
	const last = new Date(Date.UTC(local.getUTCFullYear(), local.getUTCMonth() + 1, 0)).getUTCDate();
	local.setUTCDate(Math.min(monthDay, last));
	return fromLocal(local.getTime(), zone);
}

const weekDays = ['sunday', 'monday', 'tuesday', 'wednesday', 'thursday', 'friday', 'saturday'];

/** The number of whole units since the start of 2000, by the local clock. */
function unitIndex(local: Date, unit: string, startOfWeek: string): number {
	// Negative before 2000; the floors below keep units whole there as well.
	const since = local.getTime() - Date.UTC(2000, 0, 1);
	if (unit === 'week') {
		// Three letters are enough to name a day, in upper or lower case.
		const start = weekDays.findIndex(name => name.startsWith(startOfWeek.toLowerCase().slice(0, 3)));
		if (start < 0) throw new CommandError('FailedToParse', `unknown day of week value: ${startOfWeek}`);
		// Days from 1 January 2000 to the first start of a week: 1 for Sunday, 2 for Monday, 0 for
		// Saturday.
		const firstStart = (start - 6 + 7) % 7; // 2000 began on a Saturday
		return Math.floor((since - firstStart * day) / (7 * day));
	}
	const milliseconds = fixedUnits[unit];
	if (milliseconds) return Math.floor(since / milliseconds);
	// March 2001 is month 14, which makes it quarter 4 and year 1.
	const months = (local.getUTCFullYear() - 2000) * 12 + local.getUTCMonth();
	return Math.floor(months / (monthUnits[unit] ?? refuseUnit(unit)));
}

function truncate({ date, unit, binSize, timezone, startOfWeek = 'sunday' }: Document): unknown {
	if (isNullish(date) || isNullish(unit) || binSize === null || timezone === null) return null;
	const zone = zoneOf(timezone);
	const size = binSize === undefined ? 1 : asWhole(binSize, '$dateTrunc');
	// Rounds the index down to a multiple of the bin size, so bins are aligned to 2000 and not to
	// the date. With 5-month bins, March 2001 goes from index 14 to 10, which is 1 November 2000.
	const index = Math.floor(unitIndex(toLocal(asDate(date), zone), unit, startOfWeek) / size) * size;
	const milliseconds = fixedUnits[unit];
	// `unitIndex` has already refused unknown units, so a unit that is not fixed must be in
	// `monthUnits`.
	if (!milliseconds) return fromLocal(Date.UTC(2000, index * (monthUnits[unit] as number), 1), zone);
	// Must agree with `firstStart` in `unitIndex`. For weeks from Sunday, 12 January 2000 has
	// index 1, and 1 January plus 1 day plus 7 days is Sunday the 9th.
	const weekStart =
		unit === 'week'
			? ((weekDays.findIndex(name => name.startsWith(startOfWeek.toLowerCase().slice(0, 3))) + 1) % 7) * day
			: 0;
	return fromLocal(Date.UTC(2000, 0, 1) + weekStart + index * milliseconds, zone);
}

/**
 * Adding and subtracting differ only in the sign given to the amount, which must be a whole
 * number.
 */
const shiftBy = (sign: 1 | -1) =>
	named(['startDate', 'unit', 'amount'], ['timezone'], ({ startDate, unit, amount, timezone }) => {
		if ([startDate, unit, amount].some(isNullish) || timezone === null) return null;
		return shift(asDate(startDate), unit, sign * asWhole(amount, '$dateAdd'), zoneOf(timezone));
	});

export const dates: Record<string, Operator> = {
	...Object.fromEntries(Object.entries(fields).map(([name, read]) => [name, part(read)])),
	$dateToString: named(['date'], ['format', 'timezone', 'onNull'], ({ date, format: pattern, timezone, onNull }) => {
		if (isNullish(date)) return onNull ?? null;
		if (timezone === null) return null;
		const zone = zoneOf(timezone);
		// The default pattern ends in a literal Z only when the zone is exactly "UTC"; any other
		// zone gets local time with no suffix.
		return format(asDate(date), pattern ?? (zone === 'UTC' ? '%Y-%m-%dT%H:%M:%S.%LZ' : '%Y-%m-%dT%H:%M:%S.%L'), zone);
	}),
	$dateFromString: named(['dateString'], ['format', 'timezone', 'onError', 'onNull'], values => {
		const { dateString, format: pattern, timezone, onError, onNull } = values;
		if (isNullish(dateString)) return onNull ?? null;
		// The type checks and the zone lookup are inside the `try`, so `onError` covers them as
		// well as unreadable text.
		try {
			const text = asText(dateString, '$dateFromString');
			const zone = zoneOf(timezone);
			if (pattern) return parse(text, pattern, zone);
			const date = parseDate(text);
			// The UTC fields of the parsed date are taken as clock time in the zone.
			return zone === 'UTC' ? date : fromLocal(date.getTime(), zone);
		} catch (error) {
			// Looks for the key and not its value, so an `onError` of null is still returned.
			// Errors of other kinds pass through.
			if ('onError' in values && error instanceof CommandError) return onError;
			throw error;
		}
	}),
	$dateFromParts: named(
		[],
		[
			'year',
			'month',
			'day',
			'hour',
			'minute',
			'second',
			'millisecond',
			'isoWeekYear',
			'isoWeek',
			'isoDayOfWeek',
			'timezone',
		],
		({ timezone, ...parts }) => {
			if (Object.values(parts).some(isNullish)) return null;
			const part = (name: string, fallback: number) =>
				name in parts ? asWhole(parts[name], '$dateFromParts') : fallback;
			const time = [part('hour', 0), part('minute', 0), part('second', 0), part('millisecond', 0)] as const;
			// The presence of `isoWeekYear` chooses the calendar. `Date.UTC` carries parts beyond
			// their range: month 14 of 2023 becomes February 2024.
			if (!('isoWeekYear' in parts))
				return fromLocal(Date.UTC(part('year', 1970), part('month', 1) - 1, part('day', 1), ...time), zoneOf(timezone));
			const fourth = new Date(Date.UTC(part('isoWeekYear', 1970), 0, 4)); // always in the first week
			// A day of January, possibly zero or negative, counted from the Monday of week 1. For
			// 2021, whose 4 January is a Monday, week 2 and day 3 give 3 + 7 + 3 = 13; for 2020,
			// week 1 and day 1 give -1, which is 30 December 2019.
			const days = 4 - isoDay(fourth) + (part('isoWeek', 1) - 1) * 7 + part('isoDayOfWeek', 1);
			return fromLocal(Date.UTC(part('isoWeekYear', 1970), 0, days, ...time), zoneOf(timezone));
		},
	),
	$dateToParts: named(['date'], ['timezone', 'iso8601'], ({ date, timezone, iso8601 }) => {
		if (isNullish(date) || timezone === null) return null;
		const local = toLocal(asDate(date), zoneOf(timezone));
		const day = iso8601
			? { isoWeekYear: fields.$isoWeekYear(local), isoWeek: fields.$isoWeek(local), isoDayOfWeek: isoDay(local) }
			: { year: fields.$year(local), month: fields.$month(local), day: fields.$dayOfMonth(local) };
		const time = {
			hour: fields.$hour(local),
			minute: fields.$minute(local),
			second: fields.$second(local),
			millisecond: fields.$millisecond(local),
		};
		return Object.fromEntries(Object.entries({ ...day, ...time }).map(([name, value]) => [name, new Int32(value)]));
	}),
	$dateAdd: shiftBy(1),
	$dateSubtract: shiftBy(-1),
	$dateDiff: named(['startDate', 'endDate', 'unit'], ['timezone', 'startOfWeek'], values => {
		const { startDate, endDate, unit, timezone, startOfWeek = 'sunday' } = values;
		if ([startDate, endDate, unit].some(isNullish) || timezone === null) return null;
		// Subtracting indexes counts the unit boundaries crossed, not the time elapsed: one minute
		// before New Year to one minute after is a difference of 1 year. An end before the start
		// gives a negative count.
		const index = (date: unknown) => unitIndex(toLocal(asDate(date), zoneOf(timezone)), unit, startOfWeek);
		return Long.fromNumber(index(endDate) - index(startDate));
	}),
	$dateTrunc: named(['date', 'unit'], ['binSize', 'timezone', 'startOfWeek'], truncate),
	$tsSecond: positional(1, 1, value => (value instanceof Timestamp ? Long.fromNumber(value.t) : null)),
	$tsIncrement: positional(1, 1, value => (value instanceof Timestamp ? Long.fromNumber(value.i) : null)),
};
