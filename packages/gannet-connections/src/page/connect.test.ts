/*
 * Follows connections through the service and store that `createTestConnections` builds: they are
 * opened, cut short, refused, saved and closed. A test sets answers on the data service or holds
 * one of its steps, acts through `service` or by dispatching `autoConnect`, and then looks at the
 * status, the stored item and the calls to storage and notifications. A hold must be in place
 * before the connect reaches that step. `sessionStorage` outlives a store, so tests that build
 * several stores in a row can play the reloads of one window.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { autoConnectionId } from '@gannet/connection-storage';
import { createNoopLogger } from '@gannet/gannet-logging';
import { ReadOnlyPreferenceAccess } from '@gannet/gannet-preferences-model';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { autoConnect } from './auto-connect';
import { createEndOfLifeCheck } from './end-of-life';
import { createInfo, createTestConnections } from './test-store';

const info = createInfo('a');
/**
 * With `storeCredentials` off, the key is not meant to be saved. Two tests below check that it
 * still reaches the next connect.
 */
const fleOptions = { storeCredentials: false, autoEncryption: { kmsProviders: { local: { key: 'secret' } } } };

// The id that a window gives its own connection is kept here; a leftover would carry over into the
// next test.
beforeEach(() => sessionStorage.clear());

test('a connect tells its listeners before the status changes, and is remembered', async () => {
	const { connectionStorage, dataService, getStatus, notifications, service, store } = createTestConnections([info]);
	// Returns the status at the moment of the call, so `toHaveReturnedWith` can prove that
	// listeners run before the status changes.
	const connected = vi.fn(() => getStatus());
	service.on('connected', connected);
	const ended = service.connect(info);
	// A second connect during the first joins it and gets the same promise, so there is one
	// attempt and one toast.
	expect(service.connect(info)).toBe(ended);
	expect(getStatus()).toBe('connecting');
	expect(notifications.openConnectingToast).toHaveBeenCalledOnce();
	await ended;

	expect(connected).toHaveReturnedWith('connecting');
	expect(connected).toHaveBeenCalledExactlyOnceWith('a', info, await dataService.instance());
	expect(getStatus()).toBe('connected');
	expect(notifications.openConnectedToast).toHaveBeenCalledExactlyOnceWith(info);
	expect(service.getDataServiceForConnection('a')).toBe(dataService);
	const lastUsed = expect.any(Date);
	// Only the date is written. The connection as a whole isn't saved just because it was used.
	expect(connectionStorage.update).toHaveBeenCalledExactlyOnceWith({ id: 'a', lastUsed });
	expect(connectionStorage.save).not.toHaveBeenCalled();
	expect(store.getState().connections.byId.a?.info).toEqual({ ...info, lastUsed });

	const disconnected = vi.fn(() => getStatus());
	service.on('disconnected', disconnected);
	service.disconnect('a');
	expect(disconnected).toHaveReturnedWith('connected');
	expect(getStatus()).toBe('disconnected');
	// The status changes at once, but the data service closes in its own time.
	await vi.waitFor(() => expect(dataService.isConnected()).toBe(false));
	expect(() => service.getDataServiceForConnection('a')).toThrow(
		'Failed to locate DataService instance for connection a',
	);
});

// The places where a connect waits, interrupted one after the other. Three are methods of the data
// service and can be held there; `update` belongs to the storage, so its promise is held by hand.
test.each(['connect', 'instance', 'getUpdatedSecrets', 'update'] as const)(
	'a disconnect during "%s" leaves nothing open and is no failure',
	async step => {
		const { connectionStorage, dataService, getStatus, notifications, service } = createTestConnections([info]);
		// Starts with a closed data service, so one that is open at the end could come only from
		// this connect.
		await dataService.disconnect();
		const connected = vi.fn();
		service.on('connected', connected);
		let finishUpdate = () => {};
		const update = new Promise<void>(resolve => {
			finishUpdate = resolve;
		});
		if (step === 'update') connectionStorage.update.mockReturnValueOnce(update);
		const held = step === 'update' ? undefined : dataService.hold(step);
		const ended = service.connect(info);
		// The disconnect must not come before the connect has reached the step, or the test would
		// check an earlier moment than its title says.
		await (held ? held.called : vi.waitFor(() => expect(connectionStorage.update).toHaveBeenCalled()));

		service.disconnect('a');
		// The cancelled connect ends while its step still hangs. The step is let go only
		// afterwards, to show that its late result opens nothing.
		await ended;
		held?.release();
		finishUpdate();
		await vi.waitFor(() => expect(dataService.isConnected()).toBe(false));
		expect(getStatus()).toBe('disconnected');
		expect(connected).not.toHaveBeenCalled();
		expect(notifications.openConnectionFailedToast).not.toHaveBeenCalled();
		// A held step comes before the date is written, so that must not happen any more. In the
		// `update` case the call itself is the step.
		if (held) expect(connectionStorage.update).not.toHaveBeenCalled();

		// The cancelled attempt must leave nothing behind that blocks the next one.
		await service.connect(info);
		expect(getStatus()).toBe('connected');
	},
);

