/*
 * Runs the connections service and its store against the mocked storage, data service and
 * notifications of createTestConnections. The recurring theme is the difference between what is
 * saved and what is being tried or is open: most cases give one id two servers and check which
 * title and info come out after a save, refresh, failure or disconnect. Other windows are played
 * by changing what the storage mocks return between calls. Where timing matters, a held connect
 * keeps an attempt pending until the test releases or fails it.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import { showConfirmationsWith } from '@gannet/gannet-components/test';
import { expect, onTestFinished, test } from 'vitest';
import { loadConnections, rememberUse } from './saved-connections';
import { createInfo, createTestConnections } from './test-store';

/**
 * Without a name the favorite key is left out altogether, so the title has to come from the
 * address.
 */
const favorite = (id: string, name?: string): ConnectionInfo =>
	createInfo(id, { savedConnectionType: 'favorite', ...(name && { favorite: { name } }) });

// 'z' has a name but isn't marked as a favourite, so it is listed with the others, after 'a'.
// 'ALPHA' and 'alpha' both precede 'Beta' and come out as 1, 3 although they were given as 3, 1,
// so neither case nor input order decides.
test('favourites come first, then titles in their alphabetic order', () => {
	const infos = [createInfo('z', { favorite: { name: 'Alpha' } }), favorite('2', 'Beta'), favorite('3', 'alpha')];
	const { store } = createTestConnections([...infos, favorite('1', 'ALPHA'), createInfo('a')]);
	expect(store.getState().connections.ids).toEqual(['1', '3', '2', 'a', 'z']);
});

test('a refresh adds and updates, and keeps what is not saved', async () => {
	const cloud = createInfo('c', { skyloftMetadata: { clusterName: 'C', clusterState: 'IDLE' } });
	const { connectionStorage, service, store } = createTestConnections([createInfo('a'), createInfo('b'), cloud]);
	await service.connect(createInfo('a'));
	const before = store.getState().connections;
	// Storage returns the same content, partly as new objects. byId must then stay the identical
	// object, so that a refresh on every window focus doesn't look like a change to whoever
	// compares by reference.
	connectionStorage.loadAll.mockImplementation(async () => [before.byId.a.info, createInfo('b'), cloud]);
	await service.refreshConnections();
	expect(store.getState().connections.byId).toBe(before.byId);

	// Storage now lacks both a and c. The connected a stays with its status, c stays but is marked
	// as deleted, b moves to the front as a favourite, and d is added.
	connectionStorage.loadAll.mockResolvedValue([favorite('b', 'B'), createInfo('d')]);
	await service.refreshConnections();
	const { ids, byId } = store.getState().connections;
	expect(ids).toEqual(['b', 'a', 'c', 'd']);
	expect(byId.a.status).toBe('connected');
	expect(byId.c.info.skyloftMetadata?.clusterState).toBe('DELETED');

	connectionStorage.loadAll.mockRejectedValue(new Error('gone'));
	await service.refreshConnections();
	// A failed read changes status and error but not the ids.
	expect(store.getState().connections).toMatchObject({ ids, status: 'error', error: { message: 'gone' } });
	await store.dispatch(loadConnections()); // only the first time
	expect(store.getState().connections.status).toBe('error');
});

test('options that are only tried out show while they are open, and do not become the saved ones', async () => {
	const saved = createInfo('a', { connectionOptions: { connectionString: 'veltodb://a/', useSystemCA: true } });
	const { connectionStorage, dataService, service, store } = createTestConnections([saved]);
	const getSaved = () => store.getState().connections.byId.a.info;
	// Differs from the saved record in its options, its name and its star, so any of them leaking
	// into the saved info would show.
	const edited = favorite('a', 'A');
	await service.connect(edited);
	// Of the whole attempt, only the time of use reaches the saved record.
	expect(getSaved()).toEqual({ ...saved, lastUsed: expect.any(Date) });
	// While it is open, the service shows the tried record in place of the saved one, title
	// included.
	expect(service.getConnectionById('a')).toMatchObject({ title: 'A', info: edited });
	await service.disconnect('a');
	expect(service.getConnectionById('a')).toMatchObject({ title: 'a', info: saved, attempted: undefined });
	// The same record as before, but now saved first, so it does replace the saved info.
	await service.saveAndConnect(edited);
	expect(getSaved()).toEqual({ ...edited, lastUsed: expect.any(Date) });

	// What the user wants to keep is kept, whether it can be opened now or not.
	const created = createInfo('b');
	// Makes the coming connect fail, to show that the save doesn't depend on its outcome.
	dataService.hold('connect').fail(new Error('refused'));
	await service.saveAndConnect(created);
	expect(connectionStorage.save).toHaveBeenLastCalledWith({ connectionInfo: created });
	expect(store.getState().connections.byId.b).toMatchObject({ status: 'failed', info: created });
});

