import { isRealDay } from '@gannet/bson';

/** The year at least. Everything behind it is in the order of ISO 8601, the zone also as other programs write it. */
const form =
	/^(\d{4}|[+-]\d{6})(?:-(\d\d)(?:-(\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?)(?: ?(?:Z|UTC|GMT|([+-]\d\d)(?::?(\d\d))?))?)?)?)?$/i;

/**
 * The date that a text names, or an invalid one when a part of the text can't be read. Texts mean the same wherever the
 * user lives: without a zone they are in UTC.
 */
export function readDate(text: string): Date {
	const parts = form.exec(text.trim());
	if (!parts) return new Date(Number.NaN);
	const [, year, month = '01', day = '01', clock = '00:00', zoneHours, zoneMinutes = '00'] = parts;
	const date = `${year}-${month}-${day}`;
	return new Date(isRealDay(date) ? `${date}T${clock}${zoneHours ? `${zoneHours}:${zoneMinutes}` : 'Z'}` : Number.NaN);
}
