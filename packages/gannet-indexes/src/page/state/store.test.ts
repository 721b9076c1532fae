/*
 * Runs the thunks on a real store with a fake data service and checks what the lists, the create
 * dialog and the toasts show afterwards. Each test activates a store of its own, whose fake server
 * remembers created indexes and lists them from then on. Tests replace the fake's answers, or hold
 * a request and later release or fail it, to bring requests into a certain order. A request has to
 * be held before the thunk that sends it is dispatched, and `called` tells when it has arrived.
 */
import { FakeDataService, type IndexDefinition, type IndexKeyPair } from '@gannet/data-service-types';
import { VeltoNetworkError, VeltoServerError } from '@gannet/driver';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { toIndexRows } from '../views/index-rows';
import { chooseFieldName, openCreateIndex, submitIndex } from './create-index';
import { changeVisibility, dropIndex } from './index-changes';
import type { OptionName } from './index-options';
import { fetchIndexes, removeFailedIndex } from './regular-indexes';
import { dropSearchIndex, fetchSearchIndexes, updateSearchIndex } from './search-indexes';
import { createInitialState, type IndexesThunk, indexesStore } from './store';

/**
 * Name and size are enough for most checks, since a fetch compares just these two to decide
 * whether the collection's figures are out of date.
 */
const listed = (name: string, size = 1) => ({ name, size }) as IndexDefinition;

function activate({ preferences = {}, isReadonlyView = false } = {}) {
	const dataService = new FakeDataService();
	const created: { key: readonly IndexKeyPair[]; options: unknown }[] = [];
	// The list the fake server gives. It is read anew at each request, so an index created in a
	// test appears in the next fetch.
	let names = ['_id_'];
	dataService.answers.indexes = async () => names.map(name => listed(name));
	dataService.answers.createIndex = async (_ns, key, options) => {
		created.push({ key, options });
		// Names the index after its key: [['b', -1], ['1', 1]] becomes "b_-1_1_1". The fake
		// ignores a name among the options.
		names = [...names, key.flat().join('_')];
		return '';
	};
	const toasts: { id: string }[] = [];
	const collection = { fetch: vi.fn(async () => {}) };
	const { store } = indexesStore.activate(
		createInitialState({
			namespace: 'shop.orders',
			serverVersion: '7.0.0',
			isReadonlyView,
			isSearchIndexesSupported: false,
			isRollingBuildSupported: false,
			isWritable: true,
			collectionStats: {} as never,
		}),
		{
			dataService,
			collection: collection as never,
			connectionInfoRef: { current: { id: 'a', connectionOptions: { connectionString: '' } } },
			preferences: new ReadOnlyPreferenceAccess(preferences),
			track: () => {},
			// Adds without looking for the same id. A toast that should have been closed before
			// the next one opens therefore stays visible to the test.
			openToast: (id, toast) => void toasts.push({ ...toast, id }),
			// Changes the array in place, because the tests hold on to this very array. The
			// filtered copy is made before the splice empties it.
			closeToast: closed => toasts.splice(0, Infinity, ...toasts.filter(({ id }) => id !== closed)),
			pollers: new Map(),
			signal: new AbortController().signal,
		},
	);
	const { dispatch, getState } = store;
	/** Fills in the dialog. */
	const compose = (
		fields: [name: string, type: string][],
		options: { [Name in OptionName]?: string | boolean } = {},
	) => {
		// An opened dialog already has one empty field, which is why a field is added only from
		// the second one on.
		dispatch(openCreateIndex());
		for (const [place, [name, fType]] of fields.entries()) {
			if (place > 0) dispatch({ type: 'gannet-indexes/create-index/fields/field-added' });
			dispatch(chooseFieldName(place, name));
			dispatch({ type: 'gannet-indexes/create-index/fields/field-type-updated', idx: place, fType });
		}
		for (const [name, value] of Object.entries(options) as [OptionName, string | boolean][]) {
			// Switches the option on whatever its value is. With `sparse: false` the option is
			// enabled and its value is false, which is another case than leaving it out.
			dispatch({ type: 'gannet-indexes/create-index/option-toggled', name, enabled: true });
			dispatch({ type: 'gannet-indexes/create-index/option-changed', name, value });
		}
	};
	// These are only the indexes the user has asked for, whereas `rows` gives what the table shows
	// after merging them with the server's list.
	const inProgress = () => getState().regularIndexes.inProgressIndexes.map(({ name, status }) => `${name} ${status}`);
	const rows = () => toIndexRows(getState().regularIndexes).map(({ name, status }) => `${name} ${status}`);
	return { dataService, collection, created, dispatch, getState, compose, inProgress, rows, toasts };
}

