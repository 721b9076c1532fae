import { Code, DBRef } from '@gannet/bson';
import { toCanonicalEJSONString } from './canonical-ejson';
import type { Document } from './document';
import type { Element } from './element';

const numberTypes = ['Double', 'Int32', 'Int64'];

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
		else if (isSameNumber(element, twin)) element.preserveType(twin);
		else if (mayHoldNumbers(element) && toUntypedText(element) === toUntypedText(twin)) element.edit(twin.currentValue);
	}
}

const isSameNumber = (first: Element, second: Element) =>
	numberTypes.includes(first.currentType) &&
	numberTypes.includes(second.currentType) &&
	Number(first.currentValue) === Number(second.currentValue);

/** In the scope of code and in the id of a reference. */
const mayHoldNumbers = ({ currentValue }: Element) => currentValue instanceof Code || currentValue instanceof DBRef;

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
