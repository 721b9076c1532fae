/*
 * Checks how the columns of the table follow from the documents, both by calling `readColumns`
 * directly and through the actions of a `GridStore`. Fixed examples pin down order and types. A
 * seeded random run then edits documents step by step and compares the columns that the store
 * carries along with those read anew.
 */
import { Document, type Element } from '@gannet/document-model';
import { expect, test } from 'vitest';
import { GridStore, getContainer, readColumns, type TablePlace } from './grid-store';

const top: TablePlace = { path: [], types: [] };
const describe = (documents: Record<string, unknown>[], place = top) =>
	readColumns(
		documents.map(document => new Document(document)),
		place,
	).map(({ key, type }) => `${key}: ${type}`);

// Names like 2 and 10 come first because the language lists such keys in numeric order before all
// others.
test('each field of any document has a column, in the order of their appearance', () => {
	expect(
		describe([
			{ _id: 1, 10: 'a', 2: 'b' },
			{ _id: 'x', 'a.b': null, new: [] },
		]),
	).toEqual([...['2: String', '10: String', '_id: Mixed', 'a.b: Null', 'new: Array']]);
	// The last two documents add no column: in one `tags` is an object and not a list, the other
	// lacks it.
	const documents = [{ tags: ['a'] }, { tags: ['a', 1] }, { tags: { 5: 'no list' } }, {}];
	expect(describe(documents, { path: ['tags'], types: ['Array'] })).toEqual(['0: String', '1: Int32']);
});

test('a removed field keeps its column, and a new one stands after the field that it follows', () => {
	const store = new GridStore();
	const docs = [new Document({ a: 1, b: 2 }), new Document({ a: 'x' })];
	store.actions.resetColumns(docs, top);
	docs[0].get('b')?.remove();
	docs[1].get('a')?.remove();
	docs[0].insertAfter(docs[0].get('a') as Element, 'new', '');
	store.actions.elementsChanged();
	// The removed "x" no longer counts, so `a` is Int32 and not Mixed; `b` has no value left and
	// keeps the type it had.
	expect(store.state.columns).toEqual([
		{ key: 'a', type: 'Int32' },
		{ key: 'new', type: 'String' },
		{ key: 'b', type: 'Int32' },
	]);
	// `x` comes before any known column, so it goes to the end, and `y` follows it.
	const columns = readColumns([new Document({ x: 1, y: 1, a: 1 })], top, [{ key: 'a', type: 'Int32' }]);
	expect(columns.map(({ key }) => key)).toEqual(['a', 'x', 'y']);
});

/** The same numbers at each run. */
function createRandom(seed: number) {
	// The seed must not be 0, or every number would be 0.
	let state = seed;
	return (end: number) => {
		state = (state * 48271) % 2147483647;
		return state % end;
	};
}

test.each([
	['fields', top, () => ({ a: 1, b: 'x' })],
	['items', { path: ['list'], types: ['Array'] }, () => ({ list: [1, 'x', null] })],
] as const)('whatever is done to %s, the columns are those that the documents would get anew', (_name, place, make) => {
	const random = createRandom(7);
	const names = ['a', 'b', 'c', 'd', '7'];
	for (let round = 0; round < 50; round++) {
		const docs = [1, 2, 3].map(() => new Document(make()));
		const store = new GridStore();
		store.actions.resetColumns(docs, place);
		for (let step = 0; step < 20; step++) {
			const container = getContainer(docs[random(3)], place) as Element;
			const elements = [...(container.elements ?? [])];
			const element = elements[random(elements.length || 1)];
			const change = random(5);
			// An emptied container has no element to pick, so it gets a new one whatever the
			// number says.
			if (change === 0 || !element) container.insertEnd(names[random(5)], 'new');
			else if (change === 1) container.insertAfter(element, names[random(5)], 5);
			else if (change === 2) element.remove();
			else if (change === 3) element.revert();
			else element.changeType(['String', 'Array', 'Null'][random(3)]);
			store.actions.elementsChanged();
			// Order is left out, since the store keeps columns in place while a fresh read goes by
			// first appearance.
			const sorted = (columns: typeof store.state.columns) =>
				[...columns].sort((one, other) => (one.key < other.key ? -1 : 1));
			const fresh = readColumns(docs, place);
			const hasOnlyRemoved = (key: string) =>
				docs.every(doc =>
					[...(getContainer(doc, place)?.elements ?? [])].every(e => String(e.currentKey) !== key || e.isRemoved()),
				);
			const compared = (columns: typeof fresh) => sorted(columns).filter(({ key }) => !hasOnlyRemoved(key));
			expect(compared(store.state.columns)).toEqual(compared(fresh));
			// Columns with only removed elements, left out above, must still be there by key.
			expect(store.state.columns.map(({ key }) => key).sort()).toEqual(fresh.map(({ key }) => key).sort());
		}
	}
});