// The fake lists only "_id_". A count of 1 agrees, a count of 2 doesn't, and without a count there
// is nothing to compare, so only the second case asks for new figures.
test.each([
	[1, 0],
	[2, 1],
	[undefined, 0],
])('when one index is found where %s were counted, they are counted again %i times', async (index_count, times) => {
	const { collection, dispatch } = activate();
	const counted = { index_count, index_size: index_count };
	dispatch({ type: 'gannet-indexes/CollectionStatsFetchedCollection', collection: counted });
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	expect(collection.fetch).toHaveBeenCalledTimes(times);
});

test('an index is in progress until it has been built and the server lists it', async () => {
	const { dataService, collection, created, dispatch, getState, compose, inProgress } = activate();
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	// The second name looks like a number on purpose. An object would put the key "1" before "b",
	// so this shows that the order of the fields survives on the way to the server.
	compose([
		['b', '-1 (desc)'],
		['1', '1 (asc)'],
	]);
	const creation = dataService.hold('createIndex');
	const submission = dispatch(submitIndex());
	expect(getState().createIndex.isVisible).toBe(false);
	// Without this wait the poll could run before the creation has reached the server.
	await creation.called;
	await dispatch(fetchIndexes('POLL'));
	expect(inProgress()).toEqual(['b_-1_1_1 inprogress']);
	// The poll found the same names and sizes as the first fetch, so the figures weren't asked for
	// again.
	expect(collection.fetch).not.toHaveBeenCalled();

	creation.release();
	await submission;
	expect(created).toEqual([
		{
			key: [
				['b', -1],
				['1', 1],
			],
			options: {},
		},
	]);
	// Now the creation has succeeded and the server lists the index, so the entry has been left to
	// the list.
	expect(inProgress()).toEqual([]);
	expect(getState().regularIndexes).toMatchObject({ indexes: [{}, {}], created: 'b_-1_1_1' });
	// The list grew from one index to two, which is the one difference that calls for new figures.
	expect(collection.fetch).toHaveBeenCalledOnce();
});

test('a failure is told even when the server has listed the index while it was built, and stays until it is removed', async () => {
	const { dataService, dispatch, getState, compose, inProgress, rows, toasts } = activate();
	compose([['a', '1 (asc)']], { unique: true });
	const creation = dataService.hold('createIndex');
	const submission = dispatch(submitIndex());
	await creation.called;
	dataService.answers.indexes = async () => [listed('_id_'), listed('a_1')];
	await dispatch(fetchIndexes('POLL'));
	// The server lists "a_1" already, but the request is still open. The entry in progress wins,
	// and the index has a single row.
	expect(rows()).toEqual(['_id_ ready', 'a_1 inprogress']);
	// Takes the index off the server's list before the failure arrives, so that a fetch caused by
	// the failure already finds it gone.
	dataService.answers.indexes = async () => [listed('_id_')];
	creation.fail(new Error('E11000 duplicate key'));
	await submission;
	expect(rows()).toEqual(['_id_ ready', 'a_1 failed']);
	expect(toasts).toMatchObject([{ title: 'Failed to create index "a_1"', description: 'E11000 duplicate key' }]);
	const [failed] = getState().regularIndexes.inProgressIndexes;
	expect(failed).toMatchObject({ name: 'a_1', status: 'failed', error: 'E11000 duplicate key' });
	dispatch(removeFailedIndex(failed.id));
	expect(inProgress()).toEqual([]);
});