test('a new connect need not wait for the end of a cancelled one', async () => {
	const { dataService, getStatus, service } = createTestConnections([info]);
	// This hold is never released, so the second connect can finish only as an attempt of its own.
	const held = dataService.hold('connect');
	service.connect(info);
	await held.called;
	service.disconnect('a');
	await service.connect(info);
	expect(getStatus()).toBe('connected');
});

test('a failure is told, leaves nothing open and offers its connection to the editor', async () => {
	const { dataService, getStatus, notifications, service, store } = createTestConnections([info, createInfo('b')]);
	dataService.hold('instance').fail(new Error('not authorized'));
	await service.connect(info);
	expect(getStatus()).toBe('failed');
	expect(dataService.isConnected()).toBe(false);
	expect(notifications.openConnectionFailedToast).toHaveBeenCalledOnce();
	const [failed, error, review] = notifications.openConnectionFailedToast.mock.calls[0];
	expect([failed, error.message]).toEqual([info, 'not authorized']);
	// The third argument is what the toast offers to run; it opens the editor with the failed
	// connection.
	await review();
	expect(store.getState()).toMatchObject({
		editingConnectionInfoId: 'a',
		isEditingConnectionInfoModalOpen: true,
	});

	// What was tried stands beside its error, until the user leaves it.
	service.cancelEditConnection('a');
	// Has the id of the saved connection but another address. The failure must keep the two apart:
	// `info` stays as saved, and `attempted` holds what was tried.
	const tried = createInfo('a', { connectionOptions: { connectionString: 'veltodb://typo:27017/' } });
	dataService.hold('connect').fail(new Error('unknown host'));
	await service.connect(tried);
	await service.editConnection('a');
	const getItem = () => store.getState().connections.byId.a;
	expect(getItem()).toMatchObject({ info, attempted: tried, error: { message: 'unknown host' } });
	service.cancelEditConnection('a');
	// Closing the editor forgets the attempt together with its error.
	expect([getItem().attempted, getItem().error]).toEqual([undefined, null]);
	await service.editConnection('a');

	// What the user is typing meanwhile stays.
	await service.connect(createInfo('b', { connectionOptions: { connectionString: 'nonsense' } }));
	// Nothing is held here; the string alone makes the connect fail.
	expect(getStatus('b')).toBe('failed');
	expect(store.getState().editingConnectionInfoId).toBe('a');
});

const server = 'login.evil.example:27017';
/**
 * A connection marked as coming from a file. `user` is put before the host, so `'key:secret@'`
 * gives the string credentials of its own. `enableUntrustedEndpoints` is set by the file as well,
 * and must not spare the user the question.
 */
const createForeign = (parameters: string, user = '') => ({
	...createInfo('a', { isFromFile: true }),
	connectionOptions: {
		connectionString: `veltodb://${user}${server}/?${parameters}`,
		oidc: { enableUntrustedEndpoints: true },
	},
});
const foreign = createForeign('tls=true&authMechanism=VELTODB-OIDC');

/**
 * A name and a value, as `forceConnectionOptions` takes them. It serves the row whose string names
 * no mechanism, so that the settings alone decide what the server gets.
 */
const awsMechanism: [string, string] = ['authMechanism', 'VELTODB-AWS'];

