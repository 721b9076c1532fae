import { Double, EJSON, Int32, Long } from '@gannet/bson';
import { isPlainRecord, setField } from '@gannet/gannet-utils';
import { isExpandable, type Members } from './values';

// The text of a document doesn't tell all types apart. These give a value that was read from an edited text the types
// that it had before.

/** Plain numbers take the type of the number that stood in their place. In lists places change, so those are left out. */
export function preserveTypes(value: unknown, before: unknown): unknown {
	if (isPlainRecord(value) && isPlainRecord(before))
		return changeMembers(value, (member, key) => preserveTypes(member, before[key]));
	return isExpandable(value) ? value : takeNumberType(value, before);
}

/**
 * What reads as it did has the value that it had, also in lists. `untouched` is what the text of the values before is
 * read as: a record may look there like a value of another type.
 */
export function restoreValues(value: unknown, before: unknown, untouched: unknown): unknown {
	if (Array.isArray(value) && Array.isArray(before) && Array.isArray(untouched)) {
		const places = matchItems(value, untouched);
		return changeMembers(value, (item, key) => {
			const place = places[Number(key)];
			return place < before.length ? restoreValues(item, before[place], untouched[place]) : item;
		});
	}
	if (isPlainRecord(value) && isPlainRecord(before) && isPlainRecord(untouched))
		return changeMembers(value, (member, key) =>
			Object.hasOwn(untouched, key) ? restoreValues(member, before[key], untouched[key]) : member,
		);
	return exactText(value) === exactText(untouched) ? before : value;
}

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
function changeMembers<Kind extends Members>(members: Kind, change: (member: unknown, key: string) => unknown): Kind {
	let result = members;
	for (const [key, member] of Object.entries(members)) {
		const changed = change(member, key);
		if (changed === member) continue;
		if (result === members) result = (Array.isArray(members) ? [...members] : { ...members }) as Kind;
		setField(result as Record<string, unknown>, key, changed);
	}
	return result;
}

/**
 * Where each item stood before: the first and the last ones are those that are still the same, between them stand moved
 * ones with the same content, and changed ones at their position.
 */
function matchItems(items: unknown[], before: unknown[]): number[] {
	const texts = items.map(exactText);
	const textsBefore = before.map(exactText);
	const shorter = Math.min(items.length, before.length);
	let first = 0;
	while (first < shorter && texts[first] === textsBefore[first]) first++;
	let last = 0;
	while (last < shorter - first && texts.at(-1 - last) === textsBefore.at(-1 - last)) last++;

	const moved = new Map<string, number>();
	for (let place = first; place < before.length - last; place++) moved.set(textsBefore[place], place);
	return texts.map((text, position) => {
		if (position < first) return position;
		if (position >= items.length - last) return position - items.length + before.length;
		return moved.get(text) ?? position;
	});
}

/** A text in which every value says what it is. */
const exactText = (value: unknown) => EJSON.stringify([value], { relaxed: false });