test('a failed index is shown until another attempt to create it', async () => {
	const { dataService, dispatch, compose, rows } = activate();
	// The third attempt takes the place of the first: the failed "a_1" is removed and the new
	// entry goes to the end, hence "b_1" before "a_1" below.
	for (const name of ['a', 'b', 'a']) {
		compose([[name, '1 (asc)']]);
		// The held request is failed before it is sent, so the submission needs no separate wait.
		dataService.hold('createIndex').fail(new Error('no'));
		await dispatch(submitIndex());
	}
	expect(rows()).toEqual(['_id_ ready', 'b_1 failed', 'a_1 failed']);
	compose([['a', '1 (asc)']]);
	await dispatch(submitIndex());
	// The success removed the earlier failure of the same name. The failure of "b_1" stays, as
	// nobody has tried that index again.
	expect(rows()).toEqual(['_id_ ready', 'a_1 ready', 'b_1 failed']);
});

/** Creates the composed index; the first attempts fail. */
async function submitDespite(failures: Error[], { dataService, dispatch }: ReturnType<typeof activate>) {
	// The holds are all placed in advance, one for each expected attempt, and are used up in this
	// order. A further attempt gets the usual answer of the fake.
	const attempts = failures.map(error => ({ error, ...dataService.hold('createIndex') }));
	const submission = dispatch(submitIndex());
	for (const { called, fail, error } of attempts) {
		// An attempt is failed only once it has arrived, since the next one is sent after the
		// failure of the one before.
		await called;
		fail(error);
	}
	await submission;
}

test('an index is there although the connection broke and another primary was elected while it was built', async () => {
	const activated = activate();
	const { created, compose, rows, toasts } = activated;
	compose([['a', '1 (asc)']]);
	const election = { code: 11602, errmsg: 'operation was interrupted' };
	await submitDespite([new VeltoNetworkError('closed'), new VeltoServerError(election)], activated);
	// The two failed attempts were held and so not recorded. The one entry is the third attempt,
	// which shows that both errors led to another try.
	expect(created).toEqual([{ key: [['a', 1]], options: {} }]);
	expect(rows()).toEqual(['_id_ ready', 'a_1 ready']);
	expect(toasts).toEqual([]);
});

/**
 * The effect "unsure" says that the server may have carried out the request although no answer
 * came.
 */
const lost = () => Object.assign(new VeltoNetworkError('closed'), { effect: 'unsure' });
const refused = (code: number) => new VeltoServerError({ code, errmsg: 'refused' });

// In the first three cases it stays open whether the index was built, so the list decides and
// shows it as ready. In the last one the index itself was refused, and the failure is shown beside
// the index that the server lists.
test.each<[string, Error[], rows: string[]]>([
	['without an answer', [lost(), lost(), lost()], ['a_1 ready']],
	['by a refusal before the server looks for the index', [lost(), refused(13)], ['a_1 ready']],
	['by servers of which none is the primary', [lost(), refused(10107), refused(11602)], ['a_1 ready']],
	['by a refusal of the index', [lost(), refused(85)], ['a_1 ready', 'a_1 failed']],
])('an index that the server lists after all has failed only if it was refused: %s', async (_, failures, expected) => {
	const activated = activate();
	const { dataService, compose, rows, toasts } = activated;
	compose([['a', '1 (asc)']]);
	dataService.answers.indexes = async () => [listed('a_1')];
	await submitDespite(failures, activated);
	expect(rows()).toEqual(expected);
	// The user is told of the failure in all four cases, even where the list then shows the index
	// as ready.
	expect(toasts).toMatchObject([{ title: 'Failed to create index "a_1"' }]);
});

test('fetches never overlap, and a success takes back the error of the first one', async () => {
	const { dataService, dispatch, getState } = activate();
	const fetch = vi.spyOn(dataService.answers, 'indexes');
	const first = dataService.hold('indexes');
	const running = dispatch(fetchIndexes('INITIAL_FETCH'));
	// Returns at once, because the first fetch is still held.
	await dispatch(fetchIndexes('REFRESH'));
	first.fail(new Error('INTERNAL_ERROR: 12'));
	await running;
	// A held request doesn't reach this spy, so a call would mean that the second fetch had asked
	// the server too.
	expect(fetch).not.toHaveBeenCalled();
	const { status, error } = getState().regularIndexes;
	// The message contains capitals followed by a colon, which marks it as one with a code in it,
	// so the general sentence is shown instead.
	expect([status, error]).toEqual(['ERROR', "We're sorry, an unexpected error has occurred. Please try again."]);
	await dispatch(fetchIndexes('POLL'));
	expect(getState().regularIndexes).toMatchObject({ status: 'READY', error: null, indexes: [{ name: '_id_' }] });

	dataService.hold('indexes').fail(new Error('gone'));
	await dispatch(fetchIndexes('POLL'));
	// A poll that fails after a success changes neither the status nor the list, and its error
	// isn't shown.
	expect(getState().regularIndexes).toMatchObject({ status: 'READY', error: null, indexes: [{ name: '_id_' }] });
});