test('an open connection keeps the name of its server after a star or a new colour', async () => {
	const { service } = createTestConnections([createInfo('a')]);
	// Opens the server of b under the id of a, so the open address differs from the saved one from
	// here on.
	await service.connect({ ...createInfo('b'), id: 'a' });
	await service.toggleFavoritedConnectionStatus('a');
	expect(service.getConnectionById('a')).toMatchObject({ title: 'b:27017', info: { savedConnectionType: 'favorite' } });
	// The empty name makes the title fall back to an address, which shows whether the open server
	// or the saved one is used.
	const colored = { ...favorite('a'), favorite: { name: '', color: 'color2' } };
	await service.saveEditedConnection(colored);
	expect(service.getConnectionById('a')).toMatchObject({ title: 'b:27017', info: { favorite: colored.favorite } });
	await service.disconnect('a');
	// Once closed, the item shows its saved address again, with the colour that was given
	// meanwhile.
	expect(service.getConnectionById('a')).toMatchObject({ title: 'a:27017', info: colored });
});

/**
 * All records share the id a, so they count as versions of one connection that differ in their
 * server.
 */
const leadingTo = (server: string): ConnectionInfo => ({ ...createInfo(server), id: 'a' });

// The arguments are the saved, the tried and the corrected record. In the first two rows the tried
// address differs from the saved one and is recorded as attempted. In the third both are 'wrong',
// so nothing is recorded at the start, and the reducer has to find the difference when the answer
// comes.
test.each([
	['something new', leadingTo('saved'), leadingTo('wrong'), leadingTo('right')],
	['what was saved before', leadingTo('right'), leadingTo('wrong'), leadingTo('right')],
	[
		'something new, with a star, in place of the saved address',
		leadingTo('wrong'),
		leadingTo('wrong'),
		{ ...favorite('right'), id: 'a' },
	],
])('a correction that is saved while the wrong address is tried stays: %s', async (_name, saved, tried, correction) => {
	// Waits until connect has really been called before saving, so the correction lands in the
	// middle of the attempt. The pending promise is returned inside an object, because an async
	// function that returned it directly would wait for it to settle.
	const correctWhileConnecting = async () => {
		const { dataService, service } = createTestConnections([saved]);
		const connecting = dataService.hold('connect');
		const ended = service.connect(tried);
		await connecting.called;
		await service.saveEditedConnection(correction);
		return { connecting, ended, service, getItem: () => service.getConnectionById('a') };
	};
	// Whether the attempt is cancelled or fails, the correction remains and no trace of the wrong
	// address is left.
	const expected = { title: 'right:27017', info: correction, attempted: undefined };

	const cancelled = await correctWhileConnecting();
	await cancelled.service.disconnect('a');
	expect(cancelled.getItem()).toMatchObject(expected);

	const failed = await correctWhileConnecting();
	failed.connecting.fail(new Error('timed out'));
	await failed.ended;
	expect(failed.getItem()).toMatchObject(expected);

	// What is open is still the address that has answered.
	const opened = await correctWhileConnecting();
	opened.connecting.release();
	await opened.ended;
	const { savedConnectionType } = correction;
	// The title names the server that answered, while the star already comes from the correction.
	expect(opened.getItem()).toMatchObject({ title: 'wrong:27017', status: 'connected', info: { savedConnectionType } });
	await opened.service.disconnect('a');
	expect(opened.getItem()).toMatchObject(expected);

	// The answer may also come while the user is still typing. The editor calls connections after their servers.
	await opened.service.connect(opened.getItem()?.info ?? correction);
	// Now 'right' is open and 'wrong' is saved under a name made from its own address. That name
	// must not pass to the open server.
	await opened.service.saveEditedConnection({ ...tried, favorite: { name: 'wrong:27017' } });
	expect(opened.getItem()).toMatchObject({ title: 'right:27017', status: 'connected' });
});

