/*
 * Drives CrudStore through its public actions against an in-memory data service and checks the
 * state, events and notices that result. Each test builds its own store with `create`, replaces
 * single functions in `answers` to decide what the server says, and calls `apply` to change the
 * query that the query bar reports and fetch with it. Where timing matters,
 * `dataService.hold(name)` catches the next request of that kind: `called` resolves once the store
 * has sent it, and it stays pending until `release` or `fail`. Counts arrive apart from the
 * documents, which is why tests poll for them after `apply` has resolved.
 */
import { Double, EJSON, Int32, ObjectId, type Document as PlainDocument } from '@gannet/bson';
import type { AppliedQuery } from '@gannet/collection-tab-contracts';
import { FakeDataService, type FindOptions } from '@gannet/data-service-types';
import { findWork } from '@gannet/gannet-components/page';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { afterEach, expect, type Mock, onTestFinished, test, vi } from 'vitest';
import type { CollectionFacts } from './crud-state';
import { CrudStore } from './crud-store';

const namespace = 'shop.orders';
/**
 * A limit of 0 stands for no limit, as in the server's own find options. `apply` lays its changes
 * over this object, so a test names just the parts of the query it cares about.
 */
const defaultQuery: AppliedQuery = {
	filter: {},
	project: null,
	collation: null,
	sort: null,
	hint: null,
	skip: 0,
	limit: 0,
	maxTimeMS: 60000,
};

/**
 * Ids equal positions, so the first id on a page tells where the page starts: with 25 documents
 * per page, page 1 begins at `_id` 25.
 */
const range = (length: number): PlainDocument[] => Array.from({ length }, (_, index) => ({ _id: index, size: 1 }));

// Browser storage outlives the store of a test, so whatever one test leaves there would otherwise
// reach the next one.
afterEach(() => localStorage.clear());

interface Setup {
	canWrite?: boolean;
	documents?: PlainDocument[];
	preferences?: object;
	/**
	 * Laid over the defaults in `create`, so a test can turn the collection into a time series or
	 * raise the server version without repeating the other facts.
	 */
	collection?: Partial<CollectionFacts>;
	/** Of the collection. */
	collation?: PlainDocument;
}

/** A store over a fake deployment, and a stand-in for the query bar. */
function create({ documents = range(100), preferences = {}, canWrite = true, collection, collation }: Setup = {}) {
	const dataService = new FakeDataService({ shop: { orders: { documents } }, config: { collections: {} } });
	const { answers } = dataService;
	// Filter and sort are ignored: a query for `{ a: 1 }` still finds all documents, and tests
	// look at the request rather than at the selection. Skip 25 with limit 5 gives `slice(25,
	// 30)`, while limit 0 reads to the end. Other namespaces, such as the one the shard key is
	// read from, are empty.
	answers.find = async (ns, _filter, { skip = 0, limit = 0 } = {}) =>
		ns === namespace ? documents.slice(skip, limit ? skip + limit : undefined) : [];
	// The pipeline is ignored and the length is read at the time of the call, so a test that adds
	// to or shortens its array changes the next count as well.
	answers.aggregate = async () => [{ count: documents.length }];
	answers.explainFind = async () => ({ queryPlanner: { winningPlan: { stage: 'COLLSCAN' } } });
	// Both registries emit into this one mock. The order of calls therefore spans both, and an
	// event that goes to each of them is recorded twice.
	const events = vi.fn();
	const openToast = vi.fn();
	const fetchStats = vi.fn();
	// Saving a recent query fails in each test. An update that still runs to its end shows that
	// this failure doesn't hold it up.
	const saveRecent = vi.fn(async (_query: object) => {
		throw new Error('disk full');
	});
	const saveFavorite = vi.fn(async (_query: object) => {});
	let query = defaultQuery;
	// What stands in the query bar without having been applied. While it is undefined, the current
	// query is the applied one, so the user counts as having typed nothing.
	let typed: AppliedQuery | undefined;
	const store = new CrudStore(
		{
			namespace,
			isReadonly: false,
			isTimeSeries: false,
			isDataLake: false,
			isSearchIndexesSupported: false,
			serverVersion: '4.2.0',
			...collection,
		},
		{
			dataService,
			queryBar: { getLastAppliedQuery: () => query, getCurrentQuery: () => typed ?? query },
			preferences: new ReadOnlyPreferenceAccess(preferences),
			instance: { canWrite },
			collectionModel: { collation },
			logger: createNoopLogger(),
			track: () => {},
			fieldStoreService: { updateFieldsFromDocuments: async () => {} },
			connectionInfoRef: { current: { id: 'a' } },
			connectionScopedAppRegistry: { emit: events },
			localAppRegistry: { emit: events },
			openToast,
			fetchStats,
			recentQueryStorage: { saveQuery: saveRecent },
			favoriteQueryStorage: { saveQuery: saveFavorite },
		},
		{ collectionStats: {}, isUpdatePreviewSupported: true },
	);
	return {
		dataService,
		answers,
		store,
		events,
		openToast,
		fetchStats,
		saveRecent,
		saveFavorite,
		// Called without a filter, it takes the typed text back, because `filter && …` then yields
		// undefined.
		type(filter?: object) {
			typed = filter && { ...query, filter };
		},
		// Changes start from `defaultQuery` and not from the query before, so `apply()` without
		// arguments returns to the plain query. The query has to be set before the refresh, since
		// the store reads it from the query bar during that call.
		apply(changes: Partial<AppliedQuery> = {}) {
			query = { ...defaultQuery, ...changes };
			return store.actions.refreshDocuments(true);
		},
	};
}

/**
 * Looks at the latest notice alone. Its description is an element, so the message is read from the
 * props without rendering anything.
 */
const readToast = ({ mock }: Mock) => {
	const { variant, description } = mock.lastCall?.[1] ?? {};
	return [variant, description.props.statusMessage];
};

const shownIds = ({ state }: CrudStore) => state.docs.map(doc => doc.getId());

// The columns are the query, the setup, the page counted from 0, and the find options that must be
// among those sent, or null if no request may go out. Page 1 under a limit of 30 has 30 - 25 = 5
// documents left; with a skip of 7 it starts at 7 + 25 = 32 and still has 5. Under a limit of 50,
// page 2 would start exactly at the limit.
test.each<[string, Partial<AppliedQuery>, Setup, number, PlainDocument | null]>([
	['the first page', {}, {}, 0, { skip: 0, limit: 25, maxTimeMS: 60000, promoteValues: false, bsonRegExp: true }],
	['a limit below the page size', { limit: 10 }, {}, 0, { skip: 0, limit: 10 }],
	['the rest up to the limit', { limit: 30 }, {}, 1, { skip: 25, limit: 5 }],
	['nothing behind the limit', { limit: 50 }, {}, 2, null],
	['the rest up to the limit, counted after the skip', { limit: 30, skip: 7 }, {}, 1, { skip: 32, limit: 5 }],
	['the default order', {}, { preferences: { defaultSortOrder: '{ _id: -1 }' } }, 1, { skip: 25, sort: { _id: -1 } }],
	['the index that the user wants', { hint: { a: 1 } }, {}, 1, { hint: { a: 1 } }],
])('a page asks for %s', async (_name, query, setup, page, options) => {
	const { answers, apply, store } = create(setup);
	await apply(query);
	// Spied on after the first fetch, so that the calls seen below belong to the page under test.
	const find = vi.spyOn(answers as Required<typeof answers>, 'find');
	await (page === 0 ? store.actions.refreshDocuments() : store.actions.getPage(page));
	// The store also reads other namespaces through `find`; those calls would spoil the
	// comparison.
	const asked = find.mock.calls.filter(([ns]) => ns === namespace).map(([, , asked]) => asked);
	// Matching against an array also compares its length: one request is expected, or none at all
	// when the row says null.
	expect(asked).toMatchObject(options ? [options] : []);
});

