import type { ConnectionStorage } from './connection-storage';

/** Under this name the main process serves its storage to the windows. */
export const serviceName = 'ConnectionStorage';

export const serviceMethods: (keyof ConnectionStorage)[] = [
	'loadAll',
	'load',
	'save',
	'delete',
	'getAutoConnectInfo',
	'getLegacyConnections',
	'deserializeConnections',
	'exportConnections',
	'importConnections',
];
