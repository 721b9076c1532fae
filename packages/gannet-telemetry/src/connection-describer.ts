import type { ConnectionInfo } from '@gannet/connection-info';
import { serviceName } from '@gannet/ferrule-ipc';
import type { ProxyOptions } from '@gannet/ridgeline-proxy-support';
import type { EventProperties } from './track';

export interface ConnectionDescription {
	properties: EventProperties;
	/** The first host of the deployment; empty when there is none */
	host: string;
}

/** Says where a connection leads and how, without a name or an address in the properties. */
export interface ConnectionDescriber {
	/** What it has to look up on the web comes through the proxy. */
	describe(info: ConnectionInfo, proxyOptions: ProxyOptions): Promise<ConnectionDescription>;
}

export const connectionDescriberName = serviceName<ConnectionDescriber>('ConnectionDescriber');
