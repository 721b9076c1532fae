import { isRealDay } from '@gannet/bson';

const form =
	/^(\d{4})-?(\d\d)-?(\d\d)(?:[T ](\d\d)(?::?(\d\d)(?::?(\d\d)(?:\.(\d+))?)?)?(?:Z|([+-])(\d\d):?(\d\d)?)?)?$/;

const firstTime = Date.parse('0000-01-01T00:00:00.000Z');
const lastTime = Date.parse('9999-12-31T23:59:59.999Z');

/** A date of a time in milliseconds, of a text in the usual forms of ISO 8601, or of now. */
export function ISODate(value?: unknown): Date {
	if (value === undefined) return new Date();
	const date = new Date(typeof value === 'string' ? readTime(value) : (value as number));
	const time = date.getTime();
	if (time >= firstTime && time <= lastTime) return date;
	throw new Error(`${JSON.stringify(value)} is not a valid ISODate`);
}

/** The time in milliseconds, NaN when there is none. */
function readTime(text: string): number {
	const parts = form.exec(text);
	if (!parts) return Number.NaN;
	const [, year, month, day, hour = '00', minute = '00', second = '00', fraction = '000', sign, ...zone] = parts;
	const date = `${year}-${month}-${day}`;
	if (!isRealDay(date)) return Number.NaN;
	const [zoneHours, zoneMinutes] = zone.map((part = '00') => Number(part));
	if (sign && (zoneHours > 23 || zoneMinutes > 59)) return Number.NaN;
	const offset = sign ? Number(`${sign}1`) * (60 * zoneHours + zoneMinutes) : 0;
	return Date.parse(`${date}T${hour}:${minute}:${second}.${fraction}Z`) - 60_000 * offset;
}