// The columns are the query, the setup, the pipeline before `$count`, and the options. The default
// time limit of 60000 is cut to 5000 for the count, while a shorter one such as 2000 is kept. The
// hint on `_id_` appears for the plain query on an ordinary collection; a filter, a time series or
// the user's own hint rules it out.
test.each<[string, Partial<AppliedQuery>, Setup, PlainDocument[], PlainDocument]>([
	['all documents', {}, {}, [{ $match: {} }], { hint: '_id_', maxTimeMS: 5000 }],
	['a time series', {}, { collection: { isTimeSeries: true } }, [{ $match: {} }], { maxTimeMS: 5000 }],
	[
		'what a query finds',
		{ filter: { a: 1 }, skip: 2, limit: 3, maxTimeMS: 2000 },
		{},
		[{ $match: { a: 1 } }, { $skip: 2 }, { $limit: 3 }],
		{ maxTimeMS: 2000 },
	],
	[
		'what a query finds in another language',
		{ collation: { locale: 'de' }, hint: { a: 1 } },
		{},
		[{ $match: {} }],
		{ collation: { locale: 'de' }, hint: { a: 1 }, maxTimeMS: 5000 },
	],
])('the count of %s', async (_name, query, setup, stages, options) => {
	const { answers, apply, store } = create(setup);
	const aggregate = vi.spyOn(answers as Required<typeof answers>, 'aggregate');
	await apply(query);
	// The slice leaves out the arguments after the options, which are not part of what this test
	// pins down.
	expect(aggregate.mock.calls[0].slice(0, 3)).toEqual([namespace, [...stages, { $count: 'count' }], options]);
	await expect.poll(() => store.state).toMatchObject({ count: 100, loadingCount: false });
});

test('the server measures documents, unless it refuses to', async () => {
	const { answers, apply, store } = create({ collection: { serverVersion: '7.0.0' } });
	// The first answer wraps the document in `__doc` next to its size. The document has a field
	// `__doc` of its own, which must survive the unwrapping: `{ _id: 1, __doc: 2 }` is shown
	// whole, with size 44.
	answers.find = async (_ns, _filter, { projection } = {}) =>
		projection?.__size ? [{ __doc: { _id: 1, __doc: 2 }, __size: new Int32(44) }] : [{ _id: 2 }];
	await apply();
	expect(store.state.docs).toMatchObject([{ size: 44, doc: { _id: 1, __doc: 2 } }]);
	answers.find = async (_ns, _filter, { projection } = {}) => {
		// The measuring request is refused and the plain one answered. The store has to ask again
		// without the size, so the document appears with a size of null instead of an error.
		if (projection?.__size)
			throw Object.assign(new Error('Unknown expression'), { name: 'VeltoServerError', code: 168 });
		return [{ _id: 2 }];
	};
	await apply();
	expect(store.state.docs).toMatchObject([{ size: null, doc: { _id: 2 } }]);
});

test('a query that is applied during a fetch takes its place, and the pages are those of the new one', async () => {
	const { dataService, answers, apply, store } = create();
	// Holds the first query's request, so that the next query is applied while the first is still
	// being fetched.
	const call = dataService.hold('find');
	const fetch = apply({ filter: { a: 1 } });
	const [, , , execution] = (await call.called) as [unknown, unknown, unknown, { abortSignal: AbortSignal }];
	const find = vi.spyOn(answers as Required<typeof answers>, 'find');
	// The same query is applied twice at once. The check on `find` below expects a single request
	// for it, so the second call has to share the work of the first.
	await Promise.all([apply({ filter: { b: 1 } }), apply({ filter: { b: 1 } })]);
	expect(execution.abortSignal.aborted).toBe(true);
	// The first request ends after the second query is shown. Its outcome must not overwrite
	// status, query or range.
	call.release();
	await fetch;
	expect(store.state).toMatchObject({ status: 'fetchedCustom', query: { filter: { b: 1 } }, start: 1, end: 25 });
	expect(find.mock.calls.filter(([ns]) => ns === namespace).map(([, filter]) => filter)).toEqual([{ b: 1 }]);
	// Paging has to keep the filter of the query that won, not the one that was replaced.
	find.mockClear();
	await store.actions.getPage(1);
	expect(find.mock.calls[0][1]).toEqual({ b: 1 });
	expect(store.state).toMatchObject({ status: 'fetchedPagination', start: 26, end: 50 });
});

test('whoever asks for documents needn’t wait for those that only follow what others write', async () => {
	const documents = range(100);
	const { dataService, answers, apply, store } = create({ documents });
	await apply();
	// Leaves a background fetch hanging: the next `find` is held, a write is reported, and
	// `showNewer` starts reading. The promise of `showNewer` is not awaited, since its request is
	// not released here.
	const follow = async () => {
		const call = dataService.hold('find');
		store.followWrite({ ns: namespace });
		void store.actions.showNewer();
		await call.called;
	};
	// Holds the count too, so that turning the page is shown to wait neither for the background
	// documents nor for a count.
	const count = dataService.hold('aggregate');
	await follow();
	await store.actions.getPage(1);
	expect(store.state).toMatchObject({ status: 'fetchedPagination', start: 26 });
	// The count outlives the background fetch that was overtaken. Once released it must leave a
	// number and end the loading state, rather than leave it loading for good.
	count.release();
	await expect.poll(() => store.state).toMatchObject({ count: 100, loadingCount: false });
	await follow();
	// An applied query and a plain refresh meet while a background fetch hangs. The refresh must
	// not bring back the old query, so the result is that of `{ b: 1 }`.
	await Promise.all([apply({ filter: { b: 1 } }), store.actions.refreshDocuments()]);
	const shown = { status: 'fetchedCustom', query: { filter: { b: 1 } }, start: 1, error: null };
	expect(store.state).toMatchObject({ ...shown, hasNewer: false });

	// The page is empty by now, so the list goes back to its first one.
	await store.actions.getPage(1);
	// Page 1 starts at the 26th document, and with 5 documents left it has become empty.
	documents.length = 5;
	// The three holds catch three requests in turn: the empty page, the lookup of the shard key,
	// and the first page that the list falls back to. Releasing two of them stops the background
	// fetch in the middle of its second attempt, where a new query must still get past it.
	const [empty, shardKeys, first] = [1, 2, 3].map(() => dataService.hold('find'));
	store.followWrite({ ns: namespace });
	void store.actions.showNewer();
	empty.release();
	shardKeys.release();
	await first.called;
	await apply({ filter: { c: 1 } });
	expect(store.state).toMatchObject({ status: 'fetchedCustom', query: { filter: { c: 1 } }, end: 5 });
	// 5 + 20 documents fill exactly one page again, which the length of 25 at the end relies on.
	documents.push(...range(20));
	await apply({ filter: { b: 1 } });

	// A background fetch that fails leaves the list as it is and reports no error; it merely keeps
	// `hasNewer` set, so that the newer documents can still be fetched.
	answers.find = async () => {
		throw new Error('connection closed');
	};
	await store.actions.showNewer();
	expect(store.state).toMatchObject({ ...shown, hasNewer: true });
	expect(store.state.docs).toHaveLength(25);
});

test('Stop ends the requests of a fetch, and the next one goes on as usual', async () => {
	const { dataService, apply, store } = create();
	// Both requests are held before the query starts, so Stop meets them while neither has an
	// answer.
	const [find, count] = [dataService.hold('find'), dataService.hold('aggregate')];
	const fetch = apply();
	const [, , , execution] = (await find.called) as [unknown, unknown, unknown, { abortSignal: AbortSignal }];
	await count.called;
	// The fetch has to settle although its request is not released: awaiting it below would hang
	// if cancelling didn't reject it. The count has no number to show and leaves its loading state
	// a little later.
	store.actions.cancelOperation();
	await fetch;
	expect(execution.abortSignal.aborted).toBe(true);
	expect(store.state).toMatchObject({ status: 'error', error: { message: 'This operation was aborted' }, count: null });
	await expect.poll(() => store.state.loadingCount).toBe(false);
	// Starts afresh while the two held requests are still pending, so nothing of the stopped fetch
	// may block or mark the next one.
	await apply();
	expect(store.state).toMatchObject({ status: 'fetchedInitial', error: null, end: 25 });
});

test('the late count of an old query is dropped', async () => {
	const { dataService, answers, apply, store } = create();
	const old = dataService.hold('aggregate');
	await apply();
	// The new query gets a different number, 7 instead of 100, so that the count shown at the end
	// tells which request it came from.
	answers.aggregate = async () => [{ count: 7 }];
	const latest = dataService.hold('aggregate');
	await apply({ filter: { a: 1 } });
	// The old count arrives while the new one is still awaited. Accepting it would show a number
	// for the wrong query and end the loading state too early.
	old.release();
	await new Promise(resolve => setTimeout(resolve)); // whatever it has set off is done
	expect(store.state).toMatchObject({ count: null, loadingCount: true });
	latest.release();
	await expect.poll(() => store.state.count).toBe(7);
});