test('a dropped index is gone although the list was just being fetched', async () => {
	const { dataService, dispatch, rows } = activate();
	dataService.answers.indexes = async () => [listed('_id_'), listed('a_1')];
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	// Receives the resolver of the open request, so that the test can deliver the outdated list
	// after the index has been dropped.
	let answer = (_indexes: IndexDefinition[]) => {};
	dataService.answers.indexes = () =>
		new Promise(resolve => {
			answer = resolve;
		});
	const poll = dispatch(fetchIndexes('POLL'));
	dataService.answers.dropIndex = async () => ({});
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	// The refresh that follows the drop finds the poll still under way and sends nothing. Waiting
	// for the drop therefore can't block on the open request.
	await dispatch(dropIndex('a_1'));
	// This has to be in place before the outdated answer is delivered: the poll sees that a change
	// was counted meanwhile and asks once more.
	dataService.answers.indexes = async () => [listed('_id_')];
	answer([listed('_id_'), listed('a_1')]);
	await poll;
	expect(rows()).toEqual(['_id_ ready']);
});

test('the lists show what a change has done that has failed for all that is known', async () => {
	const { dataService, dispatch, getState, toasts } = activate();
	const { answers } = dataService;
	answers.indexes = async () => [listed('_id_'), listed('a_1')];
	answers.getSearchIndexes = async () => [{ name: 'default' } as never];
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	await dispatch(fetchSearchIndexes('INITIAL_FETCH'));
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	// Stands for a request that was carried out but whose answer got lost. The lists below are set
	// to show the change although each call throws.
	const lose = vi.fn(async (..._args: unknown[]): Promise<never> => {
		throw new Error('connection closed');
	});
	Object.assign(answers, { updateCollection: lose, dropIndex: lose, dropSearchIndex: lose });
	answers.indexes = async () => [listed('_id_'), { ...listed('a_1'), extra: { hidden: true } }];
	await dispatch(changeVisibility('a_1', 'hide'));
	expect(lose).toHaveBeenLastCalledWith('shop.orders', { index: { name: 'a_1', hidden: true } });
	// The hide call threw, yet the list was fetched again afterwards and shows the index as
	// hidden.
	expect(getState().regularIndexes.indexes[1]?.extra).toEqual({ hidden: true });
	answers.indexes = async () => [listed('_id_')];
	await dispatch(dropIndex('a_1'));
	answers.getSearchIndexes = async () => [];
	await dispatch(dropSearchIndex('default'));
	// Both drops threw as well, and both lists have lost the index.
	expect([getState().regularIndexes.indexes.length, getState().searchIndexes.indexes.length]).toEqual([1, 0]);
	expect(toasts).toMatchObject([
		{ title: 'Failed to hide the index' },
		{ title: 'Failed to drop index "a_1"', description: 'connection closed' },
		{ description: expect.stringContaining('connection closed') },
	]);
});

type ChangingOperation = 'updateCollection' | 'dropIndex' | 'dropSearchIndex' | 'createIndex';

test.each<[ChangingOperation, attempt: () => IndexesThunk<unknown>]>([
	['updateCollection', () => changeVisibility('a_1', 'hide')],
	['dropIndex', () => dropIndex('a_1')],
	['dropSearchIndex', () => dropSearchIndex('a_1')],
	['createIndex', submitIndex],
])('a failure is told until the user has confirmed the next attempt: %s', async (operation, attempt) => {
	const { dataService, dispatch, compose, toasts } = activate();
	dataService.answers.indexes = async () => [listed('a_1')];
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	// Only the case of createIndex needs the dialog. The other operations ignore it.
	compose([['a', '1 (asc)']]);
	let toldWhenAsked = 0;
	const confirm: Parameters<typeof showConfirmationsWith>[0] = question => {
		// Adds up the toasts that are visible whenever a question appears. The first attempt finds
		// none and the second finds the failure of the first, which makes 1.
		if (question) toldWhenAsked += toasts.length;
		question?.answer(true);
	};
	onTestFinished(showConfirmationsWith(confirm));
	dataService.hold(operation).fail(new Error('no'));
	await dispatch(attempt());
	expect(toasts).toHaveLength(1);
	const second = dataService.hold(operation);
	const running = dispatch(attempt());
	await second.called;
	// The second request has just been sent, so the old failure was closed after the confirmation
	// and before any new result.
	expect(toasts).toEqual([]);
	expect(toldWhenAsked).toBe(operation === 'createIndex' ? 0 : 1); // it asks nothing
	// Ends the second attempt, so that no request is left open when the test is over.
	second.fail(new Error('no'));
	await running;
});