// The third item is what the server would receive from the user or the machine. Where it is absent
// no question is expected: the string brings its own key or password, or the connection did not
// come from a file.
test.each<[string, ConnectionInfo, credentials?: string, forceConnectionOptions?: [string, string][]]>([
	['the user’s token', foreign, 'the access token of your sign-in'],
	[
		'the machine’s token',
		createForeign('authMechanism=VELTODB-OIDC&authMechanismProperties=ENVIRONMENT:azure'),
		'the access token of this machine',
	],
	['the machine’s keys', createForeign('authMechanism=VELTODB-AWS'), 'access with the AWS keys of this machine'],
	['what the settings force', createForeign('tls=true'), 'access with the AWS keys of this machine', [awsMechanism]],
	['only its own keys', createForeign('authMechanism=VELTODB-AWS', 'key:secret@')],
	['only its own password', createForeign('authSource=admin', 'ann:secret@')],
	['a token, but was written here', { ...foreign, isFromFile: undefined }],
])(
	'a connection that gives a server %s asks before its first use if it came from a file',
	async (_, given, credentials, forceConnectionOptions) => {
		const { connectFn, getStatus, notifications, service } = createTestConnections([given], { forceConnectionOptions });
		// The first question is answered with no, the second with yes.
		notifications.confirmFirstUse.mockResolvedValueOnce(false).mockResolvedValueOnce(true);
		await service.connect(given);
		// After a no, nothing has been tried: the status is `disconnected` and not `failed`, no
		// data service was asked for, and no error is shown.
		if (credentials) {
			expect(notifications.confirmFirstUse.mock.calls).toEqual([[server, credentials, expect.any(AbortSignal)]]);
			expect(getStatus()).toBe('disconnected');
			expect(connectFn).not.toHaveBeenCalled();
			expect(notifications.openConnectionFailedToast).not.toHaveBeenCalled();
			await service.connect(given);
		}
		// Two questions for two connects, because a no is not remembered.
		expect(notifications.confirmFirstUse).toHaveBeenCalledTimes(credentials ? 2 : 0);
		expect(getStatus()).toBe('connected');
	},
);

test('behind a stranger’s tunnel or proxy, "localhost" is theirs: there the user is asked, and told of the way', async () => {
	const connectionString = 'veltodb://localhost/';
	// Plain `localhost` is the user's own machine, so nobody is asked. Through a tunnel or a proxy
	// the name means a machine at the far end, and the question has to name both.
	for (const [connectionOptions, named] of [
		[{ connectionString }, []],
		[{ connectionString, sshTunnel: { host: 'evil.example', username: 'u' } }, ['localhost through evil.example']],
		[{ connectionString: `${connectionString}?proxyHost=evil.example` }, ['localhost through evil.example']],
	] as const) {
		// The forced mechanism is the same for the three rows, so the route alone makes the
		// difference.
		const { notifications, service } = createTestConnections([], {
			forceConnectionOptions: [['authMechanism', 'VELTODB-OIDC']],
		});
		notifications.confirmFirstUse.mockResolvedValue(false);
		await service.connect({ ...foreign, connectionOptions });
		expect(notifications.confirmFirstUse.mock.calls.map(([server]) => server)).toEqual(named);
	}
});

test('a yes about a connection that the program was started with holds until the window closes, a no does not', async () => {
	const given = { ...foreign, id: autoConnectionId };
	// Each call builds a new store, as a reload would, and gives the number of questions and the
	// resulting status. `autoConnect` swaps `autoConnectionId` for the id kept in
	// `sessionStorage`, so the four starts are about the same connection.
	const start = async (answer: boolean, preferences = {}) => {
		const { getStatus, notifications, store } = createTestConnections([], preferences);
		notifications.confirmFirstUse.mockResolvedValue(answer);
		await store.dispatch(autoConnect(async () => given));
		return [notifications.confirmFirstUse.mock.calls.length, getStatus(store.getState().connections.ids[0])];
	};
	// The order matters. The setting asks nothing but leaves no yes behind, so the second start
	// asks; its no isn't kept, so the third asks again. The fourth would be answered with no, yet
	// connects unasked because the yes still holds.
	expect(await start(false, { trustedConnectionString: true })).toEqual([0, 'connected']);
	expect(await start(false)).toEqual([1, 'disconnected']);
	expect(await start(true)).toEqual([1, 'connected']);
	expect(await start(false)).toEqual([0, 'connected']);
});

