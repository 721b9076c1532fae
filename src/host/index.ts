import { onHostClose, openHost } from '@gannet/desktop-runtime/host';
import { windowEndpoint } from '@gannet/ferrule-ipc';
import { forwardLogLines } from '@gannet/gannet-logging';

openHost(async () => {
	forwardLogLines(line => windowEndpoint?.send('gannet:log', { line }));
	const { serveDataServices } = await import('@gannet/veltodb-data-service/host');

	return page => {
		const dataServices = serveDataServices(page);
		onHostClose(() => dataServices.disconnect());
	};
});
