import Fuse from 'fuse.js';
import type { SavedItem } from './state/saved-items';

/** Of the items to show. What is empty counts for nothing. */
interface ItemConditions {
	search: string;
	database: string;
	collection: string;
}

/** By what people call the types, whatever the item itself says. */
const getTags = ({ type }: SavedItem) =>
	type === 'aggregation' ? ['aggregate', 'aggregation', 'pipeline'] : ['find', 'query'];

const getContent = (item: SavedItem) =>
	item.type === 'aggregation' ? item.aggregation.pipelineText : JSON.stringify({ filter: item.query.filter });

/** Reads the items once, and gives the function that finds some of them, the best match first. */
export function createItemSearch(items: readonly SavedItem[]) {
	const fuse = new Fuse(items, {
		keys: [
			{ name: 'name', weight: 4, getFn: ({ name }) => name },
			{ name: 'namespace', weight: 3, getFn: ({ database, collection }) => `${database}.${collection}` },
			{ name: 'tags', weight: 2, getFn: getTags },
			{ name: 'data', weight: 1, getFn: getContent },
		],
		threshold: 0.3,
		ignoreLocation: true,
		minMatchCharLength: 2,
		findAllMatches: true,
		includeScore: true,
		// The library's own order isn't stable.
		shouldSort: false,
	});
	return function searchSavedItems({ search, database, collection }: ItemConditions): SavedItem[] {
		const found =
			search.length < 2
				? items
				: fuse
						.search(search)
						.toSorted((a, b) => (a.score ?? 0) - (b.score ?? 0))
						.map(({ item }) => item);
		return found.filter(
			item => (!database || item.database === database) && (!collection || item.collection === collection),
		);
	};
}