test('a change writes its field alone, and only over what the user has seen', async () => {
	const { answers, apply, store } = create({ documents: [{ _id: 1, a: 1, region: 'eu' }, { _id: '1' }] });
	const find = answers.find;
	// Any other namespace answers with a shard key on `region`, so the write has to name the
	// region besides the `_id`.
	answers.find = async (ns, ...args) => (ns === namespace ? (find?.(ns, ...args) ?? []) : [{ key: { region: 1 } }]);
	await apply();
	const [doc, other] = store.state.docs;
	// Null means that no document matched the condition, as when somebody else has changed the
	// field in the meantime.
	const update = vi.fn(async (): Promise<PlainDocument | null> => null);
	answers.findOneAndUpdate = update;
	const blocked = vi.fn();
	doc.on('Document::UpdateBlocked', blocked);
	doc.get('a')?.edit(new Int32(2));

	await store.actions.updateDocument(doc);
	// The write looks for the value that the user saw, together with its type. Equality alone
	// would also match 1 as a double, or an array that contains 1, hence `$type` and the exclusion
	// of arrays.
	const query = { _id: new Int32(1), a: { $eq: new Int32(1), $type: 'int', $not: { $type: 'array' } }, region: 'eu' };
	// Compared as EJSON text, which also fixes the order of the keys. `$set` holds the edited
	// field and nothing else, so changes to other fields by others survive.
	expect(EJSON.stringify(update.mock.calls[0].slice(1, 3))).toBe(EJSON.stringify([query, { $set: { a: 2 } }]));
	expect(blocked).toHaveBeenCalledOnce();
	// A refused write shows that the list is out of date, so newer documents are announced.
	expect(store.state.hasNewer).toBe(true);

	// The answer carries a change of region made by somebody else. The list takes over the
	// document as the server returned it, not just the field that was edited here.
	update.mockResolvedValue({ _id: 1, a: 2, region: 'us' });
	await store.actions.updateDocument(doc);
	expect(store.state.docs.map(({ doc }) => doc)).toEqual([{ _id: 1, a: 2, region: 'us' }, { _id: '1' }]);
	// The ids 1 and '1' look the same as text. The second document must stay the very same object,
	// which shows that the two were not mixed up.
	expect(store.state.docs[1]).toBe(other);
});

/**
 * Strength 2 compares letters and accents but not upper and lower case, so under it 'x' also
 * matches 'X'.
 */
const ignoringCase = { locale: 'en', strength: 2 };

// The last column is the collation that the writes must send. A number as `_id` is found under any
// collation, so the seen values can be compared exactly with `simple`. An `_id` with a string
// inside depends on the collection's rules, so none is sent and those apply.
test.each([
	['letter by letter where the collection ignores case', 1, ignoringCase, { locale: 'simple' }],
	['by the rules of the collection if only they find the id', { a: 'b' }, ignoringCase, undefined],
	['as always in other collections', 1, undefined, undefined],
])('what the user has seen is looked for %s', async (_name, _id, collation, expected) => {
	const { answers, apply, store } = create({ documents: [{ _id, a: 'x' }], collation });
	await apply();
	// This refusal makes the store fall back from the combined find-and-write to a plain write, so
	// both ways are covered in one run.
	const refusal = Object.assign(new Error('Query must name the shard key'), { codeName: 'ShardKeyNotFound' });
	const told: unknown[] = [];
	const answer =
		(result: object) =>
		async (_ns: string, _query: object, ...args: object[]) => {
			// The options are the last argument in each of these calls, however many come before
			// them.
			told.push(args.at(-1));
			if (result === refusal) throw refusal;
			return result as never;
		};
	answers.findOneAndUpdate = answers.findOneAndReplace = answer(refusal);
	answers.updateOne = answers.replaceOne = answer({ matchedCount: 1 });
	answers.deleteOne = answer({ deletedCount: 1 });
	store.state.docs[0].get('a')?.edit('y');
	await store.actions.updateDocument(store.state.docs[0]);
	await store.actions.replaceDocument(store.state.docs[0]);
	await store.actions.removeDocument(store.state.docs[0]);
	// Five calls are expected: the update and the replacement are each tried twice, first refused
	// and then accepted, and the deletion once.
	expect(told.map(options => (options as FindOptions).collation)).toEqual(Array(5).fill(expected));
});

test('what the user is writing outlives refreshes, also one that fails, other pages and other queries', async () => {
	const documents = range(100);
	const { answers, apply, store } = create({ documents });
	await apply();
	const [edited] = store.state.docs;
	edited.startEditing();
	edited.get('size')?.edit(2);
	// Kept so that the working `find` can be put back after each failure.
	const { find } = answers;
	const fail = async () => {
		throw new Error('connection closed');
	};
	answers.find = fail;
	await apply({ filter: { size: 1 } });
	// The failed query empties the list, but the edited document is held outside it. It is still
	// named as unsaved and comes back as the same object when its query works again.
	expect(store.state.docs).toEqual([]);
	const lost = `unsaved documents of ${namespace}`;
	expect(store.describeUnsavedEdits()).toBe(`${lost} (_id 0)`);
	answers.find = find;
	await apply();
	expect(store.state.docs[0]).toBe(edited);

	const [, other] = store.state.docs;
	// Opened for editing but not changed. Such a document stays in place during refreshes, yet it
	// isn't counted among the unsaved ones below.
	other.startEditing();
	answers.find = fail;
	await store.actions.refreshDocuments();
	expect(store.state.error?.message).toBe('connection closed');
	answers.find = find;
	await store.actions.refreshDocuments();
	expect(store.state.docs.slice(0, 2)).toEqual([edited, other]);
	expect(store.state.hasNewer).toBe(false);
	// The server's version of the opened document now differs. The user's object stays in the
	// list, and `hasNewer` tells that there is something else behind it.
	documents[1] = { _id: 1, size: 7 };
	await store.actions.refreshDocuments();
	expect([store.state.docs[1] === other, store.state.hasNewer]).toEqual([true, true]);

	await store.actions.getPage(1);
	for (const doc of store.state.docs.slice(0, 5)) {
		doc.startEditing();
		doc.get('size')?.edit(2);
	}
	// Six documents have changes: 0 from the first page and 25 to 29 from this one. Five are named
	// and the sixth is counted as "1 more"; document 1 is missing because nothing was changed in
	// it.
	expect(store.describeUnsavedEdits()).toBe(`${lost} (_id 0, 25, 26, 27, 28 and 1 more)`);
	for (const doc of store.state.docs) doc.finishEditing();
	// With a projection the server returns partial documents, so the edited whole one must not
	// take their place. It is kept aside and returns with the query without projection.
	await apply({ project: { size: 1 } });
	expect(store.state.docs[0]).not.toBe(edited);
	await apply();
	expect(store.state.docs[0]).toBe(edited);
	// Document 1 had no changes to lose, so it was not carried over to another query.
	expect(store.state.docs[1]).not.toBe(other);

	// Ending the edit gives up the claim on the object: the next refresh puts a fresh one in its
	// place, and nothing is left to warn about.
	edited.finishEditing();
	await store.actions.refreshDocuments();
	expect(store.state.docs[0]).not.toBe(edited);
	expect(store.describeUnsavedEdits()).toBe(false);
});

test('documents that are read while another one is written are read once more', async () => {
	const { dataService, answers, apply, store } = create({ documents: [{ _id: 1, a: 1 }, { _id: 2 }] });
	await apply();
	const [written, deleted] = store.state.docs;
	written.get('a')?.edit(new Int32(2));
	answers.findOneAndUpdate = async () => ({ _id: 1, a: 2 });
	answers.deleteOne = async () => ({ acknowledged: true, deletedCount: 1 });

	// The first answer is out of date by the time it arrives, since it has the old value and the
	// deleted document. The second is the state after both writes. A third read would find nothing
	// and fail the test, so the store has to read again exactly once.
	const answersInTurn: PlainDocument[][] = [[{ _id: 1, a: 1 }, { _id: 2 }], [{ _id: 1, a: 2 }]];
	answers.find = async ns => (ns === namespace ? (answersInTurn.shift() ?? []) : []);
	const call = dataService.hold('find');
	const refresh = store.actions.refreshDocuments();
	await call.called;
	// Both writes finish while the refresh waits for its answer, so that answer can't be relied on
	// any more.
	await Promise.all([store.actions.updateDocument(written), store.actions.removeDocument(deleted)]);
	call.release();
	await refresh;
	expect(store.state.docs.map(({ doc }) => doc)).toEqual([{ _id: 1, a: 2 }]);
});

