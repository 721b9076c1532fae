/*
 * Answers a page's calls to its data services and keeps the real ones in a map, by the ids the
 * page uses. A service has to be connected before `run` or `read` can find it. Calls also go the
 * other way, through `dataServicePage`: events, requests to sign in again and the lock around
 * renewing a sign-in. Answers that can be long are streamed, and other lists are cut into pieces.
 */
import type { OIDCOptions } from '@gannet/connection-info';
import type { DataServiceEvents } from '@gannet/data-service-types';
import { type Connection, joinDocuments, remote, serve } from '@gannet/ferrule-ipc';
import { createLogger } from '@gannet/gannet-logging';
import { allNames } from '@gannet/gannet-utils';
import { dataServiceHostName, dataServicePageName, registerDriverErrors } from '../protocol';
import { createDataService } from './data-service';
import type { HostDataService, HostOperations } from './operation';
import { streamDocuments, toPieces } from './pieces';

/** The data services of a window's page. */
export interface DataServices {
	/** The data service with that `id` in the page. Work in the host reads and writes through it. */
	get(id: number): HostDataService;
	/** Ends all connections, as the window does when it closes. */
	disconnect(): Promise<void>;
}

const eventNames = allNames<keyof DataServiceEvents>({
	topologyDescriptionChanged: true,
	serverHeartbeatFailed: true,
	writeUnconfirmed: true,
	writeUnsure: true,
	close: true,
	connectionInfoSecretsChanged: true,
	oidcAuthFailed: true,
});

/** The operations whose answers can be long. The page always asks them for bytes. */
const documentLists: ReadonlySet<string> = new Set(['find', 'aggregate', 'sample']);

export function serveDataServices(page: Connection): DataServices {
	registerDriverErrors();
	const logger = createLogger('GANNET-DATA-SERVICE');
	const services = new Map<number, HostDataService>();
	const dataServicePage = remote(page, dataServicePageName);

	// Throws for an id that was never connected, failed to connect or has been disconnected, so
	// callers needn't check for undefined.
	const get = (id: number) => {
		const service = services.get(id);
		if (!service) throw new Error('Client not yet initialized [CRUD]');
		return service;
	};

	serve(page, dataServiceHostName, {
		async connect(id, { oidc, ...rest }, proxyOptions, { signal }) {
			const notifyDeviceFlow: OIDCOptions['notifyDeviceFlow'] = info => {
				dataServicePage.notifyDeviceFlow(id, info).catch(() => {});
			};
			/** An option of whatever signs the user in, to which all these go. */
			const renewAlone = async (renew: (storedState?: string) => Promise<string | undefined>) => {
				// Taken before the `try`: if locking fails, there is nothing to unlock.
				const storedState = await dataServicePage.lockSignIn(id);
				let renewed: string | undefined;
				try {
					renewed = await renew(storedState);
				} finally {
					// Runs after a failed renewal too, with `renewed` still undefined; otherwise
					// the lock would stay held.
					await dataServicePage.unlockSignIn(id, renewed);
				}
			};
			const options = { ...rest, oidc: { ...oidc, notifyDeviceFlow, renewAlone } };
			const service = createDataService(id, options, proxyOptions, logger);
			// Set before connecting, so that `disconnect` also reaches a service whose connection
			// is still being made.
			services.set(id, service);
			for (const name of eventNames) {
				// Nobody waits for the page to take an event, so a failed call is swallowed here
				// instead of becoming an unhandled rejection.
				service.on(name, (...args) => void dataServicePage.emit(id, name, args).catch(() => {}));
			}
			service.addReauthenticationHandler(() => dataServicePage.requestReauthentication(id));
			try {
				await service.connect({ signal });
			} catch (error) {
				// A failed attempt leaves no entry behind, and later operations with this id are
				// refused by `get`.
				services.delete(id);
				throw error;
			}
		},
		async disconnect(id) {
			// An unknown id is no error. The entry is removed only after disconnecting has
			// succeeded.
			await services.get(id)?.disconnect();
			services.delete(id);
		},
		async run(id, operation, args) {
			const service = get(id);
			const method = service[operation as keyof HostOperations] as (...args: unknown[]) => unknown;
			if (documentLists.has(operation)) {
				const [ns, query, options, execution] = args;
				// `take` goes into the fourth argument even when the page sent fewer, since the
				// missing ones are passed as undefined. Through it the method hands over documents
				// while it is still reading.
				return streamDocuments(async take => method.call(service, ns, query, options, { ...Object(execution), take }));
			}
			const answer = await method.apply(service, args);
			// The page takes any array for a list of pieces, so a list can't go back as it is: 3
			// plain items become one piece of 3, and 1200 become pieces of 500, 500 and 200.
			return Array.isArray(answer) ? toPieces(answer) : answer;
		},
		async read(id, operation, args) {
			const open = get(id)[operation as 'findCursor'] as (...args: unknown[]) => AsyncIterable<Uint8Array>;
			return joinDocuments(open(...args));
		},
	});

	return {
		get,
		async disconnect() {
			await Promise.all([...services.values()].map(service => service.disconnect()));
		},
	};
}
