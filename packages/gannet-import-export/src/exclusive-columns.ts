import type { PathSegment } from './field-path';
import { parseHeaderPath } from './header-path';

/** What a place in a document must be for a column: a document, a list, or a value of its own. */
interface Demand {
	type: PathSegment['type'] | 'value';
	header: string;
}

/** The columns of which a row can't fill all, such as fuel and fuel.sys: under each of them one that it excludes. */
export function findExclusiveColumns(headers: readonly string[]): ReadonlyMap<string, string> {
	const places = new Map<string, Demand[]>();
	for (const header of headers) {
		const path = parseHeaderPath(header);
		for (let length = 1; length <= path.length; length++) {
			const place = JSON.stringify(path.slice(0, length));
			const demand: Demand = { type: path.at(length)?.type ?? 'value', header };
			const others = places.get(place);
			if (others) others.push(demand);
			else places.set(place, [demand]);
		}
	}
	const excluded = new Map<string, string>();
	for (const [first, ...others] of places.values()) {
		const rival = others.find(({ type }) => type !== first?.type || type === 'value');
		if (!first || !rival) continue;
		for (const { type, header } of [first, ...others]) {
			excluded.set(header, type === first.type ? rival.header : first.header);
		}
	}
	return excluded;
}
