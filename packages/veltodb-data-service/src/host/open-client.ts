import { EventEmitter } from 'node:events';
import type { ConnectionOptions } from '@gannet/connection-info';
import { VeltoClient, type VeltoClientOptions } from '@gannet/driver/host';
import { applicationManifest, makerPage } from '@gannet/gannet-build-settings';
import {
	connectVeltoClient,
	type RidgelineConnectionState,
	type RidgelineConnectOptions,
} from '@gannet/ridgeline-connect/host';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import { runCommand } from './run-command';
import { getTunnelOptions } from './tunnel-options';

export interface OpenedClient {
	client: VeltoClient;
	/** What further clients of the connection would share. */
	state: RidgelineConnectionState;
	/** With these another process can open one, too. */
	options: RidgelineConnectOptions;
}

/**
 * Opens the client of a data service and makes sure that its server answers. Whatever fails, and whenever the signal
 * aborts: no client stays connected.
 */
export async function openClient(
	connectionOptions: ConnectionOptions,
	proxyOptions: ProxyOptions,
	signal: AbortSignal,
	listen: (client: VeltoClient) => void,
): Promise<OpenedClient> {
	const { connectionString, fleOptions } = connectionOptions;
	if (getTunnelOptions(connectionOptions, proxyOptions).proxy) {
		throw new Error('Connections through proxies and SSH tunnels are not supported yet');
	}
	const options: RidgelineConnectOptions = {
		productName: applicationManifest.productName,
		productDocsLink: makerPage('/docs/gannet/'),
		monitorCommands: true,
		autoEncryption: fleOptions?.autoEncryption,
	};

	const clients: VeltoClient[] = [];
	// The connect helper makes several when the first attempt fails.
	class Client extends VeltoClient {
		constructor(connectionString: string, options: VeltoClientOptions) {
			signal.throwIfAborted();
			super(connectionString, options);
			Object.defineProperty(this, 'options', { enumerable: false }); // they hold secrets, and clients get printed
			clients.push(this);
			listen(this);
		}
	}
	const closeAll = () => {
		for (const client of clients) client.close(true).catch(() => {});
	};

	signal.addEventListener('abort', closeAll);
	let state: RidgelineConnectionState | undefined;
	try {
		const opened = await connectVeltoClient(connectionString, options, new EventEmitter(), Client);
		state = opened.state;
		await runCommand(opened.client.db('admin'), { ping: 1 });
		signal.throwIfAborted();
		return { ...opened, options };
	} catch (error) {
		closeAll();
		state?.destroy().catch(() => {});
		throw signal.aborted ? signal.reason : error;
	} finally {
		signal.removeEventListener('abort', closeAll);
	}
}
