import { Code, DBRef, Double, EJSON, Int32, Long } from '@gannet/bson';
import { isPlainRecord, setField } from '@gannet/gannet-utils';
import isEqualWith from 'lodash/isEqualWith';
import { isExpandable, type Members } from './values';

// The text of a document doesn't tell all types apart. These give a value that was read from an edited text the types
// that it had before.

/** Plain numbers take the type of the number that stood in their place. In lists places change, so those are left out. */
export function preserveTypes(value: unknown, before: unknown): unknown {
	if (isPlainRecord(value) && isPlainRecord(before)) return changeMembers(value, before, preserveTypes);
	return isExpandable(value) ? value : takeNumberType(value, before);
}

/** What is the same as before has the same types, also in lists. */
export function restoreTypes(value: unknown, before: unknown): unknown {
	if (Array.isArray(value) && Array.isArray(before))
		return changeMembers(value, matchItems(value, before), restoreTypes);
	if (isPlainRecord(value) && isPlainRecord(before)) return changeMembers(value, before, restoreTypes);
	if (isExpandable(value)) return value;
	if (isNumber(value))
		return isNumber(before) && String(value) === String(before) ? takeNumberType(value, before) : value;
	// A scope or an id may hold numbers, and a record like { "$oid": "…" } is read as what it stands for elsewhere.
	const isReadAnew = value instanceof Code || value instanceof DBRef || isExpandable(before);
	return isReadAnew && untypedText(value) === untypedText(before) ? before : value;
}

const isNumber = (value: unknown) => value instanceof Int32 || value instanceof Long || value instanceof Double;

function takeNumberType(value: unknown, before: unknown): unknown {
	if (before instanceof Double && (value instanceof Int32 || (value instanceof Long && mayBeDouble(value))))
		return new Double(Number(value));
	return before instanceof Long && value instanceof Int32 ? new Long(value.value) : value;
}

/**
 * Whether the text of a Double may have been read as this value. Digits that fit into an Int32 are read as one, and more
 * digits than a Double has were written for a Long.
 */
const mayBeDouble = ({ value }: Long) => BigInt.asIntN(32, value) !== value && String(Number(value)) === String(value);

/** Gives the members themselves unless one of them changes. */
function changeMembers<Kind extends Members>(
	members: Kind,
	before: Members,
	change: (member: unknown, before: unknown) => unknown,
): Kind {
	let result = members;
	for (const [key, member] of Object.entries(members)) {
		if (!Object.hasOwn(before, key)) continue;
		const changed = change(member, (before as Record<string, unknown>)[key]);
		if (changed === member) continue;
		if (result === members) result = (Array.isArray(members) ? [...members] : { ...members }) as Kind;
		setField(result as Record<string, unknown>, key, changed);
	}
	return result;
}

/**
 * What each item was before: the first and the last ones are those that are still the same, between them stand moved ones
 * with the same content, and changed ones at their position.
 */
function matchItems(items: unknown[], before: unknown[]): unknown[] {
	const shorter = Math.min(items.length, before.length);
	let first = 0;
	while (first < shorter && isSame(items[first], before[first])) first++;
	let last = 0;
	while (last < shorter - first && isSame(items.at(-1 - last), before.at(-1 - last))) last++;

	const moved = new Map(before.slice(first, before.length - last).map(item => [untypedText(item), item]));
	return items.map((item, position) => {
		if (position < first) return before[position];
		if (position >= items.length - last) return before[position - items.length + before.length];
		return moved.get(untypedText(item)) ?? before[position];
	});
}

/** Whether two values are the same but for the types of their numbers. */
const isSame = (value: unknown, before: unknown) =>
	isEqualWith(value, before, (one, other) =>
		isNumber(one) && isNumber(other) ? String(one) === String(other) : undefined,
	);

/** A text in which numbers of all types look the same. */
const untypedText = (value: unknown) =>
	EJSON.stringify([value]).replace(/\{"\$number(?:Long|Double)":"(-?\d+)"\}/g, '$1');
