/** The items of which a text matches the pattern; all of them while it isn't one. */
export function filterByPattern<Item>(
	items: readonly Item[],
	pattern: string,
	getTexts: (item: Item) => readonly string[],
): readonly Item[] {
	let expression: RegExp;
	try {
		expression = new RegExp(pattern, 'i');
	} catch {
		return items;
	}
	return items.filter(item => getTexts(item).some(text => expression.test(text)));
}