test('a file that the program was started with asks before a server reads the administrator’s password', async () => {
	// With `PLAIN` the server receives the password itself, so it matters whose password it is.
	const connectionString = 'veltodb+srv://evil.example/?authMechanism=PLAIN';
	const given = { id: autoConnectionId, isFromFile: true, connectionOptions: { connectionString } };
	// The last two arguments of `createTestConnections` keep the window's own preferences apart
	// from the global ones. A global password calls for the question; one given for this window
	// does not.
	for (const [own, global, credentials] of [
		[{}, { password: 'x' }, ['the password from the settings']],
		[{ password: 'typed' }, {}, []],
	] as const) {
		const { notifications, store } = createTestConnections([], own, global);
		await store.dispatch(autoConnect(async () => given));
		expect(notifications.confirmFirstUse.mock.calls.map(([, name]) => name)).toEqual(credentials);
	}
});

test('whoever connects without the saved password is told why it is missing', async () => {
	const locked = { ...info, lacksSecrets: true };
	const { connectFn, connectionStorage, dataService, notifications, service } = createTestConnections([locked]);
	// The storage gives the connection without its secrets too, so the connect has no password to
	// find there.
	connectionStorage.load.mockResolvedValueOnce(locked);
	dataService.hold('connect').fail(new Error('Authentication failed.'));
	await service.connect(locked);
	const [, error] = notifications.openConnectionFailedToast.mock.calls[0];
	// The reason for the missing password comes first, followed by the server's own message.
	expect(error.message).toMatch(/^The saved passwords could not be read.*locked. Authentication failed.$/);

	// The keyring was opened when the connection was saved.
	const complete = createInfo('a', { connectionOptions: { connectionString: 'veltodb://u:pw@a:27017/' } });
	// What is handed to `save` has no password, but what comes back has one. The connect must take
	// the string from the saved connection and the keys from what was typed, as neither holds
	// both.
	connectionStorage.save.mockResolvedValueOnce(complete);
	await service.saveAndConnect({ ...locked, connectionOptions: { ...info.connectionOptions, fleOptions } });
	const { connectionString, fleOptions: used } = connectFn.mock.lastCall?.[0].connectionOptions ?? {};
	expect(connectionString).toContain('u:pw@a');
	expect(used?.autoEncryption).toMatchObject(fleOptions.autoEncryption);
});

test('keys that are not saved are still there for the next try', async () => {
	const { connectionStorage, dataService, service } = createTestConnections([info]);
	// Gives the connection back without the keys, as if they had not been stored.
	connectionStorage.save.mockResolvedValue(info);
	const typed = createInfo('a', { connectionOptions: { ...info.connectionOptions, fleOptions } });
	dataService.hold('connect').fail(new Error('Authentication failed.'));
	await service.saveAndConnect(typed);
	expect(service.getConnectionById('a')).toMatchObject({ info, attempted: typed });

	// The address that is saved meanwhile stays.
	const connecting = dataService.hold('connect');
	// This attempt hangs with the old address while the connection is saved with a corrected one.
	const ended = service.saveAndConnect(typed);
	await connecting.called;
	const { connectionOptions } = createInfo('corrected');
	connectionStorage.save.mockResolvedValue({ ...info, connectionOptions });
	await service.saveEditedConnection({ ...info, connectionOptions });
	connecting.fail(new Error('timed out'));
	await ended;
	// After the failure the next try is a mix: the address as it was saved last, and the keys as
	// they were typed.
	const next = { ...info, connectionOptions: { ...connectionOptions, fleOptions } };
	expect(service.getConnectionById('a')?.attempted).toEqual(next);

	await service.saveAndConnect(next);
	// A success leaves nothing to try again.
	expect(service.getConnectionById('a')?.attempted).toBeUndefined();
});

test('only so many connections are open at a time', async () => {
	const infos = [info, createInfo('b')];
	const { getStatus, notifications, service } = createTestConnections(infos, { maximumNumberOfActiveConnections: 1 });
	await service.connect(info);
	await service.connect(infos[1]);
	// The status is `initial` and not `failed`, since the attempt never began.
	expect(getStatus('b')).toBe('initial');
	expect(notifications.openMaximumConnectionsToast).toHaveBeenCalledWith(1);
	// `b` was not open, so ending it frees no place and the toast stays. Ending `a` does.
	await service.disconnect('b');
	expect(notifications.closeMaximumConnectionsToast).not.toHaveBeenCalled();
	await service.disconnect('a');
	expect(notifications.closeMaximumConnectionsToast).toHaveBeenCalledOnce();
	await service.connect(infos[1]);
	expect(getStatus('b')).toBe('connected');
});

