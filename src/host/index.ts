import { setDefaultResultOrder } from 'node:dns';
import { EventEmitter } from 'node:events';
import { onHostClose, openHost } from '@gannet/desktop-runtime/host';
import { serve, windowEndpoint } from '@gannet/ferrule-ipc';
import { forwardLogLines } from '@gannet/gannet-logging';
import { createIpcTrack, recordUsageWith } from '@gannet/gannet-telemetry';
import { fileBackendName } from '@gannet/gannet-user-data';
import { createFileBackend, finishWrites } from '@gannet/gannet-user-data/host';
import { describeError } from '@gannet/gannet-utils';
import { serveParts } from './parts';

// Names such as "localhost" lead to a server's IPv4 address first, also in the processes that this one starts.
setDefaultResultOrder('ipv4first');
const { NODE_OPTIONS = '' } = process.env;
if (!NODE_OPTIONS.includes('--dns-result-order')) {
	process.env.NODE_OPTIONS = `${NODE_OPTIONS} --dns-result-order=ipv4first`;
}
// Many operations listen to the same client.
EventEmitter.defaultMaxListeners = 100;

openHost(async () => {
	forwardLogLines(line => windowEndpoint?.send('gannet:log', { line }));
	recordUsageWith(createIpcTrack());
	const { serveDataServices } = await import('@gannet/veltodb-data-service/host');

	return page => {
		// The calls of a page that has gone may fail: that is no error, and the other connections of the window go on.
		let isOpen = true;
		page.onClosed(() => {
			isOpen = false;
		});
		const report = (channel: string) => (error: unknown) => {
			if (isOpen) windowEndpoint?.callQuiet(channel, describeError(error));
		};
		process.on('uncaughtException', report('gannet:error:fatal'));
		process.on('unhandledRejection', report('gannet:rejection:fatal'));

		serve(page, fileBackendName, createFileBackend());
		onHostClose(finishWrites);
		const dataServices = serveDataServices(page);
		serveParts(page, dataServices);
		onHostClose(() => dataServices.disconnect());
	};
});
