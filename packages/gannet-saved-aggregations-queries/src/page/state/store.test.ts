/*
 * Drives the thunks for listing, opening and renaming through a real store, with the real storage
 * classes on an in-memory backend and fake data services. `createTab` builds all of it anew for
 * each test and saves three items in "shop.orders": the pipeline Sums, the query Paid and the
 * update Pay. Another window is played by writing to the storage or its files directly, which the
 * state doesn't notice until the next `fetchItems`. Where the order of answers matters, calls to a
 * data service are held and released by hand.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { type FakeDatabases, FakeDataService } from '@gannet/data-service-types';
import type { VeltoDBInstancesManager } from '@gannet/gannet-app-stores/page';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import type { ConnectionsService } from '@gannet/gannet-connections/page';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { VeltoDBInstance } from '@gannet/instance-model';
import { FavoriteQueryStorage, PipelineStorage } from '@gannet/my-queries-storage/page';
import { createMemoryBackend } from '@gannet/my-queries-storage/test';
import { expect, onTestFinished, test, vi } from 'vitest';
import { renameItem } from './edit-item';
import { onOpenItem, onOpenItemForDiffTarget, runQuery, selectConnection, selectDatabase } from './open-item';
import { fetchItems, findItem, onCopyToClipboard, type SavedItem } from './saved-items';
import { initialState, myQueriesStore } from './store';

/**
 * Has the namespace in which the items are saved; `withPeople` lacks it. Which of the two a
 * connection gets decides whether an item can be opened there.
 */
const withOrders: FakeDatabases = { shop: { orders: {} } };
const withPeople: FakeDatabases = { crm: { people: {}, companies: {} } };

/** A tab in a window with these connections, by id; null for one that can't be asked. */
async function createTab(deployments: Record<string, FakeDatabases | null>) {
	// Both storages write to this one map. Tests get it back to change or clear files behind the
	// store's back.
	const files = new Map<string, string>();
	const backend = createMemoryBackend(files);
	const pipelineStorage = new PipelineStorage(backend);
	const queryStorage = new FavoriteQueryStorage(backend);
	await pipelineStorage.create({ id: 'p', name: 'Sums', namespace: 'shop.orders', pipelineText: '[]' });
	const paid = { filter: { paid: true, at: new Date(0) }, limit: 5, collation: { locale: 'de' } };
	await queryStorage.saveQuery({ _name: 'Paid', _ns: 'shop.orders', ...paid });
	// The update makes this one an "updatemany" item, unlike Paid.
	await queryStorage.saveQuery({ _name: 'Pay', _ns: 'shop.orders', filter: {}, update: { $set: { paid: true } } });

	const infos = Object.keys(deployments).map(
		(id): ConnectionInfo => ({ id, connectionOptions: { connectionString: `veltodb://${id}` } }),
	);
	// A connection given as null gets no data service but stays in `infos`, so asking for its
	// service throws "disconnected".
	const dataServices = new Map(
		Object.entries(deployments).flatMap(([id, databases]) =>
			databases ? [[id, new FakeDataService(databases)] as const] : [],
		),
	);
	const preferences = new ReadOnlyPreferenceAccess();
	const instances = new Map(infos.map(({ id }) => [id, new VeltoDBInstance({ preferences })]));
	const openCollectionWorkspace = vi.fn();
	const log = vi.fn();
	const logger = createNoopLogger();
	// Replaced by a mock, so that a test can look at the arguments of what was logged.
	logger.log.info = log;
	const { store } = myQueriesStore.activate(initialState, {
		connections: {
			getConnectionById: () => undefined,
			getDataServiceForConnection(id) {
				const dataService = dataServices.get(id);
				if (!dataService) throw new Error('disconnected');
				return dataService;
			},
		} as Pick<ConnectionsService, 'getConnectionById' | 'getDataServiceForConnection'>,
		instancesManager: {
			getVeltoDBInstanceForConnection: id => instances.get(id),
		} as Pick<VeltoDBInstancesManager, 'getVeltoDBInstanceForConnection'>,
		logger,
		track: () => {},
		workspaces: { openCollectionWorkspace },
		openToast: () => {},
		closeToast: () => {},
		pipelineStorage,
		queryStorage,
	});
	// Has to come before the return: `idOf` and the thunks look items up in the loaded list.
	await store.dispatch(fetchItems());
	// Goes past the store, as another window would: the list keeps the old text until it is
	// fetched again.
	const savePipeline = (pipelineText: string) => pipelineStorage.updateAttributes('p', { pipelineText });
	// Searches the list as it is now, so after a rename only the new name finds the item. For an
	// unknown name the result is undefined in spite of the cast.
	const idOf = (name: string) => store.getState().savedItems.items.find(item => item.name === name)?.id as string;
	return { ...store, infos, dataServices, instances, files, log, openCollectionWorkspace, idOf, savePipeline };
}

