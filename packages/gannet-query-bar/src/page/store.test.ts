/*
 * Runs the store of the query bar without drawing anything: actions are dispatched, and the state,
 * the emitted messages and the stored queries are checked. `open` builds a store over a memory
 * backend that recent and favourite queries share, and returns helpers around it. `type` changes
 * texts alone, while `find` also applies and records them. Some tests write to the storages
 * directly instead, and the store learns of that by `fetchQueryHistory`, which they follow by
 * polling the state.
 */
import { Long } from '@gannet/bson';
import { FavoriteQueryStorage, RecentQueryStorage } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import { expect, onTestFinished, test, vi } from 'vitest';
import { acceptGeneratedQuery } from './generated-query';
import { applyFromHistory, fetchQueryHistory, historyItemsFor, recordQuery, saveRecentAsFavorite } from './history';
import { defaultQuery, isQueryEqual, type QueryOption, queryFromFields } from './query-options';
import {
	activateQueryBar,
	applyQuery,
	changeField,
	changeQuery,
	getLastAppliedQuery,
	openExplainPlan,
	openExportToLanguage,
	resetQuery,
} from './store';

/**
 * This calls `activateQueryBar` directly, so what the plugin's `activate` does afterwards is left
 * out: a given `query` isn't applied, and the history isn't fetched until a test asks for it.
 */
function open({ query = {}, maxTimeMS = undefined as number | undefined } = {}) {
	const backend = createMemoryBackend();
	const recentQueryStorage = new RecentQueryStorage(backend);
	const favoriteQueryStorage = new FavoriteQueryStorage(backend);
	// The store gets this same object each time it asks, so a test that changes it afterwards
	// changes the preferences of the running store.
	const preferences = { maxTimeMS, defaultSortOrder: '' };
	const emit = vi.fn();
	const { store } = activateQueryBar(
		{ namespace: 'shop.orders', serverVersion: '8.0.0', host: 'localhost:27017', query },
		{
			preferences: { getPreferences: () => preferences as never },
			logger: { debug: vi.fn() },
			localAppRegistry: { emit },
			recentQueryStorage,
			favoriteQueryStorage,
		},
	);
	const type = (texts: { [Option in QueryOption]?: string }) => {
		// Options that aren't named keep their text. That is why `find({})` later in a test
		// repeats the query typed before.
		for (const [option, text] of Object.entries(texts)) store.dispatch(changeField(option as QueryOption, text));
	};
	/** What the form does on "Find". */
	const find = async (texts: Parameters<typeof type>[0]) => {
		type(texts);
		// With an invalid field this gives undefined, and nothing is recorded. Otherwise the
		// recording is awaited, so that the history can be checked right after `find`.
		const query = store.dispatch(applyQuery('crud'));
		if (query) await store.dispatch(recordQuery(query));
		return query;
	};
	return { store, emit, type, find, preferences, recentQueryStorage, favoriteQueryStorage };
}

// An undefined third column means that the text is refused. The limit for `maxTimeMS` is 5000
// here: 6000 is above it, while the empty text counts as 0 in that comparison and so gives the
// default of 60000.
test.each<[QueryOption, string, unknown]>([
	['filter', '', {}],
	['filter', '{ a: 1 }', { a: 1 }],
	// Each of these would otherwise stand for every document.
	...["''", '0', 'null', 'false', '[]', '[{ a: 1 }]', "ObjectId('5f0c1e2d3a4b5c6d7e8f9a0b')", '{ a: '].map(
		text => ['filter', text, undefined] as [QueryOption, string, undefined],
	),
	['project', '[1]', undefined],
	['sort', "[['a', -1]]", [['a', -1]]],
	['hint', '{ a: -1 }', { a: -1 }],
	['hint', "[['a', -1]]", new Map([['a', -1]])],
	['hint', "'a_1'", undefined],
	['collation', "{ locale: 'nowhere' }", undefined],
	['skip', '{}', 0],
	['skip', ' 5', undefined],
	['limit', '-1', undefined],
	['maxTimeMS', '5000', 5000],
	['maxTimeMS', '6000', undefined],
	['maxTimeMS', '', 60_000],
])('the %s %j means %j', (option, text, value) => {
	const { store, type } = open({ maxTimeMS: 5000 });
	type({ [option]: text });
	const field = store.getState().fields[option];
	// A refused text stays in the field beside the value from before, which is the default in a
	// new store: '6000' gives the value 60000 with `valid` false.
	expect(field).toEqual({ string: text, valid: value !== undefined, value: value ?? defaultQuery[option] });
	// One invalid field holds back the whole query, so the optional chain gives undefined, just
	// what the table has for a refused text.
	expect(store.dispatch(applyQuery('crud'))?.[option]).toEqual(value);
});