test('an edit whose answer got lost is no change of somebody else when it is saved again', async () => {
	const { answers, apply, store } = create();
	await apply();
	const [doc] = store.state.docs;
	doc.get('size')?.edit(new Int32(5));
	// No document matches on either attempt. The store has to read the document to find out why.
	answers.findOneAndUpdate = async () => null;
	const blocked = vi.fn();
	doc.on('Document::UpdateBlocked', blocked);
	// The stored size is 6, neither the old 1 nor the wanted 5, so somebody else has changed it
	// and the user is asked.
	answers.find = async () => [{ _id: new Int32(0), size: new Int32(6) }];
	await store.actions.updateDocument(doc);
	expect(blocked).toHaveBeenCalledOnce();
	// Now the stored value is the wanted 5. The edit has already arrived, so it counts as saved
	// and no second conflict is reported.
	answers.find = async () => [{ _id: new Int32(0), size: new Int32(5) }];
	await store.actions.updateDocument(doc);
	expect(blocked).toHaveBeenCalledOnce();
	expect(store.state.news).toBe('Document updated.');
});

test('a document that is gone is not replaced, and the user hears of it', async () => {
	const { answers, apply, store } = create();
	await apply();
	const [doc] = store.state.docs;
	// Nothing was replaced and reading finds nothing either, which tells a deleted document from a
	// changed one. It remains in the list with its error, so the user's text isn't lost.
	Object.assign(answers, { findOneAndReplace: async () => null, find: async () => [] });
	const failed = vi.fn();
	doc.on('Document::UpdateError', failed);
	await store.actions.replaceDocument(doc);
	expect(failed.mock.calls[0][0].message).toMatch('no longer exists');
	expect(store.state.docs[0]).toBe(doc);
});

// The columns are the result of the plain write, what reading the document again returns (null for
// a failing read), and the event expected. Once the server has confirmed a match, a failed or
// ambiguous read must not turn the success into an error.
test.each([
	['has changed the document', { matchedCount: 1 }, [{ _id: 0, size: 5 }], 'Document::UpdateSuccess'],
	['has changed a document that cannot be read again', { matchedCount: 1 }, null, 'Document::UpdateSuccess'],
	['has changed one of two with the same id', { matchedCount: 1 }, [{ _id: 0 }, { _id: 0 }], 'Document::UpdateSuccess'],
	['has found nothing', { matchedCount: 0 }, [], 'Document::UpdateBlocked'],
] as const)('a sharded collection is written to in two steps: the write %s', async (_name, result, reread, event) => {
	const { answers, apply, store } = create();
	await apply();
	const [doc] = store.state.docs;
	doc.get('size')?.edit(new Int32(5));
	// Refusing the combined write forces the second way: `updateOne`, which returns no document,
	// and then a separate read.
	answers.findOneAndUpdate = async () => {
		throw Object.assign(new Error('Query must name the shard key'), { codeName: 'ShardKeyNotFound' });
	};
	answers.updateOne = async () => result as never;
	answers.find = async () => {
		if (!reread) throw new Error('connection closed');
		return [...reread];
	};
	const told = vi.fn();
	doc.on(event, told);
	await store.actions.updateDocument(doc);
	expect(told).toHaveBeenCalledOnce();
	// The edited value 5 is shown in each of the cases: read again, kept from the edit when the
	// read is of no use, or still unsaved when the write found nothing.
	expect(store.state.docs[0].generateObject()).toEqual({
		_id: new Int32(0),
		size: new Int32(5),
	});
});

// An unsure write may have changed data without an answer, so other views are told to look again,
// once for the update and once for the deletion. A definite refusal changes nothing, and no event
// goes out.
test.each([
	['that got no answer may be stored', { effect: 'unsure' }, ['documents-written', 'documents-written']],
	['that the server refuses is not stored', { code: 121 }, []],
])('a write %s', async (_name, details, told) => {
	const { answers, apply, store, events } = create();
	await apply();
	const [doc] = store.state.docs;
	doc.get('size')?.edit(new Int32(5));
	const fail = async () => {
		throw Object.assign(new Error('It has failed'), details);
	};
	Object.assign(answers, { findOneAndUpdate: fail, deleteOne: fail, insertOne: fail });
	await store.actions.updateDocument(doc);
	await store.actions.removeDocument(doc);
	expect(events.mock.calls.map(([name]) => name)).toEqual(told);
	// From here on the store hears of its own events. The failed insertion then sets `hasNewer` in
	// the unsure case alone, while the dialog stays open with the user's document in both.
	events.mockImplementation((_name, written) => store.followWrite(written));
	await store.actions.openInsertDocumentDialog({ a: 1 });
	await store.actions.insertDocuments();
	expect(store.state).toMatchObject({ hasNewer: told.length > 0, insert: { isOpen: true } });
});

test('of the ids 1 and "1" only the deleted one leaves the list', async () => {
	const { answers, apply, store, events } = create({ documents: [{ _id: 1 }, { _id: '1' }] });
	await apply();
	// The deletion lowers a known count from 2 to 1, so the count has to be there first.
	await expect.poll(() => store.state.count).toBe(2);
	answers.deleteOne = async () => ({ acknowledged: true, deletedCount: 1 });
	await store.actions.removeDocument(store.state.docs[1]);
	expect(shownIds(store)).toEqual([new Int32(1)]);
	expect(store.state).toMatchObject({ count: 1, start: 1, end: 1 });
	// `document-deleted` appears twice because it goes to both registries.
	const told = ['documents-written', 'document-deleted', 'document-deleted'];
	expect(events.mock.calls.map(([name]) => name)).toEqual(told);

	// The server answers but has deleted nothing. That is reported as an error on the document,
	// and no further event is sent.
	answers.deleteOne = async () => ({ acknowledged: true, deletedCount: 0 });
	const failed = vi.fn();
	store.state.docs[0].on('Document::RemoveError', failed);
	await store.actions.removeDocument(store.state.docs[0]);
	expect(failed.mock.calls[0][0].message).toBe('The document no longer exists.');
	expect(events).toHaveBeenCalledTimes(told.length);
});

test('in a sharded collection a document is told from those with the same id in other shards', async () => {
	// Two documents share `_id` 1 and differ by region alone, which is possible when they live in
	// different shards.
	const { answers, apply, store } = create({ documents: ['eu', 'us'].map(region => ({ _id: 1, at: { region } })) });
	const { find } = answers;
	// The shard key is a path into a nested document, so its value has to be looked up inside
	// `at`.
	answers.find = async (ns, ...args) =>
		ns === namespace ? (find?.(ns, ...args) ?? []) : [{ key: { 'at.region': 1 } }];
	await apply();
	const deleteOne = vi.fn(async () => ({ acknowledged: true, deletedCount: 1 }));
	const [first, second] = store.state.docs;
	first.startEditing();
	first.get('at')?.insertEnd('new', 1);
	await apply();
	const regions = () => store.state.docs.map(shown => shown.getChild(['at', 'region'])?.currentValue);
	// The edited object returns to its own place, and the twin must not inherit the edit because
	// of the equal `_id`.
	expect([store.state.docs[0] === first, store.state.docs[1].isModified()]).toEqual([true, false]);
	answers.findOneAndUpdate = async () => ({ _id: 1, at: { region: 'eu', new: 1 } });
	await store.actions.updateDocument(first);
	expect(regions()).toEqual(['eu', 'us']);
	answers.deleteOne = deleteOne;
	await store.actions.removeDocument(second);
	// The filter names the region besides the `_id`, because the `_id` alone could hit the
	// document in the other shard.
	expect(deleteOne.mock.calls).toEqual([[namespace, { 'at.region': 'us', _id: 1 }, {}]]);
	expect(regions()).toEqual(['eu']);

	// A document without the field is that of no region.
	answers.find = async ns => (ns === namespace ? [{ _id: 1 }] : [{ key: { 'at.region': 1 } }]);
	await apply();
	await store.actions.removeDocument(store.state.docs[0]);
	// `$eq: null` alone would also match a field that holds null, so `$exists: false` narrows it
	// to documents that lack the field.
	expect(deleteOne).toHaveBeenLastCalledWith(namespace, { 'at.region': { $eq: null, $exists: false }, _id: 1 }, {});
});

