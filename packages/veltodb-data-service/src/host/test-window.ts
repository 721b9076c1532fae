import type { ConnectionOptions } from '@gannet/connection-info';
import { connect, createChannelPair } from '@gannet/ferrule-ipc';
import { createDataServiceConnector } from '..';
import { serveDataServices } from '.';

/** For tests: the host and the page of a window in one process. */
export function createTestWindow() {
	const { ends, close } = createChannelPair();
	const dataServices = serveDataServices(connect(ends[0]));
	const connector = createDataServiceConnector(connect(ends[1]));
	const connectTo = (connectionOptions: string | ConnectionOptions, signal = new AbortController().signal) =>
		connector({
			connectionOptions:
				typeof connectionOptions === 'string' ? { connectionString: connectionOptions } : connectionOptions,
			proxyOptions: {},
			signal,
		});
	return { dataServices, connectTo, close };
}