// The columns are the typed texts, the default order of the preferences, the options expected
// beside filter and time limit, and the sort text for the export. An empty or unreadable sort
// leaves the value empty, so the default order steps in. The export still shows the unreadable
// text '{ b: ' as it was typed.
test.each<[texts: { [Option in QueryOption]?: string }, defaultSort: string, options: object, sortText: string]>([
	[{}, '', {}, ''],
	[{ project: '{ }', collation: '{}', sort: '{ }' }, '{ _id: -1 }', { sort: { _id: -1 } }, '{ _id: -1 }'],
	[
		{ project: '{ a: 1 }', sort: "[['b', 'asc']]", skip: '2', limit: '5' },
		'{ _id: -1 }',
		{ projection: { a: 1 }, sort: [['b', 'asc']], skip: 2, limit: 5 },
		"[['b', 'asc']]",
	],
	[{ sort: '{ b: ' }, '{ _id: -1 }', { sort: { _id: -1 } }, '{ b: '],
	// Servers refuse this order beside an index.
	[{ hint: '{ b: 1 }' }, '{ $natural: -1 }', { hint: { b: 1 } }, ''],
])('with %j and the default order %j the server gets %j', (texts, defaultSortOrder, options, sortText) => {
	const { store, type, preferences, emit } = open();
	preferences.defaultSortOrder = defaultSortOrder;
	type({ filter: '{ a: 1 }', ...texts });
	store.dispatch(openExplainPlan());
	store.dispatch(openExportToLanguage());
	// A skip of 0 and a hint of null don't reach the server, but the default time limit does.
	const query = { filter: { a: 1 }, maxTimeMS: 60_000, ...options };
	// Both dialogs take what the fields hold now; nothing has been applied before.
	expect(emit.mock.calls).toEqual([
		['open-explain-plan-modal', { query }],
		['open-query-export-to-language', expect.objectContaining({ sort: sortText }), 'Query'],
	]);
});

test('a saved update is applied with its filter before its dialog opens, unless the filter is invalid', () => {
	const { store, emit } = open();
	const update = { $set: { b: 1 } };
	store.dispatch(applyFromHistory({ filter: { a: 1 } }));
	// Without an update the stored query just fills the fields, so the applied one is still the
	// default.
	expect(getLastAppliedQuery(store.getState(), 'crud')).toEqual(defaultQuery);
	store.dispatch(applyFromHistory({ filter: { a: 1 }, update }));
	expect(getLastAppliedQuery(store.getState(), 'crud').filter).toEqual({ a: 1 });
	// The filter is printed as '[]', which is no document and is refused. Comparing the whole list
	// of calls shows that this third dispatch opened no dialog.
	store.dispatch(applyFromHistory({ filter: [], update }));
	expect(emit.mock.calls).toEqual([['favorites-open-bulk-update-favorite', { update }]]);
});

test('each sub-tab has its own applied query and learns of newer ones', () => {
	const { store, type, preferences } = open();
	const last = (source?: 'crud' | 'schema') => getLastAppliedQuery(store.getState(), source);
	// False says that there was nothing to reset: the fields and the applied query are the
	// defaults already.
	expect(store.dispatch(resetQuery('crud'))).toBe(false);
	type({ filter: '{ a: 1 }', maxTimeMS: '6000' });
	store.dispatch(applyQuery('crud'));
	expect(last()).toEqual({ ...defaultQuery, filter: { a: 1 }, maxTimeMS: 6000 });
	// A sub-tab that hasn't applied anything answers with the default query, even though asking
	// without a source gives the newest one of them all.
	expect(last('schema')).toEqual(defaultQuery);

	// The limit drops below a text that was valid when typed. No field changes in between, so
	// applying has to read the texts again to notice that 6000 is above 5000.
	preferences.maxTimeMS = 5000;
	expect(store.dispatch(applyQuery('schema'))).toBeUndefined();
	expect(store.getState().fields.maxTimeMS.valid).toBe(false); // which tells the user why
	expect(last('schema')).toEqual(defaultQuery);
	// A reset applies the defaults in its own sub-tab, which makes them the newest query overall.
	// The documents tab keeps the filter it applied.
	expect(store.dispatch(resetQuery('schema'))).toBe(true);
	expect(last()).toEqual(defaultQuery);
	expect(last('crud').filter).toEqual({ a: 1 });
});