test('of documents with one id none is written to when the user may not read the shard key', async () => {
	const documents: PlainDocument[] = [
		{ _id: 1, region: 'eu' },
		{ _id: 1, region: 'us' },
		{ _id: 2, region: 'eu' },
	];
	const { dataService, answers, apply, store } = create({ documents });
	// The shard key can't be read, but the collection can be searched by `_id`. That leaves the
	// store a way to find out whether other documents share the id.
	answers.find = async (ns, filter, { limit } = {}) => {
		if (ns !== namespace) throw new Error('not authorized');
		return documents.filter(({ _id }) => _id === (filter._id ?? _id)).slice(0, limit);
	};
	const write = vi.fn();
	answers.deleteOne = async (_ns, filter) => {
		write(filter);
		return { acknowledged: true, deletedCount: 1 };
	};
	answers.findOneAndUpdate = async (_ns, filter) => {
		write(filter);
		return { _id: 2, region: 'us' };
	};
	// Tells the store that the deployment is sharded, where equal ids are possible even though the
	// shard key is unknown.
	dataService.changeTopology('Sharded', ['Veltos']);
	await apply();
	const [twin, , single] = store.state.docs;
	const failed = vi.fn();
	twin.on('Document::RemoveError', failed).on('Document::UpdateError', failed);
	twin.get('region')?.edit('us');
	await store.actions.updateDocument(twin);
	await store.actions.removeDocument(twin);
	const reason = expect.stringContaining('Other shards hold documents with the same _id');
	expect(failed.mock.calls.map(([{ message }]) => message)).toEqual([reason, reason]);
	// Both writes must be refused before anything is sent, since a filter by `_id` could change
	// the wrong twin.
	expect(write).not.toHaveBeenCalled();

	// An `_id` that occurs once is unambiguous without the shard key, so updating and deleting
	// remain possible.
	single.get('region')?.edit('us');
	await store.actions.updateDocument(single);
	await store.actions.removeDocument(single);
	expect(write.mock.calls.map(([{ _id }]) => _id)).toEqual([2, 2]);
});

test('a page whose last document was deleted gives way to the one before it', async () => {
	// 26 documents make one full page and a second one with a single document.
	const documents = range(26);
	const { answers, apply, store } = create({ documents });
	await apply();
	await store.actions.getPage(1);
	answers.deleteOne = async () => {
		documents.pop();
		return { acknowledged: true, deletedCount: 1 };
	};
	await store.actions.removeDocument(store.state.docs[0]);
	// Deleting the 26th document leaves page 1 empty, so the store goes back to page 0 with the
	// range 1 to 25.
	expect(store.state).toMatchObject({ page: 0, start: 1, end: 25 });
});

test('a clone is inserted once, with the types of its numbers', async () => {
	const { dataService, answers, store } = create({ documents: [] });
	const insertOne = vi.fn(async () => ({ acknowledged: true, insertedId: 1 }));
	answers.insertOne = insertOne;
	// The second argument asks for a clone, which gets a new ObjectId in place of the `_id` 1
	// given here.
	await store.actions.openInsertDocumentDialog(
		{ _id: 1, price: new Double(2), list: [new Double(1), { a: new Double(3) }] },
		true,
	);
	// Cuts off the last two characters with the closing brace and appends a field, as if the user
	// had typed it. The rest of the text, which carries the number types, stays untouched.
	store.actions.updateJsonDoc(`${store.state.insert.jsonDoc?.slice(0, -2)}, "new": 1 }`);

	const call = dataService.hold('insertOne');
	const insertion = store.actions.insertDocuments();
	// Asked for while the first insertion is still held, as with a double click. It must not send
	// a second document.
	const second = store.actions.insertDocuments();
	expect(store.state.insert).toMatchObject({ isOpen: true, isInserting: true });
	call.release();
	await Promise.all([insertion, second]);
	expect(store.state.insert.isOpen).toBe(false);
	expect(insertOne).toHaveBeenCalledOnce();
	const [[, inserted]] = insertOne.mock.calls as unknown as [[string, PlainDocument]];
	// Strict equality also compares the classes of the values: 2 and 1 stay doubles although they
	// are whole, while the newly typed 1 becomes an Int32.
	expect(inserted).toStrictEqual({
		_id: expect.any(ObjectId),
		price: new Double(2),
		list: [new Double(1), { a: new Double(3) }],
		new: new Int32(1),
	});
});

test('of several documents those leave the dialog that were inserted before one failed', async () => {
	const { answers, apply, store } = create({ documents: [] });
	await apply();
	// The error at index 1 means that the first document was stored and the third was not tried.
	// The dialog therefore keeps the second and third, so that another attempt doesn't store the
	// first one twice.
	const refused = { message: 'Document failed validation', writeErrors: [{ index: 1 }], errInfo: { a: 1 } };
	answers.insertMany = async () => {
		throw Object.assign(new Error(), refused);
	};
	await store.actions.openInsertDocumentDialog({});
	store.actions.updateJsonDoc('[{ "a": 1 }, { "a": 2 }, { "a": 3 }]');
	await store.actions.insertDocuments();
	const { jsonDoc, error, isInserting, isOpen } = store.state.insert;
	expect(JSON.parse(jsonDoc ?? '')).toMatchObject([{ a: 2 }, { a: 3 }]);
	expect(error?.message).toMatch('1 of 3 documents were inserted');
	expect({ info: error?.info, isInserting, isOpen }).toEqual({ info: { a: 1 }, isInserting: false, isOpen: true });
});

test.each([
	['one document', '{ "a": { "$numberDouble": "1.0" } }', 1],
	['several documents', '[{ "a": "}" }, {}, { "_id": 5 }]', 3],
])('%s whose answer was lost is stored once', async (_name, text, count) => {
	const { answers, store, events } = create({ documents: [] });
	// Keyed by `_id`, so a repeated attempt adds no entry as long as it sends the same ids. New
	// ids on the second attempt would make the map grow.
	const stored = new Map<string, PlainDocument>();
	// Stores the document and then fails, as when the connection breaks after the write. It fails
	// on each call, so the second attempt can't succeed through it; what helps is that
	// `insertMany` reports the known id as a duplicate.
	answers.insertOne = async (_ns, document) => {
		stored.set(EJSON.stringify(document._id), document);
		throw new Error('connection closed');
	};
	answers.insertMany = async (_ns, documents, options) => {
		const writeErrors = documents.flatMap(({ _id }, index) =>
			stored.has(EJSON.stringify(_id)) ? [{ index, code: 11000, errmsg: 'E11000 index: _id_ dup key' }] : [],
		);
		if (writeErrors.length > 0) throw Object.assign(new Error(), { name: 'VeltoBulkWriteError', writeErrors });
		// Another user's document has the last id by the time of the second attempt.
		for (const document of options ? documents : documents.slice(0, 2))
			stored.set(EJSON.stringify(document._id), document);
		throw new Error('connection closed');
	};
	await store.actions.openInsertDocumentDialog({});
	store.actions.updateJsonDoc(text);
	await store.actions.insertDocuments();
	expect(store.state.insert).toMatchObject({ isOpen: true, error: { message: 'connection closed' } });
	if (count === 3)
		answers.insertMany = async (ns, documents, options) => {
			// The second attempt must be unordered. In order, the server would stop at the first
			// duplicate and leave the later documents untried.
			expect([ns, options]).toEqual([namespace, { ordered: false }]);
			// '5' is the EJSON text of the id 5, so this uses the same key as the first attempt
			// would.
			stored.set('5', documents[2]);
			// The first two documents were stored before. Duplicates of ids that this dialog has
			// sent count as success, and the dialog closes.
			const writeErrors = [0, 1].map(index => ({ index, code: 11000, errmsg: 'E11000 index: _id_ dup key' }));
			throw Object.assign(new Error(), { name: 'VeltoBulkWriteError', writeErrors });
		};
	await store.actions.insertDocuments();
	expect(store.state.insert).toMatchObject({ isOpen: false, error: undefined });
	expect(stored.size).toBe(count);
	expect(events).toHaveBeenCalledWith('document-inserted', expect.anything());
});

test('the dialog stays until the answer is there', async () => {
	const { dataService, answers, store } = create({ documents: [] });
	answers.insertOne = async () => ({ acknowledged: true, insertedId: 1 });
	await store.actions.openInsertDocumentDialog({ a: 1 });
	const call = dataService.hold('insertOne');
	const insertion = store.actions.insertDocuments();
	await call.called;
	// Closing is ignored while the server is at work; otherwise a failure would find no dialog to
	// show itself in, and the text would be gone.
	store.actions.closeInsertDocumentDialog();
	expect(store.state.insert.isOpen).toBe(true);
	call.release();
	await insertion;
	expect(store.state.insert.isOpen).toBe(false);
});

