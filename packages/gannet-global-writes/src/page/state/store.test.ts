/*
 * Runs the store with its thunks against a simulated cloud cluster, without any views. A helper
 * activates the store as a tab would, with the real SkyloftGlobalWritesService in between, and the
 * cluster records the requests and can hold them back or let them fail. Time is faked, so a test
 * moves the poll on by letting five seconds pass and then waits for a status. What counts in the
 * end is the status, the open toasts, the number of polls and what the cluster has stored.
 */
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { createNoopLogger } from '@gannet/gannet-logging';
import { createTestCloud } from '@gannet/skyloft-service/test';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SkyloftGlobalWritesService } from '../global-writes-service';
import type { CreateShardKeyData, ManagedNamespace } from '../sharding';
import { metadata, TestCluster } from '../test-cluster';
import { fetchAgain, fetchManagedNamespace } from './status';
import { type GlobalWritesState, globalWritesStore } from './store';
import { cancelSharding, createShardKey, resumeManagedNamespace, unmanageNamespace } from './user-actions';

const wanted: CreateShardKeyData = {
	customShardKey: 'customerId',
	isShardKeyUnique: false,
	isCustomShardKeyHashed: true,
	presplitHashedZones: false,
	numInitialChunks: null,
};
const managed: ManagedNamespace = { db: 'shop', collection: 'orders', ...wanted };
/**
 * Satisfies the wanted key: location by range, then customerId hashed. The third field shows that
 * what follows the second one isn't compared.
 */
const fitting = { key: { location: 1, customerId: 'hashed', more: 1 } };

beforeEach(() => {
	// Just the two functions that the poll's wait needs are faked; other clocks and timers stay
	// real.
	vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
	onTestFinished(() => void vi.useRealTimers());
});

/** The store of one tab, on a cluster of the test. */
function activate(changes: Partial<TestCluster> = {}) {
	const cluster = Object.assign(new TestCluster(), changes);
	const { skyloftService } = createTestCloud(cluster.answer);
	const connectionInfoRef = {
		current: { id: 'a', connectionOptions: { connectionString: '' }, skyloftMetadata: metadata },
	};
	// Holds the toasts that are open, by their id. One that is closed disappears, so the size says
	// how many the user would see.
	const toasts = new Map<string, unknown>();
	// Stands for the life of the tab: aborting it is what closing the tab does.
	const tab = new AbortController();
	const { store } = globalWritesStore.activate(
		{ namespace: 'shop.orders', status: 'NOT_READY', shardZones: [] },
		{
			globalWritesService: new SkyloftGlobalWritesService(skyloftService, connectionInfoRef),
			connectionInfoRef,
			logger: createNoopLogger(),
			pollRef: {},
			signal: tab.signal,
			openToast: (id, { title }) => void toasts.set(id, title),
			closeToast: id => void toasts.delete(id),
		},
	);
	// Ends a poll that is still running, so it doesn't outlive its test.
	onTestFinished(() => tab.abort());
	const { dispatch, getState } = store;
	// While timers are faked, vi.waitFor moves the clock on by its interval at each check. With an
	// interval of 0, waiting for a status never sets off the next poll.
	const reach = (status: GlobalWritesState['status']) =>
		vi.waitFor(() => expect(getState().status).toBe(status), { interval: 0 });
	/** The time until the next question about the status has passed. */
	const pass = () => vi.advanceTimersByTimeAsync(5000);
	/** How often somebody has asked for the shard key. */
	const countPolls = () => cluster.requests.filter(({ what }) => what.endsWith('/await')).length;
	// Not awaited, because the promise includes the poll and stays pending for as long as the
	// collection is being sharded.
	const open = () => void dispatch(fetchManagedNamespace());
	return { cluster, tab, toasts, dispatch, getState, reach, pass, countPolls, open };
}

/** The questions that the user is asked, as functions that answer them. */
function answerQuestions() {
	// The newest question is last, so a test answers it with pop().
	const questions: ((isConfirmed: boolean) => void)[] = [];
	onTestFinished(
		showConfirmationsWith(confirmation => {
			if (confirmation) questions.push(confirmation.answer);
		}),
	);
	return questions;
}