test('a click on a value changes the filter as text, and leaves the applied one alone', () => {
	const { store, type } = open();
	type({ filter: '{ a: { $in: [1] } }' });
	const applied = store.dispatch(applyQuery('crud'));
	// The edited filter is printed back into the field, hence the double quotes around the x.
	store.dispatch(changeQuery('toggleDistinctValue', { field: 'a', value: 'x' }));
	expect(store.getState().fields.filter).toEqual({
		string: '{ a: { $in: [1, "x"] } }',
		value: { a: { $in: [1, 'x'] } },
		valid: true,
	});
	// `applied` is the object handed out before the click. An edit that pushed into its `$in` list
	// would show up here.
	expect(applied?.filter).toEqual({ a: { $in: [1] } });
});

test('what a tab is opened with fills the fields; a part that is not valid stays to be corrected', () => {
	// 2 to the power of 60 lies beyond the integers that a JavaScript number can count exactly, so
	// it has to survive as a `Long`. The time limit of 5 is not taken over, and `update` has no
	// field here.
	const query = { filter: { a: new Long(2n ** 60n) }, limit: 10, skip: -1, maxTimeMS: 5, update: { $set: { a: 1 } } };
	const { store } = open({ query });
	const { fields, expanded } = store.getState();
	expect(expanded).toBe(true);
	expect(queryFromFields(fields)).toEqual({ ...defaultQuery, filter: query.filter, limit: 10 });
	// -1 is refused as a skip, so the value falls back to 0 while the text remains visible for
	// correction.
	expect(fields.skip).toEqual({ string: '-1', value: 0, valid: false });
	// Opening fills the fields without applying them. `toBe` asks for the shared default object
	// itself, not just an equal one.
	expect(getLastAppliedQuery(store.getState())).toBe(defaultQuery);
});

test('applied queries come to the top of the history, each of them once', async () => {
	const { store, find } = open();
	const recents = () => store.getState().recentQueries.map(({ filter, limit }) => filter ?? limit);
	await find({ maxTimeMS: '5' });
	// A query that sets nothing but the time limit leaves no entry in the history.
	expect(recents()).toEqual([]);
	await find({ filter: "{ a: NumberLong(5), b: /x/i, c: UUID('00000000-0000-4000-8000-000000000000') }" });
	await find({ filter: '{ a: 1, b: 1 }' });
	await find({ filter: '{ b: 1, a: 1 }' });
	// The two filters on `a` and `b` count as different queries, because the order of fields
	// matters.
	expect(recents()).toHaveLength(3);
	// The history is ordered by time in milliseconds. Without this pause the repeated query could
	// get the same time as the others, and its place would be left to chance.
	await new Promise(resolve => setTimeout(resolve, 2));
	await find({ filter: "{ a: NumberLong(5), b: /x/i, c: UUID('00000000-0000-4000-8000-000000000000') }" });
	expect(recents()).toHaveLength(3);
	expect(recents()[0]).toMatchObject({ a: 5 });
	expect(store.getState().recentQueries[0]).toMatchObject({ _ns: 'shop.orders', _host: 'localhost:27017' });
});

test('the key of an index keeps its order, also in the history', async () => {
	// A plain object would list the integer-like key '2021' before `country`, which describes
	// another index. The hint therefore has to come back as a `Map`.
	const { store, find } = open();
	const hint = "{ country: 1, '2021': -1 }";
	await find({ hint });
	await find({ hint });
	const { recentQueries } = store.getState();
	expect(recentQueries).toHaveLength(1);
	// This empties the hint field, so that the key checked below can come only from the history.
	store.dispatch(resetQuery('crud'));
	store.dispatch(applyFromHistory(recentQueries[0]));
	expect(Array.from(store.dispatch(applyQuery('crud'))?.hint as Map<string, number>)).toEqual([
		['country', 1],
		['2021', -1],
	]);
});

test('only a generated query that is valid can be known to find all documents', () => {
	const { store } = open();
	const accept = (filter: string) =>
		store.dispatch(acceptGeneratedQuery({ query: { filter } }, { userInput: '', requestId: '' })).isEmpty;
	// An unreadable text leaves a default or earlier value in its field. Judged by that value
	// alone, the third filter could pass for one that finds everything.
	expect(['{}', '{ a: 1 }', '{ a: '].map(accept)).toEqual([true, false, false]);
});

