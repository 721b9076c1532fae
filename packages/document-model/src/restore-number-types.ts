import { Code, DBRef } from '@gannet/bson';
import { toCanonicalEJSONString } from './canonical-ejson';
import type { Document } from './document';
import type { Element } from './element';

/**
 * Gives the plain numbers of a document that was read from text the types that the same numbers have in `other`, also
 * where they stand in lists.
 */
export function restoreNumberTypes(container: Document | Element, other: Document | Element) {
	const findTwin = container.elements?.isArray
		? createItemFinder(other)
		: ({ currentKey }: Element) => other.get(currentKey);
	for (const element of container.elements ?? []) {
		const twin = findTwin(element);
		if (!twin) continue;
		if (element.elements) restoreNumberTypes(element, twin);
		else if (isNumber(element)) {
			if (isNumber(twin) && Number(element.currentValue) === Number(twin.currentValue)) element.preserveType(twin);
		} else if (isReadAnew(element, twin) && toUntypedText(element) === toUntypedText(twin)) {
			element.edit(twin.generateObject());
		}
	}
}

const isNumber = ({ currentType }: Element) => ['Double', 'Int32', 'Int64'].includes(currentType);

/**
 * The scope of code and the id of a reference may hold numbers, and a record like { "$oid": "…" } is read as what it
 * stands for elsewhere.
 */
const isReadAnew = ({ currentValue, currentType }: Element, twin: Element) =>
	currentValue instanceof Code || currentValue instanceof DBRef || currentType !== twin.currentType;

/** A text in which numbers of all types look the same. */
const toUntypedText = (element: Element) =>
	toCanonicalEJSONString([element.generateObject()], { indent: 0 }).replace(/\{"\$numberLong":"(-?\d+)"\}/g, '$1');

/**
 * Finds what an item of a changed list was in the other list: items may have moved, so it is one with the same content,
 * else that at the same position.
 */
function createItemFinder(list: Document | Element): (item: Element) => Element | undefined {
	const itemsByText = new Map([...(list.elements ?? [])].map(item => [toUntypedText(item), item]));
	return item => {
		const text = toUntypedText(item);
		const neighbour = list.get(item.currentKey);
		return neighbour && toUntypedText(neighbour) === text ? neighbour : (itemsByText.get(text) ?? neighbour);
	};
}
