import { allNames } from '@gannet/gannet-utils';
import type { ConnectionStorage } from './connection-storage';

/** Under this name the main process serves its storage to the windows. */
export const serviceName = 'ConnectionStorage';

export const serviceMethods = allNames<keyof ConnectionStorage>({
	loadAll: true,
	load: true,
	findUnreadable: true,
	save: true,
	update: true,
	delete: true,
	lockSignIn: true,
	unlockSignIn: true,
	getAutoConnectInfo: true,
	getLegacyConnections: true,
	deserializeConnections: true,
	exportConnections: true,
	importConnections: true,
});