test('each Find goes by its own clock, and is the same query all the same', async () => {
	// Only `Date` is faked. Real timers keep running, so the awaited work on the storages isn't
	// held up.
	vi.useFakeTimers({ toFake: ['Date'], now: 1000 });
	onTestFinished(() => void vi.useRealTimers());
	const { store, find, emit } = open();
	const queryBar = () => queryFromFields(store.getState().fields);
	const first = await find({ filter: '{ t: { $lt: new Date() } }' });
	vi.setSystemTime(2000);
	// Both were read from the same text, and that decides before any values are compared.
	expect(isQueryEqual(queryBar(), first as object)).toBe(true);
	// The text is read again at this moment, so the explain plan gets the time 2000, although
	// nothing was typed since 1000.
	store.dispatch(openExplainPlan());
	const second = await find({});
	const filters = [{ t: { $lt: new Date(1000) } }, { t: { $lt: new Date(2000) } }];
	expect([first?.filter, second?.filter]).toEqual(filters);
	expect(emit.mock.calls).toMatchObject([['open-explain-plan-modal', { query: { filter: filters[1] } }]]);
	expect(isQueryEqual(first as object, second as object)).toBe(true);
	// The second find replaced the first entry instead of adding one, and the entry holds the
	// later moment.
	expect(store.getState().recentQueries).toMatchObject([{ filter: filters[1] }]);
	// It is the same query also for another tab, and a day later.
	vi.setSystemTime(3000);
	// The entry carries its typed texts, so `new Date()` is evaluated afresh and gives 3000 rather
	// than the stored 2000.
	store.dispatch(applyFromHistory(store.getState().recentQueries[0]));
	expect(await find({})).toMatchObject({ filter: { t: { $lt: new Date(3000) } } });
	expect(store.getState().recentQueries).toHaveLength(1);
	store.dispatch(changeField('filter', '{ t: { $lt: new Date(0) } }'));
	expect(isQueryEqual(queryBar(), second as object)).toBe(false);
});

test('a recent query becomes a favourite, which later finds bring up in its place', async () => {
	const { store, find, recentQueryStorage, favoriteQueryStorage } = open();
	await find({ filter: '{ a: 1 }' });
	const [recent] = store.getState().recentQueries;
	// A blank name is refused with an error that mentions `_name`, and the recent query has to
	// survive the failed attempt.
	await expect(store.dispatch(saveRecentAsFavorite(recent, ' '))).rejects.toThrow('_name');
	expect(await recentQueryStorage.loadAll()).toHaveLength(1);

	await store.dispatch(saveRecentAsFavorite(recent, 'ones'));
	// The favourite takes over the id of the recent query. The lists are polled, as they may be
	// read again after the save has resolved.
	await vi.waitFor(() =>
		expect(store.getState()).toMatchObject({ recentQueries: [], favoriteQueries: [{ _id: recent._id }] }),
	);
	await new Promise(resolve => setTimeout(resolve, 2));
	// The fields still hold the filter, so this repeats the query. The favourite gets a newer
	// time, and no recent entry appears beside it.
	await find({});
	const [favorite] = await favoriteQueryStorage.loadAll('shop.orders');
	expect(favorite).toMatchObject({ _name: 'ones', filter: { a: 1 } });
	expect(favorite._lastExecuted.getTime()).toBeGreaterThan(recent._lastExecuted.getTime());
	expect(await recentQueryStorage.loadAll()).toEqual([]);
});

test('a stored query finds the same documents, also where its text is not known', async () => {
	const { store, find } = open();
	const filter = '{ color: undefined, sizes: [undefined] }';
	await find({ filter, sort: "[['a', 1]]", maxTimeMS: '5' });
	const [{ texts, ...stored }] = store.getState().recentQueries;
	// Options left empty have no text here, and neither does the time limit, which isn't kept in
	// the history.
	expect(texts).toEqual({ filter, sort: "[['a', 1]]" });
	const read = (query: typeof stored & { texts?: typeof texts }) => {
		store.dispatch(applyFromHistory(query));
		const { filter, maxTimeMS } = store.getState().fields;
		return [filter.value, maxTimeMS.string];
	};
	// Without the texts there are just the stored values, in which undefined has become null.
	expect(read(stored)).toEqual([{ color: null, sizes: [null] }, '']);
	// A text that can't be read falls back to the stored value of its option.
	expect(read({ ...stored, texts: { filter: '{ color: ' } })).toEqual(read(stored));
	expect(read({ ...stored, texts })).toEqual([{ color: undefined, sizes: [undefined] }, '']);
});