test('a dropped search index is gone although the list was just being fetched', async () => {
	const { dataService, dispatch, getState } = activate();
	const [stays, goes] = ['stays', 'goes'].map(name => ({ name, latestDefinition: {} }) as never);
	let answer = (_indexes: never[]) => {};
	dataService.answers.getSearchIndexes = () =>
		new Promise(resolve => {
			answer = resolve;
		});
	const poll = dispatch(fetchSearchIndexes('POLL'));
	dataService.answers.dropSearchIndex = async () => {};
	// Set after the poll has been dispatched: the poll waits for the open answer, and a later
	// request gets the list without the dropped index.
	dataService.answers.getSearchIndexes = async () => [stays];
	onTestFinished(showConfirmationsWith(question => question?.answer(true)));
	await dispatch(dropSearchIndex('goes'));
	// The outdated list still contains "goes". Showing it would bring the dropped index back until
	// the next poll.
	answer([stays, goes]);
	await poll;
	expect(getState().searchIndexes.indexes).toEqual([stays]);
});

test('the server is never asked for the indexes of a view', async () => {
	const { dataService, dispatch, getState } = activate({ isReadonlyView: true });
	const fetch = vi.spyOn(dataService.answers, 'indexes');
	await dispatch(fetchIndexes('INITIAL_FETCH'));
	expect(fetch).not.toHaveBeenCalled();
	// The list counts as fetched and is empty, so a view isn't left in a loading state.
	expect(getState().regularIndexes.status).toBe('READY');
});

// A string is the error shown in the dialog, an object is what the server was given. The collation
// is checked before the other options, so it is the one reported when the seconds are wrong too. A
// collation may have bare keys, while a filter expression has to be strict JSON without a repeated
// field.
test.each<[options: { [Name in OptionName]?: string | boolean }, outcome: unknown]>([
	[
		{ unique: true, sparse: false, name: 'mine' },
		{ unique: true, name: 'mine' },
	],
	[{ expireAfterSeconds: '3600' }, { expireAfterSeconds: 3600 }],
	[{ expireAfterSeconds: 'abc' }, 'Bad TTL: "abc"'],
	[{ expireAfterSeconds: '86.400' }, 'Bad TTL: "86.400"'],
	[{ collation: "{ locale: 'fr' }" }, { collation: { locale: 'fr' } }],
	[{ expireAfterSeconds: ' ' }, 'You must provide the seconds after which documents expire'],
	[{ partialFilterExpression: '' }, 'You must provide a partial filter expression'],
	[{ collation: '' }, 'You must provide a valid collation object'],
	[{ collation: '{ place: 1 }', expireAfterSeconds: 'abc' }, 'You must provide a valid collation object'],
	[{ partialFilterExpression: '{"a": {"$gt": 1}}' }, { partialFilterExpression: { a: { $gt: 1 } } }],
	[{ partialFilterExpression: '{ a: 1 }' }, expect.stringMatching(/^Bad PartialFilterExpression: \w+: /)],
	[{ partialFilterExpression: '{ "a": 1, "a": 2 }' }, expect.stringContaining('another field "a"')],
])('the options %o give %o', async (options, outcome) => {
	const { created, dispatch, getState, compose } = activate();
	compose([['a', '1 (asc)']], options);
	await dispatch(submitIndex());
	const { error, isVisible } = getState().createIndex;
	// The error is null after a success, and only then are the options of the created index
	// compared.
	expect(error ?? created[0]?.options).toEqual(outcome);
	// The dialog closes on success and stays open with an error, so that the user can correct the
	// options.
	expect(isVisible).toBe(error !== null);
});

