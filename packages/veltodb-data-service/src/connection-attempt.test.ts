/*
 * Checks the life of a connection attempt with a connect function that the test controls: success,
 * cancelling before and after it, and failure. A fake data service shows whether the attempt
 * disconnects what it was given.
 */
import { FakeDataService } from '@gannet/data-service-types';
import { VeltoTopologyClosedError } from '@gannet/driver';
import { createNoopLogger } from '@gannet/gannet-logging';
import { expect, test, vi } from 'vitest';
import { type ConnectFunction, createConnectionAttempt } from '.';

const options = { connectionString: 'veltodb://localhost' };

function createAttempt(connectFn: ConnectFunction) {
	const logger = createNoopLogger().log.unbound;
	return createConnectionAttempt({ logger, proxyOptions: {}, connectFn });
}

test('an attempt gives the connected service; cancelling it later disconnects that, once', async () => {
	const dataService = new FakeDataService();
	const disconnect = vi.spyOn(dataService, 'disconnect');
	const attempt = createAttempt(async () => dataService);
	expect(await attempt.connect(options)).toBe(dataService);
	attempt.cancelConnectionAttempt();
	// The second call must find the attempt closed and do nothing.
	attempt.cancelConnectionAttempt();
	expect(attempt.isClosed()).toBe(true);
	expect(disconnect).toHaveBeenCalledTimes(1);
});

test('a cancelled attempt ends at once with nothing, and what connects later is disconnected', async () => {
	const dataService = new FakeDataService();
	// A placeholder until the promise below hands out its resolve function, which lets the test
	// finish the connect after the cancel.
	let finish = (_: FakeDataService) => {};
	const connected = new Promise<FakeDataService>(resolve => {
		finish = resolve;
	});
	const connectFn = vi.fn<ConnectFunction>(() => connected);
	const attempt = createAttempt(connectFn);
	const connecting = attempt.connect(options);
	attempt.cancelConnectionAttempt();
	expect(await connecting).toBeUndefined();
	expect(connectFn.mock.lastCall?.[0].signal.aborted).toBe(true);
	// The caller has its answer by now, but the connect still runs in the background and must
	// clean up after itself.
	finish(dataService);
	await vi.waitFor(() => expect(dataService.isConnected()).toBe(false));

	// Forgets the first call, so that the next check shows that a closed attempt doesn't even
	// start to connect.
	connectFn.mockClear();
	expect(await attempt.connect(options)).toBeUndefined();
	expect(connectFn).not.toHaveBeenCalled();
});

test('a client that was closed meanwhile is no failure, anything else is', async () => {
	expect(await createAttempt(() => Promise.reject(new VeltoTopologyClosedError('closed'))).connect(options)).toBe(
		undefined,
	);
	await expect(createAttempt(() => Promise.reject(new Error('refused'))).connect(options)).rejects.toThrow('refused');
});