test('using a favourite changes nothing else of it, and does not bring back a deleted one', async () => {
	const { store, find, favoriteQueryStorage } = open();
	await favoriteQueryStorage.saveQuery({ _ns: 'shop.orders', _name: 'ones', filter: { a: 1 } });
	store.dispatch(fetchQueryHistory());
	await vi.waitFor(() => expect(store.getState().favoriteQueries).toHaveLength(1));
	const [{ _id }] = store.getState().favoriteQueries;
	// The storage changes behind the store's back: its list still says 'ones'. If `find` wrote the
	// whole favourite back, the new name would be lost.
	await favoriteQueryStorage.updateAttributes(_id, { _name: 'renamed' });
	await find({ filter: '{ a: 1 }' });
	expect(store.getState()).toMatchObject({ recentQueries: [], favoriteQueries: [{ _name: 'renamed' }] });
	// The store still lists the favourite when the next find runs. Its update must not create it
	// anew; the query goes to the recent ones instead.
	await favoriteQueryStorage.delete(_id);
	await find({});
	expect(store.getState()).toMatchObject({ recentQueries: [{ filter: { a: 1 } }], favoriteQueries: [] });
});

test('a favourite that cannot be written leaves the recent query where it is', async () => {
	const { store, find, recentQueryStorage, favoriteQueryStorage } = open();
	await find({ filter: '{ a: 1 }' });
	favoriteQueryStorage.updateAttributes = () => Promise.reject(new Error('The disk is full'));
	const saving = store.dispatch(saveRecentAsFavorite(store.getState().recentQueries[0], 'ones'));
	await expect(saving).rejects.toThrow('The disk is full');
	// The favourite has to be written before the recent entry is removed. In the other order this
	// failure would lose the query from both lists.
	expect(await recentQueryStorage.loadAll()).toHaveLength(1);
});

test('a query of the history replaces all options but those that are kept', () => {
	const { store, type } = open();
	type({ filter: '{ a: 1 }', limit: '10' });
	// The second argument names the options that keep their present text, here the filter and the
	// limit.
	store.dispatch(applyFromHistory({ sort: { a: 1 } }, ['filter', 'limit']));
	expect(queryFromFields(store.getState().fields)).toEqual({
		...defaultQuery,
		filter: { a: 1 },
		limit: 10,
		sort: { a: 1 },
	});
	// An `applyId` of 0 shows that filling the fields from the history has not applied anything.
	expect(store.getState()).toMatchObject({ expanded: true, applyId: 0 });
	// With nothing to keep, the limit of 10 and the sort go back to their defaults.
	store.dispatch(applyFromHistory({ filter: { b: 1 } }));
	expect(queryFromFields(store.getState().fields)).toEqual({ ...defaultQuery, filter: { b: 1 } });
});

test('editors offer whole queries for the filter and else single options, each once, the newest last', async () => {
	const { store, recentQueryStorage } = open();
	const id = (index: number) => `00000000-0000-4000-8000-00000000000${index}`;
	// The index serves as the time of execution too, so a higher number means a newer query.
	const save = (index: number, query: object) =>
		recentQueryStorage.write({ _id: id(index), _ns: 'shop.orders', _lastExecuted: index, ...query });
	await save(1, { filter: { a: 1 }, sort: { a: 1 } });
	await save(2, { filter: { a: 2 }, update: { $set: { a: 1 } } });
	await save(3, { filter: { a: 3 }, sort: { a: 1 } });
	await save(4, { sort: { b: 1 } });
	store.dispatch(fetchQueryHistory());
	await vi.waitFor(() => expect(store.getState().recentQueries).toHaveLength(4));
	const offered = (option: QueryOption) =>
		historyItemsFor(option, 'recent', store.getState().recentQueries).map(({ queryProperties }) => queryProperties);
	// The second query is missing because it carries an update. The fourth is offered although it
	// has no filter, since whole queries are offered here.
	expect(offered('filter')).toEqual([
		{ filter: { a: 1 }, sort: { a: 1 } },
		{ filter: { a: 3 }, sort: { a: 1 } },
		{ sort: { b: 1 } },
	]);
	// The first and third queries share a sort order, which is offered once.
	expect(offered('sort')).toEqual([{ sort: { a: 1 } }, { sort: { b: 1 } }]);
	expect(offered('hint')).toEqual([]);
});
