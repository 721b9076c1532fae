import type { SafeStorage } from '@gannet/desktop-runtime/main';
import type { MainEndpoint } from '@gannet/ferrule-ipc';
import { serviceMethods, serviceName } from '../service';
import { GannetConnectionStorage } from './storage';

/** Opens the saved connections of this user, and offers them to the windows. */
export function initGannetConnectionStorage(endpoint: MainEndpoint, safeStorage: SafeStorage): GannetConnectionStorage {
	const storage = new GannetConnectionStorage(safeStorage);
	endpoint.createHandle(serviceName, storage, serviceMethods);
	return storage;
}

export type { GannetConnectionStorage };
