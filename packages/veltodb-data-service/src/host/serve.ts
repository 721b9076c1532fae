import type { DataServiceEvents } from '@gannet/data-service-types';
import { type Connection, joinDocuments, remote, serve } from '@gannet/ferrule-ipc';
import { createLogger } from '@gannet/gannet-logging';
import { type DataServiceHost, type DataServicePage, type Pieces, registerDriverErrors } from '../protocol';
import { createDataService } from './data-service';
import type { HostDataService, HostOperations } from './operation';

/** The data services of a window's page. */
export interface DataServices {
	/** For other work of the host's that the page starts and names a connection for. */
	get(id: number): HostDataService;
	/** For the end of the window. */
	disconnect(): Promise<void>;
}

const eventNames: (keyof DataServiceEvents)[] = [
	'topologyDescriptionChanged',
	'serverHeartbeatFailed',
	'close',
	'connectionInfoSecretsChanged',
	'oidcAuthFailed',
];

export function serveDataServices(page: Connection): DataServices {
	registerDriverErrors();
	const logger = createLogger('GANNET-DATA-SERVICE');
	const services = new Map<number, HostDataService>();
	const dataServicePage = remote<DataServicePage>(page, 'DataServicePage');

	const get = (id: number) => {
		const service = services.get(id);
		if (!service) throw new Error('Client not yet initialized [CRUD]');
		return service;
	};

	serve<DataServiceHost>(page, 'DataServiceHost', {
		async connect(id, options, proxyOptions, { signal }) {
			const service = createDataService(id, options, proxyOptions, logger);
			services.set(id, service);
			for (const name of eventNames) {
				service.on(name, (...args) => void dataServicePage.emit(id, name, args).catch(() => {}));
			}
			service.addReauthenticationHandler(() => dataServicePage.requestReauthentication(id));
			try {
				await service.connect({ signal });
			} catch (error) {
				services.delete(id);
				throw error;
			}
		},
		async disconnect(id) {
			await services.get(id)?.disconnect();
			services.delete(id);
		},
		async run(id, operation, args) {
			const method = get(id)[operation as keyof HostOperations] as (...args: unknown[]) => unknown;
			const answer = await method(...args);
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

/** Up to here a list goes as one piece, in the answer itself. */
const smallSize = 2 ** 18;
const smallCount = 500;

function toPieces(items: unknown[]): Pieces<unknown> {
	if (items[0] instanceof Uint8Array) {
		const documents = items as Uint8Array[];
		const size = documents.reduce((sum, { length }) => sum + length, 0);
		return size > smallSize ? joinDocuments(documents) : [Buffer.concat(documents)];
	}
	return items.length > smallCount ? slice(items) : [items];
}

async function* slice(items: unknown[]) {
	for (let start = 0; start < items.length; start += smallCount) yield items.slice(start, start + smallCount);
}
