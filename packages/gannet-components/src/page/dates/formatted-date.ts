import { useEffect, useReducer } from 'react';

const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;
const day = 24 * hour;
const week = 7 * day;

/** Each unit counts until the next one begins. */
const units = [
	['second', second, minute],
	['minute', minute, hour],
	['hour', hour, day],
	['day', day, week],
	['week', week, 4 * week],
] as const;

const relativeFormat = new Intl.RelativeTimeFormat('en', { numeric: 'auto' });
const dateFormat = new Intl.DateTimeFormat('en', { dateStyle: 'long' });

/** How long ago a time was, or the date after four weeks. */
export function formatDate(timestamp: number): string {
	const age = Date.now() - timestamp;
	const unit = units.find(([, , end]) => age < end);
	if (!unit) return dateFormat.format(timestamp);
	const [name, length] = unit;
	return relativeFormat.format(-Math.round(age / length), name);
}

/** The same, kept current. Anything but a number has no date. */
export function useFormattedDate(timestamp: unknown): string | undefined {
	const [, redraw] = useReducer((count: number) => count + 1, 0);
	useEffect(() => {
		const timer = setInterval(redraw, minute);
		return () => clearInterval(timer);
	}, []);
	return typeof timestamp === 'number' ? formatDate(timestamp) : undefined;
}