test('a field is in an index only once', () => {
	const { dispatch, getState, compose } = activate();
	compose([['a', '1 (asc)']]);
	dispatch({ type: 'gannet-indexes/create-index/fields/field-added' });
	dispatch(chooseFieldName(1, 'a'));
	// The second choice is refused: the new field stays in the dialog, but without a name.
	expect(getState().createIndex).toMatchObject({
		error: 'Index keys must be unique',
		fields: [{ name: 'a' }, { name: '' }],
	});
});

test('a dialog that is opened for a query suggests the index for that one', async () => {
	const preferences = { enableIndexesGuidanceExp: true, showIndexesGuidanceVariant: true };
	const { dataService, created, dispatch, getState } = activate({ preferences });
	const sample = vi.fn(async () => [{ a: 1 }]);
	dataService.answers.sample = sample;
	// Two rounds show that the second dialog suggests an index for its own query and keeps nothing
	// of the first one.
	for (const field of ['a', 'b']) {
		dispatch(openCreateIndex({ [field]: { $gt: 1 }, $or: [{ c: 1 }] }));
		await vi.waitFor(() => expect(getState().guidance.fetchingSuggestionsState).toBe('success'));
		// The field inside $or comes before the one with the range condition.
		expect(getState().guidance.indexSuggestions).toEqual([
			['c', 1],
			[field, 1],
		]);
		// No field was filled in by hand, so the created key below comes from the suggestion.
		await dispatch(submitIndex());
	}
	expect(created.map(({ key }) => key.flat().join('_'))).toEqual(['c_1_a_1', 'c_1_b_1']);
	// One sample of documents is taken for each opened dialog.
	expect(sample).toHaveBeenCalledTimes(2);

	dispatch(openCreateIndex({ $expr: 1 }));
	await vi.waitFor(() => expect(getState().guidance.fetchingSuggestionsState).toBe('error'));
	expect(getState().createIndex.error).toBe('Error parsing query. Please follow query structure.');
});

test('a dialog that was open when the user chose the read-only mode creates nothing', async () => {
	const { created, dispatch, getState, compose } = activate({ preferences: { readOnly: true } });
	compose([['a', '1 (asc)']]);
	await dispatch(submitIndex());
	expect(created).toEqual([]);
	// The refusal is an error in the dialog, which stays open with what the user has entered.
	expect(getState().createIndex).toMatchObject({ isVisible: true, error: expect.stringContaining('read-only') });
});

test('a search index that was changed elsewhere is replaced only when the user confirms it', async () => {
	const { dataService, dispatch } = activate();
	// The first question is declined and the second confirmed. A further one would be declined
	// too, through the fallback below.
	const answers = [false, true];
	onTestFinished(showConfirmationsWith(question => question?.answer(answers.shift() ?? false)));
	const updated: unknown[] = [];
	let latestDefinition = { mappings: { dynamic: true } };
	dataService.answers.getSearchIndexes = async () => [{ name: 'default', latestDefinition }] as never;
	dataService.answers.updateSearchIndex = async (...args) => void updated.push(args);
	await dispatch(fetchSearchIndexes('INITIAL_FETCH'));
	const open = () =>
		dispatch({ type: 'gannet-indexes/search-indexes/update-search-index-opened', indexName: 'default' });
	const save = () => dispatch(updateSearchIndex({ name: 'default', definition: { mappings: { fields: {} } } }));
	open();
	// Somebody else changes the definition after the dialog has been opened.
	latestDefinition = { mappings: { dynamic: false } };
	await dispatch(fetchSearchIndexes('POLL')); // the user still edits the older one
	await save();
	expect(updated).toEqual([]);
	// The same dialog is saved again. The stored definition still differs from the one the user
	// began with, so the question comes a second time and is now confirmed.
	await save();
	expect(updated).toEqual([['shop.orders', 'default', { mappings: { fields: {} } }]]);
	// The fake doesn't apply updates, so the dialog now begins with the listed definition, {
	// mappings: { dynamic: false } }.
	open();
	latestDefinition = { mappings: { fields: {} } } as never; // the answer to this update got lost
	await save();
	// The server already held the wanted definition, so nothing was asked. A question would have
	// been declined by the fallback, and the number of updates would have stayed at 1.
	expect([updated.length, answers]).toEqual([2, []]);
});