// The wanted key is customerId, hashed and not unique. A key that differs in one of these is a
// mismatch; one without a second field, or without location by range in front, is invalid whether
// or not the collection is managed. An error text counts if it names exactly this namespace, so
// "shop.orders2", "shop.orders.new" and "myshop.orders" leave the status at SHARDING. An entry for
// the database "other" doesn't make this collection managed.
test.each<[GlobalWritesState['status'], Partial<TestCluster>]>([
	['UNSHARDED', {}],
	['SHARDING', { managedNamespaces: [managed] }],
	['SHARDING_ERROR', { managedNamespaces: [managed], errorText: 'x [9:05:01.002] a [09:05:02.117] no shop.orders. ' }],
	[
		'SHARDING',
		{ managedNamespaces: [managed], errorText: 'Failed at shop.orders2, shop.orders.new and myshop.orders' },
	],
	['SHARD_KEY_CORRECT', { managedNamespaces: [managed], shardKey: fitting }],
	['SHARD_KEY_MISMATCH', { managedNamespaces: [managed], shardKey: { ...fitting, unique: true } }],
	['SHARD_KEY_MISMATCH', { managedNamespaces: [managed], shardKey: { key: { location: 1, customerId: -1 } } }],
	['SHARD_KEY_MISMATCH', { managedNamespaces: [managed], shardKey: { key: { location: 1, orderId: 'hashed' } } }],
	['SHARD_KEY_INVALID', { managedNamespaces: [managed], shardKey: { key: { location: 'hashed', customerId: 1 } } }],
	['SHARD_KEY_INVALID', { shardKey: { key: { location: 1 } } }],
	['SHARD_KEY_INVALID', { shardKey: { key: { customerId: 1, location: 1 } } }],
	['INCOMPLETE_SHARDING_SETUP', { managedNamespaces: [{ ...managed, db: 'other' }], shardKey: fitting }],
])('the status is %s where the cluster has %j', async (status, cluster) => {
	const { open, reach, getState } = activate(cluster);
	open();
	await reach(status);
	// Of the log text, what follows the last time in brackets is left, without the space at its
	// end.
	if (status === 'SHARDING_ERROR') expect(getState()).toMatchObject({ shardingError: 'no shop.orders.' });
});

test('a collection is sharded, and followed until that is done', async () => {
	// Another collection's entry, with a field that the store knows nothing of. It has to survive
	// each change unharmed.
	const other = { db: 'shop', collection: 'customers', zone: 'kept' };
	const { cluster, open, reach, pass, countPolls, dispatch, getState } = activate({ managedNamespaces: [other] });
	open();
	await reach('UNSHARDED');
	// Keeps the first submission under way, so that the second click meets an action in progress.
	const release = cluster.hold('/geoSharding');
	const submission = dispatch(createShardKey(wanted));
	// Resolves at once, because it is refused before a request is made. The cluster therefore sees
	// a single PATCH.
	await dispatch(createShardKey(wanted)); // a second click
	release();
	await reach('SHARDING');
	expect(cluster.managedNamespaces).toEqual([other, managed]);
	expect(cluster.requests.filter(({ what }) => what.startsWith('PATCH'))).toMatchObject([
		{ body: { customZoneMapping: {}, selfManaged: false } },
	]);

	const before = countPolls();
	await pass();
	// Set after the first poll has been sent, for the second one to find.
	cluster.errorText = 'cannot shard shop.orders';
	await vi.waitFor(() => expect(countPolls()).toBe(before + 1));
	await pass();
	await reach('SHARDING_ERROR');
	// The submission resolves now, because it includes the poll and the error has ended that.
	await submission;
	await pass();
	// One poll without an error and one that found it; the five seconds after that add none.
	expect(countPolls()).toBe(before + 2);

	// The corrected key takes the place of the first one.
	cluster.errorText = undefined;
	void dispatch(createShardKey({ ...wanted, isShardKeyUnique: true }));
	await reach('SHARDING');
	expect(cluster.managedNamespaces).toEqual([other, { ...managed, isShardKeyUnique: true }]);
	cluster.shardKey = { ...fitting, unique: true };
	await pass();
	await reach('SHARD_KEY_CORRECT');
	// The zones are fetched in the background once the key is there, so they may come later than
	// the status.
	await vi.waitFor(() => expect(getState().shardZones).toHaveLength(4));

	await dispatch(unmanageNamespace());
	// The key remains on the cluster, so the collection doesn't go back to UNSHARDED, and the
	// other entry is still there.
	expect([getState().status, cluster.managedNamespaces]).toEqual(['INCOMPLETE_SHARDING_SETUP', [other]]);
	// Takes its data from the key in the state. That key already exists on the cluster, so the
	// next poll finds it correct.
	void dispatch(resumeManagedNamespace());
	await reach('SHARDING');
	await pass();
	await reach('SHARD_KEY_CORRECT');
});

