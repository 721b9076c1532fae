import { inspect } from 'node:util';
import { BSONValue } from '@gannet/bson';
import type { RuntimeResult } from '..';

const valueClasses = [BSONValue, Date, RegExp, Uint8Array, Error];

/** Whether a value means the same in another process. */
function isPlain(value: unknown, around: readonly object[] = []): boolean {
	if (typeof value === 'function' || typeof value === 'symbol') return false;
	if (typeof value !== 'object' || value === null || valueClasses.some(type => value instanceof type)) return true;
	if (around.includes(value)) return false;
	const inside = [...around, value];
	if (Array.isArray(value)) return value.every(item => isPlain(item, inside));
	if (value instanceof Map) return isPlain([...value], inside);
	const prototype = Object.getPrototypeOf(value);
	if (prototype && Object.getPrototypeOf(prototype)) return false;
	return Object.values(value).every(item => isPlain(item, inside));
}

const show = (value: unknown, maxArrayLength?: number | null) =>
	inspect(value, { depth: 1000, breakLength: 0, ...(maxArrayLength !== undefined && { maxArrayLength }) });

/** Of longer lists only so many items are shown. */
const shownItems = 100;

/** What can only be shown where it is, such as a function, becomes the text that shows it. */
export function toSendable({ type, printable, source }: RuntimeResult): RuntimeResult {
	// Each section is shown by itself: some know how they are shown.
	if (type === 'StatsResult') {
		const known = Object.entries(printable as object).filter(([, section]) => section !== undefined);
		const sections = known.map(([name, section]) => [name, show(section)]);
		return { type, printable: Object.fromEntries(sections), source };
	}
	if (Array.isArray(printable) && printable.length > shownItems) {
		if (type === null) return { type: 'InspectResult', printable: show(printable, shownItems), source };
		// Logs are shown whole: their latest lines are the last.
		if (type === 'ShowResult') return { type: 'InspectResult', printable: show(printable, null), source };
	}
	if (isPlain(printable)) return { type, printable, source };
	return { type: 'InspectResult', printable: show(printable), source };
}
