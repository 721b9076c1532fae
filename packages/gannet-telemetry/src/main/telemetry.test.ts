/*
 * Runs telemetry against a local HTTP server and checks which messages arrive there. Each test
 * starts its own server and preferences, calls the shared `track`, then flushes through the exit
 * handlers to get what was sent. The last test needs no server, and passes a mock to createTrack
 * instead.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { applicationManifest } from '@gannet/gannet-build-settings';
import { createNoopLogger } from '@gannet/gannet-logging';
import {
	createPreferencesAccess,
	InMemoryStorage,
	type PreferenceLayers,
	Preferences,
} from '@gannet/gannet-preferences-model';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createTrack, recordUsageWith, track } from '..';
import { setupTelemetry } from '.';

interface Message {
	type: string;
	event?: string;
	properties: Record<string, unknown>;
}

/** A service that notes what it gets, and the program's half that sends it there. */
async function start(layers: PreferenceLayers = {}) {
	const messages: Message[] = [];
	// Counts connections rather than requests, so that one opened without sending anything is
	// noticed too.
	const connected = vi.fn();
	const server = createServer(async (request, response) => {
		const chunks: Buffer[] = [];
		for await (const chunk of request) chunks.push(chunk);
		// A request carries a whole batch, which is spread here so that tests see single messages
		// in order of arrival.
		messages.push(...JSON.parse(String(Buffer.concat(chunks))).batch);
		response.end();
	}).on('connection', connected);
	// Port 0 lets the system choose a free one. It is known only once the server listens, so the
	// address is stubbed after this.
	await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
	vi.stubEnv('FERRULE_METRICS_SEGMENT_API_KEY_OVERRIDE', 'key');
	vi.stubEnv('FERRULE_METRICS_SEGMENT_HOST_OVERRIDE', `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
	const exitHandlers: (() => Promise<unknown>)[] = [];
	const preferences = new Preferences({
		logger: createNoopLogger(),
		globalPreferences: layers,
		preferencesStorage: new InMemoryStorage({ trackUsageStatistics: true, telemetryAnonymousId: 'user' }),
	});
	// Registered before telemetry is set up, so it also runs when a test fails. `track` is shared
	// by the tests of this module, so its recorder is replaced by one that does nothing.
	onTestFinished(() => {
		recordUsageWith(() => {});
		vi.unstubAllEnvs();
		server.closeAllConnections();
		server.close();
	});
	// Not awaited here, so that a test can track events while the setup is still under way; flush
	// waits for it.
	const ready = setupTelemetry({
		preferences: createPreferencesAccess(() => preferences),
		httpClient: { fetch: (url, options) => fetch(url, options) },
		addExitHandler: handler => exitHandlers.push(handler),
	});
	const flush = async () => {
		await ready;
		// One turn of the event loop lets properties that come from async functions settle before
		// the handlers send what is there.
		await new Promise(resolve => setTimeout(resolve));
		for (const handler of exitHandlers) await handler();
		// Takes the messages out, so a second flush returns only what came since the first.
		return messages.splice(0);
	};
	return { preferences, flush, connected };
}

test('events are sent while the user agrees, with what all have in common', async () => {
	const { preferences, flush } = await start();
	// Tracked before the setup is awaited: it must still arrive, after the identity. Its own
	// device_id is expected to give way to the common one.
	track('Early', { device_id: 'mine' }, { id: 'connection' });
	track('Screen', { name: 'databases' });
	track('Screen', { name: 'databases' });
	track('Screen', async () => ({ name: 'collections' }));
	const [identity, early, ...screens] = await flush();
	expect(identity).toMatchObject({ type: 'identify', anonymousId: 'user', traits: { platform: process.platform } });
	expect(early).toMatchObject({
		type: 'track',
		event: 'Early',
		properties: {
			connection_id: 'connection',
			gannet_version: expect.stringMatching(/^\d+\.\d+$/),
			gannet_full_version: applicationManifest.version,
		},
	});
	expect(early?.properties.device_id).not.toBe('mine');
	// Three screens were tracked but two arrive: the repeated "databases" is sent once. The third
	// shows that properties may come from an async function.
	expect(screens.map(({ properties }) => properties.name)).toEqual(['databases', 'collections']);

	await preferences.savePreferences({ trackUsageStatistics: false });
	track('Too late');
	// Only the notice of the change arrives, and the event tracked after it doesn't.
	expect((await flush()).map(({ event }) => event)).toEqual(['Telemetry Disabled']);
});

test('an edition without network traffic opens no connection', async () => {
	// The stored preferences still agree to usage statistics, so it is networkTraffic alone that
	// stops the events here.
	const { flush, connected } = await start({ hardcoded: { networkTraffic: false } });
	const describe = vi.fn(() => ({}));
	track('Event', describe);
	await flush();
	// The properties aren't even computed when nothing can be sent.
	expect(describe).not.toHaveBeenCalled();
	expect(connected).not.toHaveBeenCalled();
});

test('properties that fail are an event of their own', async () => {
	const sendTrack = vi.fn();
	// The rejection is handled after this call has returned, hence the wait below. The failed
	// event itself isn't sent; the one in its place carries its name.
	createTrack({ sendTrack })('Connect', () => Promise.reject(new Error('gone')));
	await vi.waitFor(() =>
		expect(sendTrack.mock.calls).toEqual([['Error Fetching Attributes', { event_name: 'Connect' }]]),
	);
});