test('the size of the collection is asked for again when its documents are more or fewer', async () => {
	const { apply, store, fetchStats } = create();
	const count = async (query?: Partial<AppliedQuery>) => {
		await apply(query);
		await vi.waitFor(() => expect(store.state.count).toBe(100));
		// The calls add up over the whole test, so the numbers expected below are totals.
		return fetchStats.mock.calls.length;
	};
	expect(await count()).toBe(0);
	store.setState({ collectionStats: { document_count: 100 } });
	expect(await count()).toBe(0);
	// The statistics say 99 and the count says 100. Under a filter the count isn't that of the
	// collection, so nothing is asked for; the plain query then reveals the difference and asks
	// once.
	store.setState({ collectionStats: { document_count: 99 } });
	expect(await count({ filter: { a: 1 } })).toBe(0);
	expect(await count()).toBe(1);
});

test('a text in which fields were put in other places replaces the document, unless anything has changed there', async () => {
	const { answers, apply, store } = create({ documents: [{ _id: 1, a: 1, b: 2 }] });
	await apply();
	const [doc] = store.state.docs;
	const replace = vi.fn(async (): Promise<PlainDocument | null> => null);
	answers.findOneAndReplace = replace;
	doc.startEditing();
	// The values are the same and just the order differs. `$set` on single fields couldn't express
	// that, so the update goes through `findOneAndReplace`.
	doc.setModifiedEJSONString('{ "_id": 1, "b": 2, "a": 1 }');
	// Changing to the table turns texts into edited fields, where the new order would be lost. The
	// text has to stay pending, as the description of unsaved edits shows.
	store.actions.viewChanged('Table');
	expect(store.describeUnsavedEdits()).toBe('unsaved documents of shop.orders (_id 1)');
	await store.actions.updateDocument(doc);
	const [, query, replacement] = replace.mock.calls[0] as unknown as [string, PlainDocument, PlainDocument];
	expect(Object.keys(replacement)).toEqual(['_id', 'b', 'a']);
	const isInt = { $type: 'int', $not: { $type: 'array' } };
	// A replacement overwrites the whole document, so all the values that were seen have to be
	// unchanged, with their types, and not merely the edited ones.
	const values = { a: { $eq: new Int32(1), ...isInt }, b: { $eq: new Int32(2), ...isInt } };
	expect(query).toEqual({ _id: 1, ...values, $expr: expect.anything() });
});

test('the table takes over what was written as text, and a text that is no document stays one', async () => {
	const { apply, store } = create({ documents: [{ _id: 1, a: new Double(1), b: 2 }, { _id: 2 }, { _id: 3 }] });
	await apply();
	// One whole document, one that breaks off, and one with a key given twice. The last two can't
	// be turned into fields without loss.
	const texts = ['{ "_id": 1, "a": 5, "c": 3 }', '{ "_id": 2, "half', '{ "_id": 3, "a": 1, "a": 2 }'];
	for (const [index, text] of texts.entries()) {
		store.state.docs[index].startEditing();
		store.state.docs[index].setModifiedEJSONString(text);
	}
	store.actions.viewChanged('Table');
	const [whole, ...others] = store.state.docs;
	// The typed 5 becomes a double because `a` was one before, while the new `c` gets the type its
	// number has by itself. `b` is absent from the text and is therefore removed.
	expect([whole.modifiedEJSONString, whole.generateObject()]).toEqual([
		null,
		{ _id: new Int32(1), a: new Double(5), c: new Int32(3) },
	]);
	// The text is kept word for word, and the fields behind it count as unmodified.
	expect(others.map(doc => [doc.modifiedEJSONString, doc.isModified()])).toEqual(
		texts.slice(1).map(text => [text, false]),
	);
});

test('exactly the update that stands in the editor runs, on the documents that are shown', async () => {
	const { dataService, answers, apply, store, openToast, saveRecent, saveFavorite } = create();
	const [collation, hint] = [{ locale: 'de' }, { b: 1 }];
	await apply({ filter: { a: 1 }, collation, hint });
	const updateMany = vi.fn(async () => ({ matchedCount: 9, modifiedCount: 7 }) as never);
	answers.updateMany = updateMany;
	answers.previewUpdate = async () => ({ changes: [{ before: {}, after: { b: 1 } }] });
	await store.actions.openBulkUpdateModal('{ $set: { b: 1 } }');
	expect(store.state.bulkUpdate).toMatchObject({ preview: { changes: [{}] }, isTrying: false });

	// The server is still asked what the next text would do.
	const call = dataService.hold('previewUpdate');
	const preview = store.actions.updateBulkUpdatePreview('{ $set: { b: 2 } }');
	const [, , update, options] = (await call.called) as [unknown, unknown, unknown, { abortSignal: AbortSignal }];
	// The preview asks with the collation and hint of the applied query, so the three samples come
	// from the same documents that the update will reach.
	expect([update, options]).toMatchObject([{ $set: { b: 2 } }, { collation, hint, sample: 3 }]);
	expect(store.state.bulkUpdate.isTrying).toBe(true);
	await store.actions.saveUpdateQuery('mine');
	// Runs while the preview of the same text is pending. The update takes its text from the
	// editor and doesn't wait for the preview, whose request is aborted.
	await store.actions.runBulkUpdate();
	const updateText = '{ $set: { b: 2 } }';
	const saved = { _ns: namespace, filter: { a: 1 }, collation, hint, texts: {}, update, updateText };
	// Both stores get the same query with the update, the favorite also its name. The recent one
	// rejects with "disk full", and the update runs all the same.
	expect([saveRecent.mock.calls, saveFavorite.mock.calls]).toEqual([[[saved]], [[{ _name: 'mine', ...saved }]]]);
	expect(options.abortSignal.aborted).toBe(true);
	expect(updateMany.mock.calls).toEqual([[namespace, { a: 1 }, { $set: { b: 2 } }, { collation, hint }]]);
	// The notice counts the documents that were modified, 7, and not the 9 that matched.
	expect(readToast(openToast)).toEqual(['success', '7 documents have been updated.']);
	call.release();
	await preview;

	// A late answer says nothing about a newer text.
	const late = dataService.hold('previewUpdate');
	// A text with a syntax error follows before this preview is answered. The late answer must
	// neither clear that error nor fill in changes. The dialog is closed since the run above.
	const latePreview = store.actions.updateBulkUpdatePreview('{ $set: { b: 3 } }');
	await late.called;
	await store.actions.updateBulkUpdatePreview('{ $set: ');
	late.release();
	await latePreview;
	const { isOpen, preview: shown, syntaxError, serverError } = store.state.bulkUpdate;
	expect([isOpen, shown.changes, serverError, syntaxError]).toEqual([false, [], undefined, expect.any(SyntaxError)]);
	// The text can be parsed, but a number is no update, so it gets a message of its own instead
	// of a syntax error.
	await store.actions.updateBulkUpdatePreview('5');
	expect(store.state.bulkUpdate.syntaxError?.message).toBe('The provided definition is invalid.');
});

test('a bulk update that runs or has failed keeps its notice while another one comes and goes', async () => {
	const { dataService, answers, store, openToast } = create();
	answers.previewUpdate = async () => ({ changes: [] });
	answers.updateMany = async () => ({ modifiedCount: 1 }) as never;
	// The promise is wrapped in an object because an async function that returned it directly
	// would wait for the update to end, and the tests below need it running.
	const begin = async () => {
		await store.actions.openBulkUpdateModal('{ $set: { b: 1 } }');
		return { end: store.actions.runBulkUpdate() };
	};
	const readNotices = () => openToast.mock.calls.map(([id, { variant }]) => [id, variant]);
	const call = dataService.hold('updateMany');
	const slow = await begin();
	await call.called;
	expect(findWork()).toEqual([`the update of documents in ${namespace}`]);
	// The first notice still shows progress, so the second update takes another id and leaves it
	// alone.
	await (await begin()).end;
	call.fail(new Error('no connection'));
	await slow.end;
	expect(findWork()).toEqual([]);
	// The failed update has ended, but its warning has not been closed. Its id stays taken, and
	// the third update uses the second one again.
	await (await begin()).end;
	const [first, second] = ['bulk-update-toast', 'bulk-update-toast-2'];
	const [progress, success] = ['progress', 'success'];
	expect(readNotices()).toEqual([
		[first, progress],
		...[progress, success].map(variant => [second, variant]),
		[first, 'warning'],
		...[progress, success].map(variant => [second, variant]),
	]);
	const failure = openToast.mock.calls.find(([, { variant }]) => variant === 'warning');
	// Closing the warning frees the first id for the next update.
	failure?.[1].onClose();
	await (await begin()).end;
	expect(readNotices().at(-1)).toEqual([first, success]);
});

