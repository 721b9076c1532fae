/*
 * Builds the function that connects data services in the page while the work is done in the host.
 * Calls go to the host through one remote object, and the host's events and sign-in requests come
 * back with an id that finds the data service in a shared map. Limits from the settings are put on
 * a data service before it connects.
 */
import type { ConnectionOptions } from '@gannet/connection-info';
import type { DataService } from '@gannet/data-service-types';
import { type Connection, remote, serve } from '@gannet/ferrule-ipc';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { type LimitTime, limitTimes } from './limit-time';
import { dataServiceHostName, dataServicePageName, registerDriverErrors } from './protocol';
import { refuseWrites } from './refuse-writes';
import { RemoteDataService } from './remote-data-service';

/** Gives a data service that is connected. */
export type ConnectFunction = (request: {
	connectionOptions: ConnectionOptions;
	/** How the application reaches the network. */
	proxyOptions: ProxyOptions;
	signal: AbortSignal;
}) => Promise<DataService>;

/** What the settings say of every connection. */
interface ConnectorSettings {
	isReadOnly(): boolean;
	limitTime: LimitTime;
}

/** Connects data services whose work the window's host does. A window makes one connector. */
export function createDataServiceConnector(host: Connection, settings?: ConnectorSettings): ConnectFunction {
	registerDriverErrors();
	const dataServiceHost = remote(host, dataServiceHostName);
	// Each RemoteDataService gets this map. A message for an id that isn't in it is dropped by the
	// optional calls below.
	const listening = new Map<number, RemoteDataService>();
	const getOIDCOptions = (id: number) => listening.get(id)?.getConnectionOptions().oidc;
	serve(host, dataServicePageName, {
		emit: async (id, name, args) => listening.get(id)?.receive(name, args),
		requestReauthentication: async id => listening.get(id)?.requestReauthentication(),
		notifyDeviceFlow: async (id, info) => getOIDCOptions(id)?.notifyDeviceFlow?.(info),
		lockSignIn: async id => getOIDCOptions(id)?.lockSignIn?.(),
		unlockSignIn: async (id, serializedState) => getOIDCOptions(id)?.unlockSignIn?.(serializedState),
	});

	// Ids are counted per connector, so two connectors on one host would both start at 0 and their
	// ids would collide.
	let count = 0;
	return async ({ connectionOptions, proxyOptions, signal }) => {
		const dataService = new RemoteDataService(count++, connectionOptions, proxyOptions, dataServiceHost, listening);
		if (settings) {
			refuseWrites(dataService, settings.isReadOnly);
			limitTimes(dataService, settings.limitTime);
		}
		// A failed or aborted connect rejects here, so the caller doesn't get the data service.
		await dataService.connect({ signal });
		return dataService;
	};
}