// The last column is the connection that should be selected beforehand: "a" if it is the only one,
// null if the user has to choose, undefined if the case doesn't check it.
test.each([
	['no connection', {}, 'no-active-connections-modal', undefined],
	['one that lacks the namespace', { a: withPeople }, 'namespace-not-found-modal', 'a'],
	['two that lack it', { a: withPeople, b: withPeople }, 'namespace-not-found-modal', null],
	['two that have it', { a: withOrders, b: withPeople, c: withOrders }, 'select-connection-modal', null],
])('a saved query asks where to open it: %s', async (_, deployments, openedModal, selectedConnection) => {
	const { dispatch, getState, infos, idOf, openCollectionWorkspace } = await createTab(deployments);
	await dispatch(onOpenItem(idOf('Paid'), infos));
	expect(getState().openItem).toMatchObject({ isOpen: true, openedModal });
	if (selectedConnection !== undefined) expect(getState().openItem.selectedConnection).toBe(selectedConnection);
	expect(openCollectionWorkspace).not.toHaveBeenCalled();
});

test('what only one connection has opens there at once, whatever is wrong with others', async () => {
	// Only "c" can open the items: "a" has no data service, "b" lacks the namespace, and "lost"
	// has it but doesn't answer.
	const tab = await createTab({ a: null, b: withPeople, c: withOrders, lost: withOrders });
	// This call is never released, so the test can end only if `onOpenItem` doesn't wait for it.
	tab.dataServices.get('lost')?.hold('listDatabases');
	const servers = [{ address: 'lost:27017', type: 'Unknown' as const, tags: {} }];
	tab.instances.get('lost')?.set({ topologyDescription: { type: 'Unknown', servers } });
	const pipelineText = '[{ $limit: 1 }]'; // of another window
	await tab.savePipeline(pipelineText);
	await tab.dispatch(onOpenItem(tab.idOf('Sums'), tab.infos));
	await tab.dispatch(onOpenItem(tab.idOf('Pay'), tab.infos));
	expect(tab.getState().openItem.isOpen).toBe(false);
	const open = tab.openCollectionWorkspace.mock.calls;
	// The list was loaded while the text was still "[]". Finding the new text here shows that
	// opening reads the pipeline from the storage again.
	expect(open[0]).toMatchObject(['c', 'shop.orders', { initialAggregation: { id: 'p', pipelineText }, newTab: true }]);
	expect(open[1]).toMatchObject(['c', 'shop.orders', { initialQuery: { update: { $set: { paid: true } } } }]);
	// The fourth argument of the first log entry names "a" alone. That "b" lacks the namespace is
	// no error.
	expect(tab.log.mock.calls[0][3]).toEqual([{ connectionId: 'a', error: 'disconnected' }]);
});

test('queries are copied as Extended JSON without their updates, pipelines as they were saved', async () => {
	const { dispatch, idOf } = await createTab({});
	// Resolves without touching the real clipboard. Each call has the text as its one argument, so
	// `flat` below gives a list of texts.
	const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
	onTestFinished(() => writeText.mockRestore());
	for (const name of ['Paid', 'Pay', 'Sums']) dispatch(onCopyToClipboard(idOf(name)));
	// What `new Date(0)` becomes in Extended JSON. The expected keys stand in the order in which
	// `pick` lists them, since whole strings are compared.
	const filter = { paid: true, at: { $date: '1970-01-01T00:00:00Z' } };
	expect(writeText.mock.calls.flat()).toEqual([
		JSON.stringify({ collation: { locale: 'de' }, filter, limit: 5 }, null, 2),
		JSON.stringify({ filter: {} }, null, 2),
		'[]',
	]);
});

