/**
 * The database's dates reach a thousand times further than those of the language. One that a `Date` can't hold is read as
 * an invalid one, of which the milliseconds are remembered: written again, it is what it was.
 */
const distantTimes = new WeakMap<Date, bigint>();

/** The date that lies so many milliseconds, an integer of 64 bits, after 1970. */
export function dateOf(milliseconds: bigint): Date {
	const date = new Date(Number(milliseconds));
	if (Number.isNaN(date.getTime())) distantTimes.set(date, milliseconds);
	return date;
}

/** The milliseconds after 1970, or undefined for a date that is really invalid. */
export function timeOf(date: Date): number | bigint | undefined {
	const time = date.getTime();
	return Number.isNaN(time) ? distantTimes.get(date) : time;
}