test('what is open keeps its name while another window gives the connection another server', async () => {
	const named = (server: string, name: string) => ({ ...leadingTo(server), favorite: { name } });
	const production = named('production', 'Production');
	const staging = named('staging', 'Staging');
	const { connectionStorage, service, store } = createTestConnections([production]);
	const getTitle = () => service.getConnectionById('a')?.title;
	// Plays the other window: single reads, updates and the full list return its record from now
	// on.
	const save = (info: ConnectionInfo) => {
		for (const read of [connectionStorage.load, connectionStorage.update]) read.mockResolvedValue(info);
		connectionStorage.loadAll.mockResolvedValue([info]);
	};
	// The two ways in which a foreign change reaches this window: reading the whole list, and the
	// record that comes back when something is stored for one connection.
	const changes = {
		refresh: () => service.refreshConnections(),
		'new tokens': () => store.dispatch(rememberUse('a', { secrets: {} })),
	};
	for (const [name, change] of Object.entries(changes)) {
		save(production);
		await service.refreshConnections();
		await service.connect(production);
		// Same server, new name: the open connection follows the renaming.
		save(named('production', 'Renamed'));
		await change();
		expect(getTitle(), name).toBe('Renamed');
		// From here the saved record leads to another server, so the name 'Renamed' must hold. The
		// unreadable connection string in between, and the return to staging after it, check that
		// one odd record doesn't lose what is open.
		for (const info of [staging, { ...staging, connectionOptions: { connectionString: 'nonsense' } }, staging]) {
			save(info);
			await change();
			expect(getTitle(), name).toBe('Renamed');
		}
		await service.toggleFavoritedConnectionStatus('a');
		// The star goes onto the production record that is open, not onto a copy of the staging
		// one.
		expect(service.getConnectionById('a'), name).toMatchObject({
			title: 'Renamed',
			info: { ...leadingTo('production'), savedConnectionType: 'favorite' },
		});
		await service.disconnect('a');
		// With nothing open any more, the title is that of the record the other window saved.
		expect(getTitle(), name).toBe('Staging');
	}
});

test('an address that was given up is still there to be mended, until the editor is cancelled', async () => {
	const { dataService, service } = createTestConnections([leadingTo('right')]);
	const getTried = () => service.getConnectionById('a')?.attempted;
	const connecting = dataService.hold('connect');
	// Not awaited, since the held connect would keep the test waiting here.
	service.connect(leadingTo('wrong'));
	await connecting.called;
	await service.editConnection('a');
	// Cancelling the editor while the attempt still runs keeps its record; the same call after the
	// disconnect, further down, forgets it.
	service.cancelEditConnection('a');
	expect(getTried()).toEqual(leadingTo('wrong'));
	await service.disconnect('a');
	await service.editConnection('a');
	expect(getTried()).toEqual(leadingTo('wrong'));
	service.cancelEditConnection('a');
	expect(getTried()).toBeUndefined();
});

test('the editor stays open until its connection is saved', async () => {
	const { connectionStorage, notifications, service, store } = createTestConnections([createInfo('a')]);
	const isOpen = () => store.getState().isEditingConnectionInfoModalOpen;
	service.createNewConnection();
	const { editingConnectionInfoId: id, connections } = store.getState();
	// The editor already shows a new connection, so the request to edit another one must not
	// replace what the user is typing.
	await service.editConnection('a');
	expect(store.getState().editingConnectionInfoId).toBe(id);

	const { info } = connections.byId[id ?? ''];
	// Fails just once, so the second save of the same info goes through.
	connectionStorage.save.mockRejectedValueOnce(new Error('disk full'));
	await service.saveEditedConnection(info);
	expect(notifications.openSaveFailedToast).toHaveBeenCalledOnce();
	expect(isOpen()).toBe(true);
	await service.saveEditedConnection(info);
	expect(isOpen()).toBe(false);
	// One failed and one successful save give two calls, so a toast left from an earlier failure
	// doesn't outlive the next try.
	expect(notifications.closeSaveFailedToast.mock.calls).toEqual([[info.id], [info.id]]);
	await service.editConnection(info.id);
	service.cancelEditConnection(info.id);
	// The saved connection is no draft any more: cancelling closes the editor and leaves both
	// entries in the list.
	expect([isOpen(), store.getState().connections.ids.length]).toEqual([false, 2]);

	service.createNewConnection();
	service.cancelEditConnection(store.getState().editingConnectionInfoId ?? '');
	// A connection that was never saved disappears on cancel, so the count is still two.
	expect([isOpen(), store.getState().connections.ids.length]).toEqual([false, 2]);
});