test('a collection that others have just created is found', async () => {
	// A copy, because the test adds a database to it and `withPeople` is shared with other tests.
	const databases: FakeDatabases = structuredClone(withPeople);
	const { dispatch, getState, infos, idOf, openCollectionWorkspace } = await createTab({ a: databases });
	await dispatch(onOpenItem(idOf('Paid'), infos));
	expect(getState().openItem.openedModal).toBe('namespace-not-found-modal');
	// The fake service works on this same object, so the second opening sees the new collection,
	// provided that nothing is remembered from the first.
	databases.shop = { orders: {} };
	await dispatch(onOpenItem(idOf('Paid'), infos));
	expect(openCollectionWorkspace).toHaveBeenCalledWith('a', 'shop.orders', expect.anything());
});

test('lists that come after another choice are dropped', async () => {
	const { dispatch, getState, infos, idOf, dataServices } = await createTab({ a: withOrders, b: withPeople });
	dispatch(onOpenItemForDiffTarget(idOf('Paid'), infos));
	// Holds back the databases of "a". `called` resolves once they have been asked for, and
	// `release` lets the answer through.
	const late = dataServices.get('a')?.hold('listDatabases');
	// Not awaited, since it can't finish before the release. The choice of "b" must fall between
	// the request and its answer.
	const first = dispatch(selectConnection('a'));
	await late?.called;
	await dispatch(selectConnection('b'));
	late?.release();
	await first;
	// The late answer of "a" would have put "shop" here.
	expect(getState().openItem).toMatchObject({ databases: ['crm'], databasesStatus: 'ready', collections: [] });

	// The same race one level down: the collections of "crm" arrive when the connection has
	// already changed back to "a".
	const lateCollections = dataServices.get('b')?.hold('listCollections');
	const second = dispatch(selectDatabase('crm'));
	await lateCollections?.called;
	await dispatch(selectConnection('a'));
	lateCollections?.release();
	await second;
	// Choosing a connection also clears the database, and the late collections must not fill the
	// emptied list.
	expect(getState().openItem).toMatchObject({ databases: ['shop'], selectedDatabase: null, collections: [] });
});

test('an item moves to the place where it is opened, if that is wanted', async () => {
	const { dispatch, getState, infos, idOf, openCollectionWorkspace, files } = await createTab({ a: withPeople });
	// Walks through the dialog up to the point before "Run Query". The database comes first, since
	// its collections are loaded on that choice.
	const choose = async (name: string) => {
		await dispatch(onOpenItem(idOf(name), infos));
		await dispatch(selectDatabase('crm'));
		dispatch({ type: 'gannet-saved-aggregations-queries/collectionSelected', collection: 'people' });
		dispatch({ type: 'gannet-saved-aggregations-queries/updateNamespaceChecked', updateItemNamespace: true });
	};
	for (const name of ['Paid', 'Sums']) {
		await choose(name);
		await dispatch(runQuery());
		expect(openCollectionWorkspace).toHaveBeenLastCalledWith('a', 'crm.people', expect.anything());
	}
	// Reads the storage again, so that the check covers what was stored and not merely what the
	// state held.
	await dispatch(fetchItems());
	for (const name of ['Paid', 'Sums']) {
		expect(findItem(getState(), idOf(name))).toMatchObject({ database: 'crm', collection: 'people' });
	}

	// Another window deletes everything.
	files.clear();
	// Forgets the two openings above; otherwise the last expectation would count them.
	openCollectionWorkspace.mockClear();
	await choose('Pay');
	await dispatch(runQuery());
	// The item is still in the list, so the dialog opens as usual and the missing file shows only
	// on saving. The failed move then keeps the dialog open and stops the item from being opened.
	expect(getState().openItem).toMatchObject({ isOpen: true, error: expect.stringContaining('could not be saved') });
	expect(openCollectionWorkspace).not.toHaveBeenCalled();
});

