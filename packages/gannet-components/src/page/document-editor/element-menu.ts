import { writeClipboard } from '@gannet/desktop-runtime/page';
import { type Element, toCanonicalEJSONString } from '@gannet/document-model';
import { matchesDistinctValue } from '@gannet/veltodb-query-parser';
import { useContextMenuItems } from '../context-menu/context-menu';

export interface QueryProps {
	/** Adds a condition for the value at a path to the filter, or removes it. */
	onUpdateQuery?: (path: string, value: unknown) => void;
	/** Gives the filter as it is, conditions by path. Asked when the menu opens, so nothing follows every keystroke. */
	getQuery?: () => Record<string, unknown>;
}

/**
 * The path by which a query finds the element, or nothing when a name on the way can't stand in one. Positions in lists
 * have no part in it.
 */
function elementQueryPath(element: Element): string | undefined {
	const keys: (string | number)[] = [];
	for (let current = element; current.parent; current = current.parent as Element) {
		if (current.parent.currentType !== 'Array') keys.unshift(current.currentKey);
		if (current.parent.isRoot()) break;
	}
	return keys.some(key => /^(\$|$)|\./.test(String(key))) ? undefined : keys.join('.');
}

function isHttpUrl(value: unknown): value is string {
	return typeof value === 'string' && URL.canParse(value) && /^https?:$/.test(new URL(value).protocol);
}

/** In a list numbers stand as people write them; alone they would come with their type. */
function valueText(element: Element): string {
	const [value] = JSON.parse(toCanonicalEJSONString([element.generateObject()])) as unknown[];
	return JSON.stringify(value, null, 2);
}

/** The context menu of a row; gives the ref for it. */
export function useElementMenu(element: Element, { onUpdateQuery, getQuery }: QueryProps) {
	return useContextMenuItems(() => {
		const items = [
			{
				label: 'Copy field & value',
				onAction() {
					// A text that can't be copied is no error to tell: nobody waits for the outcome.
					writeClipboard(`${element.currentKey}: ${valueText(element)}`).catch(() => {});
				},
			},
		];
		const path = elementQueryPath(element);
		if (onUpdateQuery && path !== undefined) {
			const value = element.generateObject();
			const query = getQuery?.() ?? {};
			const isInQuery = Object.hasOwn(query, path) && matchesDistinctValue(query[path], value);
			items.unshift({
				label: isInQuery ? 'Remove from query' : 'Add to query',
				onAction: () => onUpdateQuery(path, value),
			});
		}
		const { currentType, currentValue } = element;
		if (currentType === 'String' && isHttpUrl(currentValue)) {
			items.push({
				label: 'Open URL in browser',
				onAction: () => void window.open(currentValue, '_blank', 'noopener'),
			});
		}
		return items;
	}, [element, onUpdateQuery, getQuery]);
}