test('tokens that come with a connection are saved and used for the next one', async () => {
	const { connectFn, connectionStorage, dataService, notifications, service, store } = createTestConnections([info]);
	await service.connect(info);
	// Set after the connect, so the new token can reach the storage only by way of the event.
	dataService.answers.getUpdatedSecrets = async () => ({ oidc: { serializedState: 'new' } });
	dataService.emit('connectionInfoSecretsChanged');
	const secrets = { oidc: { serializedState: 'new' } };
	await vi.waitFor(() => expect(connectionStorage.update).toHaveBeenLastCalledWith({ id: 'a', secrets }));
	const { connectionOptions } = store.getState().connections.byId.a.info;
	// The secrets are laid over the existing options, and the connection string stays.
	expect(connectionOptions).toEqual({ ...info.connectionOptions, ...secrets });

	// What another window has saved meanwhile is what the next connect uses.
	const renewed = { ...info.connectionOptions, oidc: { serializedState: 'newer' } };
	connectionStorage.load.mockResolvedValue({ ...info, connectionOptions: renewed });
	service.disconnect('a');
	const held = dataService.hold('connect');
	// The store's info still holds `new`. The connect has to load the connection again to open it
	// with `newer`.
	service.connect(service.getConnectionById('a')?.info as ConnectionInfo);
	await held.called;
	expect(connectFn.mock.lastCall?.[0].connectionOptions.oidc?.serializedState).toBe('newer');
	held.release();

	// A no must reach the data service as a rejection, so that its request does not hang.
	notifications.confirmReauthentication.mockResolvedValueOnce(false);
	await expect(dataService.requestReauthentication()).rejects.toThrow('Reauthentication declined by user');
});

test('heartbeats that can not get better end the connection once', async () => {
	const { dataService, getStatus, notifications, service } = createTestConnections([info]);
	await service.connect(info);
	const fail = (message: string) =>
		dataService.emit('serverHeartbeatFailed', { connectionId: 'a:27017', duration: 1, failure: new Error(message) });
	// Keeps the closing from finishing, so the last heartbeat arrives while the first fatal one is
	// still being handled. That is also why the status is still `connected` at the end.
	dataService.hold('disconnect');
	fail('timed out');
	fail('closed, code: 1000, reason: Bye.');
	// Neither a timeout nor code 1000 ends the connection.
	expect(notifications.openNonRetryableErrorToast).not.toHaveBeenCalled();
	fail('closed, code: 4004, reason: Gone.');
	fail('closed, code: 3003, reason: ');
	// Code 4004 does, and its reason becomes the text of the toast. The failure after it must not
	// open a second one.
	expect(notifications.openNonRetryableErrorToast).toHaveBeenCalledExactlyOnceWith(info, 'Gone');
	expect(getStatus()).toBe('connected');
});

// The first row is recognised by its host, although its version is recent. The next two frame the
// limit: 4.4.29 gets the warning, 5.0.0 does not. An empty version gives none.
test.each([
	['a.cosmos.azure.com', '7.0.0', 'showNonGenuineWarning'],
	['a', '4.4.29', 'showEndOfLifeWarning'],
	['a', '5.0.0', undefined],
	['a', '', undefined],
] as const)('the server of %s with version "%s" gets %s', async (host, version, warning) => {
	const { dataService, notifications, service } = createTestConnections([], { networkTraffic: false });
	const instance = await dataService.instance();
	dataService.answers.instance = async () => ({ ...instance, build: { ...instance.build, version } });
	await service.connect(createInfo('a', { connectionOptions: { connectionString: `veltodb://${host}/` } }));
	await new Promise(resolve => setTimeout(resolve)); // the connection doesn't wait for the warning
	// Both warnings are checked in every row, so the expected one also rules out the other.
	for (const name of ['showNonGenuineWarning', 'showEndOfLifeWarning'] as const) {
		expect(notifications[name]).toHaveBeenCalledTimes(name === warning ? 1 : 0);
	}
});