test('a new name is stored, or the dialog says why not', async () => {
	const { dispatch, getState, idOf, files } = await createTab({});
	const rename = async (name: string, newName: string) => {
		// Looked up anew for each rename, because the dialog compares with the item as it was when
		// clicked.
		const item = findItem(getState(), idOf(name));
		if (item) dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/editItemClicked', item });
		dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/nameChanged', name: newName });
		await dispatch(renameItem());
		return getState().editItem;
	};
	for (const name of ['Paid', 'Sums']) {
		// NaN makes the comparison below fail if the item is missing, as no number is greater than
		// or equal to it.
		const before = findItem(getState(), idOf(name))?.lastModified ?? Number.NaN;
		// Spaces are enough to make another name, and they are kept: "Paid" becomes " Paid ",
		// which the next line finds by just that name.
		expect(await rename(name, ` ${name} `)).toMatchObject({ isOpen: false, error: null });
		// Equality is allowed, since saving and renaming may fall within the same millisecond.
		expect(findItem(getState(), idOf(` ${name} `))?.lastModified).toBeGreaterThanOrEqual(before);
	}
	vi.spyOn(files, 'set').mockImplementationOnce(() => {
		// The code is what makes `updateItem` pass the message on. The mock throws once, so later
		// writes work again.
		throw Object.assign(new Error('The disk is full'), { code: 'ENOSPC' });
	});
	expect(await rename('Pay', 'Other')).toMatchObject({ error: 'The changes could not be saved: The disk is full' });
	files.clear();
	expect(await rename('Pay', 'Other')).toMatchObject({ isOpen: true, error: expect.any(String) });
	// A rename of a deleted item must not bring a file back.
	expect(files.size).toBe(0);
});

test.each([
	['query', 'Paid'],
	['pipeline', 'Sums'],
])('a %s that another window has renamed or moved is replaced only by who wants that', async (_, name) => {
	const { dispatch, getState, infos, idOf, files } = await createTab({ a: withPeople });
	// One answer for each expected question: decline the first rename, agree to the second, agree
	// to the move. Any further question would be declined.
	const answers = [false, true, true];
	const questions: unknown[] = [];
	onTestFinished(
		showConfirmationsWith(question => {
			// The handler is also prepared for being called without a question.
			if (question) questions.push(question.request.description);
			question?.answer(answers.shift() ?? false);
		}),
	);
	const id = idOf(name);
	const changeElsewhere = (from: string, to: string) => {
		// Changes the stored text of this item alone, and there the first match only. Setting a
		// key that the map already has adds no entry, so the loop over it ends.
		for (const [path, text] of files) if (path.includes(`/${id}.`)) files.set(path, text.replace(from, to));
	};
	const getStored = () => {
		const { name, database } = findItem(getState(), id) as SavedItem;
		return [name, database];
	};
	dispatch({
		type: 'gannet-saved-aggregations-queries/edit-item/editItemClicked',
		item: findItem(getState(), id) as SavedItem,
	});
	dispatch({ type: 'gannet-saved-aggregations-queries/edit-item/nameChanged', name: 'Mine' });
	// Happens after the dialog has taken the item, so the name it knows is no longer the stored
	// one.
	changeElsewhere(name, 'Theirs');
	await dispatch(renameItem());
	expect(getState().editItem).toMatchObject({ isOpen: true, error: expect.stringContaining('not saved') });
	// Though the rename was declined, the list shows the other window's name, because the check
	// had fetched it.
	expect(getStored()).toEqual(['Theirs', 'shop']);
	// Asks about "Theirs" once more: the dialog still holds the item as it was when clicked, so
	// the difference remains.
	await dispatch(renameItem());
	expect(getState().editItem.isOpen).toBe(false);
	expect(getStored()).toEqual(['Mine', 'shop']);

	await dispatch(onOpenItem(id, infos));
	await dispatch(selectDatabase('crm'));
	dispatch({ type: 'gannet-saved-aggregations-queries/collectionSelected', collection: 'people' });
	dispatch({ type: 'gannet-saved-aggregations-queries/updateNamespaceChecked', updateItemNamespace: true });
	// Moves the item to "store" while the dialog still knows "shop.orders", which leads to the
	// third question.
	changeElsewhere('shop.orders', 'store.orders');
	await dispatch(runQuery());
	expect(getStored()).toEqual(['Mine', 'crm']);
	// Compares the whole list, so a question too many, too few or out of order fails.
	expect(questions).toEqual([/"Theirs"/, /"Theirs"/, /"store.orders"/].map(text => expect.stringMatching(text)));
});
