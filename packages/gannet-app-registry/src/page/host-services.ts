import { type Connection, remote, type Service, type ServiceName } from '@gannet/ferrule-ipc';
import { createContext, useContext, useMemo } from 'react';
import { createServiceLocator } from '../service-locator';

const HostContext = createContext<Connection | null>(null);

/** Lets the plugins below it find the services of the window's host. */
export const HostProvider = HostContext.Provider;

/** A service of the window's host. What does the work there is loaded by the first call. */
export function useHostService<T extends Service<T>>(name: ServiceName<T>): T {
	const host = useContext(HostContext);
	if (!host) throw new Error(`There is no host for the service "${name}"`);
	return useMemo(() => remote(host, name), [host, name]);
}

/** Hands a plugin a service of the window's host. */
export const createHostServiceLocator = <T extends Service<T>>(name: ServiceName<T>) =>
	createServiceLocator(() => useHostService(name), 'createHostServiceLocator');
