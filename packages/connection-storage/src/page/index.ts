import type { ConnectionStorage } from '@gannet/connection-storage';
import type { WindowEndpoint } from '@gannet/ferrule-ipc';
import { createServiceLocator } from '@gannet/gannet-app-registry';
import { createContext, useContext } from 'react';
import { serviceMethods, serviceName } from '../service';

/** The saved connections as a window has them: the main process does the work. */
export const createWindowConnectionStorage = (endpoint: WindowEndpoint): ConnectionStorage =>
	endpoint.createInvoke<ConnectionStorage, keyof ConnectionStorage>(serviceName, serviceMethods);

const ConnectionStorageContext = createContext<ConnectionStorage | null>(null);

export const ConnectionStorageProvider = ConnectionStorageContext.Provider;

export function useConnectionStorageContext(): ConnectionStorage {
	const storage = useContext(ConnectionStorageContext);
	if (!storage) {
		throw new Error(
			'Could not find the current ConnectionStorage. Did you forget to setup the ConnectionStorageProvider?',
		);
	}
	return storage;
}

/** Hands a plugin the saved connections. */
export const connectionStorageLocator = createServiceLocator(useConnectionStorageContext, 'connectionStorageLocator');
