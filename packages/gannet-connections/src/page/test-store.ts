/*
 * Builds a connections store for tests, with the real reducer, thunks and preferences but a fake
 * data service in place of a server. Storage and notifications are recorders whose functions give
 * undefined until a test sets a result. The test gets these same objects back, so it can prepare
 * answers before it dispatches and look at the calls afterwards.
 */
import type { ConnectionInfo } from '@gannet/connection-info';
import type { ConnectionStorage } from '@gannet/connection-storage';
import { FakeDataService } from '@gannet/data-service-types';
import { AppRegistry } from '@gannet/gannet-app-registry';
import { createNoopLogger } from '@gannet/gannet-logging';
import {
	type AllPreferences,
	createPreferencesAccess,
	InMemoryStorage,
	Preferences,
} from '@gannet/gannet-preferences-model';
import { type Mock, vi } from 'vitest';
import { createConnectionsService } from './connections-service';
import { activateConnections, type ConnectionsServices } from './store';

/** Answers to every name with a function that only remembers its calls. */
const createRecorder = <T>() =>
	new Proxy({} as Record<string, Mock>, {
		// The mock is made at the first read and then kept, so a result set by the test and the
		// later call of the code under test meet in the same function.
		get(calls, name: string) {
			calls[name] ??= vi.fn();
			return calls[name];
		},
	}) as unknown as { [Name in keyof T]: Mock };

/**
 * `other` replaces whole fields: passing `connectionOptions` drops the default connection string
 * unless it brings its own.
 */
export const createInfo = (id: string, other: Partial<ConnectionInfo> = {}): ConnectionInfo => ({
	id,
	connectionOptions: { connectionString: `veltodb://${id}:27017/` },
	...other,
});

/** The connections of a window, with a deployment that the test holds in its hands. */
export function createTestConnections(
	infos: ConnectionInfo[] = [],
	own: Partial<AllPreferences> = {},
	/** What the administrator has set */
	global: Partial<AllPreferences> = {},
) {
	const logger = createNoopLogger();
	const preferencesStorage = new InMemoryStorage(own);
	const preferences = new Preferences({ logger, globalPreferences: { global }, preferencesStorage });
	const dataService = new FakeDataService({ shop: {} });
	const notifications = createRecorder<ConnectionsServices['notifications']>();
	const connectionStorage = createRecorder<ConnectionStorage>();
	// Without this the answer would be undefined, which counts as a refusal, and removals would
	// stop before they reach the storage.
	notifications.confirmRemoval.mockResolvedValue(true);
	// Every connect gives the same data service, whatever the connection. The signal is passed on
	// so that a cancelled connect reaches the fake.
	const connectFn = vi.fn<ConnectionsServices['connectFn']>(async ({ signal }) => {
		await dataService.connect({ signal });
		return dataService;
	});
	const { store } = activateConnections(infos, {
		connectFn,
		connectionStorage,
		globalAppRegistry: new AppRegistry(),
		logger,
		notifications,
		preferences: createPreferencesAccess(() => preferences),
		track: () => {},
	});
	const service = createConnectionsService(store);
	// Reads the state anew at each call; an id that isn't listed gives undefined.
	const getStatus = (id = 'a') => store.getState().connections.byId[id]?.status;
	return { connectFn, connectionStorage, dataService, getStatus, notifications, service, store };
}
