/*
 * Tests models, collections and shared calls together on a small tree: a library that has a
 * collection of books. Changes are made at a model or a collection, and the tests look at the
 * events that arrive there or further up, at their order, and at what can already be read when
 * they arrive. The last test needs no tree and counts how often an overlapping asynchronous call
 * really runs.
 */
import { expect, test, vi } from 'vitest';
import { defineModel, ModelCollection, shareCall, type TreeNode } from './index';

class Book extends defineModel('Book', { _id: '', pages: 0, tags: [] as string[] }, ({ pages }) => ({
	isLong: pages > 500,
})) {}
class Books extends ModelCollection<Book> {
	readonly modelType = 'Books';
	protected readonly name = 'books';
	protected readonly Member = Book;
}
class Library extends defineModel(
	'Library',
	{ name: '', place: { city: 'Bern', street: null as string | null } },
	() => ({}),
) {
	readonly books = new Books(this);
	override removeAllListeners(name?: string) {
		if (name === undefined) this.books.removeAllListeners();
		return super.removeAllListeners(name);
	}
}

/** Lists the events of a node from now on, each with the `_id` of its model. */
function record(node: TreeNode) {
	const events: string[] = [];
	// The mock takes the place of the real emit, so listeners on this node no longer run. Nodes
	// below still reach it, since they call emit on each node above them.
	vi.spyOn(node, 'emit').mockImplementation((event, model) => {
		events.push(`${event} ${model._id ?? ''}`.trim());
	});
	return events;
}

test('a change is told once for each value, field and consequence that is different', () => {
	const library = new Library({ name: 'City' });
	const events = record(library);
	// The partial place is merged with the old one, which gives an equal record, so nothing counts
	// as changed.
	library.set({ name: 'City', place: { city: 'Bern' } });
	expect(events).toEqual([]);
	const changes = { name: 'Town', place: { city: 'Thun' }, unknown: 1 };
	library.set(changes);
	expect(events).toEqual(['change:name', 'change:place.city', 'change:place', 'change']);
	expect(library.toJSON()).toEqual({ name: 'Town', place: { city: 'Thun', street: null } });
	expect(library.previous.name).toBe('City');

	const book = new Book({ _id: 'a', pages: 500, tags: ['x'] });
	const json = book.toJSON();
	const bookEvents = record(book);
	book.set({ tags: ['x'] });
	// Lists are compared by content: an equal one leaves even the values object in place.
	expect(book.toJSON()).toBe(json);
	// 500 isn't above 500 but 501 is, so the derived isLong changes along with pages.
	book.set({ pages: 501 });
	expect(bookEvents).toEqual(['change:pages a', 'change:isLong a', 'change a']);
	expect(book.toJSON()).toEqual({ _id: 'a', pages: 501, tags: ['x'], isLong: true });
});

test('a collection follows a list, and everything above hears of it when all are there', async () => {
	const { books } = new Library();
	const events = record(books.parent);
	const lengths: number[] = [];
	// Listens on the collection, as the library's emit is mocked. Each length is 3 because the
	// members are all in place before the first event.
	books.on('add', () => lengths.push(books.length));
	await books.set([{ _id: 'b' }, { _id: 'a', pages: 1 }, { _id: 'B' }]);
	expect(books.map(book => book._id)).toEqual(['B', 'a', 'b']);
	expect(lengths).toEqual([3, 3, 3]);
	expect(events.splice(0)).toEqual(['add:books B', 'add:books a', 'add:books b']);

	const a = books.get('a');
	// Removals are told in the order of the earlier list, b before B, while additions follow the
	// sorted members.
	await books.set([{ _id: 'a', tags: ['new'] }, { _id: 'c' }]);
	expect(books.get('a')).toBe(a);
	expect(a?.values).toEqual({ _id: 'a', pages: 1, tags: ['new'], isLong: false });
	expect(events.splice(0)).toEqual([
		'remove:books b',
		'remove:books B',
		'add:books c',
		'change:books.tags a',
		'change:books a',
	]);
	expect(books.remove('x')).toBeUndefined();
	expect(books.remove('c')?.parent).toBeUndefined();
});

test('a member with a new id is found and sorted under it when the event comes', async () => {
	const library = new Library();
	await library.books.set([{ _id: 'a' }, { _id: 'b' }, { _id: 'c' }]);
	const seen: unknown[] = [];
	library.on('change:books._id', (book: Book) =>
		seen.push(
			book.previous._id,
			library.books.get('a'),
			library.books.get('d') === book,
			library.books.at(-1) === book,
		),
	);
	library.books.get('a')?.set({ _id: 'd' });
	expect(seen).toEqual(['a', undefined, true, true]);
	// The id b is taken already. The renamed book comes last when the members are put into a map
	// by id, so it replaces the other and two are left.
	library.books.get('d')?.set({ _id: 'b' });
	expect(library.books.map(book => book._id)).toEqual(['b', 'c']);
});

test('removing all listeners goes down the tree and not up', () => {
	const library = new Library();
	const book = library.books.add({ _id: 'a' });
	const listener = vi.fn();
	for (const node of [library, library.books, book]) node.on('change', listener);
	book.removeAllListeners();
	book.set({ pages: 1 });
	// The one call comes from the collection's own "change"; the library gets "change:books"
	// instead.
	expect(listener).toHaveBeenCalledTimes(1);
	library.removeAllListeners();
	book.set({ pages: 2 });
	expect(listener).toHaveBeenCalledTimes(1);
});

test('calls that overlap share one result', async () => {
	const owner = {};
	const run = vi.fn(async () => Symbol());
	const [one, other] = await Promise.all([shareCall(owner, 'fetch', run), shareCall(owner, 'fetch', run)]);
	expect(one).toBe(other);
	expect(await shareCall(owner, 'fetch', run)).not.toBe(one);
	const fail = () => shareCall(owner, 'fetch', () => Promise.reject(new Error('no')));
	await expect(fail()).rejects.toThrow('no');
	await shareCall(owner, 'fetch', run);
	// One run for the overlapping pair, one after it and one after the failure: a settled call is
	// forgotten, even a rejected one.
	expect(run).toHaveBeenCalledTimes(3);
});