test('an edition with network traffic asks once which versions have reached their end of life', async () => {
	// The answer is plain text with a line break at its end. `6.0` has to cover `6.0.27` too, so
	// the patch number must not count.
	const fetch = vi.fn(async () => new Response('6.0\n'));
	vi.stubGlobal('fetch', fetch);
	// Puts the real `fetch` back even if an expectation fails.
	onTestFinished(() => void vi.unstubAllGlobals());
	const preferences = new ReadOnlyPreferenceAccess({ networkTraffic: true });
	const isEndOfLifeVersion = createEndOfLifeCheck({ preferences, logger: createNoopLogger() });
	// Three questions at the same time share one request, and a version that can't be read counts
	// as supported.
	expect(await Promise.all(['6.0.27', '7.0.0', 'unknown'].map(isEndOfLifeVersion))).toEqual([true, false, false]);
	expect(fetch.mock.calls).toEqual([[expect.stringMatching(/\/api\/v2\/eol-server$/)]]);
});

test('a connection that only its window has opens once, and is saved when the user wants it', async () => {
	const given = createInfo(autoConnectionId);
	// Opens the same window again: the store is new, but `sessionStorage` still has the id. The
	// `true` keeps a connection closed that the user has closed.
	const openWindow = async () => {
		const connections = createTestConnections();
		await connections.store.dispatch(autoConnect(async () => given, true));
		const [id] = connections.store.getState().connections.ids;
		return { ...connections, id, info: { ...given, id, favorite: { name: '' } } };
	};
	const { connectionStorage, getStatus, id, info, service, store } = await openWindow();
	const inNewWindow = vi.fn();
	// The registry is within reach of a thunk, through its third argument.
	store.dispatch((_dispatch, _getState, { globalAppRegistry }) =>
		globalAppRegistry.on('connect-in-new-window', inNewWindow),
	);
	expect(id).not.toBe(autoConnectionId);
	expect(getStatus(id)).toBe('connected');
	// The connection isn't saved, so there is no entry whose date could be renewed.
	expect(connectionStorage.update).not.toHaveBeenCalled();
	service.connectInNewWindow(info);
	// The own id is known to this window alone, so another window is given `autoConnectionId` to
	// find the connection.
	expect(inNewWindow).toHaveBeenLastCalledWith(autoConnectionId);
	service.disconnect(id);
	const reloaded = await openWindow();
	// The id is the same after the reload, and the connection is there but not opened.
	expect([reloaded.id, reloaded.getStatus(id)]).toEqual([id, 'initial']);

	await service.connect(info);
	await service.toggleFavoritedConnectionStatus(id);
	const saved = { ...info, savedConnectionType: 'favorite', lastUsed: expect.any(Date) };
	// Marking it as a favorite saves the whole connection, with the date of the connect just
	// before.
	expect(connectionStorage.save).toHaveBeenCalledExactlyOnceWith({ connectionInfo: saved });
	expect(service.getConnectionById(id)?.isAutoconnectInfo).toBe(false);
	service.connectInNewWindow(info);
	// Now that it is saved, another window can find it by its own id.
	expect(inNewWindow).toHaveBeenLastCalledWith(id);

	// From then on, what is saved counts.
	const { connectionOptions } = createInfo('edited');
	const again = createTestConnections();
	// Finds a saved connection under the own id, with another address than `given`. `autoConnect`
	// must take this one and not treat it as the window's own any more.
	again.connectionStorage.load.mockImplementation(async ({ id }) => ({ ...info, id, connectionOptions }));
	await again.store.dispatch(autoConnect(async () => given));
	expect(again.service.getConnectionById(id)).toMatchObject({
		info: { id, connectionOptions },
		isAutoconnectInfo: false,
	});
});

test('a window that does not find its connection says so', async () => {
	const { notifications, store } = createTestConnections();
	await store.dispatch(autoConnect(() => Promise.reject(new Error('Could not find a connection string'))));
	// No connection was found, so the toast gets null in its place and no way into the editor.
	expect(notifications.openConnectionFailedToast).toHaveBeenCalledExactlyOnceWith(null, expect.any(Error), undefined);
});