test('what another window has changed is not overwritten without a question', async () => {
	const saved = createInfo('a');
	const { connectFn, connectionStorage, service, store } = createTestConnections([saved]);
	let answer = false;
	// The callback reads the variable when a question appears, so changing answer later changes
	// the reply.
	onTestFinished(showConfirmationsWith(question => question?.answer(answer)));
	// Storage differs in lastUsed alone. That is no conflict: the save goes through although a
	// question would be answered with no.
	connectionStorage.load.mockResolvedValue({ ...saved, lastUsed: new Date() });
	await service.saveEditedConnection(saved);
	expect(connectionStorage.save).toHaveBeenCalledOnce();

	await service.editConnection('a');
	const changed = createInfo('a', { connectionOptions: { connectionString: 'veltodb://b/' } });
	// One change concerns the address, the other the name and star; either has to raise the
	// question.
	for (const latest of [changed, favorite('a', 'Renamed')]) {
		connectionStorage.load.mockResolvedValue(latest);
		connectionStorage.update.mockResolvedValue(latest);
		// Brings the foreign record in through update before the save, so the question has to come
		// even when this window has already met the newer version.
		await store.dispatch(rememberUse('a', { lastUsed: new Date() }));
		await service.saveEditedConnection(saved);
		await service.saveAndConnect(saved);
	}
	// Every refusal stopped both the save and the connect that would have followed it.
	expect(connectionStorage.save).toHaveBeenCalledOnce();
	expect(connectFn).not.toHaveBeenCalled();
	// The answer to its own save got lost.
	await service.saveEditedConnection({ ...favorite('a', 'Renamed'), skyloftMetadata: undefined });
	// The saved content equals what storage holds, with an undefined field counting as absent. So
	// no question arises, and the refusing answer doesn't block the second save.
	expect(connectionStorage.save).toHaveBeenCalledTimes(2);
	answer = true;
	await service.editConnection('a');
	await service.saveEditedConnection(saved);
	expect(connectionStorage.save).toHaveBeenCalledTimes(3);

	connectionStorage.load.mockResolvedValue(changed);
	await service.toggleFavoritedConnectionStatus('a');
	// The star is added to the address that storage holds now, not to the older one this window
	// had.
	expect(connectionStorage.save).toHaveBeenLastCalledWith({
		connectionInfo: { ...changed, savedConnectionType: 'favorite', lastUsed: expect.any(Date) },
	});
	connectionStorage.save.mockRejectedValueOnce(new Error('disk full'));
	connectionStorage.load.mockResolvedValue(favorite('a'));
	await service.toggleFavoritedConnectionStatus('a');
	// The toggle would have turned the favourite into a recent one, but the save failed, so the
	// list keeps the star.
	expect(store.getState().connections.byId.a?.info.savedConnectionType).toBe('favorite');
});