test('a file gets the documents that are shown, in their order', async () => {
	const { apply, store, events } = create({ preferences: { defaultSortOrder: '{ _id: -1 }' } });
	const [collation, hint] = [{ locale: 'de' }, { a: 1 }];
	await apply({ filter: { a: 1 }, limit: 5, collation, hint });
	store.actions.openExportFileDialog(false);
	// The sort comes from the preference, because the applied query has none. Without it, a limit
	// of 5 could pick other documents than those on the screen.
	expect(events).toHaveBeenCalledWith('open-export', {
		namespace,
		query: { filter: { a: 1 }, sort: { _id: -1 }, limit: 5, maxTimeMS: 60_000, collation, hint },
		exportFullCollection: false,
		origin: 'crud-toolbar',
	});
});

test('a deletion takes exactly what is shown, after the last question, and a fetch under way hears of it', async () => {
	const { dataService, answers, apply, store, openToast, events } = create();
	const [collation, hint] = [{ locale: 'de' }, { b: 1 }];
	// The dialog is opened before the count is known. The question asked later must still carry
	// the number 100.
	const counting = dataService.hold('aggregate');
	await apply({ filter: { a: 1 }, collation, hint });
	const deleteMany = vi.fn(async () => ({ acknowledged: true, deletedCount: 98 }));
	answers.deleteMany = deleteMany;
	const titles: unknown[] = [];
	let isConfirmed = false;
	onTestFinished(
		showConfirmationsWith(question => {
			if (question) titles.push(question.request.buttonText);
			question?.answer(isConfirmed);
		}),
	);
	store.actions.openBulkDeleteDialog();
	counting.release();
	await expect.poll(() => store.state.count).toBe(100);
	store.actions.openDeleteQueryExportToLanguageDialog();
	const texts = { filter: '{\n  a: 1\n}', collation: "{\n  locale: 'de'\n}", hint: '{\n  b: 1\n}' };
	expect(events).toHaveBeenCalledWith('open-query-export-to-language', texts, 'Delete Query');
	await store.actions.runBulkDelete();
	expect(deleteMany).not.toHaveBeenCalled();

	isConfirmed = true;
	store.actions.openBulkDeleteDialog();
	const find = vi.spyOn(answers, 'find');
	// A fetch is held while the deletion runs. What it reads may include deleted documents, so a
	// second read has to follow, which makes the two calls checked below.
	const call = dataService.hold('find');
	const refresh = store.actions.refreshDocuments();
	await call.called;
	await store.actions.runBulkDelete();
	call.release();
	await refresh;
	expect(deleteMany.mock.calls).toEqual([[namespace, { a: 1 }, { collation, hint }]]);
	expect(titles).toEqual(['Delete 100 documents', 'Delete 100 documents']);
	// The number is what the server deleted, 98, and not the 100 that the question named.
	expect(readToast(openToast)).toEqual(['success', '98 documents have been deleted.']);
	expect(find.mock.calls.filter(([ns]) => ns === namespace)).toHaveLength(2);
	expect(events).toHaveBeenCalledWith('document-deleted', expect.anything());

	// By then it may have taken some of them.
	events.mockClear();
	const lastTitle = () => openToast.mock.lastCall?.[1].title;
	// It is unknown how many documents are gone, so others are told to look again, but no deletion
	// is announced and the title names no number. A definite refusal may name how many could not
	// be deleted.
	deleteMany.mockRejectedValue(Object.assign(new Error('connection closed'), { effect: 'unsure' }));
	store.actions.openBulkDeleteDialog();
	await store.actions.runBulkDelete();
	expect(events.mock.calls).toEqual([['documents-written', { ns: namespace }]]);
	expect(lastTitle()).toBe('The delete operation failed.');
	deleteMany.mockRejectedValue(new Error('not authorized'));
	await store.actions.runBulkDelete();
	expect(lastTitle()).toMatch(/^\d+ documents could not be deleted\.$/);
});

test('whoever is about to change all documents is told how many there are by then', async () => {
	const documents = range(3);
	const { answers, apply, store } = create({ documents });
	answers.previewUpdate = async () => ({ changes: [] });
	await apply();
	await expect.poll(() => store.state.count).toBe(3);
	const titles: unknown[] = [];
	// Records the question without answering it, so the deletion at the end stays pending and
	// isn't awaited.
	onTestFinished(showConfirmationsWith(question => void titles.push(question?.request.buttonText)));
	documents.push({ _id: 3 });
	// Opening either dialog counts again: 4 after the first added document and 5 after the second.
	// The question uses the newest number.
	await store.actions.openBulkUpdateModal();
	await expect.poll(() => store.state.count).toBe(4);
	store.actions.closeBulkUpdateModal();
	documents.push({ _id: 4 });
	store.actions.openBulkDeleteDialog();
	await expect.poll(() => store.state.count).toBe(5);
	void store.actions.runBulkDelete();
	expect(titles).toEqual(['Delete 5 documents']);
});

test('what is written elsewhere shows on the same page, unless the user is at work here', async () => {
	const documents = range(60);
	const { answers, apply, store, events, type } = create({ documents });
	await apply();
	await store.actions.getPage(1);
	/** The first document on the page after another one has been written. */
	async function write(_id: number) {
		documents.unshift({ _id });
		store.followWrite({ ns: namespace });
		await store.actions.showNewer();
		return [store.state.docs[0].getStringId(), store.state.hasNewer];
	}
	// Each write puts one document in front, so the page moves back by one: position 25 held `_id`
	// 25 and now holds 24.
	expect(await write(100)).toEqual(['24', false]);
	const [doc] = store.state.docs;
	doc.startEditing();
	expect(await write(101)).toEqual(['24', true]);
	doc.finishEditing();
	// A filter that is typed but not applied counts as being at work, just like an open edit. The
	// list stays and only announces the news.
	type({ a: 1 });
	expect(await write(102)).toEqual(['24', true]);
	type();
	// The changes held back show up together: after four writes, position 25 holds 25 - 4 = 21.
	expect(await write(103)).toEqual(['21', false]);

	// Cuts the collection down so that page 1 has nothing left. The open dialog still keeps the
	// old list in place; after closing it, the store finds the page empty and shows the first one,
	// headed by 105.
	documents.length = 1;
	await store.actions.openInsertDocumentDialog({});
	expect(await write(104)).toEqual(['21', true]);
	store.actions.closeInsertDocumentDialog();
	// There is no second page any more.
	expect(await write(105)).toEqual(['105', false]);

	// The tab hears of its own writes, too.
	events.mockImplementation((name, written) => name === 'documents-written' && store.followWrite(written));
	answers.deleteOne = async () => ({ acknowledged: true, deletedCount: 1 });
	await store.actions.removeDocument(store.state.docs[0]);
	// The deletion is applied to the list directly, 3 - 1 = 2. Hearing of its own event must not
	// make the store announce newer documents.
	expect([shownIds(store).length, store.state.hasNewer]).toEqual([2, false]);
});

/** A store whose documents take as long to read as the test says, while something is written each time. */
function createTimed() {
	const created = create();
	const { answers, store } = created;
	const { find } = answers;
	// Tests change both parts while running: how long a read seems to take, and which kind of
	// write happens during it.
	const timed = { duration: 10, write: () => store.followWrite({ ns: namespace }) };
	let [clock, finds] = [0, 0];
	// The clock moves with the reads alone, so a "slow" query costs no real time and gives the
	// same result on each run.
	const now = vi.spyOn(performance, 'now').mockImplementation(() => clock);
	onTestFinished(() => void now.mockRestore());
	answers.find = async (ns, ...args) => {
		if (ns === namespace) {
			finds++;
			clock += timed.duration;
			timed.write();
		}
		return find?.(ns, ...args) ?? [];
	};
	// Returns how many reads of the collection `run` needed. As something is written during each
	// read, `hasNewer` has to be set afterwards.
	const count = async (run: () => Promise<void>) => {
		finds = 0;
		await run();
		expect(store.state).toMatchObject({ status: 'fetchedInitial', hasNewer: true });
		return finds;
	};
	const edit = async () => {
		const [doc] = store.state.docs;
		// The clock serves as a number that differs from the stored size of 1, so there is a
		// change to save.
		doc.get('size')?.edit(new Int32(clock));
		await store.actions.updateDocument(doc);
		return doc;
	};
	return { ...created, timed, count, edit };
}

