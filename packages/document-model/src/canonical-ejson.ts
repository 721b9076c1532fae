import { EJSON } from '@gannet/bson';

/** The latest date that is written as a readable text. */
const lastReadableTime = Date.parse('9999-12-31T23:59:59.999Z');

/**
 * Extended JSON that keeps every type, but for whole numbers of 32 bits, doubles and usual dates, which stand there as
 * people write them. `indent` counts blanks; undefined gives one line.
 */
export function toCanonicalEJSONString(value: unknown, options: { indent?: number } = {}): string {
	const tree = EJSON.serialize(value, { relaxed: false });
	makeReadable(tree);
	return JSON.stringify(tree, null, 'indent' in options ? options.indent : 2);
}

// biome-ignore lint/suspicious/noExplicitAny: any JSON value
function makeReadable(members: any) {
	if (typeof members !== 'object' || members === null) return;
	for (const key of Object.keys(members)) {
		const member = members[key];
		if (typeof member !== 'object' || member === null) continue;
		const number = readableNumber(member);
		if (number !== undefined) {
			members[key] = number;
			continue;
		}
		const time = Number(member.$date?.$numberLong || Number.NaN);
		if (time >= 0 && time <= lastReadableTime) member.$date = new Date(time).toISOString();
		makeReadable(member);
	}
}

function readableNumber({ $numberInt, $numberDouble }: Record<string, unknown>): number | undefined {
	const number = Number($numberInt || $numberDouble || Number.NaN);
	return Number.isFinite(number) && !Object.is(number, -0) ? number : undefined;
}