test('no late answer undoes a cancelled request', async () => {
	const questions = answerQuestions();
	const { cluster, open, reach, pass, dispatch, getState, countPolls } = activate({ managedNamespaces: [managed] });
	open();
	await reach('SHARDING');
	void dispatch(cancelSharding());
	// Answering no changes nothing, and the poll isn't interrupted.
	questions.pop()?.(false);
	const release = cluster.hold('/await');
	await pass(); // the poll goes on
	// The first question came with opening the tab, the second from the poll, and its answer is
	// being held back.
	await vi.waitFor(() => expect(countPolls()).toBe(2));
	const cancellation = dispatch(cancelSharding());
	questions.pop()?.(true);
	await cancellation;
	expect([getState().status, cluster.managedNamespaces]).toEqual(['UNSHARDED', []]);
	// The held answer arrives after the cancel. It must neither change the status nor keep the
	// loop alive, so the count stays at 2.
	release();
	await pass();
	expect([getState().status, countPolls()]).toEqual(['UNSHARDED', 2]);
});

test('a collection that got its key while the user was asked stays managed', async () => {
	const questions = answerQuestions();
	const { cluster, open, reach, pass, dispatch } = activate({ managedNamespaces: [managed] });
	open();
	await reach('SHARDING');
	const cancellation = dispatch(cancelSharding());
	// The key appears while the question is still open. The poll goes on meanwhile and finds it.
	cluster.shardKey = fitting;
	await pass();
	await reach('SHARD_KEY_CORRECT');
	// The confirmation comes too late: the status is checked again after the answer, and no
	// request is sent.
	questions.pop()?.(true);
	await cancellation;
	expect(cluster.managedNamespaces).toEqual([managed]);
});

test('what fails is told, and can be tried again', async () => {
	const questions = answerQuestions();
	const { cluster, toasts, open, reach, pass, dispatch, getState, countPolls } = activate();
	// A failure set like this hits one request, so the same call succeeds when it is tried again.
	cluster.fail('/Earth');
	open();
	await reach('LOADING_ERROR');
	expect(getState()).toMatchObject({ loadingError: 'Failed to fetch sharding information: FAILED: busy' });
	void dispatch(fetchAgain());
	await reach('UNSHARDED');

	cluster.fail('/geoSharding');
	await dispatch(createShardKey(wanted));
	// The action has to be cleared along with the failure, or the next attempt would be refused as
	// a duplicate.
	expect(getState()).toMatchObject({ status: 'UNSHARDED', userActionInProgress: undefined });
	expect([...toasts.values()]).toEqual(['Failed to create shard key: FAILED: busy']);
	void dispatch(createShardKey(wanted));
	await reach('SHARDING');
	// A new attempt closes the toast of the one before.
	expect(toasts.size).toBe(0);

	// The poll goes on after a cancel that has failed.
	cluster.fail('/geoSharding');
	void dispatch(cancelSharding());
	questions.pop()?.(true);
	await vi.waitFor(() => expect(toasts.size).toBe(1));
	const before = countPolls();
	await pass();
	await vi.waitFor(() => expect(countPolls()).toBe(before + 1));

	// A location whose zone doesn't exist makes the whole answer about the zones invalid.
	cluster.locations.push({ ...cluster.locations[0], zoneId: 'unknown' });
	cluster.shardKey = fitting;
	await pass();
	// The failure with the zones costs a toast, not the status.
	await reach('SHARD_KEY_CORRECT');
	await vi.waitFor(() => expect(toasts.size).toBe(2));
	cluster.fail('/geoSharding');
	await dispatch(unmanageNamespace());
	// The toasts have different ids, so they stand side by side in the order in which they were
	// opened.
	expect([...toasts.values()]).toEqual([
		'Failed to cancel the sharding process: FAILED: busy',
		'Failed to fetch sharding zones: Invalid shard zones API response',
		'Failed to unmanage namespace: FAILED: busy',
	]);
	expect(getState().status).toBe('SHARD_KEY_CORRECT');
});

test('nothing is asked once the tab has closed', async () => {
	const { tab, open, reach, pass, countPolls } = activate({ managedNamespaces: [managed] });
	open();
	await reach('SHARDING');
	tab.abort();
	await pass();
	// The one question is that of the opening; the poll was still waiting when the tab closed.
	expect(countPolls()).toBe(1);
});
