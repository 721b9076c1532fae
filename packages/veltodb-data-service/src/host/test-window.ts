import type { ConnectionOptions } from '@gannet/connection-info';
import { connect, createChannelPair } from '@gannet/ferrule-ipc';
import { createDataServiceConnector } from '..';
import { serveDataServices } from './serve';

/** For tests: the host and the page of a window in one process, each with its connection to the other. */
export function createTestWindow() {
	const { ends, close } = createChannelPair();
	const [page, host] = [connect(ends[0]), connect(ends[1])];
	const dataServices = serveDataServices(page);
	const connector = createDataServiceConnector(host);
	const connectTo = (connectionOptions: string | ConnectionOptions, signal = new AbortController().signal) =>
		connector({
			connectionOptions:
				typeof connectionOptions === 'string' ? { connectionString: connectionOptions } : connectionOptions,
			proxyOptions: {},
			signal,
		});
	return { dataServices, connectTo, close, page, host };
}