test('others who write all the time don’t keep a query running, and a slow one runs again only after a write of this tab', async () => {
	const { dataService, answers, apply, store, events, timed, count, edit } = createTimed();
	// A quick query is read again once because of the write during the first read, and then it
	// stops, although another write has come in.
	expect(await count(apply)).toBe(2);
	expect(await count(store.actions.showNewer)).toBe(2);
	timed.duration = 3000;
	// At 3000 per read the repetition is dropped, and `showNewer` reads nothing as long as the
	// writes come from others.
	expect(await count(apply)).toBe(1);
	expect(await count(store.actions.showNewer)).toBe(0);

	events.mockImplementation((_name, written) => store.followWrite(written));
	answers.updateMany = async () => ({ modifiedCount: 1 }) as never;
	answers.previewUpdate = async () => ({ changes: [] });
	await store.actions.openBulkUpdateModal('{ $set: { b: 1 } }');
	await store.actions.runBulkUpdate();
	// The bulk update was started here, so its result is worth one slow read. After that, the
	// writes of others again cause none.
	expect(await count(store.actions.showNewer)).toBe(1);
	expect(await count(store.actions.showNewer)).toBe(0);

	answers.findOneAndUpdate = async () => ({ _id: 0, size: 2 });
	await edit();
	// The answer to a single edit already holds the new document, so no read is needed to show it.
	expect(await count(store.actions.showNewer)).toBe(0);
	const call = dataService.hold('find');
	const fetch = count(apply);
	await call.called;
	// An edit during the fetch makes the answer under way out of date, and the slow query is read
	// a second time even so.
	await edit();
	call.release();
	expect(await fetch).toBe(2);
});

test('a slow query shows something between one import and the next, and renews documents that are too old to be changed', async () => {
	const { answers, apply, store, timed, count, edit } = createTimed();
	const { write } = timed;
	timed.duration = 3000;
	await apply();
	// Each read now meets another write of this tab, as during an import. One read per call shows
	// progress without running the query over and over.
	timed.write = () => store.followOwnWrite();
	timed.write();
	expect(await count(store.actions.showNewer)).toBe(1);
	timed.write = write;
	// The last write of this tab fell into the read before, so one more read is due. From then on
	// just others write, and the call after it reads nothing.
	expect(await count(store.actions.showNewer)).toBe(1);
	expect(await count(store.actions.showNewer)).toBe(0);

	// A refused update means that the document shown is too old to be changed, which a slow query
	// has to mend even without a write of this tab.
	Object.assign(answers, { findOneAndUpdate: async () => null, findOneAndReplace: async () => ({ _id: 0 }) });
	store.state.docs[0].startEditing();
	const refused = await edit();
	// The document is still being edited, so its renewal waits until the edit is finished.
	expect(await count(store.actions.showNewer)).toBe(0);
	refused.finishEditing();
	expect(await count(store.actions.showNewer)).toBe(1);
	expect(await count(store.actions.showNewer)).toBe(0);
	// The edit is refused again, but the replacement succeeds and returns the current document.
	// Nothing is out of date any more, so no read follows.
	await store.actions.replaceDocument(await edit());
	expect(await count(store.actions.showNewer)).toBe(0);
});

test('fields that the user has opened are open when the documents have been fetched again', async () => {
	const documents: PlainDocument[] = [
		{ _id: 1, a: { b: [{ c: 1 }] }, d: {} },
		{ _id: 2, a: {} },
	];
	const { apply, store } = create({ documents });
	await apply();
	for (const path of [['a'], ['a', 'b']]) store.state.docs[0].getChild(path)?.expand();
	// A new document in front moves the opened one from index 0 to 1. The opened fields have to
	// follow the document and not its position.
	documents.unshift({ _id: 0, a: {} });
	await store.actions.refreshDocuments();
	const isOpen = (index: number, ...path: (string | number)[]) => store.state.docs[index].getChild(path)?.expanded;
	expect([isOpen(1, 'a'), isOpen(1, 'a', 'b')]).toEqual([true, true]);
	// The neighbours, the array element and `d` were not opened by the user and must stay closed.
	expect([isOpen(0, 'a'), isOpen(1, 'a', 'b', 0), isOpen(1, 'd'), isOpen(2, 'a')]).not.toContain(true);
});

test('who may not write sees the documents of a saved update, and the server is asked for no preview', async () => {
	const { answers, apply, store } = create({ canWrite: false });
	const previewUpdate = vi.fn(async () => ({ changes: [] }));
	answers.previewUpdate = previewUpdate;
	// Not awaited: opening the saved update has to wait for this query by itself before it decides
	// what to show.
	void apply({ filter: { saved: 1 } });
	await store.actions.openSavedUpdate({ update: { $set: { b: 1 } } });
	expect(store.state).toMatchObject({ query: { filter: { saved: 1 } }, bulkUpdate: { isOpen: false } });
	expect(previewUpdate).not.toHaveBeenCalled();
});

test('a saved update opens over the documents that it was saved for, also while others are fetched', async () => {
	const { dataService, answers, apply, store } = create();
	await apply();
	const call = dataService.hold('find');
	const fetch = apply({ filter: { old: 1 } });
	await call.called;
	answers.previewUpdate = async () => ({ changes: [] });
	// Overtakes the held query. The saved update must open over these documents, not over those of
	// the older query.
	void apply({ filter: { saved: 1 } });
	await store.actions.openSavedUpdate({ update: { $set: { b: 1 } } });
	await fetch;
	expect(store.state).toMatchObject({ query: { filter: { saved: 1 } }, bulkUpdate: { isOpen: true } });
	// Without a saved text, one is made from the update object. With a text it is used word for
	// word, which keeps forms such as `Double(1)`.
	expect(store.state.bulkUpdate.updateText).toMatch('b: 1');
	await store.actions.openSavedUpdate({ update: { $set: { b: 1 } }, updateText: '{ $set: { b: Double(1) } }' });
	expect(store.state.bulkUpdate.updateText).toBe('{ $set: { b: Double(1) } }');

	// A dialog that was merely opened holds nothing to lose, so it isn't named until its text
	// differs from the one it started with.
	expect(store.getEditedDialog()).toBeUndefined();
	await store.actions.updateBulkUpdatePreview('{ $set: { b: Double(2) } }');
	expect(store.getEditedDialog()).toBe('Update 100 documents');
	store.actions.closeBulkUpdateModal();
	expect(store.getEditedDialog()).toBeUndefined();
});

test('no documents are none to insert', async () => {
	const { store } = create();
	await store.actions.openInsertDocumentDialog({});
	// An empty array is valid text but leaves nothing to send, so the dialog stays open with a
	// message of its own.
	store.actions.updateJsonDoc('[]');
	await store.actions.insertDocuments();
	expect(store.state.insert).toMatchObject({ isOpen: true, error: { message: 'Add at least one document.' } });
});

test('the dialog changes between text and fields', async () => {
	const { store } = create();
	await store.actions.openInsertDocumentDialog({ a: new Double(1) });
	expect(store.getEditedDialog()).toBeUndefined();
	store.actions.toggleInsertDocument('List');
	store.state.insert.doc?.insertEnd('b', 'new');
	store.actions.toggleInsertDocument('JSON');
	expect(JSON.parse(store.state.insert.jsonDoc ?? '')).toEqual({ a: 1, b: 'new' });

	// A type that was chosen among the fields isn't lost in the text.
	store.actions.toggleInsertDocument('List');
	// The text has to carry the chosen type, or reading it back would turn the 1 into another kind
	// of number.
	store.state.insert.doc?.get('a')?.changeType('Int64');
	store.actions.toggleInsertDocument('JSON');
	store.actions.toggleInsertDocument('List');
	expect(store.state.insert.doc?.get('a')?.currentType).toBe('Int64');
	store.actions.toggleInsertDocument('JSON');

	expect(store.getEditedDialog()).toBe('Insert Document');
	store.actions.updateJsonDoc('[{}, {}]');
	// Two documents can't be shown as the fields of one, so the view changes with `doc` null and
	// the text is kept.
	store.actions.toggleInsertDocument('List');
	expect(store.state.insert).toMatchObject({ doc: null, jsonView: false, jsonDoc: '[{}, {}]' });
	store.actions.updateJsonDoc('{ "_id": { "$oid": "no id" } }');
	// The text is valid JSON, but the id in it is none. The dialog stays with the text and shows
	// the error, so the user can correct it there.
	store.actions.toggleInsertDocument('List');
	expect(store.state.insert).toMatchObject({ jsonView: true, error: { message: expect.any(String) } });
});
