import { EJSON } from '@gannet/bson';

/** The latest date that is written as a readable text. */
const lastReadableTime = Date.parse('9999-12-31T23:59:59.999Z');

/**
 * Extended JSON that keeps every type, but for whole numbers of 32 bits, doubles and usual dates, which stand there as
 * people write them. `indent` counts blanks; undefined gives one line. Whole numbers read back as integers, unless
 * `keepsDoubles` writes doubles with their type.
 */
export function toCanonicalEJSONString(
	value: unknown,
	options: { indent?: number; keepsDoubles?: boolean } = {},
): string {
	const tree = EJSON.serialize(value, { relaxed: false });
	makeReadable(tree, options.keepsDoubles);
	return JSON.stringify(tree, null, 'indent' in options ? options.indent : 2);
}

type JSONRecord = Record<string, unknown>;

function makeReadable(members: unknown, keepsDoubles = false) {
	if (!isRecord(members)) return;
	for (const key of Object.keys(members)) {
		const member = members[key];
		if (!isRecord(member)) continue;
		const double = onlyMember(member, '$numberDouble');
		if (keepsDoubles && String(double).endsWith('.0')) continue;
		const number = readableNumber(onlyMember(member, '$numberInt') ?? double);
		if (number !== undefined) {
			members[key] = number;
			continue;
		}
		const date = onlyMember(member, '$date');
		const time = isRecord(date) ? readableNumber(onlyMember(date, '$numberLong')) : undefined;
		if (time !== undefined && time >= 0 && time <= lastReadableTime) member.$date = new Date(time).toISOString();
		else makeReadable(member, keepsDoubles);
	}
}

const isRecord = (value: unknown): value is JSONRecord => typeof value === 'object' && value !== null;

/** A field that stands alone: records of the user may have one of this name, too, beside others. */
const onlyMember = (record: JSONRecord, name: string) =>
	Object.hasOwn(record, name) && Object.keys(record).length === 1 ? record[name] : undefined;

function readableNumber(text: unknown): number | undefined {
	const number = typeof text === 'string' && text ? Number(text) : Number.NaN;
	return Number.isFinite(number) && !Object.is(number, -0) ? number : undefined;
}