// The copy gets the highest number in use plus one, and gaps aren't filled: 1 and 3 lead to 4. A
// number at the end of the original's name is counted on instead of being nested, and 'Prod 2 (7)'
// is another name, so it doesn't count for 'Prod'. Without a name the title is the base.
test.each([
	['Prod', ['Prod (1)', 'Prod (3)'], 'Prod (4)'],
	['Prod (1)', [], 'Prod (2)'],
	['Prod', ['Prod 2 (7)'], 'Prod (1)'],
	[undefined, [], 'a:27017 (1)'],
])('a copy of %s beside %j is called %s', async (name, others, expected) => {
	const { connectionOptions } = createInfo('a');
	const signedIn = { ...connectionOptions, oidc: { redirectURI: 'r', serializedState: 'tokens' } };
	const original = { ...favorite('a', name), lastUsed: new Date(), connectionOptions: signedIn };
	const infos = [original, ...others.map((other, index) => favorite(String(index), other))];
	const { connectionStorage, service, store } = createTestConnections(infos);
	await service.duplicateConnection('a', { autoDuplicate: true });
	const copy = connectionStorage.save.mock.calls[0][0].connectionInfo;
	expect(copy.favorite).toEqual({ name: expected });
	// The copy keeps the sign-in settings but not the stored tokens.
	expect(copy.connectionOptions).toEqual({ ...connectionOptions, oidc: { redirectURI: 'r' } });
	expect(copy).not.toHaveProperty('lastUsed');
	expect(copy.id).not.toBe('a');
	expect(store.getState().isEditingConnectionInfoModalOpen).toBe(false);
});

test('a connection that was listed without its password has it in its copy and in the editor', async () => {
	const withPassword = { ...createInfo('a').connectionOptions, connectionString: 'veltodb://u:pw@a/' };
	const infos = ['a', 'b'].map(id => createInfo(id, { lacksSecrets: true }));
	const { connectionStorage, service } = createTestConnections(infos);
	// Only a single read returns the password, so both actions have to load the full record before
	// they use it.
	connectionStorage.load.mockImplementation(async ({ id }) => createInfo(id, { connectionOptions: withPassword }));
	await service.editConnection('b');
	expect(service.getConnectionById('b')?.info.connectionOptions).toEqual(withPassword);
	service.cancelEditConnection('b');
	await service.duplicateConnection('a', { autoDuplicate: true });
	expect(connectionStorage.save.mock.calls[0][0].connectionInfo.connectionOptions).toEqual(withPassword);
});

test('what can not be deleted stays, the rest goes with its connection', async () => {
	const { connectionStorage, dataService, getStatus, notifications, service, store } = createTestConnections([
		createInfo('a'),
		createInfo('b'),
		favorite('c'),
	]);
	await service.connect(createInfo('a'));
	await service.editConnection('a');
	// Deleting b fails while a goes through, so one run covers both outcomes.
	connectionStorage.delete.mockImplementation(async ({ id }) => {
		if (id === 'b') throw new Error('not permitted');
	});
	// Declines the first question alone; the later one for all recent connections is answered by
	// the mock's default.
	notifications.confirmRemoval.mockResolvedValueOnce(false);
	await service.removeConnection('a');
	expect(connectionStorage.delete).not.toHaveBeenCalled();
	await service.removeAllRecentConnections();
	// One question for the single removal and one for both recent connections together.
	expect(notifications.confirmRemoval).toHaveBeenCalledTimes(2);
	expect(dataService.isConnected()).toBe(false);
	expect(notifications.openRemoveFailedToast).toHaveBeenCalledExactlyOnceWith(createInfo('b'), expect.any(Error));
	// b was never opened, yet it ends as 'disconnected', so it was closed before its deletion
	// failed. The favourite c isn't touched.
	expect([getStatus('a'), getStatus('b'), getStatus('c')]).toEqual([undefined, 'disconnected', 'initial']);
	const { connections, editingConnectionInfoId, isEditingConnectionInfoModalOpen } = store.getState();
	expect(isEditingConnectionInfoModalOpen).toBe(false);
	// The removed a was the one in the editor, so a fresh draft with the default address takes its
	// place, while the editor itself is closed.
	expect(connections.byId[editingConnectionInfoId ?? '']).toMatchObject({
		isBeingCreated: true,
		info: { connectionOptions: { connectionString: 'veltodb://localhost:27017' } },
	});
});

test('an import that fails halfway shows what it has saved', async () => {
	const { connectionStorage, service, store } = createTestConnections();
	connectionStorage.importConnections.mockRejectedValue(new Error('disk full'));
	connectionStorage.loadAll.mockResolvedValue([createInfo('a')]);
	// The caller still gets the error, and the list is read again in spite of it, so records
	// stored before the failure appear.
	await expect(service.importConnections({ content: '' })).rejects.toThrow('disk full');
	expect(store.getState().connections.ids).toEqual(['a']);
});
