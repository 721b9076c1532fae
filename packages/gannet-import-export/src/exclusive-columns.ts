import type { PathSegment } from './field-path';
import { parseHeaderPath } from './header-path';

/** What a place in a document must be for a column: a document, a list, or a value of its own. */
type Demand = PathSegment['type'] | 'value';

/** Two columns of which a row can fill only one, such as fuel and fuel.sys: the first ones that are found. */
export function findExclusiveColumns(headers: readonly string[]): [string, string] | undefined {
	const demands = new Map<string, { type: Demand; header: string }>();
	for (const header of headers) {
		const path = parseHeaderPath(header);
		for (let length = 1; length <= path.length; length++) {
			const place = JSON.stringify(path.slice(0, length));
			const type: Demand = path.at(length)?.type ?? 'value';
			const earlier = demands.get(place);
			if (!earlier) demands.set(place, { type, header });
			else if (earlier.type !== type || type === 'value') return [earlier.header, header];
		}
	}
}
